#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "foundation/DelayableScheduler.h"
#include "ui/framework/VorlaScreenBase.h"

// One entry of the table of all screens (assets/screens/screens.xml).
class ScreenResource {
public:
    MEMBER_ENUM(ABGroup, None, A, B, C, D, E)
    struct ScreenResourceAB {
        ABGroup m_abGroup = ABGroup::A;
        std::string m_templatePath;
        FIELDS(m_abGroup, m_templatePath)
    };

    std::string TemplatePath() const;  // empty: nothing is built yet that could be shown

    std::string m_id;                      // the name that it stands for
    std::string m_templatePath;            // empty: the same as the id
    std::string m_wideScreenTemplatePath;  // for screens of 2.16 to 1 and longer
    bool m_prewarm = false;                // made at the start
    bool m_isBuilt = true;                 // without a template yet: counts as closed at once, unless …
    std::string m_standIn;                 // … this one is opened in its place
    bool m_enableABTesting = false;
    std::vector<ScreenResourceAB> m_abTests;
    FIELDS(m_isBuilt, m_standIn, m_id, m_templatePath, m_wideScreenTemplatePath, m_prewarm, m_enableABTesting,
           m_abTests)

private:
    friend class VorlaScreenManager;
    Ref<VorlaScreenBase> m_instance;
    bool m_loadRequested = false;
};

// Shows screens, popups and overlays. Nobody calls it to do so: it hears the
// commands of VorlaUIEventCode on the bus and carries them out inside that
// call, so that they nest: what opens may send the next one.
//
// There is no stack of screens: each remembers from where it was entered. Each
// is made once, when it is first wanted or ahead of that, and then kept.
class VorlaScreenManager : public EventSubscriber {
public:
    static constexpr float k_iPhoneXScreenAspectRatio = 2.16f;
    static constexpr int k_maxImmediateLoads = 5;
    static constexpr int k_minPopupSorting = 5;  // canvas order

    static void OpenPopup(PopupNames popup);
    template <class T>
    requires std::derived_from<T, VorlaPopupData>
    static void OpenPopup(PopupNames popup, T data) { OpenPopupWith(popup, Payload(std::move(data))); }
    static void RefreshTopBar();  // after whatever changed a balance

    // For popups that the player didn't ask for, such as new terms: they never cover a race.
    // `open` runs once a menu is on screen without any popup, one each time. Only there
    // ask whether it is still wanted.
    static void WhenInMenu(std::function<void()> open);
    static bool IsAnyWaitingForMenu();
    // An advert, a payment or a loading screen is in front of the game, whose answer is still to come.
    bool IsPlayerElsewhere() const;

    VorlaScreenBase* CurrentScreen() const { return m_currentScreen.Get(); }
    // Also true while one is still loading, ahead of time or to be opened.
    bool IsPopupOpen(PopupNames popup) const;
    bool IsOverlayOpen(OverlayNames overlay) const;
    bool IsAnyPopupOpen() const;
    VorlaScreenBase* FindScreen(EnumValue name) const;  // of any of the three kinds; null until it is made

    static bool IsIPhoneX();
    static ScreenResource::ABGroup ABTestingGroup();
    static void SetABTestingGroup(ScreenResource::ABGroup group);  // kept for this run
    bool IsTestingIPhoneXSafeAreas() const { return m_testIPhoneXSafeArea; }
    static bool IsInMarketingMode() { return false; }

    // For the start-up list: makes what is wanted at once.
    DelayableScheduler::TaskQueue CreatePreloadTasks();

    void DisplaySettings();
    void RaycastPopupSortingOrder(VorlaScreenBase& popup);

    // --- All names in one row: screens, popups, overlays
    static int EnumToResourceIndex(ScreenNames name);
    static int EnumToResourceIndex(PopupNames name);
    static int EnumToResourceIndex(OverlayNames name);
    static EnumValue ResourceIndexToEnum(int index);

    void OnWake() override;
    void OnStart() override;
    void OnFrame() override;

    FIELDS_AFTER(EventSubscriber, m_screens, m_popups, m_overlays, m_maxActiveLoads, m_testIPhoneXSafeArea,
                 m_iPhoneXSafeArea)

    std::vector<ScreenResource> m_screens, m_popups, m_overlays;
    int m_maxActiveLoads = k_maxImmediateLoads;
    bool m_testIPhoneXSafeArea = false;  // pretends a notch
    Ref<Object> m_iPhoneXSafeArea;       // seen then

protected:
    void Subscribe() override;
    virtual void OnScreenCreated(VorlaScreenBase&) {}

private:
    struct ScreenResourceRequest {
        std::string m_path = {};
        int m_resourceIndex = -1;
        bool m_openOnLoad = false;
        Value m_payload = {};
        bool m_isForward = true;
        bool m_isImmediate = false;
        int64_t m_startFrame = 0;  // it arrives in a later one
        bool m_isTask = false;     // of the start-up list, which loads it in its own time
    };

    static void OpenPopupWith(PopupNames popup, const Value& payload);

    // Commands
    void OnGoToScreen(const Value& parameter);
    void OnOpenPopup(const Value& parameter);
    void OnClosePopup(const Value& parameter);
    void OnBack();
    void OnRaycastAndBack();
    void OnScreenOpened(const Value& parameter);
    void OnOpenOverlay(const Value& parameter);
    void OnCloseOverlay(const Value& parameter);
    void OnCloseUnusedOverlays(const Value& parameter);
    void OnPrewarm(const Value& parameter);
    void OnRefreshContent(const Value& parameter);

    void GoToScreen(ScreenNames target, bool isForward, const Value& payload);
    void RememberSource(VorlaScreenBase& screen) const;
    void CheckForScreenCollision(VorlaScreenBase& screen);
    bool IsInQuietMenu() const;
    void CloseElement(int resourceIndex);
    void CheckForPendingOpen(int resourceIndex);

    // Loading
    void Initialize();
    void Init(std::vector<ScreenResource>& resources);
    const ScreenResource* LookUp(int index) const;
    ScreenResource* FindScreenResource(int index);  // null, and an error, when the table lacks it
    bool Request(int index, ScreenResourceRequest request);
    void AddToLoadingQueue(ScreenResourceRequest request);
    bool LoadNextAsync();
    void ProcessLoadingQueues();
    void TemplateLoaded(const ScreenResourceRequest& request);
    void StayOnScreen();
    Routine PreloadAsync();

    void FollowMainKey();

    Ref<VorlaScreenBase> m_currentScreen;
    bool m_collisionSwitch = true;
    std::vector<ScreenResource*> m_byIndex;  // the three tables in one row; null where an entry is missing
    std::vector<ScreenResourceRequest> m_awaitingLoadQueue, m_loadingQueue;
    double m_nextMainKey = 0;  // real time
};
