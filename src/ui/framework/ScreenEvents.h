#pragma once

#include "engine/scene/Object.h"
#include "ui/framework/ScreenNames.h"

class RectTransform;

// How controls, lists and panels talk to the screen that they are in without
// knowing its class. `source` is the object of the control that asked, or null.

class IScreenEventListener {
public:
    virtual ~IScreenEventListener() = default;
    virtual void Open() = 0;
    virtual void Close() = 0;
    virtual void OnBackButton() = 0;
    virtual void Confirm(Object* source) = 0;
    virtual void Cancel(Object* source) = 0;
    virtual void Prev(Object* source) = 0;
    virtual void Next(Object* source) = 0;
    virtual void GoToScreen(ScreenNames target, Object* source) = 0;
    virtual void OpenPopup(PopupNames target, Object* source) = 0;
    virtual void Select(int index, Object* source) = 0;
    virtual void Deselect(int index, Object* source) = 0;
};

// Held buttons. An end may come twice, or without a start.
class IRapidActionListener {
public:
    virtual ~IRapidActionListener() = default;
    virtual bool RapidActionStart(RapidActionType action, const std::string& custom, Object* source) = 0;  // accepted?
    virtual void RapidActionEnd(RapidActionType action, const std::string& custom, Object* source) = 0;
    virtual void RapidAction(RapidActionType action, const std::string& custom, Object* source) = 0;
    virtual void RapidActionPressure(RapidActionType action, float pressure, const std::string& custom,
                                     Object* source) = 0;
};

class IScreenTransitionListener {
public:
    virtual ~IScreenTransitionListener() = default;
    virtual void RefreshContent(const Value& payload) = 0;
    virtual void OnWillTransitionIn() = 0;
    virtual void OnHasTransitionedIn() = 0;
    virtual void OnWillTransitionOut() = 0;
    virtual void OnHasTransitionedOut() = 0;
};

class IItemEventListener {
public:
    virtual ~IItemEventListener() = default;
    virtual void ToggleExpanded() = 0;
    virtual void ToggleSelected() = 0;
    virtual int Index() const = 0;
    virtual bool IsSelected() const = 0;
};

class ITagSearcher {
public:
    virtual ~ITagSearcher() = default;
    virtual void OnFoundTarget(RectTransform* target, const std::string& tag) = 0;
};

// Stands on a screen's root and passes on to the screen what its controls ask.
class ScreenEventCollector : public Component {
public:
    void OnWake() override;

    void Open();
    void Close();
    void OnBackButton();
    void Confirm(Object* source);
    void Cancel(Object* source);
    void Prev(Object* source);
    void Next(Object* source);
    void GoToScreen(ScreenNames target, Object* source);
    void OpenPopup(PopupNames target, Object* source);
    void Select(int index, Object* source);
    void Deselect(int index, Object* source);

    bool RapidActionStart(RapidActionType action, const std::string& custom, Object* source);
    void RapidActionEnd(RapidActionType action, const std::string& custom, Object* source);
    void RapidAction(RapidActionType action, const std::string& custom, Object* source);
    void RapidActionPressure(RapidActionType action, float pressure, const std::string& custom, Object* source);

    FIELDS_AFTER(Component)

private:
    // On the same object, so they live as long as this.
    IScreenEventListener* m_screenListener = nullptr;
    IRapidActionListener* m_rapidListener = nullptr;
};

// The same for the item of a list that a button stands in.
class ItemEventCollector : public Component {
public:
    void OnWake() override;
    void ToggleExpanded();
    void ToggleSelected();
    int Index() const;
    bool IsSelected() const;
    FIELDS_AFTER(Component)

private:
    IItemEventListener* m_item = nullptr;
};
