// Nothing in the game uses this yet: for texts whose gaps have names instead of numbers.
#pragma once

#include <string>
#include <string_view>

#include "engine/base/OrderedMap.h"

// Texts with named places: "Hi {who}!".
struct VorlaStringUtility {
    using Replacements = OrderedMap<std::string, std::string>;

    // Places without a value stay; what is put in is not looked at again.
    static std::string NamedStringReplacement(std::string_view sFormat, const Replacements& replacements);

    // Then drops the optional sections whose name has no value: in "A{vip?}B{vip?}C" the first mark opens
    // a section and the next one, whatever its name, closes it.
    static std::string NamedStringPredicatedReplacement(std::string_view sFormat, const Replacements& replacements);
};
