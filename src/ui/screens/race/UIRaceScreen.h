#pragma once

#include "ui/framework/VorlaRapidActionButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"
#include "ui/screens/race/InputRecording.h"

class Animator;
class Level;
class TruckController;
class UIGhostLabel;
class UIImage;

// What a player sees and presses while driving. The one place where fingers
// reach the truck: the pedals' state is written to it every frame, and the
// first press starts the race.
class UIRaceScreen : public VorlaScreenBase {
public:
    static std::string TimeAsString(float seconds);  // 75.456 is "1:15.46"

    void Open() override;
    void OnBackButton() override;
    bool RapidActionStart(RapidActionType action, const std::string& custom, Object* source) override;
    void RapidActionEnd(RapidActionType action, const std::string& custom, Object* source) override;
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnWillTransitionOut() override;
    void OnFrame() override;
    void OnFocus(bool hasFocus) override;

    void StartRace();
    void UseTurbo();

    // --- For developers: the next run is recorded until the player leaves the screen, or
    // driven by the recording of this stage and truck. False when that can't be.
    static bool RecordInput(bool isOn);
    static bool PlaybackInput(bool isOn);
    static bool IsRecordingInput();
    static bool IsPlayingInput();

    Ref<UIImage> m_fuelBar, m_turboBar;
    Colour m_fuelFullColour{0, 1, 0, 1}, m_fuelEmptyColour{1, 0, 0, 1};
    Ref<VorlaRapidActionButton> m_turbo, m_gas, m_brake;
    Ref<VorlaAnimatedUI> m_turboAnimator;
    Ref<Animator> m_checkpointUIAnimator;
    Ref<VorlaText> m_turboCountText, m_distanceText, m_timeText, m_pbScoreText;
    Ref<VorlaText> m_playbackText;  // in place of the pedals while a recording drives
    Ref<UIGhostLabel> m_ghostLabel;
    Ref<Object> m_testDriveLabel;
    float m_raceCanStart = 0;  // s of real time since the program's start
    FIELDS_AFTER(VorlaScreenBase, m_fuelBar, m_turboBar, m_fuelFullColour, m_fuelEmptyColour, m_turbo, m_gas, m_brake,
                 m_turboAnimator, m_checkpointUIAnimator, m_turboCountText, m_distanceText, m_timeText, m_pbScoreText,
                 m_playbackText, m_ghostLabel, m_testDriveLabel, m_raceCanStart)
    MARKS({"m_testDriveLabel", FieldMark::Optional})

protected:
    virtual void UpdateText(const Level& level);

private:
    static UIRaceScreen* Current();  // null while it isn't open
    void LoadRecording();
    void PlayRecording(const TruckController& truck);
    void NoteInput();
    float SecondsSinceStart() const;

    void Hold(RapidActionType action, bool isHeld);
    Routine TakeHeldPedals();
    Routine WaitForRelease();
    void PassInputOn(Level& level, TruckController& truck);
    void ShowPedals(bool areShown);
    void ShowGhost();
    void ShowFuel(const TruckController& truck);
    void ShowBoost(const TruckController* truck);
    void OnBoostUsed();
    bool CanPause() const;

    bool m_gasButton = false, m_brakeButton = false;
    bool m_waitsForRelease = false;
    bool m_hasRunOutOfFuel = false;  // its overlay is shown
    bool m_isBoosting = false;       // until the turbo button reports that the boost is used
    int m_numBoostsAllowed = 0;      // left in this run

    InputRecording m_recording;
    bool m_notedGas = false, m_notedBrake = false;
    double m_raceStartTime = 0;  // game time; 0 before the start
};
