#pragma once

#include "engine/ui/EventList.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UISelectable.h"
#include "engine/ui/UIText.h"

// A control that a click uses. Keys and gamepad click it in its middle.
class UIClickable : public UISelectable, public PointerClickHandler, public SubmitHandler {
public:
    void OnSubmit() override;
    FIELDS_AFTER(UISelectable)
};

class UIButton : public UIClickable {
public:
    EventList m_onClick;

    void OnPointerClick(PointerEvent& event) override;  // only while it may be used

    // What most people want to press now: the largest in reach, none of those that are pressed on purpose.
    static UIButton* FindMain();

    FIELDS_AFTER(UIClickable, m_onClick)
};

class UIToggleGroup;

// Setting a control's value by code tells its listeners too, when it changes.

class UIToggle : public UIClickable {
public:
    bool IsOn() const { return m_isOn; }
    void SetIsOn(bool isOn);
    UIToggleGroup* Group() const { return m_group.Get(); }
    void SetGroup(UIToggleGroup* group);

    EventList m_onValueChanged;  // with the new state
    Ref<Object> m_graphic;       // there while it is on

    void OnPointerClick(PointerEvent& event) override;
    void OnEnable() override;

    FIELDS_AFTER(UIClickable, m_isOn, m_group, m_onValueChanged, m_graphic)
    METHODS(SetIsOn)

private:
    void ShowState();
    bool m_isOn = false;
    Ref<UIToggleGroup> m_group;
};

// At most one of its toggles is on.
class UIToggleGroup : public UIComponent {
public:
    bool m_allowSwitchOff = false;
    std::vector<UIToggle*> Toggles() const;  // all running ones of this group
    FIELDS_AFTER(UIComponent, m_allowSwitchOff)
};

ENUM(SlideDirection, LeftToRight, RightToLeft, BottomToTop, TopToBottom)

// Moves a handle along its parent, and stretches a filling up to it.
class UISlider : public UISelectable, public PotentialDragHandler, public DragHandler {
public:
    float GetValue() const { return m_value; }
    void SetValue(float value);
    float NormalizedValue() const;

    SlideDirection m_direction = SlideDirection::LeftToRight;
    float m_minValue = 0, m_maxValue = 1;
    bool m_wholeNumbers = false;
    Ref<RectTransform> m_fillRect, m_handleRect;
    EventList m_onValueChanged;

    void OnPointerDown(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent&) override {}
    void OnDrag(PointerEvent& event) override;
    void OnMove(MoveEvent& event) override;
    void OnEnable() override;

    FIELDS_AFTER(UISelectable, m_value, m_direction, m_minValue, m_maxValue, m_wholeNumbers, m_fillRect, m_handleRect,
                 m_onValueChanged)
    METHODS(SetValue)

private:
    void Follow(const PointerEvent& event);
    void ShowValue();
    float m_value = 0;
};

// Shows and sets which part of a longer thing is seen.
class UIScrollbar : public UISelectable, public DragHandler {
public:
    float GetValue() const { return m_value; }  // 0 to 1
    void SetValue(float value);
    void SetSize(float size);  // the part that is seen

    SlideDirection m_direction = SlideDirection::LeftToRight;
    Ref<RectTransform> m_handleRect;
    EventList m_onValueChanged;

    void OnPointerDown(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEnable() override;

    FIELDS_AFTER(UISelectable, m_value, m_size, m_direction, m_handleRect, m_onValueChanged)
    METHODS(SetValue)

private:
    void ShowValue();
    float m_value = 0, m_size = 0.2f;
    float m_grip = 0;  // where in the handle it was taken
};

// One of several words; pressed, it opens the list of them.
class UIDropdown : public UIClickable, public CancelHandler {
public:
    int GetValue() const { return m_value; }
    void SetValue(int value);
    void SetOptions(std::vector<std::string> options);
    const std::vector<std::string>& Options() const { return m_options; }
    void Show();
    void Hide();
    bool IsOpen() const { return static_cast<bool>(m_list); }

    Ref<UIText> m_captionText;
    Ref<UIButton> m_itemTemplate;  // with a text in it; stands inactive where the first word will
    EventList m_onValueChanged;    // with the new index

    void OnPointerClick(PointerEvent& event) override;
    void OnCancel() override { Hide(); }
    void OnEnable() override;
    void OnDisable() override;

    FIELDS_AFTER(UIClickable, m_options, m_value, m_captionText, m_itemTemplate, m_onValueChanged)
    METHODS(SetValue)

private:
    std::vector<std::string> m_options;
    int m_value = 0;
    Ref<Object> m_list;
};

// A line to write in. Keys go to it while it is selected.
class UIInputField : public UISelectable,
                     public PointerClickHandler,
                     public UpdateSelectedHandler,
                     public SubmitHandler {
public:
    const std::string& GetText() const { return m_text; }
    void SetText(std::string text);
    bool IsFocused() const { return m_isFocused; }

    Ref<UIText> m_textComponent, m_placeholder;
    Ref<RectTransform> m_caret;
    bool m_isReadOnly = false;  // can be selected and copied
    int m_characterLimit = 0;   // 0: none
    bool m_digitsOnly = false;
    EventList m_onValueChanged, m_onEndEdit;  // with the text

    void OnPointerClick(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    void OnUpdateSelected() override;
    void OnSubmit() override {}
    void OnMove(MoveEvent& event) override;
    void OnEnable() override;

    FIELDS_AFTER(UISelectable, m_text, m_textComponent, m_placeholder, m_caret, m_isReadOnly, m_characterLimit,
                 m_digitsOnly, m_onValueChanged, m_onEndEdit)
    PROPERTIES(GetText)

private:
    void Insert(std::string_view typed);
    void ShowText();
    std::string m_text;
    size_t m_at = 0;  // byte before which the caret stands
    bool m_isFocused = false;
};

// Forwards each event that reaches its object to whoever wants it.
class UIEventTrigger : public UIComponent,
                       public PointerEnterHandler,
                       public PointerExitHandler,
                       public PointerDownHandler,
                       public PointerUpHandler,
                       public PointerClickHandler,
                       public PotentialDragHandler,
                       public BeginDragHandler,
                       public DragHandler,
                       public EndDragHandler,
                       public DropHandler,
                       public ScrollHandler,
                       public SelectHandler,
                       public DeselectHandler,
                       public UpdateSelectedHandler,
                       public MoveHandler,
                       public SubmitHandler,
                       public CancelHandler {
public:
    using Listener = std::function<void(PointerEvent& event)>;  // an empty record for events of keys
    struct Entry {
        UIEventKind m_kind = UIEventKind::PointerClick;
        EventList m_calls;
        FIELDS(m_kind, m_calls)
    };
    void Add(UIEventKind kind, Listener listener) { m_listeners.emplace_back(kind, std::move(listener)); }

    void OnPointerEnter(PointerEvent& event) override { Forward(UIEventKind::PointerEnter, event); }
    void OnPointerExit(PointerEvent& event) override { Forward(UIEventKind::PointerExit, event); }
    void OnPointerDown(PointerEvent& event) override { Forward(UIEventKind::PointerDown, event); }
    void OnPointerUp(PointerEvent& event) override { Forward(UIEventKind::PointerUp, event); }
    void OnPointerClick(PointerEvent& event) override { Forward(UIEventKind::PointerClick, event); }
    void OnPotentialDrag(PointerEvent& event) override { Forward(UIEventKind::PotentialDrag, event); }
    void OnBeginDrag(PointerEvent& event) override { Forward(UIEventKind::BeginDrag, event); }
    void OnDrag(PointerEvent& event) override { Forward(UIEventKind::Drag, event); }
    void OnEndDrag(PointerEvent& event) override { Forward(UIEventKind::EndDrag, event); }
    void OnDrop(PointerEvent& event) override { Forward(UIEventKind::Drop, event); }
    void OnScroll(PointerEvent& event) override { Forward(UIEventKind::Scroll, event); }
    void OnSelect() override { ForwardKey(UIEventKind::Select); }
    void OnDeselect() override { ForwardKey(UIEventKind::Deselect); }
    void OnUpdateSelected() override { ForwardKey(UIEventKind::UpdateSelected); }
    void OnMove(MoveEvent&) override { ForwardKey(UIEventKind::Move); }
    void OnSubmit() override { ForwardKey(UIEventKind::Submit); }
    void OnCancel() override { ForwardKey(UIEventKind::Cancel); }

    FIELDS_AFTER(UIComponent, m_entries)

protected:
    virtual void Forward(UIEventKind kind, PointerEvent& event);

private:
    void ForwardKey(UIEventKind kind) {
        PointerEvent none;
        Forward(kind, none);
    }
    std::vector<Entry> m_entries;
    std::vector<std::pair<UIEventKind, Listener>> m_listeners;
};
