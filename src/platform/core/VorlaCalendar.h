#pragma once

#include "foundation/VorlaSingleton.h"

// The phone's calendar, which this kind of phone doesn't lend to apps.
class VorlaCalendar : public VorlaSingleton<VorlaCalendar> {
public:
    static std::string CalendarPermissionStatus() { return "UNSUPPORTED"; }
    static void CalendarRequestAccess() {}
};
