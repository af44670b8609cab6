/*
 * Puts advertising boards beside a track. One component picks a board template when it wakes and
 * clones it under itself; the other makes its object a poster face by adding a picture and a
 * statistics component. The face listens to the billboard service while it is enabled, and once a
 * level has loaded it may switch its whole board off because another face stands near. Both ask
 * whether the service exists before using it, so the code also runs without one.
 */
#include "game/track/Billboards.h"

#include <algorithm>
#include <array>

#include "engine/scene/Template.h"
#include "engine/scene/World.h"
#include "game/shell/Game.h"
#include "platform/ads/VorlaBillboards.h"
#include "platform/core/VorlaCore.h"

COMPONENT(VorlaBillboardsTemplateSelector)
COMPONENT(InGameAdPlacement)

void VorlaBillboardsTemplateSelector::OnWake() {
    const bool hasPosters = VorlaBillboards::Exists() && VorlaBillboards::Get()->AnzuIsInitialized();
    const std::string& name = hasPosters ? m_anzuTemplate : m_vanillaTemplate;
    // An empty name is treated like a template that can't be found: the error is logged and no
    // board appears.
    const Object* board = name.empty() ? nullptr : FindTemplate(name);
    if (!board) return VorlaCore::LogError("The templates of the board '" + GetObject().Name() + "' are missing");
    Clone(*board, {.parent = &GetObject()}).SetLocalPosition(Vec3(0));
}

void InGameAdPlacement::OnWake() {
    GetObject().SetTag(k_tag);
    auto& picture = GetObject().Add<BillboardPicture>();
    m_textureComponent = &picture;
    picture.m_channel = m_channelName;
    picture.m_tags = m_channelTags;
    picture.m_isStatic = m_staticContent;
    picture.m_allowsImages = m_allowImages;
    picture.m_allowsVideos = m_allowVideos;
    picture.m_allowsLogos = m_allowLogos;
    picture.m_mayShrink = m_allowShrinkToFit;
    picture.m_isInteractive = false;
    if (m_fallbackTimeout > 0) picture.m_fallbackTimeout = m_fallbackTimeout;
    if (!m_fallbackMedia.empty()) picture.m_fallbackMedia = m_fallbackMedia;

    m_statsComponent = &GetObject().AddDisabled<BillboardStatistics>();
    const bool isWatched = VorlaBillboards::Exists() && VorlaBillboards::Get()->GetAnzuDebuggerState();
    // Reads the state as it is now. Later changes come through the listener that OnEnable adds.
    m_statsComponent->SetEnabled(isWatched);
    Game::OnLevelLoaded().Add(this, [this](bool) { KeepDistance(); });
}

void InGameAdPlacement::OnEnable() {
    if (!VorlaBillboards::Exists()) return;
    VorlaBillboards& billboards = *VorlaBillboards::Get();
    m_debuggerToggled =
        billboards.AnzuDebuggerToggled.Add(this, [this](bool isOn) { m_statsComponent->SetEnabled(isOn); });
    m_reinitialized = billboards.AnzuReinitialized.Add(this, [this] { m_textureComponent->SetEnabled(true); });
}
void InGameAdPlacement::OnDisable() {
    if (!VorlaBillboards::Exists()) return;
    VorlaBillboards::Get()->AnzuDebuggerToggled.Remove(m_debuggerToggled);
    VorlaBillboards::Get()->AnzuReinitialized.Remove(m_reinitialized);
}

void InGameAdPlacement::KeepDistance() {
    constexpr float k_reach = 5;
    constexpr std::array k_fixed{"Startline", "FinishLine", "Checkpoint"};
    if (std::ranges::count(k_fixed, m_channelName) > 0 || !m_rootObject) return;
    // Those already gone count, too, or only one of two would go.
    const Vec3 here = GetObject().Position();
    for (const Object* other : GetWorld().FindByTag(k_tag, Inactive::Include)) {
        // The distance is measured in all three axes, and exactly 5 m still counts as near. The
        // other face's channel isn't looked at, so a face at a checkpoint stays itself but makes
        // an ordinary one beside it go.
        if (other == &GetObject() || glm::distance(other->Position(), here) > k_reach) continue;
        return m_rootObject->SetActive(false);
    }
}
