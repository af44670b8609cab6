// Nothing in the game uses this yet: for events that go into the phone's calendar.
#pragma once

#include <string>

#include "foundation/VorlaSingleton.h"

// --- What a calendar holds

ENUM(CalendarEventAvailability, k_eventAvailabilityNotSupported = -1, k_eventAvailabilityBusy, k_eventAvailabilityFree,
     k_eventAvailabilityTentative, k_eventAvailabilityUnavailable)
ENUM(CalendarEventStatus, k_eventStatusNone, k_eventStatusConfirmed, k_eventStatusTentative, k_eventStatusCanceled)
ENUM(CalendarParticipantRole, k_participantRoleUnknown, k_participantRoleRequired, k_participantRoleOptional,
     k_participantRoleChair, k_participantRoleNonParticipant)
ENUM(CalendarParticipantStatus, k_participantStatusUnknown, k_participantStatusPending, k_participantStatusAccepted,
     k_participantStatusDeclined, k_participantStatusTentative, k_participantStatusDelegated,
     k_participantStatusCompleted, k_participantStatusInProcess)
ENUM(CalendarParticipantType, k_participantTypeUnknown, k_participantTypePerson, k_participantTypeRoom,
     k_participantTypeResource, k_participantTypeGroup)

struct CalendarParticipant {
    std::string m_name;
    CalendarParticipantRole m_participantRole{};
    CalendarParticipantStatus m_participantStatus{};
    CalendarParticipantType m_participantType{};
    std::string m_url;
    FIELDS(m_name, m_participantRole, m_participantStatus, m_participantType, m_url)
};

struct CalendarEvent {
    std::string m_eventIdentifier, m_title, m_location;
    CalendarEventAvailability m_availability{};
    DateTime m_startDate, m_endDate;
    bool m_allDay = false;
    DateTime m_occurrenceDate;  // of one event of a series, as the series has it
    bool m_isDetached = false;  // moved or changed apart from its series
    CalendarParticipant m_organizer;
    CalendarEventStatus m_status{};
    FIELDS(m_eventIdentifier, m_title, m_location, m_availability, m_startDate, m_endDate, m_allDay, m_occurrenceDate,
           m_isDetached, m_organizer, m_status)
};

// The phone's calendar, which this kind of phone doesn't lend to apps.
class VorlaCalendar : public VorlaSingleton<VorlaCalendar> {
public:
    static std::string CalendarPermissionStatus() { return "UNSUPPORTED"; }
    static void CalendarRequestAccess() {}
};
