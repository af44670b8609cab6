#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "engine/animation/AnimationController.h"
#include "engine/ui/Canvas.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/Multicast.h"
#include "ui/framework/ScreenEvents.h"

class RectMask;
class ScreenTransitionListener;
class VorlaAnimatedUI;
class VorlaRapidActionButton;
class VorlaText;

// Base of every screen, popup and overlay: the component on the root of its
// template. The manager makes each once and opens and closes it from then on.
//
//   class UIPausePopup : public VorlaPopupBase<> {
//   public:
//       void OnWillTransitionIn() override {
//           VorlaPopupBase::OnWillTransitionIn();                    // always first
//           SubscribeToEvent(GameEventCode::Level_Reset, [this] { Close(); });   // until it closes
//       }
//       void Confirm(Object* source) override;                       // <use part="lime" do="Confirm"/>
//   };
//
// Opening: RefreshContent, OnWillTransitionIn, its animation "TransitionIn",
// OnHasTransitionedIn. Closing likewise with Out. Closing during the opening
// means that OnHasTransitionedIn never comes. Commands are carried out inside
// the call: after GoToScreen this screen is already closing.
//
// A screen loaded ahead of time gets RefreshContent without a payload and the
// whole way of closing although it was never open: see WasEverOpen.
class VorlaScreenBase : public UIComponent,
                        public IScreenEventListener,
                        public IRapidActionListener,
                        public IScreenTransitionListener {
public:
    static constexpr const char* k_transitionIn = "TransitionIn";
    static constexpr const char* k_transitionOut = "TransitionOut";

    // --- What it is. The manager says so when it makes it.
    bool IsOpen() const { return m_isOpen; }
    bool HasKeysForPedals() const;  // the arrow keys drive here, or will as soon as the pedals come
    bool WasEverOpen() const { return m_hasCalledOpen; }
    bool IsPopup() const { return m_isPopup; }
    bool IsOverlay() const { return m_isOverlay; }
    PopupNames PopupName() const { return m_popupName; }
    ScreenNames ScreenName() const { return m_screenName; }
    bool DisableGameRendering() const { return m_disableGameRendering; }
    virtual bool IgnoreRaycastBack() const { return m_ignoreRaycastBack || m_isOverlay; }
    ScreenNames Source() const;  // from where it was entered, else its fallback
    VorlaScreenBase* SourceObj() const { return m_sourceObj.Get(); }
    class CanvasGroup* CanvasGroup() const {
        return m_canvasGroup.Get();
    }
    const std::vector<Ref<Canvas>>& Canvases() const { return m_canvases; }

    // --- Asked by its buttons and by the manager
    virtual void OpenImmediate(bool transitionCallbacks);
    virtual void CloseImmediate(bool transitionCallbacks);
    void Open() override;
    void Close() override;
    void OnBackButton() override;
    void Confirm(Object* source) override;  // popups close
    void Cancel(Object* source) override;   // popups close
    void Prev(Object*) override {}
    void Next(Object*) override {}
    void GoToScreen(ScreenNames target, Object* source) override;
    void OpenPopup(PopupNames target, Object* source) override;
    void Select(int, Object*) override {}
    void Deselect(int, Object*) override {}
    bool RapidActionStart(RapidActionType, const std::string&, Object*) override { return true; }
    void RapidActionEnd(RapidActionType, const std::string&, Object*) override {}
    void RapidAction(RapidActionType, const std::string&, Object*) override {}
    void RapidActionPressure(RapidActionType, float, const std::string&, Object*) override {}

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnHasTransitionedIn() override;
    void OnWillTransitionOut() override;  // ends its subscriptions
    void OnHasTransitionedOut() override;
    virtual void OnOverlaysRefreshed() {}

    // --- To lead elsewhere
    void GoToScreenWithPayload(ScreenNames target, const Value& payload);  // and closes this one, unless an overlay
    void OpenPopupWithPayload(PopupNames target, const Value& payload);
    void OpenOverlayWithPayload(OverlayNames target, const Value& payload, bool immediate = false);
    virtual void OpenOverlay(OverlayNames target, bool immediate);
    // What goes along when a button, which knows only the target, leads there.
    virtual Value CreateScreenPayload(ScreenNames, Object* /*source*/) { return {}; }
    virtual Value CreatePopupPayload(PopupNames, Object* /*source*/) { return {}; }
    virtual Value CreateOverlayPayload(OverlayNames, Object* /*source*/) { return m_screenName; }

    void RefreshOverlays(bool immediate);
    void EnableCanvas(bool state);

    // --- Orders of its canvases
    int GetHighestSortingOrder() const;
    int GetLowestSortingOrder() const;
    void SetSortingOver(int sortingOrder);  // the lowest gets it, the others keep their distance

    virtual void Register(ScreenTransitionListener* listener);
    virtual void Deregister(ScreenTransitionListener* listener);

    void OnWake() override;
    void OnStart() override;
    void OnDestroy() override { ClearEventSubscriptions(); }

    FIELDS_AFTER(UIComponent, m_canvases, m_animationType, m_customController, m_backActionType, m_backButtonScreen,
                 m_backButtonPopup, m_backButtonFallback, m_flickerCanvases, m_setOverlays, m_overlays,
                 m_optionalOverlays, m_disableGameRendering, m_ignoreRaycastBack)
    METHODS(Open, Close, OnBackButton)
    PROPERTIES(IsOpen)

    std::vector<Ref<Canvas>> m_canvases;  // none given: all below
    ScreenAnimationNamesClass m_animationType = ScreenAnimationNames::Default;
    std::shared_ptr<AnimationController> m_customController;
    BackActionTypeClass m_backActionType = BackActionType::Default;
    ScreenNamesClass m_backButtonScreen;
    PopupNamesClass m_backButtonPopup;
    ScreenNamesClass m_backButtonFallback;
    bool m_flickerCanvases = false;  // off and on at every opening, so that lists and tags below start afresh
    bool m_setOverlays = false;      // full screens: opens those below and closes all others
    std::vector<OverlayNamesClass> m_overlays;
    std::vector<OptionalOverlayNamesClass> m_optionalOverlays;
    bool m_disableGameRendering = false;  // while it is the current screen, the game stands still unseen
    bool m_ignoreRaycastBack = false;     // back goes to what lies below

protected:
    // Lasts until the screen closes, so subscribe again in each OnWillTransitionIn.
    void SubscribeToEvent(EnumValue event, EventHandler handler);
    void SubscribeToEvent(const std::string& event, EventHandler handler);
    // The same for what a service or manager offers:
    //   SubscribeToEvent(VorlaAds::Get()->AdClosed, [this] { Close(); });
    template <class... A, class F>
    void SubscribeToEvent(Multicast<A...>& event, F handler) {
        if (!m_whileOpen) m_whileOpen = std::make_unique<Tracked>();
        event.Add(m_whileOpen.get(), std::move(handler));
    }
    void ClearEventSubscriptions();

    void ReportWrongRecord(const Value& payload, const std::string& wanted) const;

private:
    friend class VorlaScreenManager;
    void FindCanvases();
    void GoBack();
    template <class F>
    void EachListener(const F& call);

    bool m_isOpen = true, m_hasCalledOpen = false;
    bool m_isPopup = false, m_isOverlay = false;
    PopupNames m_popupName = PopupNames::None;
    ScreenNames m_screenName = ScreenNames::None;
    ScreenNames m_source = ScreenNames::None;
    Ref<VorlaScreenBase> m_sourceObj;  // only where that screen has no name
    bool m_hasCollided = false;        // with the orders of another screen
    int m_defaultSorting = 0;

    Ref<Object> m_keyBefore;  // what the player had chosen with keys or gamepad when this popup came over it
    Ref<VorlaAnimatedUI> m_animManager;
    Ref<class CanvasGroup> m_canvasGroup;
    std::vector<Ref<RectMask>> m_rectMasks;
    std::vector<Ref<VorlaRapidActionButton>> m_pedals;
    std::vector<Ref<ScreenTransitionListener>> m_listeners;
    std::vector<RouterSubscription> m_eventSubscriptions;
    std::unique_ptr<Tracked> m_whileOpen;  // owns what it hears from services
};

// A screen that is opened with a record of its own.
template <class T>
class VorlaScreenBaseOf : public VorlaScreenBase {
public:
    bool HasData() const { return m_data != nullptr; }
    void RefreshContent(const Value& payload) override {
        VorlaScreenBase::RefreshContent(payload);
        m_data = PayloadAs<T>(payload);  // another kind clears that of the last opening
        if (!m_data && (IsPopup() || payload.Record())) ReportWrongRecord(payload, RecordTypeOf<T>().name);
        if (m_data) OnDataReceived(*m_data);
    }
    virtual void OnDataReceived(T&) {}

    FIELDS_AFTER(VorlaScreenBase)

protected:
    std::shared_ptr<T> m_data;
};

// What popups do with their words and sounds, whatever their record.
struct PopupTexts {
    struct Words {
        std::string words;
        bool isKey = false;
    };
    static Words WordsOf(const VorlaText* text);
    static void Show(VorlaText* text, const std::string& words, bool isKey);
    static void PlayOpening();
    static void PlayClosing();
};

// A popup with a title and a body; its template may leave out either. Opened
// without a record, or with one that has no words, it says what its file says.
template <class T = VorlaPopupData>
class VorlaPopupBase : public VorlaScreenBaseOf<T> {
public:
    void RefreshContent(const Value& payload) override {
        if (!m_fileWords) {
            m_fileWords.emplace(PopupTexts::WordsOf(m_titleText.Get()), PopupTexts::WordsOf(m_bodyText.Get()));
        }
        VorlaScreenBaseOf<T>::RefreshContent(payload);
        if (!this->HasData()) ShowFileWords();
    }
    void OnDataReceived(T& data) override {
        if (!data.HasWords()) return ShowFileWords();
        PopupTexts::Show(m_titleText.Get(), data.m_title, data.m_localiseTitle);
        PopupTexts::Show(m_bodyText.Get(), data.m_body, data.m_localiseBody);
    }
    void OnWillTransitionIn() override {
        VorlaScreenBase::OnWillTransitionIn();
        PopupTexts::PlayOpening();
    }
    void OnWillTransitionOut() override {
        VorlaScreenBase::OnWillTransitionOut();
        if (this->WasEverOpen()) PopupTexts::PlayClosing();  // not when it is made ahead of time
    }

    Ref<VorlaText> m_titleText, m_bodyText;
    FIELDS_AFTER(VorlaScreenBaseOf<T>, m_titleText, m_bodyText)
    MARKS({"m_titleText", FieldMark::Optional}, {"m_bodyText", FieldMark::Optional})

private:
    void ShowFileWords() {
        const auto& [title, body] = *m_fileWords;
        PopupTexts::Show(m_titleText.Get(), title.words, title.isKey);
        PopupTexts::Show(m_bodyText.Get(), body.words, body.isKey);
    }

    std::optional<std::pair<PopupTexts::Words, PopupTexts::Words>> m_fileWords;  // of title and body
};

// A popup that only says something.
class VorlaPopup : public VorlaPopupBase<> {
public:
    FIELDS_AFTER(VorlaPopupBase<>)
};
