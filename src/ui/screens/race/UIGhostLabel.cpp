/*
 * Keeps a name tag over the ghost's truck and tells whose run it is and how far or fast it went.
 * SetupData takes the replay from the level, sets name, score and picture, and holds the animation
 * at a standstill. OnFrame then places the tag in canvas units from the middle of the screen,
 * keeps it below the top bars, lets it slide out at the sides and fades it near the player's
 * truck. The animation runs once the race is two seconds old.
 */
#include "ui/screens/race/UIGhostLabel.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>

#include "engine/animation/Animator.h"
#include "engine/base/TextForms.h"
#include "engine/render/Camera.h"
#include "engine/render/Sprite.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/StageInfo.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckController.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/VorlaCore.h"
#include "ui/screens/race/UIRaceScreen.h"
#include "ui/screens/tournament/Faces.h"

COMPONENT(UIGhostLabel)

namespace {

constexpr float k_topBars = 132;  // canvas units

// The tag stays whole as long as some of the truck is seen, then slips out quickly.
// All in canvas units, from the middle of the screen.
float KeepInside(float x, float halfScreen, float halfTag) {
    // With half a screen of 480 and half a tag of 60, a truck at 500 holds the tag at 420. At 600
    // it is 50 further out than the 70 for which some of it still shows, so the tag goes to 420 +
    // 8 * 50 = 820, well outside. The sign of x is put back at the end, so both sides behave
    // alike.
    constexpr float k_halfTruck = 70, k_haste = 8;
    const float gone = std::max(std::abs(x) - halfScreen - k_halfTruck, 0.0f);
    return std::copysign(std::min(std::abs(x), halfScreen - halfTag) + k_haste * gone, x);
}

// How much is seen of a tag of this size, so far from the player's truck: nothing as soon as it would cover it.
float BesideTruck(Vec2 apart, Vec2 halfTag) {
    constexpr Vec2 k_halfTruck(70, 60);
    constexpr float k_fade = 40;
    // Two boxes are clear of each other as soon as one axis has a gap, hence the larger of the
    // two. A gap of 20 units gives half the alpha, 40 or more all of it, and an overlap on both
    // axes none.
    const Vec2 gap = glm::abs(apart) - halfTag - k_halfTruck;
    return std::clamp(std::max(gap.x, gap.y) / k_fade, 0.0f, 1.0f);
}

}  // namespace

void UIGhostLabel::OnWake() {
    m_animator = Find<Animator>();
    ShowWhole();
}

// It steps back when the race is under way.
void UIGhostLabel::ShowWhole() {
    if (!m_animator) return;
    m_animator->SetSpeed(0);
    m_animator->Play("GhostTagHud");
}

void UIGhostLabel::SetupData() {
    const Level* level = Game::Level();
    const auto replay = level ? level->OpponentReplayDesc() : nullptr;
    if (!replay) return;
    const MultiplayerManager* tournaments = Game::MultiplayerManager();
    if (tournaments && tournaments->IsInChallenge()) {
        m_name->SetText(tournaments->OpponentAliasName());
        if (m_score) m_score->SetText("");
        ShowFace(m_image, tournaments->m_opponentFBId);
        ShowWhole();
        return OnFrame();
    }
    m_name->SetText(replay->m_displayName == "PB" ? VorlaCore::Localise("PB") : replay->m_displayName);
    // A ghost that didn't reach the end shows its distance in place of a time, and so does one on
    // a level without stage info.
    const bool hasFinished = level->StageInfo() && replay->m_distanceCovered >= level->StageInfo()->m_levelDistance;
    if (m_score) {
        m_score->SetText(hasFinished
                             ? UIRaceScreen::TimeAsString(replay->m_timeTaken)
                             : std::to_string(replay->m_distanceCovered) + Player::GetDistanceCharacterString());
    }
    ShowAvatar();
    ShowWhole();
    OnFrame();
}

void UIGhostLabel::ShowAvatar() {
    const ReplayDescription& replay = *Game::Level()->OpponentReplayDesc();
    // Shown at once, and kept while a better picture is being fetched or when there is none.
    SetPicture(Game::DefaultAvatar());
    if (replay.m_displayName == "PB") return;
    if (replay.m_replayType == ReplayType::Vorla) {
        const auto& avatars = Game::GhostAvatars();
        // Text that isn't a number gives -1, which as size_t is the largest value there is and so
        // fails the range check below.
        const auto index = static_cast<size_t>(ParseInt64(replay.m_avatarInfo).value_or(-1));
        if (index < avatars.size()) {
            SetPicture(avatars[index]->m_texture);
        } else {
            LogWarning(
                "There are too many ghosts for the amount of vorla ghost avatars we have! Check you don't have "
                "too many ghosts for this level.",
                this);
        }
    } else if (replay.m_avatarInfo.starts_with("FB:") && !Player::IsChild()) {
        // The picture may come after the label is gone, so the callback tests its Ref first.
        Game::LoginManager()->FetchFacebookProfilePicture(
            replay.m_avatarInfo.substr(3), [self = Ref<UIGhostLabel>(this)](std::shared_ptr<Texture> picture) {
                if (self) self->SetPicture(picture ? picture : Game::DefaultAvatar());
            });
    }
}

void UIGhostLabel::SetPicture(const std::shared_ptr<Texture>& picture) { m_image->SetTexture(picture); }

void UIGhostLabel::OnFrame() {
    const Level* level = Game::Level();
    const Camera* camera = Camera::Main();
    if (!level || !camera) return;
    const TruckController* ghost = level->OpponentTruckController();
    const Canvas* canvas = GetObject().FindInParents<Canvas>();
    if (ghost && ghost->m_artShell && canvas) {
        const Vec2 screen = canvas->Root().Size();
        // The viewport runs from 0 to 1, so 0.75 on a canvas 1600 wide becomes 400 right of the
        // middle.
        const auto onCanvas = [&](const TruckController& truck) {
            return (Vec2(camera->WorldToViewport(truck.m_artShell->Position())) - 0.5f) * screen;
        };
        const Vec2 halfTag = RectOf(GetObject()).Size() / 2.0f;
        Vec2 place = onCanvas(*ghost) + Vec2(0, m_heightOffset) * screen;
        place.x = KeepInside(place.x, screen.x / 2, halfTag.x);
        // Only the top has a limit; downwards the tag follows the truck off the screen.
        place.y = std::min(place.y, screen.y / 2 - k_topBars - halfTag.y);
        RectOf(GetObject()).SetAnchoredPosition(place);
        const TruckController* player = level->PlayerTruckController();
        m_card->SetAlpha(player && player->m_artShell ? BesideTruck(place - onCanvas(*player), halfTag) : 1);
    }
    if (m_animator) m_animator->SetSpeed(level->RaceTime() < 2 ? 0 : 1);
}
