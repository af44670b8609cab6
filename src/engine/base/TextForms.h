#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/DateTime.h"

class Value;

// How plain values are written and read. The culture is "en-US" whatever the
// device says: a decimal point, "True", M/d/yyyy.

// Whole texts only: blanks around the number are fine, anything else left over
// makes it unreadable. ParseInt64 refuses numbers that don't fit.
std::optional<bool> ParseBool(std::string_view text);  // "true", "False", "1", "0"
std::optional<int64_t> ParseInt64(std::string_view text);
std::optional<double> ParseDouble(std::string_view text);
std::optional<double> ParseGroupedDouble(std::string_view text);  // also "1,234.5", as people write
std::string FormatFloat(float value);                             // the shortest text that reads back the same
std::string FormatDouble(double value);

// A number by a pattern of digits ("0.00", "0,0", "#.#", "00") or by a letter
// with the number of digits ("D2", "X8", "F1", "n2"). Halves round away from
// zero. What the pattern can't show is written as FormatText without a pattern
// would write it.
std::string FormatNumber(const Value& number, std::string_view pattern);

// Puts the arguments into "{0}:{1:00.00}"; doubled braces stand for themselves.
// A pattern that is broken or asks for an argument that isn't there comes back as it is.
std::string FormatText(std::string_view pattern, const std::vector<Value>& arguments);

// Dates as people read them: "12/22/2026 6:05:09 PM". Reading is lenient: the
// time, its seconds and AM/PM may be missing, and an ISO date will do (one with a
// zone comes out as local time).
std::string FormatDate(DateTime time);
std::optional<DateTime> ParseDate(std::string_view text);

// "2026-12-22T18:05:09.1234567Z": up to seven digits of fraction. The end
// tells the kind: Z for UTC, an offset for local time, nothing for unspecified.
std::string FormatIsoDate(DateTime time);
std::optional<DateTime> ParseIsoDate(std::string_view text);

// Servers write exactly "2026-12-22T18:05:09.123Z". The Z is only a letter
// there: the clock values come out as written, of no kind.
std::string FormatServerDate(DateTime time);
std::optional<DateTime> ParseServerDate(std::string_view text);

// "1.02:03:04.5000000": days and fraction only where there are any.
std::string FormatSpan(TimeSpan span);
