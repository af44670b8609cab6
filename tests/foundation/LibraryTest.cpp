/*
 * Checks number and list helpers on plain values, then the helpers that work on records described
 * by macros. Axle, Truck and SnowTruck list their fields, properties and attributes and are
 * registered as types, and RecordUtils walks those lists to compare, print and copy objects. The
 * expected texts follow from the order of the lists and from the attributes, so changing a record
 * here changes several results below.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>

#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "foundation/InspectorAttributes.h"
#include "foundation/ListUtils.h"
#include "foundation/NumberUtils.h"
#include "foundation/RecordUtils.h"
#include "platform/core/ToolSettings.h"
#include "platform/core/VorlaSystem.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

using Floats = std::vector<float>;

TEST(NumberUtilsTest, StatisticsOfFewAndOfOddNumbers) {
    constexpr float k_max = std::numeric_limits<float>::max(), k_none = std::numeric_limits<float>::quiet_NaN();
    // With nothing to compare, the starting values come back: the largest float for Min and the
    // lowest for Max. A NaN among the numbers doesn't reach the result.
    EXPECT_EQ(NumberUtils::Min(Floats{}), k_max);
    EXPECT_EQ(NumberUtils::Max(Floats{}), -k_max);
    EXPECT_EQ(NumberUtils::Min(Floats{3, k_none, -2}), -2);
    // Adding these two as floats would overflow to infinity, so the sum needs a wider range than
    // float.
    EXPECT_EQ(NumberUtils::Mean(Floats{k_max, k_max}), k_max);
    // The mean is 5 and the squared distances sum to 32, divided by 7 because one less than the
    // count is used. For a single number that divisor is 0, hence NaN.
    EXPECT_FLOAT_EQ(NumberUtils::StandardDeviation(Floats{2, 4, 4, 4, 5, 5, 7, 9}), std::sqrt(32 / 7.0f));
    EXPECT_TRUE(std::isnan(NumberUtils::StandardDeviation(Floats{1})));
}

TEST(NumberUtilsTest, ResamplesBetweenNeighboursAndAlsoToOrFromOneValue) {
    // The new positions are spread evenly from the first element to the last, so both ends are
    // kept and the middle of three falls halfway.
    EXPECT_THAT(NumberUtils::Resample(Floats{0, 10}, 3), ElementsAre(0, 5, 10));
    // The values between are 2.5, 5 and 7.5. Halves go to the even neighbour, which gives 2 and 8;
    // for the same reason the middle bool below becomes false.
    EXPECT_THAT(NumberUtils::Resample(std::vector<int32_t>{0, 10}, 5), ElementsAre(0, 2, 5, 8, 10));
    EXPECT_THAT(NumberUtils::Resample(std::vector<bool>{true, false}, 3), ElementsAre(true, false, false));
    // One requested value takes the first element, a single source value is repeated, and a count
    // of 0 returns the input as it was.
    EXPECT_THAT(NumberUtils::Resample(Floats{4, 10}, 1), ElementsAre(4));
    EXPECT_THAT(NumberUtils::Resample(Floats{4}, 2), ElementsAre(4, 4));
    EXPECT_THAT(NumberUtils::Resample(Floats{4, 10}, 0), ElementsAre(4, 10));
}

TEST(NumberUtilsTest, SmoothsWithAKernelThatSumsToOne) {
    // A width of 2 averages each element with the one before it. Places before the start count as
    // 0, so the first result is (0 + 1) / 2, and the length stays the same.
    EXPECT_THAT(NumberUtils::Convolve(Floats{1, 2, 3}, 2), ElementsAre(0.5f, 1.5f, 2.5f));
    Floats kernel{2, 2}, against{1, -1};
    // The kernel is scaled in the caller's own vector: {2, 2} becomes {0.5, 0.5}, so 4 gives 2.
    // {1, -1} sums to 0 and can't be scaled to 1; the result is then all zeros.
    EXPECT_THAT(NumberUtils::Convolve(Floats{4}, kernel), ElementsAre(2));
    EXPECT_THAT(kernel, ElementsAre(0.5f, 0.5f));
    EXPECT_THAT(NumberUtils::Convolve(Floats{1, 2}, against), ElementsAre(0, 0));
}

ENUM(Letters, abc = 7)

TEST(NumberUtilsTest, MakesANumberOfAnything) {
    // Text becomes the sum of its character codes, 97 + 98 + 99. An enumerator goes by its name,
    // so the 7 behind abc plays no part.
    EXPECT_EQ(NumberUtils::ToInt("abc"), 294);
    EXPECT_EQ(NumberUtils::ToInt(Letters::abc), 294);
    // Counted in UTF-16 units, so this one character adds both of its surrogates.
    EXPECT_EQ(NumberUtils::ToInt("😀"), 0xD83D + 0xDE00);
    // A float gives its bit pattern, 0x3F800000, and not its rounded value.
    EXPECT_EQ(NumberUtils::ToInt(1.0f), 1065353216);
    // Channels are limited to 0 to 1 and scaled to 255 before they are added: 2 counts as 255, 0.3
    // as 76 and -1 as 0.
    EXPECT_EQ(NumberUtils::ToInt(Colour{2, 0.3f, -1, 1}), 255 + 76 + 0 + 255);
    EXPECT_EQ(NumberUtils::Factorial(12), 479001600);
    // 6,227,020,800 less 4,294,967,296, the part that 32 bits can't hold.
    EXPECT_EQ(NumberUtils::Factorial(13), 1932053504);  // the rest ran over
    EXPECT_EQ(NumberUtils::Factorial(0), 0);
}

TEST(ListUtilsTest, GivesEveryOrderOnceOrAnyAtAll) {
    using Row = std::vector<int>;
    // The order isn't alphabetical: each element in turn is swapped to the front and the rest is
    // permuted, so 3 2 1 comes before 3 1 2. An empty list gives no rows, not one empty row.
    EXPECT_THAT(ListUtils::GetPermutations(Row{1, 2, 3}),
                ElementsAre(Row{1, 2, 3}, Row{1, 3, 2}, Row{2, 1, 3}, Row{2, 3, 1}, Row{3, 2, 1}, Row{3, 1, 2}));
    EXPECT_THAT(ListUtils::GetPermutations(Row{}), IsEmpty());
    Row list{1, 2, 3};
    EXPECT_THAT(ListUtils::Shuffle(list), UnorderedElementsAre(1, 2, 3));
}

// --- Records

struct Axle {
    float m_radius = 0.5f;
    std::vector<int32_t> m_bolts{};
    FIELDS(m_radius, m_bolts)
};

struct Truck {
    std::string m_name{};
    int32_t m_cost = 0;
    std::vector<Axle> m_axles{};
    std::shared_ptr<Axle> m_spare{};
    OrderedMap<std::string, int32_t> m_wins{};
    FIELDS(m_name, m_cost, m_axles, m_spare, m_wins)

    std::string Name() const { return m_name; }
    // Throws for a truck without axles, which gives the property comparison below a value that
    // can't be read.
    int32_t Wheels() const {
        if (m_axles.empty()) throw std::runtime_error("it lies on its belly");
        return static_cast<int32_t>(m_axles.size()) * 2;
    }
    // Properties are read through these getters. In the attributes that follow, an empty name
    // refers to the type itself and other names to a field or property; "Price" replaces the
    // field's own name in comparisons.
    PROPERTIES(Name, Wheels)
    ATTRIBUTES({"", GoogleWorksheetAttribute{"Trucks"}}, {"m_cost", GoogleFieldNameAttribute{"Price"}},
               {"m_cost", MinMaxAttribute(0.5f, 99.9f, 1)}, {"Wheels", ExposePropertyAttribute()},
               {"m_spare", VisibleDependingOnAttribute{"m_hasSpare"}})
};
struct SnowTruck : Truck {
    int32_t m_chains = 0;
    FIELDS_AFTER(Truck, m_chains)
    ATTRIBUTES({"m_chains", LabelAttribute()})
};
REGISTER_TYPE(Axle)
REGISTER_TYPE(Truck)
REGISTER_TYPE(SnowTruck)

TEST(RecordUtilsTest, TellsWhatChanged) {
    const Truck before{.m_name = "", .m_cost = 100, .m_axles = {{0.5f, {4, 4}}, {}, {}}, .m_wins = {{"Snow", 1}}};
    Truck now = before;
    EXPECT_EQ(RecordUtils::CompareObjectFields(before, now, "Garage"), "");
    now.m_name = "Micro";
    now.m_cost = 120;
    // A list reports its length first and then just the places both sides have. The second axle is
    // at its defaults on both sides and says nothing, and the added bolt 6 shows up only in the
    // count.
    now.m_axles = {{0.75f, {4, 5, 6}}, {}};
    // Emptying the map adds no line to the expected text.
    now.m_wins = {};
    EXPECT_EQ(RecordUtils::CompareObjectFields(before, now, "Garage"),
              "Garage NAME Empty string -> Micro\n"
              "Garage PRICE 100 -> 120\n"
              "Garage AXLES 3 elements -> 2 elements\n"
              "Garage AXLES[0]+RADIUS 0.5 -> 0.75\n"
              "Garage AXLES[0]+BOLTS 2 elements -> 3 elements\n"
              "Garage AXLES[0]+BOLTS[1] 4 -> 5\n");
}

TEST(RecordUtilsTest, ComparesPropertiesAndLeavesOutWhatCantBeRead) {
    const World world;
    SetLogConsole(false);
    std::vector<std::string> logged;
    const LogListener listener([&](const LogLine& line) { logged.push_back(line.text); });
    const std::vector<Truck> before{{.m_name = "Micro", .m_axles = {{}}}, {.m_name = "Tank"}};
    // The third truck has no partner in the first list and gets no row. Both trucks in row 2 lack
    // axles, so Wheels is left out there, and a single line is logged for the two unreadable
    // sides.
    const std::vector<Truck> now{{.m_name = "Buggy", .m_axles = {{}, {}}}, {.m_name = "Jeep"}, {}};
    EXPECT_EQ(RecordUtils::ComparePropertiesArray(before, now, ""),
              "ROW 1: Name: Micro => Buggy, Wheels: 2 => 4\nROW 2: Name: Tank => Jeep");
    EXPECT_THAT(logged, ElementsAre(testing::HasSubstr("it lies on its belly")));
    EXPECT_EQ(RecordUtils::PropertiesToString(now[0]), "Name = Buggy\nWheels = 4\n");
    // An unknown property gives no value instead of an exception.
    EXPECT_EQ(RecordUtils::PropertyToString(now[0], "Doors"), std::nullopt);
    EXPECT_EQ(RecordUtils::BuildDictionaryString(OrderedMap<std::string, int32_t>{{"Snow", 1}, {"Sand", 2}}),
              "Snow = 1\nSand = 2");
    SetLogConsole(true);
}

TEST(RecordUtilsTest, ACopySharesNothing) {
    const Truck truck{.m_name = "Micro", .m_axles = {{}}, .m_spare = std::make_shared<Axle>()};
    const Truck copy = RecordUtils::CloneByBytes(truck);
    // The pointer is const but the axle behind it isn't. Changing it after the copy shows that the
    // copy owns an axle of its own.
    truck.m_spare->m_radius = 2;
    EXPECT_EQ(copy.m_spare->m_radius, 0.5f);
    EXPECT_EQ(copy.m_name, "Micro");
    EXPECT_EQ(RecordUtils::CloneByBytes(std::shared_ptr<Axle>()), nullptr);
}

TEST(InspectorAttributesTest, AreFoundByTheNameOfTheirMember) {
    const RecordType& record = RecordTypeOf<SnowTruck>();
    const auto* range = record.FindAttribute<MinMaxAttribute>("m_cost");  // the base says it
    ASSERT_NE(range, nullptr);
    // The limits were given as 0.5 and 99.9 and are cut to whole numbers, not rounded.
    EXPECT_EQ(range->Min, 0);
    EXPECT_EQ(range->Max, 99);
    // With no values listed, the condition defaults to "true".
    EXPECT_THAT(record.FindAttribute<VisibleDependingOnAttribute>("m_spare")->values, ElementsAre("true"));
    EXPECT_NE(record.FindAttribute<ExposePropertyAttribute>("Wheels"), nullptr);
    EXPECT_EQ(record.FindAttribute<MinMaxAttribute>("m_chains"), nullptr);

    const Type *axle = &TypeOf<Axle>(), *truck = &TypeOf<Truck>(), *snowTruck = &TypeOf<SnowTruck>();
    // SnowTruck doesn't carry the attribute itself but inherits it from Truck, so it is valid too.
    EXPECT_THAT(LimitToAttribute(typeid(GoogleWorksheetAttribute)).ValidTypes(),
                UnorderedElementsAre(truck, snowTruck));
    const auto allowed = [&](LimitToTypeListOptions options) {
        return LimitToTypeList(options, {truck, axle}).ValidTypes();
    };
    // The given types keep their order. Including derived types adds SnowTruck, whose place isn't
    // promised.
    EXPECT_THAT(allowed(LimitToTypeListOptions::SpecifiedOnly), ElementsAre(truck, axle));
    EXPECT_THAT(allowed(LimitToTypeListOptions::SpecifiedAndDerived), UnorderedElementsAre(truck, axle, snowTruck));
}

}  // namespace
