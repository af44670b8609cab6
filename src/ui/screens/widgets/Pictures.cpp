/*
 * Changes how pictures and texts look while the engine calls in: when an element wakes, starts or
 * is enabled, on each frame, or when its mesh is built. Coins and scrolling pictures run on real
 * time, so they go on while game time stands still. The truck image is placed from the anchors it
 * woke with and changes its sprite when another truck is loaded.
 */
#include "ui/screens/widgets/Pictures.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/render/Material.h"
#include "engine/scene/World.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/core/VorlaCore.h"

COMPONENT(UIElementUV2)
COMPONENT(UICoinAnimation)
COMPONENT(UIDrivenTruck)
COMPONENT(ScrollingImageUV)
COMPONENT(UISizeFixer)
COMPONENT(LocaliseTextOnCreate)

void UIElementUV2::ModifyMesh(UIMesh& mesh) {
    if (mesh.vertices.empty()) return;
    Vec2 low = mesh.vertices.front().position, high = low;
    for (const UIVertex& vertex : mesh.vertices) {
        low = glm::min(low, vertex.position);
        high = glm::max(high, vertex.position);
    }
    // The lower bound keeps the division below from being one by zero.
    Vec2 size = glm::max(high - low, Vec2(1e-6f));  // a flat one has no way across
    // An element 100 wide and 200 high gets a size of 200 by 200 that starts 50 left of it, so x
    // runs from 0.25 to 0.75 and y from 0 to 1. A wide element keeps its own width.
    if (m_forceSquare) size.x = std::max(size.x, size.y);
    const Vec2 from = m_forceSquare ? (low + high - size) * 0.5f : low;
    for (UIVertex& vertex : mesh.vertices) vertex.uv2 = (vertex.position - from) / size;
}

void UICoinAnimation::OnEnable() {
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (!truck) return;
    for (UIImage* coin : GetObject().FindAllInChildren<UIImage>(Inactive::Include)) {
        if (!coin->SharedMaterial() || !coin->SharedMaterial()->HasProperty("_Color")) continue;
        coin->GetMaterial()->SetColour("_Color", truck->GetColour());
        coin->GetMaterial()->SetFloat("_FrameOffset", TheRandom().Float());
    }
}

void UICoinAnimation::OnFrame() {
    static const Name k_turns("_Turns");
    constexpr double k_turn = 1.6;  // s of real time
    // The remainder is taken in double before it becomes a float, so the turn stays smooth after
    // hours: 4 s / 1.6 = 2.5 gives 0.5.
    Globals::Set(k_turns, static_cast<float>(std::fmod(GetWorld().Time().real / k_turn, 1)));
}

// Later anchors are computed from these and not from the last result, so changes of the picture
// don't add up.
void UIDrivenTruck::OnWake() {
    m_anchorMin = GetRectTransform().AnchorMin();
    m_anchorMax = GetRectTransform().AnchorMax();
}

void UIDrivenTruck::FollowPicture() {
    const auto* picture = GetObject().Parent()->Find<UIImage>();
    if (!picture || !picture->GetSprite() || picture->ShownSprite()->m_area == m_seen) return;
    const Rect whole = picture->GetSprite()->m_area;
    m_seen = picture->ShownSprite()->m_area;
    const auto inside = [&](Vec2 anchor) {
        // Goes from a place in the whole sprite to one in the shown part. With a whole width of
        // 200 and 50 to 150 shown, anchor 0.25 is pixel 50 and becomes 0, while anchor 0 becomes
        // -0.5, outside the picture.
        return (whole.Min() + anchor * whole.Size() - m_seen.Min()) / m_seen.Size();
    };
    GetRectTransform().SetAnchors(inside(m_anchorMin), inside(m_anchorMax));
}

void UIDrivenTruck::OnLateFrame() {
    // Comes before the early return, as the picture can change while the truck stays the same.
    FollowPicture();
    Truck* driven = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    // Without a truck this doesn't return, although null would equal the empty m_shown: the image
    // must still be made transparent.
    if (driven && driven == m_shown.Get()) return;
    m_shown = driven;
    auto& image = *Find<UIImage>();
    image.SetAlpha(driven ? 1 : 0);
    if (driven) image.SetSprite(Sprite::Find(driven->Name() + "_Ride"));
}

void ScrollingImageUV::OnStart() { m_image = Find<UIRawImage>(); }

void ScrollingImageUV::OnFrame() {
    if (!m_image) return;
    const Vec2 way = m_speed * static_cast<float>(GetWorld().Time().realDelta);
    Rect seen = m_image->UvRect();
    seen.x += way.x;
    seen.y += way.y;
    m_image->SetUvRect(seen);
}

void UISizeFixer::OnStart() { GetRectTransform().SetSizeDelta(m_clampSizeDelta); }

void LocaliseTextOnCreate::OnWake() {
    // The translation replaces the key in the text itself, so a second pass would look up the
    // translation.
    if (m_textToLocalise) m_textToLocalise->SetText(VorlaCore::Localise(m_textToLocalise->GetText()));
}
