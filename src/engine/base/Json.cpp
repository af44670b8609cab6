/*
 * Turns JSON text into Values and back, and ties errors to lines of the text. The nlohmann parser
 * pulls characters through Feed, which counts lines in a shared Place, and sends its events to
 * Builder, which keeps the open maps and lists on a stack. Records are read in two steps, text to
 * Value and Value to record. When the second throws a TypeError, WithLines parses the text again
 * just to find the line its path points to. Writing is a recursion over the Value.
 */
#include "engine/base/Json.h"

#include <algorithm>
#include <cmath>
#include <nlohmann/json.hpp>

#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "engine/base/Types.h"

namespace {

// Deeper texts are broken or made to break us: values free themselves recursively.
constexpr size_t k_deepest = 500;

// Feeds the parser and counts lines, which it doesn't tell with what it finds.
struct Place {
    int line = 1;
    bool atLineEnd = false;  // a number is only over when the character behind it is read
    // In "[1\n2]" the event for 1 comes after the line break was read, when line is 2 and
    // atLineEnd is true, so this gives 2 - 1 = 1.
    int Line() const { return line - atLineEnd; }
};

// Copies share one Place through the pointer, so the count survives when the parser copies its
// iterators. Each step of any copy counts, so the text may be walked only once per Place.
class Feed {
public:
    using iterator_category = std::input_iterator_tag;
    using value_type = char;
    using difference_type = std::ptrdiff_t;
    using pointer = const char*;
    using reference = const char&;

    Feed(const char* at, Place* place) : m_at(at), m_place(place) {}
    const char& operator*() const { return *m_at; }
    Feed& operator++() {
        m_place->atLineEnd = *m_at == '\n';
        m_place->line += m_place->atLineEnd;
        ++m_at;
        return *this;
    }
    Feed operator++(int) {
        const Feed before = *this;
        ++*this;
        return before;
    }
    bool operator==(const Feed& other) const { return m_at == other.m_at; }
    bool operator!=(const Feed& other) const { return m_at != other.m_at; }

private:
    const char* m_at;
    Place* m_place;
};

// Builds Values straight from the parser's events. Given a path like
// "axles[2].wheelRadius", it also notes the line where that value begins, or
// the nearest thing around it that the text has.
class Builder final : public nlohmann::json_sax<nlohmann::json> {
public:
    explicit Builder(const Place& place, const std::string* wanted) : m_place(place), m_wanted(wanted) {}

    bool null() override { return Add({}); }
    bool boolean(bool value) override { return Add(value); }
    bool number_integer(int64_t value) override { return Add(value); }
    // Numbers above INT64_MAX don't fit an int64 and become doubles, which may round them.
    bool number_unsigned(uint64_t value) override {
        if (value > static_cast<uint64_t>(INT64_MAX)) return Add(static_cast<double>(value));
        return Add(static_cast<int64_t>(value));
    }
    bool number_float(double value, const std::string&) override { return Add(value); }
    bool string(std::string& value) override { return Add(std::move(value)); }
    bool binary(binary_t&) override { return false; }
    bool key(std::string& name) override {
        // The key waits in its level until Put pairs it with the value. A nested map or list gets
        // a level of its own, so the key is still there when that closes.
        m_open.back().key = std::move(name);
        Look();
        return true;
    }
    bool start_object(size_t) override { return Open(true); }
    bool start_array(size_t) override { return Open(false); }
    bool end_object() override { return Close(); }
    bool end_array() override { return Close(); }
    bool parse_error(size_t, const std::string& token, const nlohmann::json::exception& error) override {
        // "[json.exception…] parse error at line 3, column 7: syntax error while parsing value - invalid literal; …"
        m_error = error.what();
        // Keeps only what follows the first " - ", here "invalid literal; …". The parser's own
        // position goes, as Parse reports the line from Place.
        if (const size_t start = m_error.find(" - "); start != m_error.npos) m_error.erase(0, start + 3);
        if (m_error.empty()) m_error = "unexpected '" + token + "'";
        return false;
    }

    Value m_result;
    std::string m_error;
    int m_wantedLine = 1;

private:
    // One map or list that is still open. A map uses `key` and `entries`, a list only `list`;
    // `entries` may hold equal keys until MapOf settles them.
    struct Level {
        bool isMap;
        std::string key;
        std::vector<ValueMap::Entry> entries;
        ValueList list;
    };

    // Of two equal keys the last one's value wins, in the place of the first.
    static ValueMap MapOf(std::vector<ValueMap::Entry> entries) {
        // Sorting views of the keys brings equal ones together without touching the order of the
        // entries. Only if there are some is the map built key by key: {"a":1,"b":2,"a":3} ends
        // with a = 3, then b = 2.
        std::vector<std::string_view> keys;
        for (const auto& [key, value] : entries) keys.push_back(key);
        std::ranges::sort(keys);
        if (std::ranges::adjacent_find(keys) == keys.end()) return ValueMap(std::move(entries));
        ValueMap map;
        for (auto& [key, value] : entries) map[key] = std::move(value);
        return map;
    }

    bool Open(bool isMap) {
        // Checked before the push, so 500 levels can be open and the 501st is refused. Returning
        // false stops the parser, and Parse throws with this text.
        if (m_open.size() == k_deepest) {
            m_error = "nested too deeply";
            return false;
        }
        // For a value in a map, key() has looked already. An item of a list has no event before
        // it, so its place is noted here, before its own level goes on the stack.
        if (!m_open.empty() && !m_open.back().isMap) Look();
        m_open.push_back({isMap, {}, {}, {}});
        return true;
    }
    bool Close() {
        // The level leaves the stack first, so that Put hands the finished value to the one around
        // it.
        Level level = std::move(m_open.back());
        m_open.pop_back();
        return level.isMap ? Put(MapOf(std::move(level.entries))) : Put(std::move(level.list));
    }
    bool Add(Value value) {
        if (!m_open.empty() && !m_open.back().isMap) Look();
        return Put(std::move(value));
    }
    bool Put(Value value) {
        if (m_open.empty())
            m_result = std::move(value);
        else if (m_open.back().isMap)
            m_open.back().entries.emplace_back(m_open.back().key, std::move(value));
        else
            m_open.back().list.push_back(std::move(value));
        return true;
    }
    // Builds the path of the value about to come; a list's present size is the index, as the item
    // isn't in it yet. For the wanted "axles[2].wheelRadius", the paths "axles", "axles[2]" and
    // the full one match in turn and each moves the line on. If the text has no wheelRadius there,
    // the line of "axles[2]" stays.
    void Look() {
        if (!m_wanted) return;
        std::string path;
        for (const Level& level : m_open) {
            if (!level.isMap)
                path += '[' + std::to_string(level.list.size()) + ']';
            else
                path += (path.empty() ? "" : ".") + level.key;
        }
        // The character behind the match keeps whole names apart: "axle" begins "axles[2]" too,
        // but an 's' follows, so it isn't around it.
        const bool isAround =
            m_wanted->starts_with(path) &&
            (path.size() == m_wanted->size() || (*m_wanted)[path.size()] == '.' || (*m_wanted)[path.size()] == '[');
        if (isAround) m_wantedLine = m_place.Line();
    }

    const Place& m_place;
    const std::string* m_wanted;
    std::vector<Level> m_open;
};

Value Parse(std::string_view text, bool comments, const std::string& file) {
    Place place;
    Builder builder(place, nullptr);
    const Feed begin(text.data(), &place), end(text.data() + text.size(), &place);
    // The first flag makes anything behind the value an error, the second says whether comments
    // are skipped.
    if (!nlohmann::json::sax_parse(begin, end, &builder, nlohmann::json::input_format_t::json, true, comments)) {
        throw ContentError(file, place.Line(), builder.m_error);
    }
    return std::move(builder.m_result);
}

int LineOf(const std::string& path, std::string_view text) {
    Place place;
    Builder builder(place, &path);
    const Feed begin(text.data(), &place), end(text.data() + text.size(), &place);
    nlohmann::json::sax_parse(begin, end, &builder, nlohmann::json::input_format_t::json, true, true);
    return builder.m_wantedLine;
}

void WriteText(std::string& json, std::string_view text) {
    json += '"';
    for (size_t at = 0; at < text.size();) {
        const char c = text[at];
        if (c == '"' || c == '\\') {
            json += '\\';
            json += c;
            ++at;
        } else if (static_cast<unsigned char>(c) < 0x20) {
            static constexpr char k_hex[] = "0123456789abcdef";
            ++at;
            if (c == '\n')
                json += "\\n";
            else if (c == '\r')
                json += "\\r";
            else if (c == '\t')
                json += "\\t";
            else
                (json += c < 16 ? "\\u000" : "\\u001") += k_hex[c & 15];
        } else if (static_cast<unsigned char>(c) < 0x80) {
            json += c;
            ++at;
        } else {
            AppendCharacter(json, NextCharacter(text, at));  // broken bytes would make the whole text unreadable
        }
    }
    json += '"';
}

void Write(std::string& json, const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::None:
        case Value::Kind::Object: json += "null"; return;
        case Value::Kind::Bool: json += value.AsBool() ? "true" : "false"; return;
        case Value::Kind::Int32:
        case Value::Kind::Int64:
        case Value::Kind::Enum: json += std::to_string(value.AsInt64()); return;
        case Value::Kind::Float:
        case Value::Kind::Double: {
            const std::string number = value.AsText();
            if (!std::isfinite(value.AsDouble())) return WriteText(json, number);
            json += number;
            if (number.find_first_of(".E") == number.npos) json += ".0";  // reads back as a double
            return;
        }
        case Value::Kind::Text: WriteText(json, *value.Text()); return;
        case Value::Kind::DateTime: WriteText(json, FormatIsoDate(value.AsDateTime())); return;
        case Value::Kind::Record: {
            const RecordValue& record = *value.Record();
            // An empty record pointer is written as null; otherwise ReadValue makes a Value of the
            // record and the recursion goes on with that.
            Write(json, record.record ? ReadValue(*record.type, record.record.get()) : Value());
            return;
        }
        case Value::Kind::List: {
            // `before` is the bracket until the first item is out and a comma from then on. If it
            // is still the bracket after the loop, nothing was written and both brackets go out at
            // once. Maps work the same way.
            char before = '[';
            for (const Value& item : *value.List()) {
                json += before;
                Write(json, item);
                before = ',';
            }
            json += before == '[' ? "[]" : "]";
            return;
        }
        case Value::Kind::Map: {
            char before = '{';
            for (const auto& [key, item] : *value.Map()) {
                json += before;
                WriteText(json, key);
                json += ':';
                Write(json, item);
                before = ',';
            }
            json += before == '{' ? "{}" : "}";
            return;
        }
    }
}

}  // namespace

Value ParseJson(std::string_view text) { return Parse(text, false, {}); }
Value ParseContentJson(std::string_view text, const std::string& file) { return Parse(text, true, file); }

std::string ToJson(const Value& value) {
    std::string json;
    Write(json, value);
    return json;
}

// `text` must be the one that `read` works from, or the path leads to a wrong line. What isn't a
// TypeError passes through unchanged.
void WithLines(std::string_view text, const std::string& file, const std::function<void()>& read) {
    try {
        read();
    } catch (const TypeError& error) {
        throw ContentError(file, LineOf(error.path, text), error.what());
    }
}

void Within(const std::string& place, const std::function<void()>& read) {
    try {
        read();
    } catch (const TypeError& error) {
        // No dot goes in where a side is empty or an index follows: "axles" and "[2].x" give
        // "axles[2].x", while "car" and "axles" give "car.axles".
        const bool joins = place.empty() || error.path.empty() || error.path[0] == '[';
        throw TypeError(place + (joins ? "" : ".") + error.path, error.problem);
    }
}

void ReadJson(const Type& type, void* record, std::string_view text) {
    // Parsed outside WithLines, as errors of syntax already carry their line.
    const Value value = ParseJson(text);
    WithLines(text, {}, [&] { WriteValue(type, record, value); });
}

void ReadContentJson(const Type& type, void* record, std::string_view text, const std::string& file) {
    const Value value = ParseContentJson(text, file);
    WithLines(text, file, [&] {
        // Unknown keys are looked for before the first write, so such an error leaves the record
        // as it was. The check for empty fields looks at the record itself and so has to follow
        // WriteValue.
        RefuseUnknownKeys(type, value);
        WriteValue(type, record, value);
        if (type.kind == Type::Kind::Record) RefuseEmptyFields(type.record(), record);
    });
}
