/*
 * Draws the sliding developers' panel and keeps its list of sections. DEBUG_SECTION statics put
 * managers in a list for the whole program; once the boot event has come, drawing the panel looks
 * for them in the world and adds or drops their sections. Draw is handed to DebugGui as a
 * callback; it moves the slide, draws the sections and then the buttons. Opening and closing both
 * go through SetVisible, which also switches the game's event system and tells the listeners.
 * Without a panel, registering does nothing and the style calls give defaults.
 */
#include "platform/debug/DebugPanel.h"

#include <algorithm>
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/render/Gfx.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/PerRun.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(DebugPanel)

namespace {

constexpr int32_t k_narrowest = 400, k_widest = 8000;  // units; the way back must stay in sight

constexpr PerRun<Multicast<bool>, struct VisibilityChangedTag> g_visibilityChanged{};

std::vector<DebugPanel::Manager>& Managers() {
    // Made at first use, since the statics of other files add to it, and not destroyed, so that
    // section callbacks can keep a reference to it.
    static auto& managers = *new std::vector<DebugPanel::Manager>;
    return managers;
}

}  // namespace

bool DebugPanel::Add(Manager manager) {
    Managers().push_back(std::move(manager));
    // The value only serves to initialise the static that DEBUG_SECTION declares.
    return true;
}

void DebugPanel::OnWake() {
    SetInstance();
    SetEnabled(false);  // until somebody asks to see it
    SubscribeTo(*this, BootCodes::BOOT_DebugPanelInitialized, [this] { m_isAnnounced = true; });
}

void DebugPanel::OnStart() {
    m_eventSystem = EventSystem::Current();
    GetWorld().Service<DebugGui>().OnDraw(*this, [this] { Draw(); });
}

// --- Sections

void DebugPanel::RegisterSection(const std::string& sName, int32_t nPriority, RenderDebugGUI callback) {
    if (!Exists()) return;
    DebugPanel& panel = *Get();
    auto& sections = panel.m_debugSections;
    sections.push_back({nPriority, sName, std::move(callback)});
    // Sorted anew after each addition. The sort is stable, so with InitOrder, where no section
    // comes before another, they stay as they were registered.
    Sort(sections, panel.m_sortOrder, &DebugSection::priority, &DebugSection::sName);
}

void DebugPanel::UnregisterSection(const std::string& sName) {
    if (!Exists()) return;
    auto& sections = Get()->m_debugSections;
    const auto found = std::ranges::find(sections, sName, &DebugSection::sName);
    if (found != sections.end()) sections.erase(found);
}

void DebugPanel::FollowManagers() {
    const std::vector<Manager>& all = Managers();
    // Entry i here belongs to entry i of the whole list, which may have grown since the last call.
    m_managers.resize(all.size());
    for (size_t i = 0; i < all.size(); ++i) {
        Shown& shown = m_managers[i];
        if (shown.manager) continue;
        // The manager is gone but its section is still listed. It is dropped before the search, so
        // a successor gets a new section and there are never two for one manager entry.
        if (shown.hasSection) UnregisterSection(all[i].name);
        shown.manager = all[i].find(GetWorld());
        shown.hasSection = static_cast<bool>(shown.manager);
        if (!shown.hasSection) continue;
        // Captures the list and an index, not the entry itself, whose address changes when the
        // vector grows. The manager is tested again at each drawing, as it may have gone since.
        RegisterSection(all[i].name, all[i].priority, [&all, i, manager = shown.manager] {
            if (manager) all[i].draw(*manager);
        });
    }
}

// --- Open and closed

bool DebugPanel::IsOpen() { return Exists() && Get()->m_isVisible; }

void DebugPanel::Close() {
    if (IsOpen()) Get()->SetVisible(false);
}

Multicast<bool>& DebugPanel::VisibilityChanged() { return *g_visibilityChanged; }

void DebugPanel::SetVisible(bool isVisible) {
    // Set first: CoverGame reads it, and listeners that ask IsOpen must get the new state.
    m_isVisible = isVisible;
    CoverGame();
    VisibilityChanged()(isVisible);
}

// What lies below an open panel can't be pressed.
void DebugPanel::CoverGame() {
    if (!m_eventSystem) m_eventSystem = EventSystem::Current();
    if (m_eventSystem) m_eventSystem->GetObject().SetActive(!m_isVisible);
}

bool DebugPanel::Press(const std::string& control) { return GetWorld().Service<DebugGui>().Press(control); }

// --- Drawing

void DebugPanel::Draw() {
    auto& gui = GetWorld().Service<DebugGui>();
    // On a screen 2048 wide, with m_screenWidth at 1024, everything is drawn at scale 2. At 512 it
    // would be 0.5, which m_onlyScaleForBiggerScreens turns into 1.
    const float widening = static_cast<float>(Gfx::ScreenWidth()) / static_cast<float>(m_screenWidth);
    gui.SetScale(m_scaleDebugPanel && (!m_onlyScaleForBiggerScreens || widening > 1) ? widening : 1);
    const Vec2 size = gui.Size();

    const float way = m_transitionSpeed * static_cast<float>(GetWorld().Time().realDelta);
    // At speed 3 a frame of 0.1 seconds moves the panel by 0.3. Closing runs the same way back, so
    // the sections are still drawn until it reaches 0.
    m_transitionScale = std::clamp(m_transitionScale + (m_isVisible ? way : -way), 0.0f, 1.0f);
    if (m_transitionScale > 0) DrawSections(gui, size);

    const Rect middle{m_xPosition * size.x - m_buttonSize.x / 2, 0, m_buttonSize.x, m_buttonSize.y};
    const auto at = [&](float x) { return Rect{x, 0, m_buttonSize.x, m_buttonSize.y}; };
    if (m_isVisible) {
        if (!m_eventSystem) CoverGame();  // it was still loading
        if (gui.ButtonAt(middle, "Close Debug", m_debugSkin.closeButton)) Close();
        // Fewer units across the screen make each one larger. From 1024 the presses give 768, 576,
        // 432 and then 400, the lower limit. It shows only while m_scaleDebugPanel is on.
        if (gui.ButtonAt(at(0), "Chunkier", m_debugSkin.closeButton))
            m_screenWidth = std::max(m_screenWidth * 3 / 4, k_narrowest);
        if (gui.ButtonAt(at(size.x - m_buttonSize.x), "Slimmer", m_debugSkin.closeButton))
            m_screenWidth = std::min(m_screenWidth * 4 / 3, k_widest);
    } else if (m_shouldDebugButtonBeVisible ? gui.ButtonAt(middle, "Open Debug", m_debugSkin.topOpenButton)
                                            : gui.HiddenButtonAt(middle, "Open Debug")) {
        SetVisible(true);
    }
}

void DebugPanel::DrawSections(DebugGui& gui, Vec2 size) {
    // Comes before the loop because it changes the list of sections. Managers are therefore looked
    // for only while some of the panel is showing.
    if (m_isAnnounced) FollowManagers();
    gui.BeginArea({0, 0, size.x, std::max(m_transitionScale * size.y, 1.0f)}, m_debugSkin.background);
    gui.Space(1.25f * m_buttonSize.y);
    gui.BeginScroll("sections", 0);
    for (size_t i = 0; i < m_debugSections.size(); ++i) {  // what is drawn may add and remove sections
        if (!BeginEntry(gui, m_debugSections[i].sName, m_debugSections[i].bOpened)) continue;
        // A copy, because the callback may remove its own section or make the vector grow, which
        // would destroy the function while it runs.
        const RenderDebugGUI draw = m_debugSections[i].callback;
        gui.Try(draw, [&gui](const std::exception& error) {
            gui.Label("Error in the code! See console!");
            gui.Label(error.what());
            VorlaLoggingController::LogException(error);
        });
        gui.End();
    }
    // The first End closes the scroll, the second the area around it.
    gui.End();
    gui.End();
}

DebugStyle DebugPanel::OpenButtonStyle() { return Exists() ? Get()->m_debugSkin.openButton : DebugStyle(); }
DebugStyle DebugPanel::CloseButtonStyle() { return Exists() ? Get()->m_debugSkin.closeButton : DebugStyle(); }
DebugStyle DebugPanel::TitleStyle() { return Exists() ? Get()->m_debugSkin.title : DebugStyle(); }

bool DebugPanel::BeginEntry(DebugGui& gui, const std::string& title, bool& isOpen) {
    if (!isOpen) {
        isOpen = gui.Button(title, {.style = OpenButtonStyle()});
        if (isOpen && Exists()) Get()->m_newEntry = title;
        return false;  // its content from the next frame on
    }
    // Scrolling waits for this frame, the first in which the opened entry is drawn with its
    // content.
    if (Exists() && Get()->m_newEntry == title) {
        gui.ScrollHere();
        Get()->m_newEntry.clear();
    }
    gui.BeginFrame(CloseButtonStyle());
    // Still returns true after this press: the frame has begun, so the caller must draw its
    // content and call End once more.
    if (gui.Button(title, {.style = TitleStyle()})) isOpen = false;
    return true;
}

std::string DebugPanel::Countdown(TimeSpan left) {
    // 61.9 seconds are shown as 61, and a time already past as 0.
    return FormatSpan(TimeSpan::FromSeconds(std::floor(std::max(left.TotalSeconds(), 0.0))));
}

bool DebugPanel::DebugIntControls(const std::string& label, int32_t& value, int32_t min, int32_t max,
                                  int32_t increment) {
    auto& gui = World::Current().Service<DebugGui>();
    const int32_t before = value;
    gui.BeginRow();
    gui.Label(label);
    if (gui.Button("  -  ")) value -= increment;
    gui.Label(std::to_string(value));
    if (gui.Button("  +  ")) value += increment;
    gui.EndRow();
    // Needs min <= max. Pressing "+" at the maximum is taken back here and reports no change,
    // while a value that came in out of range is corrected and reports one without a press.
    value = std::clamp(value, min, max);
    return value != before;
}
