/*
 * Checks the field lists that records declare with macros, and what is built on them: copying,
 * walking references, filling a record from a Value, and finding fields and methods by name. Truck
 * derives from Vehicle so that inherited entries are covered along with its own. The later tests
 * turn to Ref and Value themselves, which notice a deleted object, convert between kinds and share
 * lists until one is written.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "engine/base/Types.h"

namespace {

using testing::ElementsAre;

struct Wheel : Tracked {};
struct Trailer : Tracked {};

struct Part {
    int m_id = 1;
    std::string m_name = "bolt";
    FIELDS(m_id, m_name)
};

class Vehicle {
public:
    Ref<Wheel> m_wheel;
    std::vector<Ref<Wheel>> m_spares;
    bool m_isPlayer = false;
    int Fuel() const { return m_fuel; }
    void Refuel(int litres) { m_fuel += litres; }
    std::string Honk() { return "toot"; }
    FIELDS(m_wheel, m_spares, m_isPlayer, m_fuel)
    METHODS(Refuel, Honk)
    PROPERTIES(Fuel)

protected:
    // Protected, yet listed in FIELDS, so it can be reached by name like the public ones.
    int m_fuel = 10;
};

class Truck : public Vehicle {
public:
    std::vector<Part> m_parts;
    std::shared_ptr<Part> m_shared;
    std::optional<int> m_medal;
    int64_t m_coins = 0;
    uint8_t m_gear = 0;
    void Reset() { m_coins = 0; }
    // Puts the fields of Vehicle in front of these, which is why the own ones start at index 4.
    FIELDS_AFTER(Vehicle, m_parts, m_shared, m_medal, m_coins, m_gear)
    METHODS(Reset)
    MARKS({"m_coins", FieldMark::NonSerialized, "m_money"}, {"m_fuel", FieldMark::Deleted})
};

TEST(Types, ListFieldsMethodsAndPropertiesByName) {
    const RecordType& type = RecordTypeOf<Truck>();
    std::vector<std::string> names;
    for (const Field& field : type.fields) names.push_back(field.name);
    EXPECT_THAT(names, ElementsAre("m_wheel", "m_spares", "m_isPlayer", "m_fuel", "m_parts", "m_shared", "m_medal",
                                   "m_coins", "m_gear"));
    EXPECT_EQ(type.ownFrom, 4u);
    EXPECT_EQ(type.base, &RecordTypeOf<Vehicle>());
    // A field answers to its name without the m_ and to the former name given in MARKS; case
    // counts, so Coins finds nothing.
    EXPECT_EQ(type.FindField("coins"), type.FindField("m_money"));
    EXPECT_EQ(type.FindField("m_coins")->flags, FieldMark::NonSerialized);
    // Truck marks the inherited m_fuel as deleted; the mark must stay with Truck and not reach
    // Vehicle's own list.
    EXPECT_EQ(RecordTypeOf<Vehicle>().FindField("fuel")->flags, 0u);
    EXPECT_EQ(type.FindField("Coins"), nullptr);

    Truck truck;
    // The text 25 is converted to the int that Refuel takes, and 10 + 25 gives the 35 read below.
    type.FindMethod("Refuel")->call(&truck, "25");
    EXPECT_EQ(type.FindProperty("Fuel")->read(&truck), Value(35));
    EXPECT_EQ(type.FindMethod("Honk")->call(&truck, {}), Value("toot"));
    EXPECT_THROW(type.FindMethod("Refuel")->call(&truck, "much"), TypeError);
    EXPECT_EQ(type.FindMethod("Explode"), nullptr);
}

TEST(Types, CopyFieldsAndFindReferences) {
    Wheel wheel;
    Truck from;
    from.m_wheel = &wheel;
    from.m_spares = {nullptr, &wheel};
    from.m_shared = std::make_shared<Part>();
    Truck to;
    CopyValue(TypeOf<Truck>(), &to, &from);
    EXPECT_EQ(to.m_shared, from.m_shared) << "records are shared, not copied";

    Wheel copy;
    Trailer trailer;
    int found = 0;
    // The callback gets the address of each reference, so it can redirect it in place.
    EachRef(TypeOf<Truck>(), &to, [&](const Type& type, void* at) {
        ++found;
        // A Wheel reference refuses a Trailer and reports false; the counts and targets below
        // would show it if it had been taken.
        EXPECT_FALSE(type.point(at, &trailer));
        if (type.target(at) == &wheel) type.point(at, &copy);
    });
    // One for m_wheel and two for m_spares: the empty reference in the list is visited too.
    EXPECT_EQ(found, 3);
    EXPECT_EQ(to.m_wheel, &copy);
    EXPECT_EQ(to.m_spares[1], &copy);
    EXPECT_EQ(from.m_wheel, &wheel);
}

TEST(Types, RefuseWhatDoesNotFit) {
    // Fills a fresh Truck each time, so no case sees the values of the one before.
    const auto problem = [](ValueMap map) {
        Truck truck;
        try {
            FromValue(truck, Value(std::move(map)));
        } catch (const TypeError& error) {
            return std::string(error.what());
        }
        return std::string("none");
    };
    // 255 is the most a uint8_t holds, and 5.0 passes for a whole number. None is accepted for an
    // optional and for a list.
    EXPECT_EQ(problem({{"gear", 255}, {"medal", nullptr}, {"coins", 5.0}, {"parts", nullptr}}), "none");
    EXPECT_EQ(problem({{"gear", 256}}), "gear: expected a whole number that fits, found a number");
    EXPECT_EQ(problem({{"gear", -1}}), "gear: expected a whole number that fits, found a number");
    // An int64_t ends near 9.22e18, so 1e19 must be refused before any conversion.
    EXPECT_EQ(problem({{"coins", 1e19}}), "coins: expected a whole number that fits, found a number");
    EXPECT_EQ(problem({{"isPlayer", "maybe"}}), "isPlayer: expected true or false, found \"maybe\"");
    // The message carries the path to the bad value: the first part is an empty map and passes,
    // the second has the wrong name.
    EXPECT_EQ(problem({{"parts", ValueList{ValueMap{}, ValueMap{{"name", ValueList{}}}}}}),
              "parts[1].name: expected a text, found a list");
    EXPECT_EQ(problem({{"parts", 3}}), "parts: expected a list, found a number");
}

TEST(References, ReadAsNoneOnceTheThingIsGone) {
    auto wheel = std::make_unique<Wheel>();
    const Ref<Wheel> ref = wheel.get();
    const Value value(wheel.get());
    EXPECT_EQ(value.AsObject<Wheel>(), wheel.get());
    EXPECT_EQ(value.AsObject<Trailer>(), nullptr);
    wheel.reset();
    // An equal slot alone must not bring the old reference back to life.
    const Wheel next;  // takes the free slot
    EXPECT_FALSE(ref);
    EXPECT_EQ(ref.Get(), nullptr);
    EXPECT_EQ(value.AsObject<Wheel>(), nullptr);
}

TEST(Values, KeepTheirKindButReadAsAnyNumber) {
    EXPECT_NE(Value(1), Value(int64_t{1}));
    EXPECT_NE(Value(1.0f), Value(1.0));
    EXPECT_EQ(Value(int64_t{1} << 40).AsInt(), std::numeric_limits<int>::max());
    EXPECT_EQ(Value(-1.9).AsInt(), -1);
    // NaN is a number, so it reads as 0 and the fallback of 7 stays unused; text that isn't a
    // number does get the fallback.
    EXPECT_EQ(Value(std::nan("")).AsInt(7), 0);
    EXPECT_EQ(Value("12.5").AsInt64(), 12);
    // This is 2^53 + 1, which a double can't hold; going through one would give a number ending in
    // 2.
    EXPECT_EQ(Value("9007199254740993").AsInt64(), 9007199254740993);
    EXPECT_EQ(Value("much").AsFloat(2.5f), 2.5f);
    EXPECT_EQ(Value(" TRUE ").AsBool(), true);
    EXPECT_EQ(Value(true).AsText(), "True");
    EXPECT_EQ(Value(0.1f).AsText(), "0.1");
    EXPECT_EQ(Value(DateTime::From({.year = 2026, .hour = 13})).AsText(), "1/1/2026 1:00:00 PM");
    // The fallback is for an absent value only; an empty text is a value.
    EXPECT_EQ(Value().AsText("absent"), "absent");
    EXPECT_EQ(Value("").AsText("absent"), "");
}

TEST(Values, ShareListsUntilSomebodyWrites) {
    Value prizes(ValueList{1, 2});
    const Value before = prizes;
    // Asking for the list to write to must part it from the copy in before, which keeps its two
    // entries.
    prizes.List()->push_back(3);
    EXPECT_EQ(prizes.Size(), 3u);
    EXPECT_EQ(before.Size(), 2u);
    // An index past the end gives none, and looking up a name in none gives none again, so lookups
    // can be chained.
    EXPECT_TRUE(before[7]["nothing"].IsNone());
}

}  // namespace
