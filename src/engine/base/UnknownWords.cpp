/*
 * Writes data into a value through its type table, gathers what can't be placed there, and later
 * merges those leftovers into data read out again. WriteKnown goes down through optionals, shared
 * pointers, records and maps and returns leftovers nested like the input. AddUnknown walks the
 * same types to find where each one belongs, so both must unwrap and descend alike and be given
 * the same type.
 */
#include "engine/base/UnknownWords.h"

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"

namespace {

bool IsMember(const EnumType& type, const Value& value) {
    if (const std::string* text = value.Text()) return type.NumberOf(*text) || ParseInt64(*text);
    return !value.IsNumber() || type.NameOf(value.AsInt());
}

// Finds out by a trial write, which stores the number if it fits: for a uint8_t, 300 throws and
// gives true, while 200 is already in place afterwards.
bool IsTooLarge(const Type& type, void* at, const Value& value) {
    if (type.kind != Type::Kind::Plain || !value.IsNumber()) return false;
    try {
        WriteValue(type, at, value);
        return false;
    } catch (const TypeError&) {
        return true;
    }
}

// Where the entry of that key belongs; null when this version has no place for it.
void* PlaceIn(const Type& type, void* at, const std::string& key, const Type*& itsType) {
    if (type.kind == Type::Kind::Record) {
        const Field* field = type.record().FindField(key);
        if (!field) return nullptr;
        itsType = &field->type();
        return field->In(at);
    }
    itsType = &type.element();
    try {
        return type.insert(at, key);
    } catch (const TypeError&) {
        return nullptr;
    }
}

}  // namespace

ValueMap WriteKnown(const Type& type, void* at, const Value& value) {
    if ((type.kind == Type::Kind::Optional || type.kind == Type::Kind::Shared) && !value.IsNone()) {
        type.resize(at, 1);
        return WriteKnown(type.element(), type.item(at, 0), value);
    }
    ValueMap unknown;
    const ValueMap* map = value.Map();
    if (!map || (type.kind != Type::Kind::Record && type.kind != Type::Kind::Map)) {
        WriteValue(type, at, value);
        return unknown;
    }
    // A map is replaced as a whole, while a record keeps the fields that the data doesn't mention.
    if (type.kind == Type::Kind::Map) type.resize(at, 0);
    for (const auto& [key, entry] : *map) {
        const Type* itsType = nullptr;
        void* place = PlaceIn(type, at, key, itsType);
        // The order matters: without a place itsType may still be null, and IsTooLarge writes, so
        // it comes last.
        if (!place || (itsType->enumeration && !IsMember(*itsType->enumeration, entry)) ||
            IsTooLarge(*itsType, place, entry)) {
            // A property is computed by a getter, so its name in the data is no unknown word and
            // is dropped.
            const bool isWorkedOut = type.kind == Type::Kind::Record && type.record().FindProperty(key);
            if (!isWorkedOut) unknown[key] = entry;
            continue;
        }
        Within(key, [&] {
            if (ValueMap inside = WriteKnown(*itsType, place, entry); !inside.IsEmpty())
                unknown[key] = std::move(inside);
        });
    }
    return unknown;
}

void AddUnknown(const Type& type, Value& written, const ValueMap& unknown) {
    if (type.kind == Type::Kind::Optional || type.kind == Type::Kind::Shared)
        return AddUnknown(type.element(), written, unknown);
    ValueMap* map = written.Map();
    if (!map) return;
    const RecordType* record = type.kind == Type::Kind::Record ? &type.record() : nullptr;
    for (const auto& [key, value] : unknown) {
        Value* there = map->Find(key);
        const Field* field = record ? record->FindField(key) : nullptr;
        if (!there) {
            (*map)[key] = value;
        } else if (const ValueMap* inside = value.Map()) {
            if (field || !record) AddUnknown(field ? field->type() : type.element(), *there, *inside);
        } else if (field && record->create) {
            // Say a field defaults to Idle and the data said Boost, which no member matches. If
            // Idle is written, Boost takes its place; if the field has become Run by then, Run
            // stays.
            const auto fresh = record->create();  // what nobody has changed stands for what wasn't understood
            if (*there == ReadValue(field->type(), field->In(fresh.get()))) *there = value;
        }
    }
}
