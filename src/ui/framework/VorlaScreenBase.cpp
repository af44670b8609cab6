/*
 * Carries one screen, popup or overlay through waking, opening, closing and leading elsewhere.
 * Open and Close flip m_isOpen, call the first hook and start an animation whose end calls the
 * second hook; the hooks pass each step on to the registered listeners. Commands to other screens
 * go out through the global EventRouter, and ScreenOpened announces a full screen as the current
 * one. A new instance starts with m_isOpen true and m_hasCalledOpen false, and several conditions
 * depend on that pair to tell it from one that was opened before.
 */
#include "ui/framework/VorlaScreenBase.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/Masks.h"
#include "engine/ui/RectTransform.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaRapidActionButton.h"
#include "ui/framework/VorlaText.h"

COMPONENT(VorlaScreenBase)
COMPONENT(VorlaPopup)

// --- Life

void VorlaScreenBase::OnWake() {
    m_animManager = Find<VorlaAnimatedUI>();
    m_canvasGroup = Find<class CanvasGroup>();
    if (m_animManager) {
        m_animManager->UseStyle(m_animationType.Value(), m_customController);
        m_animManager->SleepAnimator();
    }
    if (m_canvases.empty()) FindCanvases();
    for (RectMask* mask : GetObject().FindAllInChildren<RectMask>()) m_rectMasks.emplace_back(mask);
    // Pedals that are still inactive are collected too, because HasKeysForPedals counts those that
    // have yet to appear.
    for (auto* pedal : GetObject().FindAllInChildren<VorlaRapidActionButton>(Inactive::Include))
        m_pedals.emplace_back(pedal);
}

// One that stands in a scene opens by itself; the manager has opened or closed its own by now.
void VorlaScreenBase::OnStart() {
    // A new instance has m_isOpen true and m_hasCalledOpen false, so this lets through only one on
    // which neither Open nor Close has run.
    if (!m_isOpen || m_hasCalledOpen) return;
    RefreshContent({});
    OpenImmediate(true);
}

void VorlaScreenBase::FindCanvases() {
    m_canvases.clear();
    for (Canvas* canvas : GetObject().FindAllInChildren<Canvas>(Inactive::Include)) m_canvases.emplace_back(canvas);
}

void VorlaScreenBase::EnableCanvas(bool state) {
    for (const Ref<Canvas>& canvas : m_canvases) {
        if (canvas) canvas->SetEnabled(state);
    }
    // The component is switched together with its canvases, so a hidden screen is a disabled one
    // as well.
    SetEnabled(state);
}

// The remembered screen wins. If the source is an object without a name the answer is None, which
// sends the caller to SourceObj; the fallback from the template counts only when nothing was
// remembered.
ScreenNames VorlaScreenBase::Source() const {
    if (m_source != ScreenNames::None) return m_source;
    return m_sourceObj ? ScreenNames::None : m_backButtonFallback.Value();
}

// Asks for each pedal whether it could be used where it stands. Its canvas must be shown and
// active, and a ray cast at the middle of the pedal must meet the pedal itself or a direct child
// of it. Something else on top means it is covered.
bool VorlaScreenBase::HasKeysForPedals() const {
    return std::ranges::any_of(m_pedals, [](const Ref<VorlaRapidActionButton>& pedal) {
        if (!pedal) return false;
        const Object& object = pedal->GetObject();
        const auto* canvas = object.FindInParents<Canvas>();
        if (!canvas || !canvas->IsShown() || !canvas->GetObject().IsActiveInHierarchy()) return false;
        const Object* top = EventSystem::Raycast(pedal->GetRectTransform().ScreenRect().Centre()).object.Get();
        // When the ray meets nothing, only a pedal that is itself inactive counts: it is on its
        // way and nothing covers its place.
        return top ? top == &object || top->Parent() == &object : !object.IsActive();
    });
}

// --- Opening and closing

void VorlaScreenBase::Open() {
    // The second half lets the first opening through, since a new instance already has m_isOpen
    // true. On a screen that is open and was opened before, only the flicker below is left to do.
    if (!m_isOpen || !m_hasCalledOpen) {
        m_hasCalledOpen = m_isOpen = true;
        EventSystem* events = EventSystem::Current();
        // A popup remembers what the player had selected, to give it back after closing. The main
        // key is not remembered, since that is chosen for the player and not by him.
        if (m_isPopup && events) m_keyBefore = events->Selected() == events->MainKey() ? nullptr : events->Selected();
        if (!m_isOverlay && events) events->ForgetHeldKeys();
        if (!m_isPopup && !m_isOverlay && events) events->Select(nullptr);  // the bars stay, with the key that led here
        if (m_canvasGroup) m_canvasGroup->SetBlocksRays(true);
        // Sent before the hooks, so that the manager already has this screen as the current one
        // when OnWillTransitionIn runs.
        if (!m_isPopup && !m_isOverlay) EventRouter::Global().RouteEvent(VorlaUIEventCode::ScreenOpened, this);
        OnWillTransitionIn();
        if (m_animManager) {
            // Clears a closing that was asked for but not yet taken up, so that it can't follow
            // straight after the opening. Close does the same the other way round.
            m_animManager->ResetTrigger(k_transitionOut);
            m_animManager->SetTrigger(k_transitionIn, [this] { OnHasTransitionedIn(); });
        }
        EnableCanvas(true);
        RefreshOverlays(false);
    }
    // Stands outside the block above, so an overlay, or a screen with m_flickerCanvases, is
    // switched off and on even if it was open already.
    if (m_flickerCanvases || m_isOverlay) {
        EnableCanvas(false);
        EnableCanvas(true);
    }
}

void VorlaScreenBase::Close() {
    if (!m_isOpen) return;
    // Cleared before the hooks run, so a listener that calls Close again returns at the first
    // line.
    m_isOpen = false;
    OnWillTransitionOut();
    if (m_canvasGroup) m_canvasGroup->SetBlocksRays(false);
    if (!m_animManager) return;
    m_animManager->ResetTrigger(k_transitionIn);
    m_animManager->SetTrigger(k_transitionOut, [this] { OnHasTransitionedOut(); });
}

// With callbacks both hooks run at once and no animation is played. Without them no hook runs, and
// for a popup or overlay m_hasCalledOpen stays as it was, so a later Open can still do the whole
// opening.
void VorlaScreenBase::OpenImmediate(bool transitionCallbacks) {
    // The screen that opens itself in OnStart comes with m_isOpen true and callbacks wanted, so it
    // skips this part: its canvases are as the template left them.
    if (!m_isOpen || !transitionCallbacks) {
        m_isOpen = true;
        if (m_canvasGroup) m_canvasGroup->SetAlpha(1);
        EnableCanvas(true);
    }
    if (!m_isPopup && !m_isOverlay) {
        m_hasCalledOpen = true;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ScreenOpened, this);
    }
    RefreshOverlays(true);
    if (!transitionCallbacks) return;
    m_hasCalledOpen = true;
    OnWillTransitionIn();
    OnHasTransitionedIn();
}

// Hides the canvases first and then goes the normal way of closing, hooks included. A screen that
// was only prepared passes through here too, because its m_isOpen is true from the start.
void VorlaScreenBase::CloseImmediate(bool) {
    EnableCanvas(false);
    Close();
}

// --- Those who listen

template <class F>
void VorlaScreenBase::EachListener(const F& call) {
    // Working on a copy means that one who registers during the round is first called in the next,
    // and one who deregisters may still be called in this one.
    const std::vector<Ref<ScreenTransitionListener>> listeners = m_listeners;  // panels come and go in their hooks
    for (const auto& listener : listeners) {
        if (listener) call(*listener);
    }
}

void VorlaScreenBase::Register(ScreenTransitionListener* listener) {
    if (std::ranges::find(m_listeners, Ref<ScreenTransitionListener>(listener)) == m_listeners.end())
        m_listeners.emplace_back(listener);
}

void VorlaScreenBase::Deregister(ScreenTransitionListener* listener) {
    // Also drops references whose object is gone, so the list does not fill up with empty entries.
    std::erase_if(m_listeners, [&](const auto& known) { return !known || known.Get() == listener; });
}

void VorlaScreenBase::RefreshContent(const Value& payload) {
    EachListener([&](ScreenTransitionListener& listener) { listener.RefreshContent(payload); });
}

void VorlaScreenBase::OnWillTransitionIn() {
    EachListener([](ScreenTransitionListener& listener) { listener.OnWillTransitionIn(); });
    // The masks are on from the start of an opening until OnHasTransitionedOut, so they are in
    // force during both animations.
    for (const auto& mask : m_rectMasks) {
        if (mask) mask->SetEnabled(true);
    }
}

void VorlaScreenBase::OnHasTransitionedIn() {
    EachListener([](ScreenTransitionListener& listener) { listener.OnHasTransitionedIn(); });
}

void VorlaScreenBase::OnWillTransitionOut() {
    EachListener([](ScreenTransitionListener& listener) { listener.OnWillTransitionOut(); });
    // The listeners have had their call by now; from here on the screen hears no events until it
    // subscribes again at the next opening.
    ClearEventSubscriptions();
}

void VorlaScreenBase::OnHasTransitionedOut() {
    EnableCanvas(false);
    if (m_animManager) m_animManager->SleepAnimator();
    EachListener([](ScreenTransitionListener& listener) { listener.OnHasTransitionedOut(); });
    for (const auto& mask : m_rectMasks) {
        if (mask) mask->SetEnabled(false);
    }
    // Only a popup has m_keyBefore. The old selection comes back if the player still uses keys and
    // the object can still be reached; otherwise the selection is left alone.
    EventSystem* events = m_keyBefore ? EventSystem::Current() : nullptr;
    if (events && events->IsLedByKeys() && EventSystem::IsInReach(*m_keyBefore)) events->Select(m_keyBefore.Get());
}

void VorlaScreenBase::SubscribeToEvent(EnumValue event, EventHandler handler) {
    m_eventSubscriptions.push_back(Subscribe(EventRouter::Global(), std::move(handler), std::vector{event}));
}

void VorlaScreenBase::SubscribeToEvent(const std::string& event, EventHandler handler) {
    if (event.empty()) return;
    m_eventSubscriptions.push_back(Subscribe(EventRouter::Global(), std::move(handler), std::vector{event}));
}

void VorlaScreenBase::ClearEventSubscriptions() {
    m_eventSubscriptions.clear();
    m_whileOpen.reset();
}

void VorlaScreenBase::ReportWrongRecord(const Value& payload, const std::string& wanted) const {
    if (!payload.IsNone()) LogError("'" + GetObject().Name() + "' was opened with a record that is no " + wanted);
}

// --- Back

void VorlaScreenBase::GoBack() {
    // The fallback is not consulted here: a screen that nobody led to stays open and sends no
    // Back.
    if (m_source == ScreenNames::None && !m_sourceObj) return;
    // Closed before Back goes out, so that when the manager calls OnBackButton on this screen it
    // returns at once and does not start a second way back.
    Close();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::Back);
}

void VorlaScreenBase::OnBackButton() {
    if (!m_isOpen) return;
    const auto passOn = [this] {
        m_ignoreRaycastBack = true;  // or it would come straight back here
        EventRouter::Global().RouteEvent(VorlaUIEventCode::RaycastAndBack);
    };
    switch (m_backActionType) {
        case BackActionType::Default:
            if (m_isPopup)
                Close();
            else if (m_isOverlay)
                passOn();
            else
                GoBack();
            break;
        case BackActionType::PreviousScreen: GoBack(); break;
        case BackActionType::Close: Close(); break;
        case BackActionType::GoToScreen: {
            const ScreenNames target = m_backButtonScreen;
            if (target == ScreenNames::None) break;
            // Marked as not forward, so the target keeps the source it had and this screen does
            // not become the place its own back button leads to.
            const EventPayloadGoToScreen way{target, CreateScreenPayload(target, nullptr), false};
            if (!m_isOverlay) Close();
            EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, Payload(way));
            break;
        }
        case BackActionType::OpenPopup:
            if (m_backButtonPopup.Value() != PopupNames::None) OpenPopup(m_backButtonPopup, nullptr);
            break;
        case BackActionType::RaycastSendBack: passOn(); break;
        case BackActionType::None: break;
    }
}

void VorlaScreenBase::Confirm(Object*) {
    if (m_isPopup) Close();
}
void VorlaScreenBase::Cancel(Object*) {
    if (m_isPopup) Close();
}

// --- Leading elsewhere

void VorlaScreenBase::GoToScreen(ScreenNames target, Object* source) {
    GoToScreenWithPayload(target, CreateScreenPayload(target, source));
}
void VorlaScreenBase::OpenPopup(PopupNames target, Object* source) {
    OpenPopupWithPayload(target, CreatePopupPayload(target, source));
}
void VorlaScreenBase::OpenOverlay(OverlayNames target, bool immediate) {
    OpenOverlayWithPayload(target, CreateOverlayPayload(target, nullptr), immediate);
}

void VorlaScreenBase::GoToScreenWithPayload(ScreenNames target, const Value& payload) {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen,
                                     Payload(EventPayloadGoToScreen{target, payload, true}));
    // The manager closes the current full screen itself. This call matters for a popup, which is
    // never the current screen and would otherwise stay in front of the target.
    if (!m_isOverlay) Close();
}
void VorlaScreenBase::OpenPopupWithPayload(PopupNames target, const Value& payload) {
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenPopup, ValueList{target, payload});
}
void VorlaScreenBase::OpenOverlayWithPayload(OverlayNames target, const Value& payload, bool immediate) {
    // The order in the list is fixed: the manager reads the name at 0, the payload at 1 and the
    // immediate flag at 2.
    EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{target, payload, immediate});
}

// Only a full screen with m_setOverlays decides about overlays; the hook at the end is called for
// every kind. With m_overlays TopBar and BottomBar, and BottomBar optional as DisabledOneShot,
// only TopBar is wanted this time. The one-shot state then turns to None, so the next opening
// wants both.
void VorlaScreenBase::RefreshOverlays(bool immediate) {
    if (!m_isPopup && !m_isOverlay && m_setOverlays) {
        using State = OptionalOverlayNamesClass::StateName;
        std::vector<OverlayNames> wanted, suppressed;
        for (OptionalOverlayNamesClass& optional : m_optionalOverlays) {
            const OverlayNames overlay = optional.m_overlay;
            const State state = optional.m_state;
            if (overlay == OverlayNames::None || state == State::None) continue;
            const bool isWanted = state == State::Active || state == State::ActiveOneShot;
            (isWanted ? wanted : suppressed).push_back(overlay);
            if (state == State::ActiveOneShot || state == State::DisabledOneShot) optional.m_state = State::None;
        }
        for (const OverlayNames overlay : m_overlays) {
            if (overlay != OverlayNames::None && std::ranges::find(suppressed, overlay) == suppressed.end())
                wanted.push_back(overlay);
        }
        // None stands in for an empty list. The manager ignores it when opening, and it matches no
        // overlay when the unused ones are closed, so all of them close.
        if (wanted.empty()) wanted.push_back(OverlayNames::None);
        for (const OverlayNames overlay : wanted) OpenOverlay(overlay, immediate);
        EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseUnusedOverlays,
                                         ValueList(wanted.begin(), wanted.end()));
    }
    OnOverlaysRefreshed();
}

// --- Orders

int VorlaScreenBase::GetHighestSortingOrder() const {
    int highest = 0;
    // The first canvas sets the value instead of the initial 0: orders of -5 and -3 give -3, not
    // 0. Without any canvas the answer is 0.
    bool isFirst = true;
    for (const auto& canvas : m_canvases) {
        if (!canvas) continue;
        highest = isFirst ? canvas->SortingOrder() : std::max(highest, canvas->SortingOrder());
        isFirst = false;
    }
    return highest;
}

int VorlaScreenBase::GetLowestSortingOrder() const {
    int lowest = 0;
    bool isFirst = true;
    for (const auto& canvas : m_canvases) {
        if (!canvas) continue;
        lowest = isFirst ? canvas->SortingOrder() : std::min(lowest, canvas->SortingOrder());
        isFirst = false;
    }
    return lowest;
}

void VorlaScreenBase::SetSortingOver(int sortingOrder) {
    // One step for all keeps the distances: canvases at 3 and 5, set over 10, move by 7 to 10 and
    // 12.
    const int step = sortingOrder - GetLowestSortingOrder();
    for (const auto& canvas : m_canvases) {
        if (canvas) canvas->SetSortingOrder(canvas->SortingOrder() + step);
    }
}

// --- Popups

PopupTexts::Words PopupTexts::WordsOf(const VorlaText* text) {
    // No text object gives empty words, which Show treats as nothing to show.
    if (!text) return {};
    if (!text->IsLocalised()) return {text->GetText(), false};
    const LocalisationKeys key = text->LocalisationKey();
    return {key == LocalisationKeys::Custom ? text->m_customKey : EnumName(key), true};
}

void PopupTexts::Show(VorlaText* text, const std::string& words, bool isKey) {
    if (!text) return;
    // The word "None" counts as no words, just like an empty text, and then the whole text object
    // is switched off. Words that come later switch it on again.
    const bool isShown = !words.empty() && words != "None";
    text->SetIsLocalised(false);
    text->GetObject().SetActive(isShown);
    if (!isShown) return;
    if (isKey)
        text->SetCustomKey(words);
    else
        text->SetText(words);
}

void PopupTexts::PlayOpening() { PlaySound(SoundClipNames::PopupOpening1); }
void PopupTexts::PlayClosing() { PlaySound(SoundClipNames::PopupClosing1); }
