#pragma once

#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "engine/base/OrderedMap.h"
#include "platform/localisation/Language.h"

namespace campaigns {

using Locales = OrderedMap<std::string, std::string>;
using LanguageKeys = std::span<const std::pair<LanguageCode, std::string_view>>;

// The text "title" + key + end in the player's language. An empty one is English instead; one that
// isn't there at all was left out on purpose, and is empty.
inline std::string TextOf(const Locales& locales, LanguageKeys keys, std::string_view kind, std::string_view end) {
    const auto find = [&](std::string_view key) {
        return locales.Find(std::string(kind) + std::string(key) + std::string(end));
    };
    const LanguageCode language = Language::CurrentLanguage();
    for (const auto& [code, key] : keys) {
        if (code != language) continue;
        const std::string* own = find(key);
        if (!own || !own->empty()) return own ? *own : "";
        break;
    }
    const std::string* english = find("en");
    return english ? *english : "";
}

}  // namespace campaigns
