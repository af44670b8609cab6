#pragma once

#include <string>

#include "engine/scene/Component.h"
#include "ui/framework/ScreenNames.h"

// Lets a template tell the whole game something without a line of code. The
// states of an animation can do more; Broadcasts.cpp lists what stands in them.

//   <group class="AnimEventBroadcast"> … <event t="0.5" call="RouteEvent" text="BoostUsed"/>
class AnimEventBroadcast : public Component {
public:
    void RouteEvent(std::string event);
    FIELDS_AFTER(Component)
    METHODS(RouteEvent)
};

//   <use part="lime" class="UIEventCodeBroadcast" eventCode="SelectMapPanel" call="Broadcast"/>
class UIEventCodeBroadcast : public Component {
public:
    UIEventCode m_eventCode = UIEventCode::None;
    FIELDS_AFTER(Component, m_eventCode)
    METHODS(Broadcast)
    void Broadcast();
};
