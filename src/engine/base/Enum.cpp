/*
 * Builds a table of names and numbers at run time from a text written like the body of a C++ enum,
 * and looks things up in it both ways. Members are read from left to right and stored one by one,
 * since a later value may name an earlier member. Lookups go in declared order, so of several
 * names for one number the first is found.
 */
#include "engine/base/Enum.h"

#include <cassert>
#include <charconv>

#include "engine/base/Text.h"

EnumType::EnumType(std::string name, std::string_view members) : m_name(std::move(name)) {
    // An explicit value is a number, an earlier member, or two of them with << or | between.
    const auto valueOf = [this](std::string_view text) -> int32_t {
        text = Trim(text);
        if (const auto earlier = NumberOf(text)) return *earlier;
        int base = 10;
        if (text.starts_with("0x")) {
            text.remove_prefix(2);
            base = 16;
        }
        // Read in 64 bits and then narrowed, so 0xFFFFFFFF is accepted and becomes -1.
        int64_t number = 0;
        [[maybe_unused]] const auto [end, error] =
            std::from_chars(text.data(), text.data() + text.size(), number, base);
        assert(error == std::errc() && end == text.data() + text.size() && "unreadable enumeration value");
        return static_cast<int32_t>(number);
    };
    // "A, B = 4, C, D = B | C" gives 0, 4, 5 and 4 | 5 = 5, after which NameOf(5) finds "C".
    int32_t next = 0;
    while (!members.empty()) {
        const auto comma = members.find(',');
        const std::string_view member = Trim(members.substr(0, comma));
        members = comma == members.npos ? std::string_view() : members.substr(comma + 1);
        if (member.empty()) continue;  // a trailing comma

        const auto equals = member.find('=');
        if (equals != member.npos) {
            const std::string_view value = member.substr(equals + 1);
            if (const auto shift = value.find("<<"); shift != value.npos) {
                next = valueOf(value.substr(0, shift)) << valueOf(value.substr(shift + 2));
            } else if (const auto both = value.find('|'); both != value.npos) {
                next = valueOf(value.substr(0, both)) | valueOf(value.substr(both + 1));
            } else {
                next = valueOf(value);
            }
        }
        m_members.emplace_back(Trim(member.substr(0, equals)), next);
        // Counted up as unsigned because signed overflow is undefined; 2147483647 is followed by
        // -2147483648.
        next = static_cast<int32_t>(static_cast<uint32_t>(next) + 1);
    }
}

const std::string* EnumType::NameOf(int32_t number) const {
    for (const auto& [name, value] : m_members) {
        // The pointer leads into m_members, so it must not outlive this EnumType.
        if (value == number) return &name;
    }
    return nullptr;
}

std::optional<int32_t> EnumType::NumberOf(std::string_view name) const {
    for (const auto& [member, value] : m_members) {
        if (member == name) return value;
    }
    return std::nullopt;
}

std::string EnumType::TextOf(int32_t number) const {
    const std::string* name = NameOf(number);
    return name ? *name : std::to_string(number);
}
