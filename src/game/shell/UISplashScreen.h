#pragma once

#include "engine/ui/UIComponent.h"
#include "foundation/PerRun.h"

class UIGraphic;
class UIImage;

// How many tasks the start-up takes, so that the bar can show how far it is.
struct SplashScreenData {
    int32_t AssumedBootTaskCount = 0;
    double BeginTime = 0;  // real s. Before that lie the questions about age and data, which wait for the player
    FIELDS(AssumedBootTaskCount)

    // The count of a usual start; once this start is over, its own.
    static constexpr PerRun<SplashScreenData, struct SplashScreenDataTag> Current{};
};

// Covers the screen while the game starts. Prepares what the scene "Main"
// needs, loads it, shows how the start-up gets on, and fades away.
class UISplashScreen : public UIComponent {
public:
    std::string m_sceneName = "Main";
    std::string m_startingVehicle = "MicroTruck";  // the template to load ahead
    Ref<UIImage> m_fillBar;
    Ref<UIGraphic> m_spinner, m_loadingHint;  // never seen
    SplashScreenData m_data;
    FIELDS_AFTER(UIComponent, m_sceneName, m_startingVehicle, m_fillBar, m_spinner, m_loadingHint, m_data)
    MARKS({"m_fillBar", FieldMark::Required})

    void OnWake() override;
    void OnStart() override;
    void OnFrame() override;

private:
    Routine Prepare();
    Routine Load();

    bool m_gameStarted = false;
};

// For a button: opens the platform's test app.
class NavigateVorlaPlatform : public Component {
public:
    void NavigateToScene();
    METHODS(NavigateToScene)
};
