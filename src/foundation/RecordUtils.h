// Nothing in the game uses this yet: for tools that show people what a record holds.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Types.h"

// Whole records for people to read, what differs between two, and copies. All of it asks the type table,
// so a record needs only its FIELDS, or its PROPERTIES where those are meant.
struct RecordUtils {
    using OptionalText = std::optional<std::string>;
    static OptionalText NullToString(const Value& a);  // objects by name, lists and records as JSON

    // "key = value", a line each.
    static std::string BuildDictionaryString(const ValueMap& dict);
    template <class Map>
    static std::string BuildDictionaryString(const Map& dict) {
        return BuildDictionaryString(*ToValue(dict).Map());
    }
    template <class Map>
    static std::string ToStringKeyValue(const Map& dict) {
        return BuildDictionaryString(dict);
    }

    template <class T>
    static std::string PropertiesToString(const T& data) {  // likewise, with a line break at the end
        return PropertiesToString(RecordTypeOf<T>(), &data);
    }
    template <class T>
    static OptionalText PropertyToString(const T& obj, std::string_view fieldName) {  // none, and logged, if unknown
        return PropertyToString(RecordTypeOf<T>(), &obj, fieldName);
    }

    // --- What differs: "Speed: 3 => 4", with the delimiter between two properties.
    template <class T>
    static std::string CompareProperties(const T& original, const T& other, std::string_view delimiter) {
        return CompareProperties(RecordTypeOf<T>(), &original, &other, delimiter);
    }
    // Row by row, as far as both go, a line for each that differs. The title is a property of the other row,
    // or "ROW 1" without a name.
    template <class T>
    static std::string ComparePropertiesArray(const std::vector<T>& data, const std::vector<T>& other,
                                              std::string_view rowTitleProperty) {
        std::string report;
        for (size_t i = 0; i < std::min(data.size(), other.size()); ++i) {
            const std::string difference = CompareProperties(data[i], other[i], ", ");
            if (difference.empty()) continue;
            if (!report.empty()) report += '\n';
            report += rowTitleProperty.empty() ? "ROW " + std::to_string(i + 1)
                                               : PropertyToString(other[i], rowTitleProperty).value_or("");
            report += ": " + difference;
        }
        return report;
    }

    // --- What differs: "Garage PRICE 100 -> 120" and a line break, after a prefix of your own.
    // Fields are called by their column in a table (GoogleFieldNameAttribute), or else as declared, without m_.
    // What a list holds comes as "AXLES[1]+RADIUS"; of lists within lists only the outer two are compared.
    template <class T>
    static std::string CompareObjectFields(const T& prevObject, const T& currObject, std::string_view fieldNamePrefix) {
        return CompareObjectFields(RecordTypeOf<T>(), &prevObject, &currObject, fieldNamePrefix);
    }
    static void CompareValueFields(const Value& prev, const Value& curr, std::string_view prefix,
                                   std::string_view fieldName, std::string& sb);
    // Of texts and objects, which may be missing. Lists and maps say nothing.
    static void CompareReferenceFields(const Value& prev, const Value& curr, std::string_view prefix,
                                       std::string_view fieldName, std::string& sb);

    // What the original shares with others, the copy has for itself. Objects of the world stay the same ones.
    template <class T>
    static T CloneByBytes(const T& obj) {
        T copy{};
        FromValue(copy, ToValue(obj));
        return copy;
    }

private:
    static std::string PropertiesToString(const RecordType& type, const void* data);
    static OptionalText PropertyToString(const RecordType& type, const void* obj, std::string_view fieldName);
    static std::string CompareProperties(const RecordType& type, const void* original, const void* other,
                                         std::string_view delimiter);
    static std::string CompareObjectFields(const RecordType& type, const void* prev, const void* curr,
                                           std::string_view prefix);
};
