#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/base/Text.h"
#include "engine/ui/DebugGui.h"
#include "engine/ui/EventSystem.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Slides over the game and shows developers a section for every manager. Only
// `./play --debug-panel` makes one; in all other games what is registered here
// is dropped.
//
// A manager gets its section in a file beside it, for as long as there is one:
//
//   DEBUG_SECTION(GiftManager, "Gifts", 90, &GiftManager::RenderDebug)
//
// and draws it anew each frame with DebugGui. What it throws is shown and logged.
class DebugPanel : public VorlaSingleton<DebugPanel> {
public:
    using RenderDebugGUI = std::function<void()>;
    MEMBER_ENUM(SortOrder, Priority, InitOrder, Title)
    struct DebugSection {
        int32_t priority = 0;
        std::string sName;
        RenderDebugGUI callback;
        bool bOpened = false;
    };
    struct DebugSkin {
        DebugStyle topOpenButton, openButton, closeButton, background, title;
        FIELDS(topOpenButton, openButton, closeButton, background, title)
    };

    static void RegisterSection(const std::string& sName, int32_t nPriority, RenderDebugGUI callback);
    static void UnregisterSection(const std::string& sName);  // the first of this name
    static bool IsOpen();
    static void Close();
    static Multicast<bool>& VisibilityChanged();

    // For lists within a section: a closed entry, the frame of an open one, and its title.
    static DebugStyle OpenButtonStyle();
    static DebugStyle CloseButtonStyle();
    static DebugStyle TitleStyle();
    // An entry of such a list. True while it is open; then call gui.End() after its content.
    static bool BeginEntry(DebugGui& gui, const std::string& title, bool& isOpen);
    static std::string Countdown(TimeSpan left);  // whole seconds, not below none
    // "Level  -  3  +". True when it was changed.
    static bool DebugIntControls(const std::string& label, int32_t& value, int32_t min, int32_t max, int32_t increment);

    template <class Section>
    static void Sort(std::vector<Section>& sections, SortOrder order, int32_t Section::*priority,
                     std::string Section::*name) {
        std::ranges::stable_sort(sections, [=](const Section& a, const Section& b) {
            if (order == SortOrder::InitOrder) return false;
            if (order == SortOrder::Priority && a.*priority != b.*priority) return a.*priority < b.*priority;
            return CompareAsPeopleDo(a.*name, b.*name) < 0;
        });
    }
    const std::vector<DebugSection>& Sections() const { return m_debugSections; }

    void OnWake() override;
    void OnStart() override;

    bool m_shouldDebugButtonBeVisible = true;  // else it is only pressable
    Vec2 m_buttonSize{200, 50};
    float m_xPosition = 0.5f;  // of the open button's middle, in widths of the screen
    DebugSkin m_debugSkin;
    float m_transitionSpeed = 3;  // panel heights a second
    bool m_scaleDebugPanel = false;
    int32_t m_screenWidth = 1024;  // in units, when it is scaled
    bool m_onlyScaleForBiggerScreens = true;
    SortOrder m_sortOrder = SortOrder::Priority;
    FIELDS_AFTER(Component, m_shouldDebugButtonBeVisible, m_buttonSize, m_xPosition, m_debugSkin, m_transitionSpeed,
                 m_scaleDebugPanel, m_screenWidth, m_onlyScaleForBiggerScreens, m_sortOrder)
    METHODS(Press)
    bool Press(const std::string& control);  // for programs: a button by its text; false where there is none

    // --- What DEBUG_SECTION does
    struct Manager {
        const char* name;
        int32_t priority;
        Component* (*find)(World&);
        std::function<void(Component&)> draw;
    };
    static bool Add(Manager manager);
    template <class T, class F>
    static bool AddManager(const char* name, int32_t priority, F draw) {
        return Add({name, priority, [](World& world) -> Component* { return world.Find<T>(); },
                    [draw](Component& manager) { std::invoke(draw, static_cast<T&>(manager)); }});
    }

private:
    void Draw();
    void DrawSections(DebugGui& gui, Vec2 size);
    void FollowManagers();
    void SetVisible(bool isVisible);
    void CoverGame();

    std::vector<DebugSection> m_debugSections;
    struct Shown {
        Ref<Component> manager;
        bool hasSection = false;
    };
    std::vector<Shown> m_managers;  // by their place in the list of all
    bool m_isAnnounced = false;     // from then on managers have sections
    bool m_isVisible = false;
    std::string m_newEntry;       // just opened, and perhaps below what is seen
    float m_transitionScale = 0;  // how far it has slid open
    Ref<EventSystem> m_eventSystem;
};

#define DEBUG_SECTION(T, name, priority, draw) DEBUG_SECTION_AT(T, name, priority, draw, __COUNTER__)
#define DEBUG_SECTION_AT(T, name, priority, draw, number) DEBUG_SECTION_NAMED(T, name, priority, draw, number)
#define DEBUG_SECTION_NAMED(T, name, priority, draw, number) \
    [[maybe_unused]] static const bool g_debugSection##number = DebugPanel::AddManager<T>(name, priority, draw);
