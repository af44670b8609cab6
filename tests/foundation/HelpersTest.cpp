/*
 * Exercises the small foundation helpers one at a time, comparing their results with literal
 * values worked out by hand. Tests that need engine state put a World on the stack and, where time
 * matters, step it with Frame, so elapsed time is a sum of fixed numbers. Logged sits beside it
 * where messages count: it collects log lines in a vector, and Take hands them over and empties
 * it. A test therefore asserts on what was logged since the previous Take, which makes the order
 * of calls and Takes part of the check.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <sstream>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "foundation/Averager.h"
#include "foundation/CurveUtils.h"
#include "foundation/EventCodes.h"
#include "foundation/Guid.h"
#include "foundation/LruCache.h"
#include "foundation/PoolManager.h"
#include "foundation/ResponseHelper.h"
#include "foundation/SerializableEnum.h"
#include "foundation/SimpleRotate.h"
#include "foundation/TimeUtils.h"
#include "foundation/VorlaStringUtility.h"
#include "platform/core/VorlaSystem.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace {

// Hears what is logged and keeps the console quiet.
class Logged {
public:
    Logged() { SetLogConsole(false); }
    // Switches the console on whatever its state was before, so the inner of two nested Logged
    // objects would bring the output back early.
    ~Logged() { SetLogConsole(true); }
    std::vector<std::string> Take() { return std::exchange(m_lines, {}); }

private:
    std::vector<std::string> m_lines;
    // Declared after m_lines, so it is built after the vector and destroyed before it. The lambda
    // writes through this, so the vector has to be alive for as long as the listener is.
    LogListener m_listener{[this](const LogLine& line) { m_lines.push_back(line.text); }};
};

TEST(LruCacheTest, PushesOutWhatWasUsedLongestAgo) {
    LruCache<std::string, int> cache(3);
    std::vector<std::string> evicted;
    cache.Evicted.Add([&](const std::string& key, int value) {
        // The listener runs while the entry is still in the cache; removal comes afterwards.
        EXPECT_TRUE(cache.ContainsKey(key));
        evicted.push_back(key + std::to_string(value));
    });
    cache.Add("a", 1);
    cache.Add("b", 2);
    cache.Add("c", 3);
    // At counts as a use and TryGetValue does not. The order from newest is c, b, a before this
    // line and a, c, b after it, so looking at b leaves it last and adding d pushes it out.
    EXPECT_EQ(cache.At("a"), 1);
    EXPECT_EQ(*cache.TryGetValue("b"), 2);  // only a look
    cache.Add("d", 4);
    EXPECT_THAT(evicted, ElementsAre("b2"));
    EXPECT_THAT(cache, ElementsAre(Pair("d", 4), Pair("a", 1), Pair("c", 3)));

    // Adding a known key replaces the value and makes the entry the newest, without an eviction
    // although the cache is full.
    cache.Add("c", 30);  // there already: nothing goes
    EXPECT_EQ(cache.NewestValue(), 30);
    // Removing a pair needs the value to match as well. The cache now holds 30 under c, so the
    // pair with 3 is refused.
    EXPECT_FALSE(cache.Remove(std::pair<std::string, int>("c", 3)));
    EXPECT_TRUE(cache.Remove("c"));
    EXPECT_THROW(cache.At("c"), std::out_of_range);
    // Taking an entry out with Remove does not raise Evicted, so the list is unchanged since b
    // left.
    EXPECT_THAT(evicted, ElementsAre("b2"));
}

TEST(LruCacheTest, AFailingListenerLeavesItAsItWas) {
    LruCache<int, int> cache(1);
    cache.Add(1, 10);
    cache.Evicted.Add([](int, int) { throw std::runtime_error("no"); });
    // The exception passes through Add, and neither half of the change stays: key 1 is not removed
    // and key 2 is not stored. This depends on calling the listeners before touching the entries.
    EXPECT_THROW(cache.Add(2, 20), std::runtime_error);
    EXPECT_THAT(cache, ElementsAre(Pair(1, 10)));
}

// One length of time with the text expected from each of the three formatters.
struct CountdownCase {
    double seconds;
    const char *labelled, *brief, *remaining;
};
TEST(TimeUtilsTest, CountdownsShowWhatMatters) {
    constexpr double k_minute = 60, k_hour = 3600, k_day = 86400;
    // The first row is 93,784 seconds, or 1 day 2:03:04. The labelled form keeps the two largest
    // units, the brief form keeps all four, and the remaining form keeps three and so drops the
    // seconds once there are days. Units below the largest stay even when they are zero. A
    // positive span under one second still gives two digits, "00", while zero and negative spans
    // give a single "0" in the last two forms.
    for (const CountdownCase& c : {
             CountdownCase{k_day + 2 * k_hour + 3 * k_minute + 4, "1d 2h", "01:02:03:04", "01D 02H 03M"},
             {k_day + 5 * k_minute, "1d 0h", "01:00:05:00", "01D 00H 05M"},
             {2 * k_hour + 3 * k_minute + 4, "2h 3m", "02:03:04", "02H 03M 04S"},
             {3 * k_minute + 4, "3m 4s", "03:04", "03M 04S"},
             {4, "4s", "04", "04S"},
             {0.4, "0s", "00", "00S"},
             {0, "0s", "0", "0"},
             {-5, "0s", "0", "0"},
             {123 * k_day, "123d 0h", "123:00:00:00", "123D 00H 00M"},
         }) {
        const TimeSpan span = TimeSpan::FromSeconds(c.seconds);
        EXPECT_EQ(TimeUtils::BuildTimeString(span, "d", "h", "m", "s"), c.labelled);
        EXPECT_EQ(TimeUtils::BuildShortTimeString(span), c.brief);
        EXPECT_EQ(TimeUtils::BuildShortTimeRemainingString(span), c.remaining);
    }
}

TEST(TimeUtilsTest, ReadsServerTimes) {
    const World world;
    // Empty text yields an unset time, whereas text of the wrong shape throws. Two fraction digits
    // are already the wrong shape; the three in "good" below are accepted.
    EXPECT_FALSE(TimeUtils::ParseJavaScriptISODateTimeString("").IsSet());
    EXPECT_THROW(TimeUtils::ParseJavaScriptISODateTimeString("2026-12-22T18:05:09.12Z"), std::invalid_argument);
    Logged logged;
    const ResponseHelper answer(
        ValueMap{{"good", "2026-12-22T18:05:09.123Z"}, {"bad", "soon"}, {"number", int64_t(5)}});
    const auto time = ServerTrackedTimerManager::ParseTimeFromServerResponse(answer, "good");
    ASSERT_TRUE(time);
    EXPECT_EQ(time->kind, DateTime::Kind::Utc);
    // The fraction counts ten million units to the second, so .123 seconds is 1,230,000.
    EXPECT_EQ(time->ToFields().fraction, 1'230'000);
    // A missing key is an ordinary case and logs nothing. A key that is present but holds
    // unreadable text or a number also gives no time, but logs one line each, hence the two lines
    // below.
    EXPECT_FALSE(ServerTrackedTimerManager::ParseTimeFromServerResponse(answer, "missing"));
    EXPECT_THAT(logged.Take(), IsEmpty());
    EXPECT_FALSE(ServerTrackedTimerManager::ParseTimeFromServerResponse(answer, "bad"));
    EXPECT_FALSE(ServerTrackedTimerManager::ParseTimeFromServerResponse(answer, "number"));
    EXPECT_EQ(logged.Take().size(), 2u);
}

TEST(ResponseHelperTest, ConvertsWhatCanBeMeantAndDefaultsTheRest) {
    const World world;
    Logged logged;
    // The default of -7 differs from every converted result expected below, so a fallback can't
    // pass for a conversion.
    const auto intOf = [](const Value& value) { return ResponseHelper(ValueMap{{"key", value}}).GetInt("key", -7); };
    EXPECT_EQ(intOf(int64_t(5)), 5);
    // Halves go to the even neighbour: 2.5 becomes 2, 3.5 becomes 4 and -2.5 becomes -2.
    EXPECT_EQ(intOf(2.5), 2);
    EXPECT_EQ(intOf(3.5), 4);
    EXPECT_EQ(intOf(-2.5), -2);
    EXPECT_EQ(intOf(true), 1);
    EXPECT_EQ(intOf(" 12 "), 12);
    // An empty Value gives the default silently, as the check for an empty log further down
    // confirms.
    EXPECT_EQ(intOf({}), -7);
    // A number that doesn't fit in an int throws instead of giving the default, whether it came as
    // a number or as text, even with 400 digits. A list can't stand for a number at all and throws
    // another type.
    EXPECT_THROW(intOf(int64_t(3'000'000'000)), std::overflow_error);
    EXPECT_THROW(intOf("3000000000"), std::overflow_error);
    EXPECT_THROW(intOf(std::string(400, '9')), std::overflow_error);
    EXPECT_THROW(intOf(ValueList{}), std::invalid_argument);
    EXPECT_THAT(logged.Take(), IsEmpty());
    // Text that isn't a whole number falls back to the default and logs one line, so "12.0" is not
    // read as 12.
    EXPECT_EQ(intOf("12.0"), -7);
    EXPECT_EQ(logged.Take().front(), "'key' could not be converted into an int.");

    const ResponseHelper answer(ValueMap{{"word", "TRUE"}, {"yes", "yes"}, {"seven", int64_t(7)}, {"half", "1.5"}});
    // The word is matched without regard to case, and a number other than zero counts as true.
    EXPECT_TRUE(answer.GetBool("word", false));
    EXPECT_TRUE(answer.GetBool("yes", true));
    EXPECT_TRUE(answer.GetBool("seven", false));
    EXPECT_EQ(answer.GetFloat("half", 0), 1.5f);
    EXPECT_EQ(answer.GetString("seven", ""), "7");
    EXPECT_EQ(ResponseHelper().GetString("seven", "none"), "none");
}

TEST(ResponseHelperTest, ListsEndBeforeTheFirstStranger) {
    const World world;
    Logged logged;
    const ResponseHelper answer(ValueMap{{"mixed", ValueList{"a", int64_t(1), "b"}},
                                         {"records", ValueList{ValueMap{{"id", "x"}}}},
                                         {"text", "no list"}});
    // Reading stops at the first element of another type: "a" is kept, the number ends the list,
    // and "b" is lost although it would fit. Asking for Value accepts all three.
    EXPECT_THAT(answer.GetList<std::string>("mixed"), ElementsAre("a"));
    EXPECT_EQ(answer.GetList<Value>("mixed").size(), 3u);
    EXPECT_EQ(answer.GetList<ValueMap>("records").at(0).At("id").AsText(), "x");
    // A value that isn't a list or a dictionary reads as an empty one, without an exception.
    EXPECT_THAT(answer.GetList<std::string>("text"), IsEmpty());
    EXPECT_TRUE(answer.GetDictionary("text").IsEmpty());
}

TEST(CurveUtilsTest, EveryCurveBeginsAtZeroAndEndsAtOneWithoutALeap) {
    // The cast relies on the curves being numbered 1 to 13 without gaps, so a new curve needs a
    // higher limit here.
    for (int number = 1; number <= 13; ++number) {
        const auto curve = static_cast<CurveUtils::CurveType>(number);
        SCOPED_TRACE(EnumName(curve));
        EXPECT_NEAR(CurveUtils::ApplyCurve(curve, 0), 0, 1e-6);
        EXPECT_NEAR(CurveUtils::ApplyCurve(curve, 1), 1, 1e-5);
        // Steps of 0.001 may change the result by at most 0.012, which exposes a jump where the
        // pieces of a curve meet. The last step reaches slightly past 1, so the curves must stay
        // smooth a little beyond their end.
        for (float t = 0; t < 1; t += 0.001f) {
            EXPECT_NEAR(CurveUtils::ApplyCurve(curve, t), CurveUtils::ApplyCurve(curve, t + 0.001f), 0.012) << t;
        }
    }
    // kNone and a number with no curve both hand the input back unchanged.
    EXPECT_EQ(CurveUtils::ApplyCurve(CurveUtils::CurveType::kNone, 0.3f), 0.3f);
    EXPECT_EQ(CurveUtils::ApplyCurve(static_cast<CurveUtils::CurveType>(14), 0.3f), 0.3f);
    EXPECT_EQ(CurveUtils::CubicInOut(0.5f), 0.5f);
    // This lies on the first arc of the bounce: 121 * 0.04 / 16 is about 0.3025.
    EXPECT_EQ(CurveUtils::BounceOut(0.2f), 121 * 0.2f * 0.2f / 16);
}

TEST(AveragerTest, MeansTheLastSixSamples) {
    FloatAverager averager;
    averager.AddSample(1);
    // One sample isn't enough for a mean, so the value stays 0 until the second arrives; then (1 +
    // 3) / 2 is 2.
    EXPECT_EQ(averager.Value(), 0);
    averager.AddSample(3);
    EXPECT_EQ(averager.Value(), 2);
    // FirstValue holds after the sample that produced the first mean and is false once more have
    // followed.
    EXPECT_TRUE(averager.FirstValue());
    for (int i = 1; i <= 100; ++i) averager.AddSample(static_cast<float>(i));
    // The last six samples are 95 to 100, and 585 / 6 is 97.5.
    EXPECT_EQ(averager.Value(), 97.5f);
    EXPECT_FALSE(averager.FirstValue());

    averager.Reset();
    // Now the window has to be full before there is a mean. Five samples of 6 still give 0; the
    // sixth, 12, gives (30 + 12) / 6 = 7 and counts as the first value again.
    averager.RequiresNumSamples(true);
    for (int i = 1; i <= 5; ++i) averager.AddSample(6);
    EXPECT_EQ(averager.Value(), 0);
    averager.AddSample(12);
    EXPECT_EQ(averager.Value(), 7);
    EXPECT_TRUE(averager.FirstValue());
}

TEST(SimpleRotateTest, TurnsInRealTime) {
    World world;
    // With a time scale of 0 scaled time stands still, so any turning must come from unscaled
    // time. Nine frames of 0.1 seconds turn the wheel 90 degrees about y, or 100 degrees a second
    // by default.
    world.SetTimeScale(0);
    const Object& wheel = Object::Create("wheel").Add<SimpleRotate>().GetObject();
    for (int i = 0; i < 9; ++i) world.Frame(0.1);
    EXPECT_NEAR(wheel.LocalAngles().y, 90, 0.01);
}

TEST(VorlaStringUtilityTest, PutsValuesIntoNamedPlaces) {
    const auto replace = VorlaStringUtility::NamedStringReplacement;
    // Inserted text isn't searched again: the {x} brought in by "Ann {x}" stays, although x has a
    // value. Names without a value and empty braces stay as they are too.
    EXPECT_EQ(replace("Hi {who}!", {{"who", "Ann {x}"}, {"x", "y"}}), "Hi Ann {x}!");
    EXPECT_EQ(replace("Hi {who}! {}", {}), "Hi {who}! {}");

    const auto predicate = VorlaStringUtility::NamedStringPredicatedReplacement;
    // Whether the name is in the map decides if a section is kept, even when its value is empty.
    // The markers disappear either way.
    EXPECT_EQ(predicate("A{vip?}B{vip?}C", {{"vip", ""}}), "ABC");
    EXPECT_EQ(predicate("A{vip?}B{vip?}C", {}), "AC");
    // A section without a closing marker runs to the end of the text.
    EXPECT_EQ(predicate("A{x?}B", {}), "A");
    // The next marker closes a section whatever its name: {y?} ends the x section and is used up
    // by that, so C is plain text.
    EXPECT_EQ(predicate("A{x?}B{y?}C", {{"y", ""}}), "AC");
    // A digit in the name means this isn't a marker, and the text stays.
    EXPECT_EQ(predicate("A{x1?}B", {}), "A{x1?}B");
    // {a?}1{b?} is a kept section, 2 is plain text, {b?}3{a?} is a dropped section and 4 is plain
    // text, which leaves 124.
    EXPECT_EQ(predicate("{a?}1{b?}2{b?}3{a?}4", {{"a", ""}}), "124");
}

TEST(GuidTest, KeepsTheByteOrderOfTheStandardRecord) {
    const GUID guid("00112233-4455-6677-8899-aabbccddeeff");
    // The first three groups are stored with their lowest byte first, so 00112233 becomes 33 22 11
    // 00. The last eight bytes keep the order in which they are written.
    EXPECT_THAT(guid.ToByteArray(), ElementsAre(0x33, 0x22, 0x11, 0x00, 0x55, 0x44, 0x77, 0x66, 0x88, 0x99, 0xaa, 0xbb,
                                                0xcc, 0xdd, 0xee, 0xff));
    EXPECT_EQ(guid.ToString(), "00112233-4455-6677-8899-aabbccddeeff");
    EXPECT_EQ(GUID("{00112233-4455-6677-8899-AABBCCDDEEFF}"), guid);
    EXPECT_EQ(GUID("00112233445566778899aabbccddeeff"), guid);
    EXPECT_EQ(GUID("").ToString(), "00000000-0000-0000-0000-000000000000");
    EXPECT_FALSE(GUID("").IsValid());
    EXPECT_NE(GUID::Generate(), GUID::Generate());
    // Braces are accepted around the hyphenated form but not around 32 bare digits.
    for (const char* bad : {"x", "00112233-4455-6677-8899-aabbccddeefg", "{00112233445566778899aabbccddeeff}", "{"}) {
        EXPECT_THROW(GUID{bad}, std::invalid_argument) << bad;
    }
}

TEST(SerializableEnumTest, TheNameDecidesAndAnUnknownOneFallsBackOnce) {
    const World world;
    Logged logged;
    auto stored = TextForm<SerializableEnum<SoundClipNames>>::Parse("OutOfFuel");
    EXPECT_EQ(stored.Value(), SoundClipNames::OutOfFuel);
    // Names are matched with regard to case. After the failure the stored name becomes "None" as
    // well, so reading the value again succeeds and logs nothing more; the whole exchange leaves
    // one message.
    stored = TextForm<SerializableEnum<SoundClipNames>>::Parse("outoffuel");
    EXPECT_EQ(stored.Value(), SoundClipNames::None);
    EXPECT_EQ(stored.Name(), "None");
    EXPECT_EQ(stored.Value(), SoundClipNames::None);
    EXPECT_THAT(logged.Take(), ElementsAre("Failed parsing <b>outoffuel</b> to <b>SoundClipNames</b>\n"
                                           "Falling back to <b>None</b>"));
}

// Makes the enum findable by its name, which TypesAreFoundByName below depends on.
REGISTER_TYPE(SoundClipNames)

TEST(VorlaSystemTest, CopiesStreamsOfEveryLength) {
    // Zero must produce empty output instead of an error, and 200,000 is two times 81,920 with
    // 36,160 left over.
    for (const size_t length : {0, 1, 81920, 200'000}) {
        std::istringstream input(std::string(length, 'x'));
        std::ostringstream output;
        VorlaSystem::CopyTo(input, output);
        EXPECT_EQ(output.str().size(), length);
    }
}

TEST(SerializableEnumTest, TypesAreFoundByName) {
    SerializableType type;
    // Three failures are told apart: no name set throws TypeUnsetException, a name that finds
    // nothing gives null here, and VorlaSystem::FindType throws for an unknown name.
    EXPECT_THROW(type.Type(), SerializableType::TypeUnsetException);
    type.m_typeName = "SoundClipNames, Game, Version=1.0.0.0, Culture=neutral";
    EXPECT_EQ(type.Type(), nullptr);  // the module's name is part of the type's
    // The version part is ignored, so this matches the bare name. Type follows the changed name
    // even though the lookup before it found nothing.
    type.m_typeName = "SoundClipNames, Version=1.0.0.0";
    EXPECT_EQ(type.Type(), &TypeOf<SoundClipNames>());
    EXPECT_THROW(VorlaSystem::FindType("Nobody"), std::runtime_error);

    // Resolved in two steps, first the type by its name and then the enumerator within that type.
    SerializableAnyEnum value;
    value.m_enumType = type;
    value.m_enumStringName = "Purchase";
    EXPECT_EQ(value.Enum(), SoundClipNames::Purchase);
}

TEST(PoolManagerTest, ItemsLeaveAndComeBackByThemselves) {
    World world;
    Logged logged;
    Object& root = Object::Create("pools");
    // These names serve both as object names and as PoolType enumerators. The lookup below is
    // dereferenced without a test, so a name added here must exist in the enum.
    for (const char* name : {"CoinFX", "FuelFX"}) {
        Object& pool = Object::Create(name, {&root, true});
        pool.Add<Pool>();
        for (int i = 0; i < 2; ++i) {
            Object::Create("item", {&pool, true}).Add<PoolItem>([&](PoolItem& item) {
                item.m_type = *EnumFromName<PoolItem::PoolType>(name);
            });
        }
    }
    PoolManager& manager = root.Add<PoolManager>();
    // The manager is added once the pools and their items are in place, and a frame passes before
    // the first request.
    world.Frame(0.05);

    PoolItem* coin = manager.GetItem(PoolItem::PoolType::CoinFX);
    // GetItem doesn't take the item out: the same one comes back until it is given another parent.
    EXPECT_EQ(manager.GetItem(PoolItem::PoolType::CoinFX), coin);
    coin->GetObject().SetParent(nullptr);
    EXPECT_THAT(logged.Take(), IsEmpty());
    // With one of its two items gone, the pool answers with a different object and logs one line.
    PoolItem* clone = manager.GetItem(PoolItem::PoolType::CoinFX);
    EXPECT_NE(clone, coin);
    EXPECT_EQ(logged.Take().size(), 1u);

    // Two frames make 0.12 seconds, short of 0.15, so the coin is still out. The third makes 0.18
    // and puts it back under its pool without any call to the manager.
    coin->ReturnAfter(0.15f);
    world.Frame(0.06);
    world.Frame(0.06);
    EXPECT_EQ(coin->GetObject().Parent(), nullptr);
    world.Frame(0.06);
    EXPECT_EQ(coin->GetObject().Parent(), root.FindChild("CoinFX"));
    EXPECT_EQ(manager.GetItem(PoolItem::PoolType::None), nullptr);
    EXPECT_THAT(logged.Take(), ElementsAre("No pool found for item type: None"));
}

}  // namespace
