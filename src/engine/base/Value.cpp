/*
 * Holds one value of a kind chosen at run time and converts it on request. The As… methods don't
 * throw over a kind that doesn't fit but return the caller's fallback, and most numeric ones meet
 * in AsDouble. Lists and maps sit in shared boxes: copies of a Value share a box until one of them
 * asks for write access through the non-const List() or Map(), which then gives it a box of its
 * own. Const methods pick the const overloads and so never cause such a copy.
 */
#include "engine/base/Value.h"

#include <cmath>
#include <limits>

#include "engine/base/TextForms.h"

// A box behind a pointer lets a Value hold a list of Values, which it couldn't contain directly.
struct Value::ListBox {
    ValueList list;
};
struct Value::MapBox {
    ValueMap map;
};

namespace {

const Value k_none;

// Out of range saturates, not-a-number reads as 0.
template <class Int>
Int Saturate(double value) {
    if (std::isnan(value)) return 0;
    // The comparison includes equality because the highest int64_t becomes 2^63 as a double, one
    // more than fits; casting that back would be undefined. For int32_t, 3e9 gives 2147483647.
    // What lies between the limits is cut towards zero: -2.9 gives -2.
    if (value >= static_cast<double>(std::numeric_limits<Int>::max())) return std::numeric_limits<Int>::max();
    if (value <= static_cast<double>(std::numeric_limits<Int>::min())) return std::numeric_limits<Int>::min();
    return static_cast<Int>(value);
}

}  // namespace

Value::Value() = default;
Value::Value(const Value& other) = default;
Value::Value(Value&& other) noexcept = default;
Value& Value::operator=(const Value& other) = default;
Value& Value::operator=(Value&& other) noexcept = default;
Value::~Value() = default;

Value::Value(Bool value) : m_data(value.value) {}
Value::Value(int32_t value) : m_data(value) {}
Value::Value(int64_t value) : m_data(value) {}
Value::Value(float value) : m_data(value) {}
Value::Value(double value) : m_data(value) {}
Value::Value(std::string value) : m_data(std::move(value)) {}
Value::Value(DateTime value) : m_data(value) {}
Value::Value(EnumValue value) : m_data(value) {}
Value::Value(RecordValue value) : m_data(std::move(value)) {}
Value::Value(Ref<Tracked> value) : m_data(value) {}
Value::Value(ValueList value) : m_data(Boxed<ListBox>{std::make_shared<ListBox>(ListBox{std::move(value)})}) {}
Value::Value(ValueMap value) : m_data(Boxed<MapBox>{std::make_shared<MapBox>(MapBox{std::move(value)})}) {}

const ValueList* Value::List() const {
    const auto* box = std::get_if<Boxed<ListBox>>(&m_data);
    return box ? &box->value->list : nullptr;
}

ValueList* Value::List() {
    auto* box = std::get_if<Boxed<ListBox>>(&m_data);
    if (!box) return nullptr;
    // Another Value still uses this box, so this one gets its own before anything changes. Only
    // this level is copied; lists and maps inside stay shared until they are written to in turn.
    // Ask for the pointer again after copying the Value: writing through an older one would change
    // the copy too.
    if (box->value.use_count() > 1) box->value = std::make_shared<ListBox>(*box->value);
    // The cast is allowed because the boxes are created as non-const objects by make_shared.
    return &const_cast<ListBox&>(*box->value).list;
}

const ValueMap* Value::Map() const {
    const auto* box = std::get_if<Boxed<MapBox>>(&m_data);
    return box ? &box->value->map : nullptr;
}

ValueMap* Value::Map() {
    auto* box = std::get_if<Boxed<MapBox>>(&m_data);
    if (!box) return nullptr;
    if (box->value.use_count() > 1) box->value = std::make_shared<MapBox>(*box->value);
    return &const_cast<MapBox&>(*box->value).map;
}

// A missing key, or a Value that is no map, gives the shared empty value. Lookups can therefore be
// chained, as in value["axles"][2]["wheelRadius"], without a check at each step. The reference
// points into the box and lasts no longer than the entry does.
const Value& Value::operator[](std::string_view key) const {
    const ValueMap* map = Map();
    const Value* entry = map ? map->Find(key) : nullptr;
    return entry ? *entry : k_none;
}

const Value& Value::operator[](size_t index) const {
    const ValueList* list = List();
    return list && index < list->size() ? (*list)[index] : k_none;
}

size_t Value::Size() const {
    if (const ValueList* list = List()) return list->size();
    if (const ValueMap* map = Map()) return map->Size();
    return 0;
}

bool Value::AsBool(bool fallback) const {
    if (const bool* value = std::get_if<bool>(&m_data)) return *value;
    if (IsNumber()) return AsDouble() != 0;
    if (const std::string* text = Text()) {
        return ParseBool(*text).value_or(fallback);
    }
    return fallback;
}

int32_t Value::AsInt(int32_t fallback) const {
    if (const auto* value = std::get_if<int32_t>(&m_data)) return *value;
    // The way through double loses nothing here: whole numbers within int32_t's range are exact in
    // a double, and all beyond it saturate anyway.
    if (const auto* value = std::get_if<int64_t>(&m_data)) return Saturate<int32_t>(static_cast<double>(*value));
    return Saturate<int32_t>(AsDouble(fallback));
}

int64_t Value::AsInt64(int64_t fallback) const {
    if (const auto* value = std::get_if<int32_t>(&m_data)) return *value;
    if (const auto* value = std::get_if<int64_t>(&m_data)) return *value;
    if (const std::string* text = Text()) {
        // 9007199254740993 as a double would come back as 9007199254740992. Text that is no whole
        // number takes the second way and is cut to one.
        if (const auto whole = ParseInt64(*text)) return *whole;  // all digits, which a double would lose
        const auto number = ParseDouble(*text);
        return number ? Saturate<int64_t>(*number) : fallback;
    }
    // Leaves early so that the fallback is returned as it came; passed through AsDouble, a large
    // one would lose its last digits.
    if (!IsNumber() && GetKind() != Kind::Bool && GetKind() != Kind::Enum) return fallback;
    return Saturate<int64_t>(AsDouble());
}

float Value::AsFloat(float fallback) const {
    // Skips the detour through double for a value that is a float already.
    if (const auto* value = std::get_if<float>(&m_data)) return *value;
    return static_cast<float>(AsDouble(fallback));
}

// Lists, maps, records, dates and the empty value have no number and give the fallback, as does
// text that doesn't parse.
double Value::AsDouble(double fallback) const {
    switch (GetKind()) {
        case Kind::Bool: return std::get<bool>(m_data);
        case Kind::Int32: return std::get<int32_t>(m_data);
        case Kind::Int64: return static_cast<double>(std::get<int64_t>(m_data));
        case Kind::Float: return std::get<float>(m_data);
        case Kind::Double: return std::get<double>(m_data);
        case Kind::Enum: return std::get<EnumValue>(m_data).number;
        case Kind::Text: return ParseDouble(*Text()).value_or(fallback);
        default: return fallback;
    }
}

std::string Value::AsText(std::string_view fallback) const {
    switch (GetKind()) {
        // Capitalised, unlike FormatScalar, which writes "true" for templates.
        case Kind::Bool: return std::get<bool>(m_data) ? "True" : "False";
        case Kind::Int32: return std::to_string(std::get<int32_t>(m_data));
        case Kind::Int64: return std::to_string(std::get<int64_t>(m_data));
        case Kind::Float: return FormatFloat(std::get<float>(m_data));
        case Kind::Double: return FormatDouble(std::get<double>(m_data));
        case Kind::Text: return *Text();
        case Kind::DateTime: return FormatDate(std::get<DateTime>(m_data));
        case Kind::Enum: return std::get<EnumValue>(m_data).type->TextOf(std::get<EnumValue>(m_data).number);
        default: return std::string(fallback);
    }
}

DateTime Value::AsDateTime(DateTime fallback) const {
    if (const auto* value = std::get_if<DateTime>(&m_data)) return *value;
    if (const std::string* text = Text()) {
        const auto iso = ParseIsoDate(*text);
        // The ISO form is tried first; the other date form gets its turn only when that fails, and
        // the fallback comes last.
        return iso ? *iso : ParseDate(*text).value_or(fallback);
    }
    return fallback;
}

std::optional<int32_t> Value::AsEnumNumber(const EnumType& type) const {
    if (const EnumValue* value = Enumeration()) {
        // Enumerations are told apart by the address of their EnumType. A member of another one is
        // refused even if its number would fit.
        if (value->type == &type) return value->number;
        return std::nullopt;
    }
    if (const std::string* text = Text()) {
        // Names go before digits. A number is returned without asking whether a member has it, so
        // callers who care must check, as IsMember in UnknownWords.cpp does for numbers.
        if (const auto number = type.NumberOf(*text)) return number;
        if (const auto number = ParseInt64(*text)) return static_cast<int32_t>(*number);
        return std::nullopt;
    }
    if (IsNumber()) return AsInt();
    return std::nullopt;
}

bool Value::operator==(const Value& other) const {
    // Kinds must match before contents count: an int32_t 1 and a float 1 are not equal. The lines
    // below rely on it when they dereference other.List() and other.Map().
    if (GetKind() != other.GetKind()) return false;
    // Compares item by item, so two separate boxes with the same content are equal.
    if (const ValueList* list = List()) return *list == *other.List();
    if (const ValueMap* map = Map()) return *map == *other.Map();
    return std::visit(
        [&](const auto& mine) {
            using T = std::decay_t<decltype(mine)>;
            // Never taken at run time, but visit needs code for each alternative.
            if constexpr (std::is_same_v<T, Boxed<ListBox>> || std::is_same_v<T, Boxed<MapBox>>) {
                return true;  // compared above
            } else {
                return mine == std::get<T>(other.m_data);
            }
        },
        m_data);
}
