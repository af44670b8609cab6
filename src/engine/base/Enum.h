#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// The two-way name table of one enumeration. Names go into saves, resource
// names and logs, so renaming a member is a change of format.
class EnumType {
public:
    // `members` is the list as written in the source: "None = -1, Gas, Brake".
    EnumType(std::string name, std::string_view members);

    const std::string& Name() const { return m_name; }
    const std::vector<std::pair<std::string, int32_t>>& Members() const { return m_members; }  // as declared

    const std::string* NameOf(int32_t number) const;               // null when no member has it
    std::optional<int32_t> NumberOf(std::string_view name) const;  // case-sensitive
    std::string TextOf(int32_t number) const;                      // the name, else the number in decimal

private:
    std::string m_name;
    std::vector<std::pair<std::string, int32_t>> m_members;
};

// ENUM(GameEventCode, None = -1, LevelFinished = 6) at namespace scope;
// MEMBER_ENUM inside a class. Both make an `enum class` of 32 bits.
#define ENUM(Name, ...)                                  \
    enum class Name : int32_t { __VA_ARGS__ };           \
    inline const EnumType& EnumTypeOf(Name) {            \
        static const EnumType type(#Name, #__VA_ARGS__); \
        return type;                                     \
    }
#define MEMBER_ENUM(Name, ...)                           \
    enum class Name : int32_t { __VA_ARGS__ };           \
    friend const EnumType& EnumTypeOf(Name) {            \
        static const EnumType type(#Name, #__VA_ARGS__); \
        return type;                                     \
    }
// For headers that pass a long enumeration on without naming its members. Who
// names one, or reads or writes it by name, includes the header that has them.
#define ENUM_AHEAD(Name)       \
    enum class Name : int32_t; \
    inline const EnumType& EnumTypeOf(Name);

template <class E>
concept NamedEnum = std::is_enum_v<E> && requires(E e) {
    { EnumTypeOf(e) } -> std::same_as<const EnumType&>;
};

template <NamedEnum E>
std::string EnumName(E value) {
    return EnumTypeOf(value).TextOf(static_cast<int32_t>(value));
}

template <NamedEnum E>
std::optional<E> EnumFromName(std::string_view name) {
    const auto number = EnumTypeOf(E{}).NumberOf(name);
    return number ? std::optional<E>(static_cast<E>(*number)) : std::nullopt;
}
