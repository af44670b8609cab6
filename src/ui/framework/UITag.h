#pragma once

#include "engine/ui/UIComponent.h"
#include "foundation/EventSubscriptions.h"
#include "ui/framework/ScreenNames.h"

// Lets tutorials find this element by name, while it can be seen:
//   <UITag tagName="Button1"/>   or   <UITag tagName="Custom" customTag="Workshop"/>
class UITag : public UIComponent {
public:
    void OnStart() override { Setup(); }
    void OnCanvasChanged() override;
    void OnDestroy() override { m_subscription.Dispose(); }

    UITagNamesClass m_tagName;
    std::string m_customTag = "Custom1";
    FIELDS_AFTER(UIComponent, m_tagName, m_customTag)

protected:
    virtual bool IsValid() const { return true; }

private:
    void Setup();
    void OnFindUITag(const Value& parameter);
    RouterSubscription m_subscription;
    bool m_wasShown = false;
};
