#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/base/DateTime.h"

// How plain values are written and read. The culture is "en-US" whatever the
// device says: a decimal point, "True", M/d/yyyy. Whole texts only: what is
// left over after the number makes it unreadable.

std::optional<int64_t> ParseInt64(std::string_view text);
std::optional<double> ParseDouble(std::string_view text);
std::string FormatFloat(float value);    // the shortest text that reads back the same
std::string FormatDouble(double value);

// "2026-12-22T18:05:09.1234567Z": up to seven digits of fraction, a zone only where the kind has one.
std::string FormatIsoDate(DateTime time);
std::optional<DateTime> ParseIsoDate(std::string_view text);
