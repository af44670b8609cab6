/*
 * Checks the texts of numbers, dates and time spans in both directions. Parsers return an empty
 * optional for what they can't read, while formatting falls back to plain text. Where a local zone
 * matters, a TestClock sets it for the length of the test, so the machine's own zone has no say.
 */
#include <gtest/gtest.h>

#include <limits>

#include "engine/base/Clock.h"
#include "engine/base/TextForms.h"
#include "engine/base/Value.h"

namespace {

// The value may also be a text, which the pattern then leaves alone.
struct NumberCase {
    Value number;
    const char* pattern;
    const char* text;
};

TEST(NumberTexts, FollowThePattern) {
    // Halves are rounded away from zero, judged by the decimal digits: 1.005 gives 1.01 although
    // the double lies slightly below it. A 0 forces a digit and a # shows one only if needed, so
    // "0,0" turns 7 into 07 and "##" turns 0 into nothing. A number rounded to zero loses its
    // minus sign. The large int64 must not pass through a double, which would change its last
    // digit.
    const NumberCase cases[] = {
        {1.005, "0.00", "1.01"},
        {2.675f, "0.00", "2.68"},
        {-0.004, "0.00", "0.00"},
        {1234567, "0,0", "1,234,567"},
        {7, "0,0", "07"},
        {999.96, "0.0", "1000.0"},
        {0.25, "#.#", ".3"},
        {3.0, "#.#", "3"},
        {0, "##", ""},
        {12.5, "##", "13"},
        {0.5, "#0.00", "0.50"},
        {3, "00", "03"},
        {123, "00", "123"},
        {42, "0000", "0042"},
        {5.25, "00.00", "05.25"},
        {7, "D2", "07"},
        {-7, "D04", "-0007"},
        {255, "X8", "000000FF"},
        {-1, "X8", "FFFFFFFF"},
        {2.5, "F0", "3"},
        {0.05f, "F1", "0.1"},
        {1.0, "F02", "1.00"},
        {1234.5, "n2", "1,234.50"},
        {-1e6, "N0", "-1,000,000"},
        {int64_t{9007199254740993}, "0,0", "9,007,199,254,740,993"},
        {1e20, "F0", "100000000000000000000"},
        // What can't be shown so comes without a format.
        {1.5, "D2", "1.5"},
        {1, "Q9", "1"},
        {1.5, "0.0.0", "1.5"},
        {"text", "0.00", "text"},
        {std::numeric_limits<double>::infinity(), "0.00", "Infinity"},
    };
    for (const NumberCase& c : cases) EXPECT_EQ(FormatNumber(c.number, c.pattern), c.text) << c.pattern;
}

TEST(FormatText, PutsArgumentsIn) {
    EXPECT_EQ(FormatText("{0}:{1:00.00}", {1, 5.255}), "1:05.26");
    // Doubled braces stand for single ones, so {{{1}}} is argument 1 inside braces. Inserted text
    // is not searched again: the {0} that comes with the argument stays.
    EXPECT_EQ(FormatText("{{{1}}} {0} {0}", {true, "a{0}"}), "{a{0}} True True");
    // One bad placeholder leaves the whole text as it was, even where another, like the {0} in the
    // last case, could be filled.
    for (const char* broken : {"{0", "0}", "{}", "{2}", "{-1}", "{x} {0}"})
        EXPECT_EQ(FormatText(broken, {1, 2}), broken);
}

TEST(Numbers, ReadBackWhatWasWritten) {
    for (const float number : {0.1f, 16777216.0f, 1e-7f, 3.4028235e38f, -99999.0f, 1.0f / 3}) {
        // The text is read as a double and then narrowed, which must give exactly the same float.
        EXPECT_EQ(static_cast<float>(*ParseDouble(FormatFloat(number))), number) << FormatFloat(number);
    }
    EXPECT_EQ(FormatFloat(0.1f), "0.1");
    EXPECT_EQ(FormatDouble(12'000'000), "12000000");
    EXPECT_EQ(FormatDouble(-0.0), "0");
    EXPECT_EQ(ParseDouble(" +1.5e3 "), 1500);
    EXPECT_EQ(ParseGroupedDouble("1,234.5"), 1234.5);
    // The lowest int64 has no positive counterpart, so reading the digits first and negating them
    // afterwards would overflow.
    EXPECT_EQ(ParseInt64("-9223372036854775808"), std::numeric_limits<int64_t>::min());
    // Some of these, such as inf and 0x10, are accepted by the C library's strtod. The comma is
    // for ParseGroupedDouble alone.
    for (const char* broken : {"", "1,5", "1 2", "inf", "0x10", "+-1", "1f", "-"})
        EXPECT_FALSE(ParseDouble(broken)) << broken;
    for (const char* broken : {"", "1.0", "9223372036854775808", "+-1", "+"})
        EXPECT_FALSE(ParseInt64(broken)) << broken;
}

// Gives no kind, so the result counts as Unspecified. The fraction is in ten-millionths of a
// second.
DateTime At(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int fraction = 0) {
    return DateTime::From({year, month, day, hour, minute, second, fraction});
}

TEST(Dates, HaveTheTextPeopleRead) {
    EXPECT_EQ(FormatDate({}), "1/1/0001 12:00:00 AM");
    EXPECT_EQ(FormatDate(At(2026, 12, 22, 18, 5, 9)), "12/22/2026 6:05:09 PM");
    EXPECT_EQ(ParseDate("1/1/0001 12:00:00 AM"), DateTime());
    // Spaces in front, small letters and missing seconds are accepted. Without AM or PM the hour
    // runs to 23, but 13:00 PM contradicts itself and is refused.
    EXPECT_EQ(ParseDate(" 12/22/2026 6:05 pm"), At(2026, 12, 22, 18, 5));
    EXPECT_EQ(ParseDate("2/29/2024"), At(2024, 2, 29));
    EXPECT_EQ(ParseDate("7/1/2026 18:05:09"), At(2026, 7, 1, 18, 5, 9));
    for (const char* broken :
         {"", "2/29/2025", "13/1/2025", "1/1/2025 25:00", "1/1/2025 13:00 PM", "1/1/2025 1:00 XM", "soon"}) {
        EXPECT_FALSE(ParseDate(broken)) << broken;
    }
}

TEST(Dates, KeepTheirKindInIsoTexts) {
    TestClock clock;
    clock.m_zone = TimeSpan::FromHours(-3.5);
    // The fraction stands for 0.1234560 s, and the text drops the zero at its end.
    DateTime time = At(2026, 12, 22, 18, 5, 9, 1'234'560);
    EXPECT_EQ(FormatIsoDate(time), "2026-12-22T18:05:09.123456");
    time.kind = DateTime::Kind::Utc;
    EXPECT_EQ(FormatIsoDate(time), "2026-12-22T18:05:09.123456Z");
    time.kind = DateTime::Kind::Local;
    EXPECT_EQ(FormatIsoDate(time), "2026-12-22T18:05:09.123456-03:30");
    for (const auto kind : {DateTime::Kind::Unspecified, DateTime::Kind::Utc, DateTime::Kind::Local}) {
        time.kind = kind;
        const auto read = ParseIsoDate(FormatIsoDate(time));
        ASSERT_TRUE(read);
        EXPECT_EQ(*read, time);
        // Dates compare equal whatever their kind, so the kind needs a check of its own.
        EXPECT_EQ(read->kind, kind);
    }
    // Midnight at +02:00 is 22:00 UTC on the day before, and three and a half hours less make
    // 18:30.
    EXPECT_EQ(ParseIsoDate("2026-01-01T00:00:00+02:00"), At(2025, 12, 31, 18, 30));  // in the local zone
    // In UTC this would be two hours before the first day of the calendar.
    EXPECT_FALSE(ParseIsoDate("0001-01-01T00:00:00+02:00"));
}

TEST(Dates, FromServersAreReadExactly) {
    const auto time = ParseServerDate("2026-12-22T18:05:09.120Z");
    ASSERT_TRUE(time);
    EXPECT_EQ(*time, At(2026, 12, 22, 18, 5, 9, 1'200'000));
    // The Z is required but does not make the date UTC, and the hour is taken as written. The form
    // is fixed down to three decimals and a capital Z.
    EXPECT_EQ(time->kind, DateTime::Kind::Unspecified);
    EXPECT_EQ(FormatServerDate(*time), "2026-12-22T18:05:09.120Z");
    for (const char* broken : {"", "2026-12-22T18:05:09.12Z", "2026-12-22T18:05:09.120z", "2026-12-22T18:05:09.120",
                               "2026-12-22T18:05:09.120Z ", "2026-02-30T18:05:09.120Z", "2026-12-22T24:00:00.000Z"}) {
        EXPECT_FALSE(ParseServerDate(broken)) << broken;
    }
}

TEST(Dates, CountSecondsSince1970) {
    TestClock clock;
    clock.m_zone = TimeSpan::FromHours(2);
    const DateTime time = DateTime::FromUnixSeconds(1.23456789);
    // The digits beyond ten-millionths are cut off, not rounded: 2,345,678.9 becomes 2,345,678.
    EXPECT_EQ(time, At(1970, 1, 1, 0, 0, 1, 2'345'678));
    EXPECT_EQ(time.kind, DateTime::Kind::Utc);
    // Times before 1970 count backwards, so half a second earlier falls on the last day of 1969.
    EXPECT_EQ(DateTime::FromUnixSeconds(-0.5), At(1969, 12, 31, 23, 59, 59, 5'000'000));
    EXPECT_EQ(DateTime::FromUnixSeconds(1.5).ToUnixSeconds(), 1.5);
    // Midnight in a zone two hours ahead is 22:00 UTC on the day before, hence minus 7200 seconds.
    EXPECT_EQ(At(1970, 1, 1).ToUnixSeconds(), -7200);  // no kind counts as local
    // This is over 31,000 years, far past the year 9999. NaN has to be refused explicitly, as it
    // slips through comparisons with a limit.
    EXPECT_THROW(DateTime::FromUnixSeconds(1e12), std::out_of_range);
    EXPECT_THROW(DateTime::FromUnixSeconds(std::numeric_limits<double>::quiet_NaN()), std::out_of_range);
}

TEST(Dates, EveryDayOfTheCalendarComesBack) {
    int year = 1, month = 1, day = 1;
    // Walks from the first day until the range ends and keeps a second calendar by hand beside it,
    // so an error in leap years shows on the very day.
    for (DateTime time; time.IsInRange(); time = time + TimeSpan::FromDays(1)) {
        const DateTime::Fields fields = time.ToFields();
        ASSERT_EQ(std::tie(fields.year, fields.month, fields.day), std::tie(year, month, day));
        ASSERT_EQ(DateTime::From(fields), time);
        ++day;
        // The day is raised first and tested afterwards: February 29 stays only in leap years,
        // otherwise the next month begins.
        if (!DateTime::Fields{year, month, day}.AreValid()) day = 1, ++month;
        if (month == 13) month = 1, ++year;
    }
    // The hand-kept calendar has just stepped past December 31, 9999.
    EXPECT_EQ(year, 10000);
    // The week counts from Sunday as 0, and this is a Tuesday.
    EXPECT_EQ(At(2026, 12, 22).DayOfWeek(), 2);
}

TEST(Spans, ShowTheirWholeParts) {
    const TimeSpan span = TimeSpan::FromSeconds(86400 + 2 * 3600 + 3 * 60 + 4.5);
    // Each part is what the larger ones leave over, and the half second shows only in the text.
    EXPECT_EQ(std::tuple(span.Days(), span.Hours(), span.Minutes(), span.Seconds()), std::tuple(1, 2, 3, 4));
    EXPECT_EQ(FormatSpan(span), "1.02:03:04.5000000");
    // The minus sign covers the whole span: 61 seconds are one minute and one second. Days and
    // fraction are left out when they are zero.
    EXPECT_EQ(FormatSpan(TimeSpan::FromSeconds(-61)), "-00:01:01");
}

}  // namespace
