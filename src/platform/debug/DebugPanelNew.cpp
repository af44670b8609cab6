/*
 * Keeps a sorted list of sections and shows them as buttons cloned from a template. OnToggleMenu
 * flips the visible state and passes it to OnShow, which makes missing buttons, shows or hides the
 * parts and tells the listeners. The interface parts are references that may be unset, and each is
 * tested before use.
 */
#include "platform/debug/DebugPanelNew.h"

#include "engine/scene/World.h"
#include "foundation/PerRun.h"

COMPONENT(DebugPanelNew)

static constexpr PerRun<Multicast<bool>, DebugPanelNew> g_newVisibilityChanged{};

void DebugPanelNew::OnWake() {
    SetInstance();
    SetEnabled(false);
}

void DebugPanelNew::RegisterSection(const std::string& name, int32_t priority, ContructUICallback callback) {
    if (!Exists()) return;
    auto& sections = Get()->m_debugSections;
    sections.push_back({.m_name = name, .m_priority = priority, .m_root = {}, .m_callback = std::move(callback)});
    DebugPanel::Sort(sections, Get()->m_sortOrder, &DebugSection::m_priority, &DebugSection::m_name);
}

void DebugPanelNew::UnregisterSection(const std::string& name) {
    if (!Exists()) return;
    auto& sections = Get()->m_debugSections;
    const auto found = std::ranges::find(sections, name, &DebugSection::m_name);
    if (found != sections.end()) sections.erase(found);
}

bool DebugPanelNew::IsOpen() { return Exists() && Get()->m_isVisible; }
Multicast<bool>& DebugPanelNew::VisibilityChanged() { return *g_newVisibilityChanged; }

void DebugPanelNew::OnToggleMenu() {
    // Changed before OnShow, so that listeners asking IsOpen get the new state.
    m_isVisible = !m_isVisible;
    OnShow(m_isVisible);
}

void DebugPanelNew::OnShow(bool show) {
    // Buttons are made only on opening, so a section registered while the panel is open waits for
    // the next time.
    if (show) MakeButtons();
    if (m_mainButton) {
        // The main button only becomes transparent and its object stays active, unlike the panel,
        // which is switched off.
        if (auto* image = m_mainButton->Find<UIImage>()) image->SetAlpha(show ? 1.0f : 0.0f);
    }
    if (m_mainButtonText) m_mainButtonText->SetAlpha(show ? 1.0f : 0.0f);
    if (m_panel) m_panel->GetObject().SetActive(show);
    VisibilityChanged()(show);
}

void DebugPanelNew::Show(bool show) {
    if (!m_isVisible) return;
    m_isVisible = show;
    VisibilityChanged()(show);
}

void DebugPanelNew::MakeButtons() {
    if (!m_scrollContent || !m_buttonTemplate) return;
    for (DebugSection& section : m_debugSections) {
        // Keeps its button from an earlier opening; otherwise each opening would add another.
        if (section.m_root) continue;
        Object& button = Clone(*m_buttonTemplate, {.parent = m_scrollContent.Get()});
        button.SetName(section.m_name);
        // The template itself may be inactive, and its clone must be seen all the same.
        button.SetActive(true);
        button.SetLocalScale(m_buttonTemplate->LocalScale());
        if (auto* text = button.FindInChildren<UIText>()) text->SetText(section.m_name);
        section.m_root = &button;
    }
}
