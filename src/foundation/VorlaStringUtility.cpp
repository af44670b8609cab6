/*
 * Fills the named places of a text in one pass from left to right. The variant with optional
 * sections runs that pass first and then filters its result, copying characters only while a
 * section is shown.
 */
#include "foundation/VorlaStringUtility.h"

std::string VorlaStringUtility::NamedStringReplacement(std::string_view sFormat, const Replacements& replacements) {
    std::string result;
    while (!sFormat.empty()) {
        if (sFormat[0] == '{') {
            // The first key that fits counts, as a key may hold a brace itself.
            const Replacements::Entry* fitting = nullptr;
            for (const auto& entry : replacements) {
                const std::string& key = entry.first;
                // The key must be followed directly by the closing brace, so "who" fits "{who}"
                // but not "{whole}". A mark such as "{vip?}" therefore isn't taken for the key
                // "vip" and reaches the second pass.
                if (!fitting && sFormat.substr(1).starts_with(key) && sFormat.substr(1 + key.size()).starts_with('}')) {
                    fitting = &entry;
                }
            }
            if (fitting) {
                result += fitting->second;
                // Skips the key and its two braces, five characters for "{who}".
                sFormat.remove_prefix(fitting->first.size() + 2);
                continue;
            }
        }
        result += sFormat[0];
        sFormat.remove_prefix(1);
    }
    return result;
}

std::string VorlaStringUtility::NamedStringPredicatedReplacement(std::string_view sFormat,
                                                                 const Replacements& replacements) {
    const std::string text = NamedStringReplacement(sFormat, replacements);
    std::string result;
    bool isInSection = false, isShown = true;
    for (size_t at = 0; at < text.size(); ++at) {
        size_t end = at + 1;
        while (text[at] == '{' && end < text.size() && text[end] >= 'A' && text[end] <= 'z') ++end;
        // A mark needs at least one character of a name; a digit ends the name, so "{vip2?}" is
        // ordinary text.
        if (text[at] == '{' && end > at + 1 && text.compare(end, 2, "?}") == 0) {
            isInSection = !isInSection;
            isShown = !isInSection || replacements.Has(text.substr(at + 1, end - at - 1));
            // This is the closing brace; the loop's own step moves past it.
            at = end + 1;
        } else if (isShown) {
            result += text[at];
        }
    }
    return result;
}
