#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/ui/UIControls.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/debug/DebugPanel.h"

// The developers' panel once more, of the interface's own buttons: a list of
// sections on a screen of its own. Nothing is registered here yet.
class DebugPanelNew : public VorlaSingleton<DebugPanelNew> {
public:
    using ContructUICallback = std::function<void()>;
    using SortOrder = DebugPanel::SortOrder;
    struct DebugSection {
        std::string m_name;
        int32_t m_priority = 0;
        Ref<Object> m_root;  // its button, once there is one
        bool m_opened = false;
        ContructUICallback m_callback;
    };

    static void RegisterSection(const std::string& name, int32_t priority, ContructUICallback callback);
    static void UnregisterSection(const std::string& name);
    static bool IsOpen();
    static Multicast<bool>& VisibilityChanged();

    void OnToggleMenu();
    void OnShow(bool show);
    void Show(bool show);  // only while it is seen
    void OnItemSelected() {}

    SortOrder m_sortOrder = SortOrder::Priority;
    Ref<UIButton> m_mainButton;
    Ref<UIText> m_mainButtonText;
    Ref<UIImage> m_panel;
    Ref<Object> m_scrollContent, m_buttonTemplate;
    FIELDS_AFTER(Component, m_sortOrder, m_mainButton, m_mainButtonText, m_panel, m_scrollContent, m_buttonTemplate)
    METHODS(OnToggleMenu, OnItemSelected)

    const std::vector<DebugSection>& Sections() const { return m_debugSections; }
    void OnWake() override;

private:
    void MakeButtons();

    std::vector<DebugSection> m_debugSections;
    bool m_isVisible = false;
};
