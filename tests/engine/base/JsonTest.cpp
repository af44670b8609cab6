/*
 * Turns records into JSON and back through the fields they declare, and checks the exact text as
 * well as the error messages. Two ways of reading are covered: FromJson is lenient about unknown
 * fields, while ReadContentJson refuses them and names file, line and path. Axle and Buggy supply
 * the kinds of field to be tested, from nested lists and maps to dates and curves.
 */
#include <gmock/gmock.h>

#include "engine/base/Curve.h"
#include "engine/base/Json.h"
#include "engine/base/Maths.h"
#include "engine/base/Types.h"

namespace {

ENUM(Wheels, None, Tracks, Skis = 7)

struct Axle {
    Vec2 m_at;
    float m_radius = 0.5f;
    Wheels m_wheels = Wheels::Tracks;
    FIELDS(m_at, m_radius, m_wheels)
};

struct Buggy {
    std::string m_name = "Micro";
    std::vector<Axle> m_axles;
    OrderedMap<Wheels, int> m_prices;
    std::map<int, std::string> m_notes;
    std::optional<DateTime> m_bought;
    std::optional<std::string> m_owner;
    Curve m_torque;
    Colour m_colour;
    int64_t m_id = 0;
    std::array<int, 3> m_levels{1, 2, 3};
    bool IsNew() const { return m_notes.empty(); }
    FIELDS(m_name, m_axles, m_prices, m_notes, m_bought, m_owner, m_torque, m_colour, m_id, m_levels)
    PROPERTIES(IsNew)
    MARKS({"m_name", FieldMark::Required})
};

TEST(Json, WritesARecordAsSavesKeepIt) {
    Buggy truck;
    // The radius is not set, yet its default is written too: the text holds every field, changed
    // or not.
    truck.m_axles.push_back({.m_at = {1.25f, -0.5f}, .m_wheels = Wheels::Skis});
    // Skis goes in before None although its number is higher, which shows that the map keeps the
    // order of insertion. As a key the enum is written by name, as a field by number.
    truck.m_prices[Wheels::Skis] = 200;
    truck.m_prices[Wheels::None] = 100;
    truck.m_notes[12] = "a \"b\"\n";
    // The fraction counts ten-millionths of a second, so 1,500,000 is 0.15 s, and the zeros at its
    // end are not written.
    truck.m_bought = DateTime::From({.year = 2026, .month = 2, .day = 3, .fraction = 1'500'000}, DateTime::Kind::Utc);
    // This is 2^53 + 1, which a double can't hold. A detour through one would change the last
    // digit.
    truck.m_id = 9'007'199'254'740'993;
    EXPECT_EQ(
        ToJson(ToValue(truck)),
        R"({"m_name":"Micro","m_axles":[{"m_at":[1.25,-0.5],"m_radius":0.5,"m_wheels":7}],)"
        R"("m_prices":{"Skis":200,"None":100},"m_notes":{"12":"a \"b\"\n"},"m_bought":"2026-02-03T00:00:00.15Z",)"
        R"("m_owner":null,"m_torque":[],"m_colour":[1.0,1.0,1.0,1.0],"m_id":9007199254740993,"m_levels":[1,2,3],"IsNew":false})");
}

TEST(Json, ReadsBackWhatItWrote) {
    Buggy truck;
    truck.m_axles.resize(2);
    truck.m_axles[1].m_at = {0.1f, 1e-9f};
    truck.m_prices = {{Wheels::Skis, 1}, {Wheels::None, 2}};
    truck.m_notes[-3] = "\u0416 \U0001F600";
    truck.m_torque = Curve::EaseInOut(0, 1, 2, 3);
    truck.m_bought = DateTime::From({.year = 2026});
    const std::string json = ToJson(ToValue(truck));
    // Comparing the texts covers all fields at once, without needing an equality for Buggy.
    EXPECT_EQ(ToJson(ToValue(FromJson<Buggy>(json))), json);
}

TEST(Json, KeepsWhatTheTextLacksAndDropsWhatNoFieldHas) {
    // IsNew is a property, worked out from the notes, so its value in the text has nowhere to go.
    // A colour may come as hex text although it is written as four numbers.
    const Buggy truck = FromJson<Buggy>(R"({"later":{"x":[1]},"m_id":12,"m_colour":"#FF0000","IsNew":false})");
    EXPECT_EQ(truck.m_name, "Micro");
    EXPECT_EQ(truck.m_id, 12);
    EXPECT_EQ(truck.m_colour, (Colour{1, 0, 0, 1}));
}

TEST(Json, KeepsOrderKindsAndDigits) {
    // The largest int64 must stay a whole number, and 1.0 must keep its decimal point, or it would
    // be read back as another kind.
    const Value value = ParseJson(R"({"b":9223372036854775807,"a":1.0,"c":null,"d":"1","b2":[],"e":0.1})");
    EXPECT_EQ(value["b"].GetKind(), Value::Kind::Int64);
    EXPECT_EQ(value["b"].AsText(), "9223372036854775807");
    EXPECT_EQ(value["a"].GetKind(), Value::Kind::Double);
    EXPECT_EQ(ToJson(value), R"({"b":9223372036854775807,"a":1.0,"c":null,"d":"1","b2":[],"e":0.1})");
    // 0xFF alone is not valid UTF-8 and becomes the replacement character. JSON has no NaN, so it
    // is written as a string.
    EXPECT_EQ(ToJson(ValueList{1.5f, "\x01\xFF", NAN, Wheels::Skis}), "[1.5,\"\\u0001\uFFFD\",\"NaN\",7]");
}

// Catches ContentError alone, so an exception of another type fails the test instead of passing as
// a message.
std::string ProblemOf(const std::function<void()>& read) {
    try {
        read();
    } catch (const ContentError& error) {
        return error.what();
    }
    return "none";
}

TEST(Json, SaysWhereTheTextIsBroken) {
    EXPECT_THAT(ProblemOf([] { ParseJson("{\n\"a\": 1,\n\"b\" 2}"); }), testing::StartsWith("line 3: "));
    EXPECT_THAT(ProblemOf([] { ParseJson("[1,2"); }), testing::StartsWith("line 1: "));
    EXPECT_THAT(ProblemOf([] { ParseJson("// no comments from servers\n1"); }), testing::StartsWith("line 1: "));
    // Without a limit on depth, a parser that calls itself for each bracket could run out of stack
    // here.
    EXPECT_THAT(ProblemOf([] { ParseJson(std::string(100'000, '[')); }), "line 1: nested too deeply");
    EXPECT_THAT(ProblemOf([] { ParseJson(""); }), testing::StartsWith("line 1: "));
}

// Content files may hold comments and leave out the m_ of a field name.
TEST(Json, SaysWhichFieldOfOurFilesIsWrong) {
    const auto problem = [](std::string_view text) {
        return ProblemOf([&] {
            Buggy truck;
            ReadContentJson(TypeOf<Buggy>(), &truck, text, "Micro.json");
        });
    };
    EXPECT_EQ(problem("{ // the small one\n \"name\": \"Micro\" }"), "none");
    EXPECT_EQ(problem("{\n\"axles\": [\n{},\n{\"radius\":\n\"big\"}]}"),
              "Micro.json:4: axles[1].radius: expected a number, found \"big\"");
    EXPECT_EQ(problem("{\n\"axles\": [{},\n{\"wings\": 2}]}"),
              "Micro.json:3: axles[1].wings: no such field in " + TypeOf<Axle>().name);
    EXPECT_EQ(problem("{\"axles\": [{\"at\": [1,2,3]}]}"), "Micro.json:1: axles[0].at: has too many numbers");
    EXPECT_EQ(problem("{\"levels\":\n [1,2]}"), "Micro.json:1: levels: needs exactly 3 items");
    EXPECT_EQ(problem("{\"levels\": [\n1,\n2,\n3.5\n]}"),
              "Micro.json:4: levels[2]: expected a whole number that fits, found a number");
    EXPECT_EQ(problem("{\"name\": \"\"}"), "Micro.json:1: m_name: must not be empty");
}

}  // namespace
