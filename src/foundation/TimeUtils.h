#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/base/DateTime.h"
#include "engine/scene/Component.h"

class ResponseHelper;

// Servers' timestamps, and countdowns as the screens show them.
struct TimeUtils {
    // "2026-12-22T18:05:09.123Z" as written, of no kind; unset for an empty text. Throws std::invalid_argument.
    static DateTime ParseJavaScriptISODateTimeString(std::string_view javaScriptISODateTimeString);

    // The two largest units, with the labels right behind the numbers: "2h 3m". "0s" when it's over.
    static std::string BuildTimeString(TimeSpan utcTimeSpan, std::string_view localisedDayLabel,
                                       std::string_view localisedHourLabel, std::string_view localisedMinuteLabel,
                                       std::string_view localisedSecondLabel);
    static std::string BuildTimeString(DateTime utcNow, DateTime utcComparison, std::string_view dayLabel,
                                       std::string_view hourLabel, std::string_view minuteLabel,
                                       std::string_view secondLabel) {
        return BuildTimeString(utcComparison - utcNow, dayLabel, hourLabel, minuteLabel, secondLabel);
    }
    static std::string BuildShortTimeString(TimeSpan utcTimeSpan);  // "02:03:04"
    static std::string BuildShortTimeString(DateTime utcNow, DateTime utcComparison) {
        return BuildShortTimeString(utcComparison - utcNow);
    }
    static std::string BuildShortTimeRemainingString(TimeSpan utcTimeSpan);  // "02H 03M 04S"

    // When what comes once a day comes again: at the next midnight of the server's clock, for everybody. By the
    // player's own midnight some would get it twice, and others only every second day.
    static DateTime NextDay(DateTime utcNow);
};

struct DateTimeExtensions {
    static double VorlaToUnixTimestamp(DateTime dateTime) { return dateTime.ToUnixSeconds(); }
    // Throws std::out_of_range outside the years 1 to 9999.
    static DateTime VorlaUnixTimestampToDateTime(double unixTime) { return DateTime::FromUnixSeconds(unixTime); }
};

class ServerTrackedTimerManager : public Component {
public:
    // UTC; none when the key is missing, or when its text is unreadable, which is logged.
    static std::optional<DateTime> ParseTimeFromServerResponse(const ResponseHelper& scriptData,
                                                               const std::string& timeKey);
};
