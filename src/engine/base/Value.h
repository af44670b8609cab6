#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/base/DateTime.h"
#include "engine/base/Enum.h"
#include "engine/base/OrderedMap.h"
#include "engine/base/Ref.h"

struct Type;
class Value;

using ValueList = std::vector<Value>;
using ValueMap = OrderedMap<std::string, Value>;

// An enumeration member with its type: equal numbers of two types differ.
struct EnumValue {
    const EnumType* type = nullptr;
    int32_t number = 0;

    EnumValue() = default;
    EnumValue(const EnumType* ofType, int32_t itsNumber) : type(ofType), number(itsNumber) {}
    template <NamedEnum E>
    EnumValue(E value) : type(&EnumTypeOf(value)), number(static_cast<int32_t>(value)) {}

    bool operator==(const EnumValue&) const = default;
};

// A record shared by identity, with the table that can look into it.
struct RecordValue {
    const Type* type = nullptr;
    std::shared_ptr<void> record;
    bool operator==(const RecordValue&) const = default;
};

// The one dynamic value: what JSON holds, what events carry, what the cloud
// store keeps. Kinds stay apart (an int32 is not an int64), but every numeric
// read accepts every number.
class Value {
public:
    enum class Kind : uint8_t {
        None,
        Bool,
        Int32,
        Int64,
        Float,
        Double,
        Text,
        List,
        Map,
        DateTime,
        Enum,
        Record,
        Object
    };

    // All that makes, copies or ends one is in the .cpp: every file that passes a
    // value on would else compile it for each kind again.
    Value();
    Value(const Value& other);
    Value(Value&& other) noexcept;
    Value& operator=(const Value& other);
    Value& operator=(Value&& other) noexcept;
    ~Value();

    Value(std::nullptr_t) : Value() {}
    template <std::same_as<bool> B>  // or any pointer would become true
    Value(B value) : Value(Bool{value}) {}
    Value(int32_t value);
    Value(uint32_t value) : Value(static_cast<int64_t>(value)) {}
    Value(int64_t value);
    Value(float value);
    Value(double value);
    Value(const char* value) : Value(std::string(value)) {}
    Value(std::string_view value) : Value(std::string(value)) {}
    Value(std::string value);
    Value(ValueList value);
    Value(ValueMap value);
    Value(DateTime value);
    Value(EnumValue value);
    template <NamedEnum E>
    Value(E value) : Value(EnumValue(value)) {}
    Value(RecordValue value);
    Value(Ref<Tracked> value);
    template <class T>
    requires std::is_base_of_v<Tracked, T> Value(T* value) : Value(Ref<Tracked>(value)) {}

    Kind GetKind() const { return static_cast<Kind>(m_data.index()); }
    bool IsNone() const { return GetKind() == Kind::None; }
    bool IsNumber() const { return GetKind() >= Kind::Int32 && GetKind() <= Kind::Double; }
    bool IsText() const { return GetKind() == Kind::Text; }
    bool IsList() const { return GetKind() == Kind::List; }
    bool IsMap() const { return GetKind() == Kind::Map; }

    // Lenient reads: the fallback where the value can't be read as asked.
    // Numbers convert between each other (a float to an integer truncates and
    // saturates), text is parsed, a bool reads as 0 or 1, an enumeration as its number.
    bool AsBool(bool fallback = false) const;
    int32_t AsInt(int32_t fallback = 0) const;
    int64_t AsInt64(int64_t fallback = 0) const;
    float AsFloat(float fallback = 0) const;
    double AsDouble(double fallback = 0) const;
    std::string AsText(std::string_view fallback = {}) const;  // numbers and bools are written out
    DateTime AsDateTime(DateTime fallback = {}) const;
    template <NamedEnum E>
    E AsEnum(E fallback = {}) const {  // by name or number
        const auto number = AsEnumNumber(EnumTypeOf(fallback));
        return number ? static_cast<E>(*number) : fallback;
    }
    template <class T>
    T* AsObject() const {  // none when it is another class or gone
        const auto* ref = std::get_if<Ref<Tracked>>(&m_data);
        return ref ? dynamic_cast<T*>(ref->Get()) : nullptr;
    }
    template <class T>
    std::shared_ptr<T> AsRecord() const;  // declared in Types.h, which knows the table of T

    // Strict access: null when it is another kind.
    const std::string* Text() const { return std::get_if<std::string>(&m_data); }
    const EnumValue* Enumeration() const { return std::get_if<EnumValue>(&m_data); }
    const RecordValue* Record() const { return std::get_if<RecordValue>(&m_data); }
    const ValueList* List() const;
    ValueList* List();
    const ValueMap* Map() const;
    ValueMap* Map();

    // Reads into a map or list; none where there is no such entry.
    const Value& operator[](std::string_view key) const;
    const Value& operator[](size_t index) const;
    const Value& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
    const Value& operator[](int index) const { return (*this)[static_cast<size_t>(index)]; }
    size_t Size() const;  // of a list or map, else 0

    bool operator==(const Value& other) const;  // same kind and same content

private:
    struct Bool {
        bool value;
    };
    explicit Value(Bool value);
    std::optional<int32_t> AsEnumNumber(const EnumType& type) const;

    // Lists and maps are values too, held apart because Value is incomplete here.
    struct ListBox;
    struct MapBox;
    template <class T>
    struct Boxed {
        std::shared_ptr<const T> value;  // shared until somebody writes
    };
    std::variant<std::monostate, bool, int32_t, int64_t, float, double, std::string, Boxed<ListBox>, Boxed<MapBox>,
                 DateTime, EnumValue, RecordValue, Ref<Tracked>>
        m_data;
};
