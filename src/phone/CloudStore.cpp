#include "phone/CloudStore.h"

#include <cstdio>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "phone/Phone.h"

// In the file each entry names its kind, which plain JSON would lose:
// {"Premium": {"int": 250}, "dat": "{…}"}

namespace {

const PhoneOperation k_synchronise{"CloudStore.Synchronise", 0};
const PhoneEvent k_signIn{"CloudStore.SignIn"}, k_change{"CloudStore.Change"};

Value Pack(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::Int32: return ValueMap{{"int", value}};
        case Value::Kind::Float: return ValueMap{{"float", value}};
        default: return value;  // bools and texts speak for themselves
    }
}

Value Unpack(const Value& packed) {
    if (!packed.IsMap()) return packed;
    if (!packed["int"].IsNone()) return packed["int"].AsInt();
    return packed["float"].AsFloat();
}

PHONE_SERVICE(CloudStore, CloudStore)

}  // namespace

CloudStore::CloudStore(Phone& phone)
    : m_phone(phone),
      m_file(TheHost().phoneFolder + "/cloud.json"),
      m_user(User{KeptId(TheHost().phoneFolder + "/cloud-user")}) {
    Load();
    phone.On(k_signIn, [this](const Outcome& outcome) {
        SetAccount(outcome.result == PhoneResult::Succeed
                       ? CloudAccount::Available
                       : EnumFromName<CloudAccount>(outcome.code).value_or(CloudAccount::None));
    });
    phone.On(k_change, [this](const Outcome& outcome) {
        if (!outcome.data.IsMap()) throw std::runtime_error("it needs the entries that have changed");
        std::vector<std::string> keys;
        for (const auto& [key, value] : *outcome.data.Map()) {
            Set(key, Unpack(value));
            keys.push_back(key);
        }
        if (m_onDataChanged) m_onDataChanged(CloudChange::ServerChange, keys);
    });
}

void CloudStore::SetAccount(CloudAccount status) {
    m_user->status = status;
    m_phone.After(0, [this] {
        if (m_onUserChanged) m_onUserChanged(*m_user);
    });
}

const Value& CloudStore::Find(std::string_view key) const {
    static const Value none;
    const Value* value = m_entries.Find(key);
    return value ? *value : none;
}

void CloudStore::Set(const std::string& key, Value value) {
    Value& entry = m_entries[key];
    if (entry == value) return;
    entry = std::move(value);
    m_hasChanged = true;
}

void CloudStore::Remove(const std::string& key) {
    if (m_entries.Remove(key)) m_hasChanged = true;
}

ValueMap CloudStore::Snapshot() const {
    ValueMap entries = m_entries;
    if (Value* version = entries.Find("version")) *version = version->AsInt64();
    return entries;
}

void CloudStore::Synchronise(std::function<void(bool)> onFinished) {
    m_phone.Begin(k_synchronise, [this, onFinished = std::move(onFinished)](const Outcome& outcome) {
        const bool isDone = outcome.result == PhoneResult::Succeed && IsAvailable() && Save();
        if (onFinished) Guarded("the cloud's answer", nullptr, [&] { onFinished(isDone); });
        if (m_onSynchronised) m_onSynchronised(isDone);
    });
}

void CloudStore::Load() {
    const auto text = ReadFile(m_file);
    if (!text) return;
    try {
        const Value packed = ParseJson(*text);
        if (!packed.IsMap()) throw std::runtime_error("it holds no entries");
        for (const auto& [key, value] : *packed.Map()) m_entries[key] = Unpack(value);
    } catch (const std::exception& error) {
        // Whoever mends it by hand still has it.
        std::rename(m_file.c_str(), (m_file + ".damaged").c_str());
        LogError("The cloud's file is damaged and was put aside as '" + m_file + ".damaged': " + error.what());
        m_entries.Clear();
    }
}

bool CloudStore::Save() {
    if (!m_hasChanged) return true;
    ValueMap packed;
    for (const auto& [key, value] : m_entries) packed[key] = Pack(value);
    const std::string text = ToJson(packed);
    if (text.size() > k_quota) {
        if (m_onDataChanged) m_onDataChanged(CloudChange::QuotaViolation, {});
        return false;
    }
    if (!WriteFile(m_file, text)) return false;
    m_hasChanged = false;
    return true;
}
