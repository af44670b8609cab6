#pragma once

#include <string>

#include "engine/scene/Component.h"
#include "foundation/Multicast.h"
#include "phone/BillboardNetwork.h"

// Puts a board into a stage: with posters while there are any to be had, else a plain one.
class VorlaBillboardsTemplateSelector : public Component {
public:
    std::string m_vanillaTemplate, m_anzuTemplate;  // names
    FIELDS_AFTER(Component, m_vanillaTemplate, m_anzuTemplate)
    void OnWake() override;
};

// A face for posters. Two of them closer than 5 m both vanish, unless they
// belong to the start, a checkpoint or the finish.
class InGameAdPlacement : public Component {
public:
    static constexpr const char* k_tag = "Anzu Ad Space";

    Ref<Object> m_rootObject;  // the whole board
    std::string m_channelName, m_channelTags;
    bool m_staticContent = false;
    bool m_allowImages = true, m_allowVideos = true, m_allowLogos = true, m_allowShrinkToFit = true;
    float m_fallbackTimeout = -1;  // s; the library's own unless above 0
    std::string m_fallbackMedia;   // likewise when empty
    FIELDS_AFTER(Component, m_rootObject, m_channelName, m_channelTags, m_staticContent, m_allowImages, m_allowVideos,
                 m_allowLogos, m_allowShrinkToFit, m_fallbackTimeout, m_fallbackMedia)

    void OnWake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    void KeepDistance();

    Ref<BillboardPicture> m_textureComponent;
    Ref<BillboardStatistics> m_statsComponent;
    Multicast<bool>::Id m_debuggerToggled{};
    Multicast<>::Id m_reinitialized{};
};
