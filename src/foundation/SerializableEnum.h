#pragma once

#include <stdexcept>

#include "engine/base/Types.h"

// An enumeration's member kept by name, so that a template still means the same
// one after the enumeration was renumbered. Written in templates by that name.
template <NamedEnum T>
class SerializableEnum {
public:
    SerializableEnum() = default;
    SerializableEnum(T value) { SetValue(value); }

    T Value() const;
    operator T() const { return Value(); }
    void SetValue(T value) {
        m_EnumValue = value;
        m_EnumValueAsString = EnumName(value);
    }
    const std::string& Name() const { return m_EnumValueAsString; }
    void SetName(std::string name) {  // looked up by the first read only
        m_EnumValueAsString = std::move(name);
        m_isFirstRequest = true;
    }
    bool operator==(const SerializableEnum& other) const { return Value() == other.Value(); }

private:
    mutable std::string m_EnumValueAsString;
    mutable T m_EnumValue{};
    mutable bool m_isFirstRequest = true;
};

// Says that a stored name is no member any more, and what is used instead.
void LogUnknownMember(const std::string& name, const EnumType& type, const std::string& fallback);

template <NamedEnum T>
T SerializableEnum<T>::Value() const {
    if (!m_isFirstRequest || m_EnumValueAsString.empty()) return m_EnumValue;
    m_isFirstRequest = false;
    if (const auto member = EnumFromName<T>(m_EnumValueAsString)) {
        m_EnumValue = *member;
    } else {
        m_EnumValue = T{};
        LogUnknownMember(std::exchange(m_EnumValueAsString, EnumName(T{})), EnumTypeOf(T{}), EnumName(T{}));
    }
    return m_EnumValue;
}

template <NamedEnum T>
struct TextForm<SerializableEnum<T>> {
    static std::string Format(const SerializableEnum<T>& value) { return value.Name(); }
    static SerializableEnum<T> Parse(std::string_view text) {
        SerializableEnum<T> value;
        value.SetName(std::string(text));
        return value;
    }
};

// A type kept by its full name; see REGISTER_TYPE.
class SerializableType {
public:
    struct TypeUnsetException : std::logic_error {
        TypeUnsetException() : std::logic_error("The type is unset.") {}
        using std::logic_error::logic_error;
    };

    SerializableType() = default;
    SerializableType(const ::Type* type) { SetType(type); }

    const ::Type* Type() const;  // null when no type has that name; throws TypeUnsetException without one
    void SetType(const ::Type* type);
    operator const ::Type*() const { return Type(); }
    bool IsSet() const { return !m_typeName.empty(); }

    std::string m_typeName;
    FIELDS(m_typeName)

private:
    mutable const ::Type* m_type = nullptr;
};

// A member of an enumeration that is itself only known by name.
class SerializableAnyEnum {
public:
    SerializableAnyEnum() = default;
    SerializableAnyEnum(EnumValue value, const ::Type& type) { SetEnum(value, type); }

    const EnumValue& Enum() const;  // throws when its type or the type's member doesn't exist
    void SetEnum(EnumValue value, const ::Type& type);
    const ::Type* Type() const { return m_enumType.Type(); }
    bool HasValue() const { return !m_enumStringName.empty(); }

    SerializableType m_enumType;
    std::string m_enumStringName;
    FIELDS(m_enumType, m_enumStringName)

private:
    mutable EnumValue m_enum;
};
