/*
 * Turns values, dictionaries and whole records into text and reports what differs between two
 * records of one type. Two separate paths lead through it. Properties are gathered by PropertiesOf
 * and compared as text; fields are walked by Comparison, which opens lists and hands single values
 * to CompareValueFields or CompareReferenceFields. Both paths get their text from NullToString.
 * Reports grow by appending to one string, so an empty report means that no difference was
 * written.
 */
#include "foundation/RecordUtils.h"

#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/scene/Object.h"
#include "platform/core/ToolSettings.h"
#include "platform/logging/VorlaLoggingController.h"

namespace {

// Lists the type's own properties first, then those of each base. FindProperty is asked on the
// outermost type, so a base property that a derived level declares again isn't the one it returns
// and drops out. A name thus comes at most once.
std::vector<const Property*> PropertiesOf(const RecordType& type) {
    std::vector<const Property*> properties;
    for (const RecordType* level = &type; level; level = level->base) {
        for (const Property& property : level->properties) {
            if (type.FindProperty(property.name) == &property) properties.push_back(&property);  // not overridden
        }
    }
    return properties;
}

// Appends one finished line. The spaces are fixed, so with an empty prefix the line starts with
// one.
void AddChange(std::string& report, std::string_view prefix, std::string_view name, std::string_view prev,
               std::string_view curr) {
    for (const std::string_view part : {prefix, std::string_view(" "), name, std::string_view(" "), prev,
                                        std::string_view(" -> "), curr, std::string_view("\n")}) {
        report += part;
    }
}

std::string ColumnOf(const RecordType& type, const Field& field) {
    // A column name set by attribute wins. Otherwise the field's own name is used: "m_price"
    // becomes "PRICE".
    if (const auto* column = type.FindAttribute<GoogleFieldNameAttribute>(field.name)) return UpperCase(column->name);
    std::string name = field.name;
    for (size_t at; (at = name.find("m_")) != name.npos;) name.erase(at, 2);
    return UpperCase(name);
}

// Compares two values of a type, and what is in them.
struct Comparison {
    // Only a view: the caller's text has to outlive this object, as it does within
    // CompareObjectFields.
    std::string_view prefix;
    std::string report = {};

    void Records(const RecordType& type, const void* prev, const void* curr, const std::string& place, int depth) {
        for (const Field& field : type.fields) {
            if (field.flags & FieldMark::NonSerialized) continue;
            // The place is the path so far. It is empty at the top and ends in '+' below a list
            // element, so the column can simply be appended.
            Values(field.type(), field.In(prev), field.In(curr), place + ColumnOf(type, field), depth);
        }
    }

private:
    void Values(const Type& type, const void* prev, const void* curr, const std::string& name, int depth) {
        // The depth is how many more levels of lists may be opened. Starting from 2, a list in the
        // record passes 1 on to its elements, a list inside those passes 0, and one deeper still
        // is left out without a line.
        if (type.kind == Type::Kind::List) {
            if (depth > 0) Lists(type, prev, curr, name, depth - 1);
            return;
        }
        // A record held directly in a field isn't walked field by field. It is compared as one
        // value and, if changed, written whole as JSON.
        const bool isRecord = type.kind == Type::Kind::Record || type.kind == Type::Kind::Shared;
        const auto compare = isRecord ? &RecordUtils::CompareValueFields : &RecordUtils::CompareReferenceFields;
        compare(ReadValue(type, prev), ReadValue(type, curr), prefix, name, report);
    }

    void Lists(const Type& list, const void* prev, const void* curr, const std::string& name, int depth) {
        const size_t before = list.count(prev), now = list.count(curr);
        // A change in length gets its own line, such as "AXLES 2 elements -> 3 elements". After it
        // only the indexes that both lists have are compared.
        if (before != now) {
            AddChange(report, prefix, name, std::to_string(before) + " elements", std::to_string(now) + " elements");
        }
        for (size_t i = 0; i < std::min(before, now); ++i) {
            const Type* type = &list.element();
            void* a = list.item(const_cast<void*>(prev), i);  // only looked at
            void* b = list.item(const_cast<void*>(curr), i);
            // Shared and optional elements are opened first, so that their contents are compared
            // and not the holders. If either side is empty, the pair is passed over.
            if (type->kind == Type::Kind::Shared || type->kind == Type::Kind::Optional) {
                if (!type->count(a) || !type->count(b)) continue;
                a = type->item(a, 0);
                b = type->item(b, 0);
                type = &type->element();
            }
            const std::string item = name + '[' + std::to_string(i) + ']';
            // An element that is a record is walked by its fields. Anything else, a list within
            // the list included, goes back through Values, which checks the depth that is left.
            if (type->kind == Type::Kind::Record)
                Records(type->record(), a, b, item + '+', depth);
            else
                Values(*type, a, b, item, depth);
        }
    }
};

}  // namespace

// Gives none for an empty value, and for an object reference that leads to neither an Object nor a
// Component. A component goes by the name of the object it sits on.
RecordUtils::OptionalText RecordUtils::NullToString(const Value& a) {
    switch (a.GetKind()) {
        case Value::Kind::None: return std::nullopt;
        case Value::Kind::List:
        case Value::Kind::Map:
        case Value::Kind::Record: return ToJson(a);
        case Value::Kind::Object:
            if (const auto* object = a.AsObject<Object>()) return object->Name();
            if (const auto* component = a.AsObject<Component>()) return component->GetObject().Name();
            return std::nullopt;
        default: return a.AsText();
    }
}

std::string RecordUtils::BuildDictionaryString(const ValueMap& dict) {
    std::string text;
    for (const auto& [key, value] : dict) {
        // The break goes before each entry but the first, so the text has none added at its end.
        // Each entry adds at least " = ", so the text is empty only before the first.
        text += (text.empty() ? "" : "\n") + key + " = " + NullToString(value).value_or("");
    }
    return text;
}

// --- Properties

std::string RecordUtils::PropertiesToString(const RecordType& type, const void* data) {
    std::string text;
    for (const Property* property : PropertiesOf(type)) {
        text += property->name + " = " + NullToString(property->read(data)).value_or("") + "\n";
    }
    return text;
}

RecordUtils::OptionalText RecordUtils::PropertyToString(const RecordType& type, const void* obj,
                                                        std::string_view fieldName) {
    // None comes back both for an unknown name and for a property that holds nothing; only the
    // unknown name is logged.
    if (const Property* property = type.FindProperty(fieldName)) return NullToString(property->read(obj));
    VorlaLoggingController::LogError("Parameter name not found! " + std::string(fieldName) + " in class " + type.name);
    return std::nullopt;
}

std::string RecordUtils::CompareProperties(const RecordType& type, const void* original, const void* other,
                                           std::string_view delimiter) {
    std::string report;
    for (const Property* property : PropertiesOf(type)) {
        // Each property has its own try: a read that throws costs a warning and that one entry,
        // and the rest are still compared. Both texts are read before the delimiter is added, so a
        // failed read leaves no stray one behind.
        try {
            const std::string before = NullToString(property->read(original)).value_or("");
            const std::string now = NullToString(property->read(other)).value_or("");
            // Texts are compared, not values, so none and an empty text count as the same.
            if (before == now) continue;
            if (!report.empty()) report += delimiter;
            report += property->name + ": " + before + " => " + now;
        } catch (const std::exception& error) {
            VorlaLoggingController::LogWarning(std::string("Error when comparing field! ") + error.what());
        }
    }
    return report;
}

// --- Fields

void RecordUtils::CompareValueFields(const Value& prev, const Value& curr, std::string_view prefix,
                                     std::string_view fieldName, std::string& sb) {
    // Here the values themselves are compared. A missing side is written as nothing, with no word
    // in its place.
    if (prev == curr) return;
    AddChange(sb, prefix, fieldName, NullToString(prev).value_or(""), NullToString(curr).value_or(""));
}

void RecordUtils::CompareReferenceFields(const Value& prev, const Value& curr, std::string_view prefix,
                                         std::string_view fieldName, std::string& sb) {
    const auto holdsOthers = [](const Value& value) { return value.IsList() || value.IsMap(); };
    // Two lists or two maps are left out even when they differ, but a list against none is still
    // written.
    if (prev == curr || (holdsOthers(prev) && holdsOthers(curr))) return;
    const std::string before = NullToString(prev).value_or(""), now = NullToString(curr).value_or("");
    if (before.empty() && now.empty()) return;  // whether there is no text or an empty one
    // One word serves either side: "Red" to "" ends in "Red -> Empty string", while an object
    // "Truck" to none ends in "Truck -> null".
    const std::string_view nothing = prev.IsText() || curr.IsText() ? "Empty string" : "null";
    AddChange(sb, prefix, fieldName, before.empty() ? nothing : before, now.empty() ? nothing : now);
}

std::string RecordUtils::CompareObjectFields(const RecordType& type, const void* prev, const void* curr,
                                             std::string_view prefix) {
    Comparison comparison{prefix};
    comparison.Records(type, prev, curr, "", 2);
    return comparison.report;
}
