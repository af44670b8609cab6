/*
 * Declares the pause menu of a race and the data its opener hands over. The transition methods
 * start and end a fade of the race's time that OnFrame carries out, and the handlers named in
 * METHODS answer the buttons and toggles. The back button counts as resume.
 */
#pragma once

#include <functional>

#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

struct PausePopupData : VorlaPopupData {
    // May be left empty. It is called just before the popup closes through ResumeGame, and so on
    // restart and quit too.
    std::function<void()> OnResume;
    FIELDS_AFTER(VorlaPopupData)
};

// Slows the race to a stop while it opens, and back to speed as it closes.
class UIPausePopup : public VorlaPopupBase<PausePopupData> {
public:
    using Data = PausePopupData;

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnWillTransitionOut() override;
    void OnHasTransitionedOut() override;
    void OnBackButton() override { OnResumeClicked(); }
    void OnFrame() override;

    void OnResumeClicked();
    void OnRestartClicked();
    void OnQuitClicked();
    void OnWatchToEarnRetry();
    void ToggleMusic(bool isOn);
    void ToggleSFX(bool isOn);

    Ref<VorlaButton> m_resumeButton, m_restartButton, m_quitButton;
    Ref<VorlaButton> m_watchToEarnButton;  // stands for restart in a tournament
    Ref<VorlaToggle> m_musicToggle, m_sfxToggle;
    float m_fadeDuration = 0.25f;  // s
    FIELDS_AFTER(VorlaPopupBase, m_resumeButton, m_restartButton, m_watchToEarnButton, m_quitButton, m_musicToggle,
                 m_sfxToggle, m_fadeDuration)
    METHODS(OnResumeClicked, OnRestartClicked, OnQuitClicked, OnWatchToEarnRetry, ToggleMusic, ToggleSFX)

private:
    enum class Fade : uint8_t { None, In, Out };
    void StartFade(Fade fade);
    void EnableButtons(bool areEnabled);
    void ResumeGame();
    void QuitGame();
    void LeaveRecording();  // this run isn't kept

    Fade m_fade = Fade::None;
    // Means something only while m_fade isn't None.
    double m_fadeStart = 0;  // real time
    // True only while RefreshContent sets the toggles, so that their handlers don't take it for a
    // press.
    bool m_ignoreToggles = false;
};
