/*
 * Reads typed values out of a server's answer, with the caller's default for what is missing. Each
 * getter passes Get a converter, and Get looks up the key, converts and decides what a failure
 * means. The converters tell failures apart by exception type: FormatFailure for text that can't
 * be read, which Get logs and answers with the default, and others for a wrong kind or a number
 * out of range, which go on to the caller.
 */
#include "foundation/ResponseHelper.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/Text.h"
#include "engine/base/TextForms.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

using Kind = Value::Kind;

// A type of its own, so that Get can catch it alone. Catching std::runtime_error would also
// swallow the std::overflow_error from ConvertToInt.
struct FormatFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

template <class T>
T OrUnreadable(const std::optional<T>& read, const std::string& text) {
    if (!read) throw FormatFailure("'" + text + "' was not in a correct format");
    return *read;
}

[[noreturn]] void RefuseKind() { throw std::invalid_argument("there is no conversion between these kinds of values"); }

int32_t ConvertToInt(const Value& value) {
    double number = 0;
    if (value.GetKind() == Kind::Text) {
        const std::string text(Trim(*value.Text()));
        // The index of the first digit: 1 after a sign, otherwise 0.
        const size_t digits = !text.empty() && (text[0] == '-' || text[0] == '+');
        // At least one digit must follow the sign, and nothing else may. "-12" passes; "", "-" and
        // "12.5" don't.
        const bool isNumber =
            text.size() > digits && std::all_of(text.begin() + static_cast<std::ptrdiff_t>(digits), text.end(),
                                                [](unsigned char c) { return std::isdigit(c); });
        if (!isNumber) throw FormatFailure("'" + text + "' was not in a correct format");
        // HUGE_VAL then fails the range check, so such a text throws an overflow and doesn't give
        // the default.
        number = ParseDouble(text).value_or(HUGE_VAL);  // too large even for a double
    } else if (value.IsNumber()) {
        // Unlike the text "12.5", the number 12.5 is accepted and gives 12; 13.5 gives 14.
        number = std::nearbyint(value.AsDouble());  // halves to even
    } else if (value.GetKind() == Kind::Bool) {
        return value.AsBool();
    } else {
        RefuseKind();
    }
    // Written as a negated test so that NaN, for which both comparisons are false, is refused too.
    // It must come before the cast, which is undefined for numbers that don't fit.
    if (!(number >= -2147483648.0 && number <= 2147483647.0)) throw std::overflow_error("the number is out of range");
    return static_cast<int32_t>(number);
}

float ConvertToFloat(const Value& value) {
    if (const std::string* text = value.Text())
        return static_cast<float>(OrUnreadable(ParseGroupedDouble(*text), *text));
    if (!value.IsNumber() && value.GetKind() != Kind::Bool) RefuseKind();
    return value.AsFloat();
}

bool ToBool(const Value& value) {
    if (const std::string* text = value.Text()) {
        // Spaces around the word and its case don't matter, so " True " is read. The text "1" is
        // not, though the number 1 is taken further down.
        std::string word(Trim(*text));
        std::ranges::transform(word, word.begin(), [](unsigned char c) { return std::tolower(c); });
        if (word != "true" && word != "false") throw FormatFailure("'" + *text + "' was not in a correct format");
        return word == "true";
    }
    if (!value.IsNumber() && value.GetKind() != Kind::Bool) RefuseKind();
    return value.AsBool();
}

std::string ToText(const Value& value) {
    // Dates come first, because the check below would refuse them.
    if (value.GetKind() == Kind::DateTime) return FormatDate(value.AsDateTime());
    if (!value.IsText() && !value.IsNumber() && value.GetKind() != Kind::Bool) RefuseKind();
    return value.AsText();
}

DateTime ToDateTime(const Value& value) {
    if (const std::string* text = value.Text()) return OrUnreadable(ParseDate(*text), *text);
    // A number is refused too, and not taken for a time stamp.
    if (value.GetKind() != Kind::DateTime) RefuseKind();
    return value.AsDateTime();
}

}  // namespace

// The body can stay here because the getters below are what calls it. The type is only wording for
// the log.
template <class T, class Convert>
T ResponseHelper::Get(const std::string& key, const T& def, const char* type, const Convert& convert) const {
    const Value& stored = m_data[key];
    if (stored.IsNone()) return def;
    try {
        return convert(stored);
    } catch (const FormatFailure& failure) {
        VorlaLoggingController::LogError("'" + key + "' could not be converted into " + type + ".");
        VorlaLoggingController::LogException(failure);
        return def;
    }
}

int32_t ResponseHelper::GetInt(const std::string& key, int32_t def) const {
    return Get(key, def, "an int", ConvertToInt);
}
float ResponseHelper::GetFloat(const std::string& key, float def) const {
    return Get(key, def, "a float", ConvertToFloat);
}
bool ResponseHelper::GetBool(const std::string& key, bool def) const { return Get(key, def, "a bool", ToBool); }
std::string ResponseHelper::GetString(const std::string& key, const std::string& def) const {
    return Get(key, def, "a string", ToText);
}
DateTime ResponseHelper::GetDateTime(const std::string& key, DateTime def) const {
    return Get(key, def, "a DateTime", ToDateTime);
}

ValueMap ResponseHelper::GetDictionary(const std::string& key) const {
    // Something other than a map gives an empty one without a log, unlike GetList.
    const ValueMap* map = m_data[key].Map();
    return map ? *map : ValueMap();
}

// GetList calls this for a value that is no list and for an element of the wrong type. The
// exception is only logged, not thrown, so GetList can still return what it has read.
void ResponseHelper::LogNoList(const std::string& key, std::string_view type) {
    const std::string message = "'" + key + "' could not be converted into a List of type '" + std::string(type) + "'.";
    VorlaLoggingController::LogError(message);
    VorlaLoggingController::LogException(std::invalid_argument("an element is of another type"));
}
