/*
 * Reads server timestamps and writes spans of time as countdown texts. Both parsers rest on
 * ParseServerDate, but one throws on text that can't be read, while the other logs it and returns
 * nothing. The three formatters share a pattern: a span of zero or less is answered first, then
 * the largest unit above zero picks the layout.
 */
#include "foundation/TimeUtils.h"

#include <stdexcept>

#include "engine/base/TextForms.h"
#include "foundation/ResponseHelper.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(ServerTrackedTimerManager)

DateTime TimeUtils::ParseJavaScriptISODateTimeString(std::string_view text) {
    if (text.empty()) return {};
    const auto time = ParseServerDate(text);
    if (!time) throw std::invalid_argument("'" + std::string(text) + "' is no server time");
    return *time;
}

std::string TimeUtils::BuildTimeString(TimeSpan span, std::string_view dayLabel, std::string_view hourLabel,
                                       std::string_view minuteLabel, std::string_view secondLabel) {
    const auto part = [](int number, std::string_view label) { return std::to_string(number).append(label); };
    if (span.ticks <= 0) return part(0, secondLabel);
    // Smaller units are cut off, not rounded: 1 day, 2 hours and 59 minutes shows 1 and 2 only.
    // The second unit stays even at zero, so exactly two hours gives "2h 0m".
    if (span.Days() > 0) return part(span.Days(), dayLabel) + " " + part(span.Hours(), hourLabel);
    if (span.Hours() > 0) return part(span.Hours(), hourLabel) + " " + part(span.Minutes(), minuteLabel);
    if (span.Minutes() > 0) return part(span.Minutes(), minuteLabel) + " " + part(span.Seconds(), secondLabel);
    return part(span.Seconds(), secondLabel);
}

std::string TimeUtils::BuildShortTimeString(TimeSpan span) {
    if (span.ticks <= 0) return "0";
    // The numbers in the formats are positions in this list, so all four parts go in whichever
    // format is chosen. Half a second is still above zero ticks and ends as "00", while a finished
    // span gives "0".
    const std::vector<Value> parts{span.Days(), span.Hours(), span.Minutes(), span.Seconds()};
    if (span.Days() > 0) return FormatText("{0:D2}:{1:D2}:{2:D2}:{3:D2}", parts);
    if (span.Hours() > 0) return FormatText("{1:D2}:{2:D2}:{3:D2}", parts);
    if (span.Minutes() > 0) return FormatText("{2:D2}:{3:D2}", parts);
    return FormatText("{3:D2}", parts);
}

std::string TimeUtils::BuildShortTimeRemainingString(TimeSpan span) {
    if (span.ticks <= 0) return "0";
    const std::vector<Value> parts{span.Days(), span.Hours(), span.Minutes(), span.Seconds()};
    if (span.Days() > 0) return FormatText("{0:D2}D {1:D2}H {2:D2}M", parts);
    if (span.Hours() > 0) return FormatText("{1:D2}H {2:D2}M {3:D2}S", parts);
    if (span.Minutes() > 0) return FormatText("{2:D2}M {3:D2}S", parts);
    return FormatText("{3:D2}S", parts);
}

DateTime TimeUtils::NextDay(DateTime utcNow) {
    // The time of day is dropped before the day is added, so midnight itself leads to the
    // following midnight.
    return {(utcNow.Date() + TimeSpan::FromDays(1)).ticks, DateTime::Kind::Unspecified};
}

std::optional<DateTime> ServerTrackedTimerManager::ParseTimeFromServerResponse(const ResponseHelper& scriptData,
                                                                               const std::string& timeKey) {
    // A missing key is an ordinary answer and isn't logged.
    if (!scriptData.ContainsKey(timeKey)) return std::nullopt;
    const std::string text = scriptData.GetString(timeKey, "");
    auto time = ParseServerDate(text);
    if (time) {
        time->kind = DateTime::Kind::Utc;
    } else {
        VorlaLoggingController::LogException(std::invalid_argument("'" + text + "' is no server time"));
    }
    return time;
}
