/*
 * Leads a window from Open to its answer. Close only notes the outcome and the time; OnFrame then
 * lets the way out play, and End hands over the answer and destroys the window. The times are real
 * seconds, so the window also works while the game stands still. A negative m_closedAt means that
 * it is still open.
 */
#include "phone/PhoneWindow.h"

#include "engine/animation/Animator.h"
#include "engine/audio/Audio.h"
#include "engine/base/Log.h"
#include "engine/scene/Template.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/ScreenFile.h"

COMPONENT(PhoneWindow)
COMPONENT(PhoneKey)

namespace {

// Calls SetElementKind while the program's globals are set up; the variable is only there for
// that.
[[maybe_unused]] const bool g_registered = (SetElementKind("phonekey", {"PhoneKey"}), true);

constexpr double k_longestExit = 0.5;  // s; whoever asked waits no longer for an animation
// Seconds. Who presses before has pressed a key of the game twice; he would pay, or allow what he hasn't read.
constexpr double k_arrival = 0.5;

}  // namespace

PhoneWindow* PhoneWindow::Open(const PhoneQuestion& question, std::function<void(const Outcome&)> onAnswer) {
    Object* file = FindTemplate(question.window);
    if (file && !file->Find<PhoneWindow>()) LogError("'" + question.window + "' is no window of the phone");
    if (!file || !file->Find<PhoneWindow>()) {
        // Here the answer comes before Open returns, otherwise it comes frames later.
        if (onAnswer) onAnswer({.result = PhoneResult::Cancel});
        return nullptr;
    }
    auto& window = *Clone(*file).Find<PhoneWindow>();
    window.GetWorld().KeepAcrossScenes(window.GetObject());
    window.m_onAnswer = std::move(onAnswer);
    for (const auto& [element, text] : question.texts) window.SetText(element, text);
    // Last, so that it can change what the texts above have set.
    if (question.prepare) question.prepare(window);
    return &window;
}

void PhoneWindow::SetText(std::string_view element, std::string text) {
    Object* object = GetObject().FindInTree(element);
    UIText* words = object ? object->FindInChildren<UIText>() : nullptr;
    if (words)
        words->SetText(std::move(text));
    else
        LogError("'" + GetObject().Name() + "' has no text '" + std::string(element) + "'");
}

void PhoneWindow::OnWake() {
    m_openedAt = GetWorld().Time().real;
    if (auto* animator = GetObject().Find<Animator>()) animator->SetTrigger("TransitionIn");
    SilenceGame(true);
    if (!m_takesAll) return;
    auto& hands = GetObject().Add<EventSystem>();
    // Close is virtual, so a window such as PhoneAdvert decides itself what back does.
    hands.m_onBack = [this] { Close("cancel"); };
    hands.TakeAll();
    hands.SetMainKey(m_mainKey.Get());
}

void PhoneWindow::SilenceGame(bool isSilent) const {
    Audio* audio = m_silencesGame ? GetWorld().ServiceIfMade<Audio>() : nullptr;
    if (audio) audio->SetAsleep(isSilent);
}

void PhoneWindow::Close(std::string outcome) {
    // Later calls must not replace the outcome or start the half second anew.
    if (m_closedAt >= 0) return;
    m_closedAt = GetWorld().Time().real;
    m_outcome = std::move(outcome);
    if (auto* animator = GetObject().Find<Animator>()) animator->SetTrigger("TransitionOut");
}

// Opened at 10 s, its keys work from 10.5 s on.
bool PhoneWindow::HasArrived() const { return GetWorld().Time().real - m_openedAt >= k_arrival; }

void PhoneWindow::OnFrame() {
    const double now = GetWorld().Time().real;
    if (m_closesAfter > 0 && now - m_openedAt >= m_closesAfter) Close("cancel");
    if (m_closedAt < 0) return;
    const auto* animator = GetObject().Find<Animator>();
    // A waiting trigger means that the way out hasn't begun; without that check, IsFinished could
    // still speak of the animation before it.
    const bool isMoving = animator && (animator->HasWaitingTrigger() || !animator->IsFinished());
    if (!isMoving || now - m_closedAt >= k_longestExit) End();
}

void PhoneWindow::OnPause(bool isPaused) {
    if (!isPaused) SilenceGame(true);  // coming back woke it
}

void PhoneWindow::End() {
    SilenceGame(false);
    // In the next frame, when the game has its hands back.
    GetWorld().Service<Phone>().After(0, [onAnswer = std::move(m_onAnswer), outcome = ReadOutcome(m_outcome)] {
        if (onAnswer) onAnswer(outcome);
    });
    // The answer and its receiver have been moved or copied out above, so they outlive the window.
    Destroy(&GetObject());
}

void PhoneKey::OnPointerDown(PointerEvent& event) {
    const auto* window = GetObject().FindInParents<PhoneWindow>();
    if (!window || window->HasArrived()) UIButton::OnPointerDown(event);  // else Return would find it chosen
}

void PhoneKey::OnPointerClick(PointerEvent& event) {
    auto* window = GetObject().FindInParents<PhoneWindow>();
    if (!IsRunning() || !IsInteractable() || (window && !window->HasArrived())) return;
    UIButton::OnPointerClick(event);
    // The button's own handlers have run by now, so they still find the window open.
    if (window && !m_answer.empty()) window->Close(m_answer);
}
