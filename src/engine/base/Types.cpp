/*
 * Moves data between raw memory, Value trees and text, guided by Type descriptions instead of code
 * written for one type. The walkers switch on the kind, use the description's function pointers
 * for the memory work and call themselves for elements and fields, so a plain type ends the
 * descent. RecordFiller builds the tables of fields, methods, properties and attributes that the
 * lookups and walkers read later. Bad input surfaces as TypeError, and Within wraps a step down
 * with its index or key. The types functions at the end check and convert single scalars.
 */
#include "engine/base/Types.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "engine/base/Json.h"
#include "engine/base/Text.h"
#include "engine/base/TextForms.h"

// Explicit instantiation puts the code of TypeOf for these types into this translation unit. The
// macro is variadic because a type such as a map has a comma in its template arguments, which the
// preprocessor would take for two arguments.
#define MADE_HERE(...) template const Type& TypeOf<__VA_ARGS__>();
EACH_COMMON_TYPE(MADE_HERE)

namespace {

// Returns a pointer into the list itself, so it holds only until the list grows or goes away. With
// duplicate names the first entry wins.
template <class List>
auto FindByName(const List& list, std::string_view name) -> decltype(list.data()) {
    for (const auto& entry : list) {
        if (entry.name == name) return &entry;
    }
    return nullptr;
}

const char* KindOf(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::None: return "nothing";
        case Value::Kind::Bool: return "true or false";
        case Value::Kind::Text: return "a text";
        case Value::Kind::List: return "a list";
        case Value::Kind::Map: return "a record";
        case Value::Kind::DateTime: return "a date";
        default: return value.IsNumber() ? "a number" : "something else";
    }
}

// A text is quoted in full, while other values are named by kind only: expected a list, found
// "abc", but expected a list, found a number.
[[noreturn]] void Refuse(const char* wanted, const Value& value) {
    const std::string* text = value.Text();
    throw TypeError(std::string("expected ") + wanted + ", found " +
                    (text ? "\"" + *text + "\"" : std::string(KindOf(value))));
}

std::string Index(size_t i) { return '[' + std::to_string(i) + ']'; }

// Texts and names may hold blanks, numbers may not.
bool SplitsAtCommas(const Type& list) {
    const Type& item = list.element();
    // Comparing addresses works as a type test only because TypeOf hands out the same object for a
    // type each time.
    return item.enumeration || &item == &TypeOf<std::string>();
}

// Judges one level only: an optional that holds an empty text counts as filled, and a record never
// counts as empty because RefuseEmptyFields looks at its fields one by one.
bool IsEmpty(const Type& type, const void* at) {
    switch (type.kind) {
        case Type::Kind::Plain: return type.format(at).empty();
        case Type::Kind::Ref: return type.target(at) == nullptr;
        case Type::Kind::Record: return false;
        default: return type.count(at) == 0;
    }
}

}  // namespace

RecordType::RecordType() = default;
RecordType::~RecordType() = default;

// The type is stored as a function and not called yet, so a record whose fields lead back to its
// own type can be described without endless recursion. Flags and old name stay blank until
// AddMarks.
void RecordFiller::Add(const char* name, const Type& (*type)(), std::ptrdiff_t offset) {
    m_record.fields.push_back({name, type, offset, 0, {}});
}

void RecordFiller::Add(const char* name, const Type* argument, std::function<Value(void*, const Value&)> call) {
    m_record.methods.push_back({name, argument, std::move(call)});
}

// There is a reader and no writer: ReadValue includes properties in its result, but WriteValue
// looks up fields alone and passes over their keys.
void RecordFiller::Add(const char* name, std::function<Value(const void*)> read) {
    m_record.properties.push_back({name, std::move(read)});
}

// Needs the fields in the table already, and the mark must give the full field name, "m_"
// included. Flags of several marks on one field add up, while the old name is the one from the
// last mark.
void RecordFiller::AddMarks(std::initializer_list<FieldMark> marks) {
    for (const FieldMark& mark : marks) {
        Field* marked = nullptr;
        for (Field& field : m_record.fields) {
            if (field.name == mark.field) marked = &field;
        }
        assert(marked && "MARKS names a field that isn't in FIELDS");
        marked->flags |= mark.flags;
        marked->oldName = mark.oldName;
    }
}

// Replaces the whole attribute list, and has to come after the fields and properties because the
// check below looks members up in those tables.
void RecordFiller::AddAttributes(std::vector<Attribute> attributes) {
    m_record.attributes = std::move(attributes);
    assert(std::ranges::all_of(m_record.attributes,
                               [&](const Attribute& attribute) {
                                   const std::string& member = attribute.member;
                                   // An attribute with an empty member name is tied to no single
                                   // member, so there is nothing to look up for it.
                                   return member.empty() || m_record.FindField(member) || m_record.FindProperty(member);
                               }) &&
           "ATTRIBUTES names a member that isn't in the table");
}

// A field "m_speed" answers to "m_speed", "speed" and its old name. All three spellings are tried
// on one field before the next, so an earlier field's old name beats a later field's real name.
// Unlike the method and property lookups this doesn't climb to the base: an inherited field is
// found only if this table lists it.
const Field* RecordType::FindField(std::string_view wanted) const {
    for (const Field& field : fields) {
        if (field.name == wanted) return &field;
        if (field.name.starts_with("m_") && std::string_view(field.name).substr(2) == wanted) return &field;
        if (!field.oldName.empty() && field.oldName == wanted) return &field;
    }
    return nullptr;
}

// Searches from the record itself towards its bases, so a method of the same name in a derived
// record hides the base's.
const Method* RecordType::FindMethod(std::string_view wanted) const {
    for (const RecordType* record = this; record; record = record->base) {
        if (const Method* method = FindByName(record->methods, wanted)) return method;
    }
    return nullptr;
}

const Property* RecordType::FindProperty(std::string_view wanted) const {
    for (const RecordType* record = this; record; record = record->base) {
        if (const Property* property = FindByName(record->properties, wanted)) return property;
    }
    return nullptr;
}

// The kind must match exactly: std::any knows only the type it was filled with, so asking for a
// base class of the attribute finds nothing. The nearest level wins, and the pointer refers to
// data inside the table.
const std::any* RecordType::FindAttribute(std::string_view member, const std::type_info& kind) const {
    for (const RecordType* record = this; record; record = record->base) {
        for (const Attribute& attribute : record->attributes) {
            if (attribute.member == member && attribute.data.type() == kind) return &attribute.data;
        }
    }
    return nullptr;
}

Value ReadValue(const Type& type, const void* at) {
    void* mutableAt = const_cast<void*>(at);  // `item` only looks here
    switch (type.kind) {
        case Type::Kind::Plain: return type.read(at);
        case Type::Kind::List: {
            ValueList list(type.count(at));
            for (size_t i = 0; i < list.size(); ++i) list[i] = ReadValue(type.element(), type.item(mutableAt, i));
            return list;
        }
        case Type::Kind::Map: {
            ValueMap map;
            for (size_t i = 0; i < type.count(at); ++i) {
                // The key and the item are fetched by the same index, so both functions must count
                // through the map in the same order.
                map[type.keyAt(at, i)] = ReadValue(type.element(), type.item(mutableAt, i));
            }
            return map;
        }
        case Type::Kind::Optional:
        // The content comes out without a wrapper, and an absent one as nothing. WriteValue turns
        // nothing back into absent.
        case Type::Kind::Shared: return type.count(at) ? ReadValue(type.element(), type.item(mutableAt, 0)) : Value();
        // Only the reference is handed out, not the object's fields, so objects that point at each
        // other can't send this into a loop.
        case Type::Kind::Ref: return Value(Ref<Tracked>(type.target(at)));
        case Type::Kind::Record: {
            ValueMap map;
            const RecordType& record = type.record();
            // Keys are the full current names, "m_" included, and FindField accepts those when the
            // map is written back.
            for (const Field& field : record.fields) map[field.name] = ReadValue(field.type(), field.In(at));
            for (const RecordType* level = &record; level; level = level->base) {
                for (const Property& property : level->properties) {
                    // Fields are in the map already and derived levels come before their bases, so
                    // the check lets a field or a derived property win over a base property of the
                    // same name.
                    if (!map.Has(property.name)) map[property.name] = property.read(at);
                }
            }
            return map;
        }
    }
    return {};
}

// Nothing as a value leaves lists, maps and records as they are, but empties an optional or shared
// one. There is no rollback: when an element throws, what was written before it stays written.
void WriteValue(const Type& type, void* at, const Value& value) {
    switch (type.kind) {
        case Type::Kind::Plain: type.write(at, value); return;
        case Type::Kind::List: {
            if (value.IsNone()) return;  // keeps what the constructor made
            const ValueList* list = value.List();
            if (!list) Refuse("a list", value);
            type.resize(at, list->size());
            for (size_t i = 0; i < list->size(); ++i) {
                Within(Index(i), [&] { WriteValue(type.element(), type.item(at, i), (*list)[i]); });
            }
            return;
        }
        case Type::Kind::Map: {
            if (value.IsNone()) return;
            const ValueMap* map = value.Map();
            if (!map) Refuse("a record", value);
            // Old entries must go first, or keys that the value lacks would survive beside the new
            // ones.
            type.resize(at, 0);
            for (const auto& [key, entry] : *map) {
                Within(key, [&] { WriteValue(type.element(), type.insert(at, key), entry); });
            }
            return;
        }
        case Type::Kind::Optional:
        case Type::Kind::Shared:
            // The element has to exist before item can give its address, hence the resize ahead of
            // the write.
            type.resize(at, value.IsNone() ? 0 : 1);
            if (!value.IsNone()) WriteValue(type.element(), type.item(at, 0), value);
            return;
        case Type::Kind::Ref:
            if (!value.IsNone() && value.GetKind() != Value::Kind::Object) Refuse("an object", value);
            // The description decides whether the object's class fits, and false from it becomes
            // the error.
            if (!type.point(at, value.AsObject<Tracked>()))
                throw TypeError("expected an object that fits a " + type.name);
            return;
        case Type::Kind::Record: {
            if (value.IsNone()) return;
            const ValueMap* map = value.Map();
            if (!map) Refuse("a record", value);
            const RecordType& record = type.record();
            for (const auto& [key, entry] : *map) {
                const Field* field = record.FindField(key);
                // Unknown keys are skipped silently, among them the properties that ReadValue
                // adds. Callers who want them reported use RefuseUnknownKeys. Fields the map
                // doesn't mention keep their present value.
                if (!field) continue;
                Within(key, [&] { WriteValue(field->type(), field->In(at), entry); });
            }
            return;
        }
    }
}

std::string FormatValue(const Type& type, const void* at) {
    if (type.kind == Type::Kind::Plain) return type.format(at);
    if (type.kind == Type::Kind::Ref || type.kind == Type::Kind::Record || type.kind == Type::Kind::Map) {
        throw TypeError("has no text form");
    }
    std::string text;
    for (size_t i = 0; i < type.count(at); ++i) {
        std::string item = FormatValue(type.element(), type.item(const_cast<void*>(at), i));
        // Optional and shared hold at most one item, so the first is the whole text. An absent one
        // skips the loop and gives an empty text.
        if (type.kind != Type::Kind::List) return item;
        if (SplitsAtCommas(type)) {
            text += (text.empty() ? "" : ", ") + item;
        } else {
            // A blank separates the items here, so blanks within an item become commas: items "1
            // 2" and "3 4" give "1,2 3,4".
            std::ranges::replace(item, ' ', ',');
            text += (text.empty() ? "" : " ") + item;
        }
    }
    return text;
}

void ParseValue(const Type& type, void* at, std::string_view text) {
    switch (type.kind) {
        case Type::Kind::Plain: type.parse(at, text); return;
        case Type::Kind::Optional:
            // An empty text means absent, so an optional text can't be read as present but empty.
            type.resize(at, text.empty() ? 0 : 1);
            if (!text.empty()) ParseValue(type.element(), type.item(at, 0), text);
            return;
        case Type::Kind::List: {
            const std::string_view separators = SplitsAtCommas(type) ? "," : " \t\r\n";
            std::vector<std::string_view> items;
            for (text = Trim(text); !text.empty();) {
                const size_t end = std::min(text.find_first_of(separators), text.size());
                items.push_back(Trim(text.substr(0, end)));
                // The min keeps substr from throwing when no separator is left. For "a, b" the
                // first round ends at 1 and leaves "b"; the second ends at 1 too, and the start is
                // cut from 2 to 1, leaving nothing. Trimming makes a run of blanks one separator,
                // while "a,,b" gives three items with an empty one in the middle.
                text = Trim(text.substr(std::min(end + 1, text.size())));
            }
            type.resize(at, items.size());
            for (size_t i = 0; i < items.size(); ++i) {
                Within(Index(i), [&] { ParseValue(type.element(), type.item(at, i), items[i]); });
            }
            return;
        }
        default: throw TypeError("can't be read from a text");
    }
}

// Compares the value with the description alone and touches no object, so it can run before
// anything is written.
void RefuseUnknownKeys(const Type& type, const Value& value) {
    if (value.IsNone()) return;
    switch (type.kind) {
        case Type::Kind::Plain:
        case Type::Kind::Ref: return;
        case Type::Kind::Optional:
        case Type::Kind::Shared: RefuseUnknownKeys(type.element(), value); return;
        case Type::Kind::List:
            for (size_t i = 0; i < value.Size(); ++i) {
                Within(Index(i), [&] { RefuseUnknownKeys(type.element(), value[i]); });
            }
            return;
        case Type::Kind::Map:
        case Type::Kind::Record:
            if (!value.Map()) return;  // WriteValue says what is wrong with it
            for (const auto& [key, entry] : *value.Map()) {
                const Field* field = type.kind == Type::Kind::Record ? type.record().FindField(key) : nullptr;
                // A map takes any key and checks its entries by the element type. A record must
                // know the key, though old names and names without "m_" pass, since FindField
                // accepts them.
                if (type.kind == Type::Kind::Record && !field) throw TypeError(key, "no such field in " + type.name);
                Within(key, [&] { RefuseUnknownKeys(field ? field->type() : type.element(), entry); });
            }
            return;
    }
}

// Throws at the first required field found empty, in table order. Nested records are checked too,
// also inside lists, maps and optionals, but references and shared records aren't followed.
void RefuseEmptyFields(const RecordType& record, const void* at) {
    // A std::function instead of auto, so that the lambda can call itself by name.
    const std::function<void(const Type&, const void*)> inside = [&](const Type& type, const void* value) {
        if (type.kind == Type::Kind::Record) RefuseEmptyFields(type.record(), value);
        if (type.kind != Type::Kind::List && type.kind != Type::Kind::Map && type.kind != Type::Kind::Optional) return;
        if (type.element().kind == Type::Kind::Plain) return;
        for (size_t i = 0; i < type.count(value); ++i) {
            Within(type.kind == Type::Kind::Optional ? "" : Index(i),
                   [&] { inside(type.element(), type.item(const_cast<void*>(value), i)); });
        }
    };
    for (const Field& field : record.fields) {
        if (field.flags & FieldMark::Required && IsEmpty(field.type(), field.In(at))) {
            throw TypeError(field.name, "must not be empty");
        }
        Within(field.name, [&] { inside(field.type(), field.In(at)); });
    }
}

// A description's own copy function goes first; a record without one is copied field by field, so
// members outside the table stay untouched in the target. Other kinds without a copy function are
// left alone, with no error.
void CopyValue(const Type& type, void* to, const void* from) {
    if (type.copy) {
        type.copy(to, from);
    } else if (type.kind == Type::Kind::Record) {
        for (const Field& field : type.record().fields) CopyValue(field.type(), field.In(to), field.In(from));
    }
}

// The visitor gets the address of the reference itself, so it can point it elsewhere, and it must
// expect null ones. Targets are not entered, so cycles between objects do no harm.
void EachRef(const Type& type, void* at, const std::function<void(const Type&, void*)>& visit) {
    switch (type.kind) {
        case Type::Kind::Ref: visit(type, at); return;
        case Type::Kind::List:
        case Type::Kind::Map:
        case Type::Kind::Optional:
            if (type.element().kind == Type::Kind::Plain) return;
            for (size_t i = 0; i < type.count(at); ++i) EachRef(type.element(), type.item(at, i), visit);
            return;
        case Type::Kind::Record:
            for (const Field& field : type.record().fields) EachRef(field.type(), field.In(at), visit);
            return;
        case Type::Kind::Plain:
        case Type::Kind::Shared: return;  // a shared record belongs to no single tree
    }
}

namespace types {

Value ReadInt(int64_t number, size_t size, bool isSigned) {
    // The size is in bytes. Whatever surely fits becomes an int32; an unsigned 4-byte number may
    // reach 4294967295 and needs the int64.
    if (size < 4 || (size == 4 && isSigned)) return Value(static_cast<int32_t>(number));
    return Value(number);
}

// The upper bound is unsigned so that limits beyond the int64 range can be passed as well.
int64_t WriteInt(const Value& value, int64_t low, uint64_t high) {
    int64_t number = 0;
    bool fits = true;
    if (const std::string* text = value.Text()) {
        const auto read = ParseInt64(*text);
        fits = read.has_value();
        number = read.value_or(0);
    } else if (value.GetKind() == Value::Kind::Float || value.GetKind() == Value::Kind::Double) {
        const double real = value.AsDouble();
        number = value.AsInt64();
        // 3.0 passes and 3.5 doesn't. NaN fails the first test because it equals nothing, infinity
        // the second.
        fits = real == std::trunc(real) && std::abs(real) < 9.2e18;  // beyond, it wouldn't be the same number
    } else {
        fits = value.IsNumber() || value.GetKind() == Value::Kind::Enum;
        number = value.AsInt64();
    }
    // Only positive numbers are compared with the upper bound, since -1 cast to unsigned would be
    // huge. With bounds -128 and 127, -1 passes and 300 is refused.
    if (!fits || number < low || (number > 0 && static_cast<uint64_t>(number) > high)) {
        Refuse("a whole number that fits", value);
    }
    return number;
}

// Names are tried before digits. A plain number is taken without asking whether a member has it.
int32_t WriteEnum(const EnumType& type, const Value& value) {
    if (const std::string* text = value.Text()) {
        if (const auto number = type.NumberOf(*text)) return *number;
        if (const auto number = ParseInt64(*text)) return static_cast<int32_t>(*number);
        std::string known;
        for (const auto& [name, number] : type.Members()) known += (known.empty() ? "" : ", ") + name;
        const bool isList = type.Members().size() <= 20;  // longer ones nobody reads
        throw TypeError("\"" + *text + "\" is no " + type.Name() + (isList ? " (" + known + ")" : ""));
    }
    const EnumValue* member = value.Enumeration();
    // A member of another enumeration is refused even if its number would fit, while a bare number
    // is accepted.
    if ((member && member->type != &type) || (!member && !value.IsNumber())) Refuse(type.Name().c_str(), value);
    return value.AsInt();
}

double WriteFloat(const Value& value) {
    const std::string* text = value.Text();
    // A text must be a number as a whole: "1.5" passes, "1.5m" is refused.
    if (text ? !ParseDouble(*text) : !value.IsNumber()) Refuse("a number", value);
    return value.AsDouble();
}

bool WriteBool(const Value& value) {
    const std::string* text = value.Text();
    // The conditional binds last, so a text is judged by ParseBool alone and "yes" is refused;
    // other values must be a bool or a number.
    if (text ? !ParseBool(*text) : value.GetKind() != Value::Kind::Bool && !value.IsNumber()) {
        Refuse("true or false", value);
    }
    return value.AsBool();
}

// Only lists and maps are refused; other kinds become whatever AsText makes of them.
std::string WriteText(const Value& value) {
    if (value.IsList() || value.IsMap()) Refuse("a text", value);
    return value.AsText();
}

std::string FormatScalar(const Value& value) {
    // Lower case here, unlike the "True" that TextForms.h gives for plain values.
    if (value.GetKind() == Value::Kind::Bool) return value.AsBool() ? "true" : "false";
    return value.AsText();
}

}  // namespace types
