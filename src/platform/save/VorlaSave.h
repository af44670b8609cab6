#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "engine/base/Types.h"

// Base of every saved record. Its fields are stored under their names: see MARKS
// for renaming and dropping one.
struct VorlaSave {
    virtual ~VorlaSave() = default;
    virtual void PreSave() {}   // on the root, before each save
    virtual void PostLoad() {}  // on the root, after a load from the local file alone

    FIELDS()

    // What the dictionary form holds beyond the fields, if a record wants to carry it along.
    std::optional<ValueMap> m_extras;
};

// Base of the root record.
struct VorlaSaveRoot : VorlaSave {
    uint32_t _version = 0;  // one more with every local save; the higher copy wins
    bool _force = false;    // a server copy with it is taken without asking
    bool _resolved = false;
    std::optional<std::string> _deviceId;  // the vendor id of the device that saved last
    std::string _paid;                     // what was paid into the balances in there: PaidPurchases
    FIELDS_AFTER(VorlaSave, _version, _force, _resolved, _deviceId, _paid)

    ValueMap m_unknown;  // what a newer version has written there, carried along
};

// The members of one record type, as the dictionary form has them: its own
// fields, without those of its base. That form serves server copies and old
// files; the save file itself is the record's JSON.
struct SaveTypeData;

struct SaveMemberData {
    const Field* member = nullptr;
    std::string previousName;                    // if it was renamed
    std::shared_ptr<const SaveTypeData> nested;  // when it is a VorlaSave itself

    bool IsDeleted() const { return member->flags & FieldMark::Deleted; }
    bool IsNonSerialized() const { return member->flags & FieldMark::NonSerialized; }
    bool IsRenamed() const { return !previousName.empty(); }
    bool IsSaveType() const { return nested != nullptr; }
};

struct SaveTypeData {
    const RecordType* type = nullptr;
    OrderedMap<std::string, std::shared_ptr<const SaveMemberData>> members;  // also under their old names
};

// Throws std::logic_error when two members share a name or a record holds itself.
std::shared_ptr<const SaveTypeData> CacheTypeData(const RecordType& type);
// Replaces keys of the map, and never removes any.
void SerializeToDictionary(ValueMap& map, const VorlaSave& record, const SaveTypeData& table);
// Unknown keys go into the record's extras, if it has any. Throws TypeError when a value doesn't fit.
void DeserializeFromDictionary(const ValueMap& map, VorlaSave& record, const SaveTypeData& table);
