/*
 * Runs an animator only while something plays. A trigger stores its callback, wakes the animator
 * and passes the name on; OnFrame then watches for the end of the state, waits a little, calls
 * back and puts the animator to sleep. Triggers and parameters go through Setup first, so they
 * work before OnWake too. Waking and sleeping also switch the colour sync of the rect dummies
 * found at setup.
 */
#include "ui/framework/VorlaAnimatedUI.h"

#include "engine/animation/Animator.h"
#include "engine/device/HostInfo.h"
#include "engine/scene/World.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIGraphic.h"
#include "ui/framework/RectTransformDummy.h"

COMPONENT(VorlaAnimatedUI)

void VorlaAnimatedUI::Setup() {
    if (m_isSetup) return;
    m_isSetup = true;
    m_animator = Find<Animator>();
    for (auto* dummy : GetObject().FindAllInChildren<RectTransformDummy>(Inactive::Include)) {
        m_rectDummies.emplace_back(dummy);
    }
    if (const auto* graphic = GetObject().FindInChildren<UIGraphic>(Inactive::Include)) {
        const Canvas* canvas = graphic->FindCanvas();
        // Starts disabled under a disabled canvas, or when the graphic has none.
        SetEnabled(canvas && canvas->IsEnabled());
    }
}

bool VorlaAnimatedUI::HasController() const { return m_animator && m_animator->Controller(); }

void VorlaAnimatedUI::SetController(std::shared_ptr<AnimationController> controller) {
    Setup();
    if (m_animator) m_animator->SetController(std::move(controller));
}

// --- Triggers

void VorlaAnimatedUI::SetTrigger(std::string_view trigger, Callback callback) {
    Setup();
    if (!HasController()) {
        if (callback) callback();
        return;
    }
    // Stored before the trigger goes out; an empty callback replaces the old one as well.
    m_callback = std::move(callback);
    WakeAnimator();
    m_animator->SetTrigger(trigger);
}

void VorlaAnimatedUI::ResetTrigger(std::string_view trigger) {
    Setup();
    if (HasController()) m_animator->ResetTrigger(trigger);
}

void VorlaAnimatedUI::FastForward(std::string_view trigger) {
    Setup();
    if (!HasController()) return;
    m_callback = {};
    WakeAnimator();
    m_animator->FastForward(trigger);
}

void VorlaAnimatedUI::SetInt(std::string_view name, int value) { SetFloat(name, static_cast<float>(value)); }
void VorlaAnimatedUI::SetBool(std::string_view name, bool value) { SetFloat(name, value ? 1.0f : 0.0f); }
void VorlaAnimatedUI::SetFloat(std::string_view name, float value) {
    Setup();
    if (m_animator) m_animator->SetFloat(name, value);
}

// --- Sleep

void VorlaAnimatedUI::WakeAnimator() {
    Setup();
    SetEnabled(true);
    // Cancels a pending sleep even if the animator is already awake; the steps below the check run
    // only on a real waking.
    m_sleepAt = -1;
    if (!m_animator || m_animator->IsEnabled()) return;
    m_animator->SetEnabled(true);
    SyncColours(true);
    if (m_hasTVClips) m_animator->SetBool("IsTV", TheHost().isTv);
}

void VorlaAnimatedUI::SleepAnimator() {
    if (m_animator) m_animator->SetEnabled(false);
    SyncColours(false);
    m_sleepAt = -1;
    SetEnabled(false);
}

void VorlaAnimatedUI::SyncColours(bool isOn) {
    for (const auto& dummy : m_rectDummies) {
        if (dummy) dummy->m_syncColorOnFrame = isOn;
    }
}

void VorlaAnimatedUI::OnFrame() {
    if (!HasController() || !m_animator->IsEnabled()) return;
    if (!m_sleepOnAnimationEnd || !m_animator->IsFinished()) {
        m_sleepAt = -1;
        return;
    }
    const double now = GetWorld().Time().real;
    // A state that ends at 10.0 sets 10.25 here, and frames before that do nothing more; a state
    // that plays again sets it back to -1.
    if (m_sleepAt < 0) m_sleepAt = now + k_minAnimTime;
    if (now < m_sleepAt) return;

    // The copy keeps the running function alive when a SetTrigger inside it replaces m_callback.
    const Callback callback = m_callback;  // it may set another
    if (callback) callback();
    // What the callback has started must not fall asleep before it has played.
    if (m_animator && m_animator->IsFinished()) SleepAnimator();
}
