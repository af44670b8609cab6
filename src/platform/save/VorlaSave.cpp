/*
 * Turns saved records into dictionaries and back, led by a table of each type's own members.
 * CacheTypeData builds that table, nested records included; SerializeToDictionary and
 * DeserializeFromDictionary then walk it together with the record and the map. A renamed member
 * has two names but one entry, so both names are read and the new one alone is written.
 */
#include "platform/save/VorlaSave.h"

#include <algorithm>
#include <vector>

namespace {

bool IsSaveRecord(const Type& type) {
    if (type.kind != Type::Kind::Record) return false;
    for (const RecordType* record = &type.record(); record; record = record->base) {
        if (record == &RecordTypeOf<VorlaSave>()) return true;
    }
    return false;
}

// outer holds the types whose tables are still being built, from the outermost inwards. The pop at
// the end lets a type occur twice side by side, but not within itself.
std::shared_ptr<const SaveTypeData> Cache(const RecordType& type, std::vector<const RecordType*>& outer) {
    if (std::ranges::find(outer, &type) != outer.end())
        throw std::logic_error("The record " + type.name + " holds itself");
    outer.push_back(&type);
    auto table = std::make_shared<SaveTypeData>();
    table->type = &type;
    for (size_t i = type.ownFrom; i < type.fields.size(); ++i) {
        const Field& field = type.fields[i];
        const auto entry = std::make_shared<SaveMemberData>(SaveMemberData{&field, field.oldName, nullptr});
        if (IsSaveRecord(field.type())) entry->nested = Cache(field.type().record(), outer);
        for (const std::string& name : {field.name, field.oldName}) {
            if (name.empty()) continue;
            if (table->members.Has(name)) throw std::logic_error("Two members of " + type.name + " are called " + name);
            table->members[name] = entry;
        }
    }
    outer.pop_back();
    return table;
}

// A nested record's VorlaSave part stands wherever the compiler put it; all of
// ours have it first, as they derive from it alone.
VorlaSave& Nested(const Field& field, VorlaSave& record) { return *static_cast<VorlaSave*>(field.In(&record)); }

}  // namespace

std::shared_ptr<const SaveTypeData> CacheTypeData(const RecordType& type) {
    std::vector<const RecordType*> outer;
    return Cache(type, outer);
}

void SerializeToDictionary(ValueMap& map, const VorlaSave& record, const SaveTypeData& table) {
    for (const auto& [name, entry] : table.members) {
        if (entry->IsDeleted() || entry->IsNonSerialized() || name == entry->previousName) continue;
        if (entry->nested) {
            // Starts from what the map already holds, so that inner keys which no member knows
            // survive the copy back.
            const ValueMap* stored = map[name].Map();
            ValueMap inner = stored ? *stored : ValueMap();
            SerializeToDictionary(inner, Nested(*entry->member, const_cast<VorlaSave&>(record)), *entry->nested);
            map[name] = std::move(inner);
        } else {
            map[name] = ReadValue(entry->member->type(), entry->member->In(&record));
        }
    }
    // Comes last, so an extra wins over a field with the same key.
    if (!record.m_extras) return;
    for (const auto& [key, value] : *record.m_extras) map[key] = value;
}

void DeserializeFromDictionary(const ValueMap& map, VorlaSave& record, const SaveTypeData& table) {
    for (const auto& [key, value] : map) {
        const auto* entry = table.members.Find(key);
        if (!entry) {
            if (record.m_extras) (*record.m_extras)[key] = value;
            continue;
        }
        const Field& field = *(*entry)->member;
        const ValueMap* inner = value.Map();
        if (!(*entry)->nested || !inner) {
            WriteValue(field.type(), field.In(&record), value);
            continue;
        }
        // Back to the defaults first: a member that the inner map lacks must not keep what the
        // record held before. On the outermost level nothing is reset.
        if (field.type().record().create)
            CopyValue(field.type(), field.In(&record), field.type().record().create().get());
        DeserializeFromDictionary(*inner, Nested(field, record), *(*entry)->nested);
    }
}
