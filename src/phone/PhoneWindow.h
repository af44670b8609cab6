#pragma once

#include <functional>
#include <string>

#include "engine/ui/UIControls.h"
#include "phone/Phone.h"

// A window of the phone's own: it lies over the running game, also while that
// stands still, and takes every finger and key until it has been answered.
//
//   <canvas class="PhoneWindow" order="950" anim="Sheet">
//     <image at="fill" color="ink/0.5"/>                  what it covers can't be pressed
//     <image name="sheet" at="b 0 -30 680 428" sprite="box30"> …
//       <use part="plainkey" id="payButton" text="@PHONE_PAY" answer="succeed"/>
//
// What a key says as `answer` is the outcome for whoever asked, in the words of
// the phone's script; back means "cancel". Its keys are <phonekey>, since the
// game's buttons obey the game.
class PhoneWindow : public UIComponent {
public:
    // Null, with the error in the log, when its file is missing or broken; then the answer is "cancel".
    static PhoneWindow* Open(const PhoneQuestion& question, std::function<void(const Outcome&)> onAnswer);

    void SetText(std::string_view element, std::string text);
    bool HasArrived() const;                  // before, its keys take no press
    virtual void Close(std::string outcome);  // the first one counts; the answer comes when it is gone

    void OnWake() override;
    void OnFrame() override;
    void OnPause(bool isPaused) override;

    FIELDS_AFTER(UIComponent, m_mainKey, m_takesAll, m_silencesGame, m_closesAfter)
    MARKS({"m_mainKey", FieldMark::Optional})

    Ref<Object> m_mainKey;   // what Return presses; without one an arrow must choose first
    bool m_takesAll = true;  // off: the game goes on under it, and only its keys are its own
    bool m_silencesGame = false;
    float m_closesAfter = 0;  // s, with "cancel"; 0: never by itself

private:
    void SilenceGame(bool isSilent) const;
    void End();

    std::function<void(const Outcome&)> m_onAnswer;
    std::string m_outcome;
    double m_openedAt = 0, m_closedAt = -1;  // real s
};

class PhoneKey : public UIButton {
public:
    std::string m_answer;  // empty: the window stays
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerClick(PointerEvent& event) override;
    FIELDS_AFTER(UIButton, m_answer)
};
