#pragma once

#include <string>
#include <vector>

#include "engine/base/Types.h"

// Reads what a server answered. A missing key, a null and no answer at all give
// the caller's default; a text that can't be read does too, and is logged. What
// can't be meant, such as a list for a number or a number out of range, throws.
class ResponseHelper {
public:
    explicit ResponseHelper(Value data = {}) : m_data(std::move(data)) {}  // a map, or none

    const Value& Data() const { return m_data; }
    void SetData(Value data) { m_data = std::move(data); }
    bool ContainsKey(const std::string& key) const { return m_data.Map() && m_data.Map()->Has(key); }

    int32_t GetInt(const std::string& key, int32_t def) const;
    float GetFloat(const std::string& key, float def) const;
    bool GetBool(const std::string& key, bool def) const;
    std::string GetString(const std::string& key, const std::string& def) const;
    DateTime GetDateTime(const std::string& key, DateTime def) const;

    // The elements up to the first that is no T (std::string, ValueMap, int64_t, double, bool or Value).
    template <class T>
    std::vector<T> GetList(const std::string& key) const;
    ValueMap GetDictionary(const std::string& key) const;  // empty when it's something else

private:
    template <class T, class Convert>
    T Get(const std::string& key, const T& def, const char* type, const Convert& convert) const;
    static void LogNoList(const std::string& key, std::string_view type);

    Value m_data;
};

template <class T>
std::vector<T> ResponseHelper::GetList(const std::string& key) const {
    std::vector<T> list;
    const Value& stored = m_data[key];
    if (stored.IsNone()) return list;
    if (!stored.IsList()) {
        LogNoList(key, TypeName<T>());
        return list;
    }
    for (const Value& element : *stored.List()) {
        if constexpr (std::is_same_v<T, Value>) {
            list.push_back(element);
        } else {
            const bool isNull = element.IsNone() && !std::is_arithmetic_v<T>;
            if (!isNull && element.GetKind() != Value(T()).GetKind()) {
                LogNoList(key, TypeName<T>());
                return list;
            }
            if constexpr (std::is_same_v<T, std::string>)
                list.push_back(element.AsText());
            else if constexpr (std::is_same_v<T, ValueMap>)
                list.push_back(isNull ? ValueMap() : *element.Map());
            else if constexpr (std::is_same_v<T, bool>)
                list.push_back(element.AsBool());
            else
                list.push_back(static_cast<T>(element.AsDouble()));
        }
    }
    return list;
}
