#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Value.h"

class Phone;

ENUM(CloudAccount, Available, NotDetermined, Restricted, None)
ENUM(CloudChange, ServerChange, InitialSync, QuotaViolation, AccountChange)

// The phone's cloud key-value store. Here it is a file beside the game's data,
// which a reset of the game leaves alone. By the phone's script
// "CloudStore.Synchronise" may fail, "CloudStore.SignIn" happens with "succeed" or
// "fail None", and "CloudStore.Change" with what another phone has stored.
//
// Writing only changes memory; Synchronise brings it to the "cloud". Every
// synchronise is answered exactly once, in a later frame and on the main
// thread, by its callback and then by the event, also when it failed: the
// start-up waits for it.
class CloudStore {
public:
    explicit CloudStore(Phone& phone);
    CloudStore(const CloudStore&) = delete;
    CloudStore& operator=(const CloudStore&) = delete;

    struct User {
        std::string id;
        CloudAccount status = CloudAccount::Available;
    };
    const std::optional<User>& ActiveUser() const { return m_user; }
    bool IsAvailable() const { return m_user && m_user->status == CloudAccount::Available; }
    void SetAccount(CloudAccount status);  // signs in or out; heard in a later frame

    // What is absent reads as 0, false or an empty text.
    int32_t GetInt(std::string_view key) const { return Find(key).AsInt(); }
    bool GetBool(std::string_view key) const { return Find(key).AsBool(); }
    float GetFloat(std::string_view key) const { return Find(key).AsFloat(); }
    std::string GetString(std::string_view key) const { return Find(key).AsText(); }
    void SetInt(const std::string& key, int32_t value) { Set(key, value); }
    void SetBool(const std::string& key, bool value) { Set(key, value); }
    void SetFloat(const std::string& key, float value) { Set(key, value); }
    void SetString(const std::string& key, std::string value) { Set(key, std::move(value)); }
    void Remove(const std::string& key);
    ValueMap Snapshot() const;  // each with its own kind; "version" as int64

    void Synchronise(std::function<void(bool isDone)> onFinished = {});

    std::function<void(const User&)> m_onUserChanged;
    std::function<void(CloudChange, const std::vector<std::string>& keys)> m_onDataChanged;
    std::function<void(bool isDone)> m_onSynchronised;

    static constexpr size_t k_quota = 1 << 20;  // bytes, keys and values together

private:
    const Value& Find(std::string_view key) const;
    void Set(const std::string& key, Value value);
    void Load();
    bool Save();

    Phone& m_phone;
    std::string m_file;
    ValueMap m_entries;
    std::optional<User> m_user;
    bool m_hasChanged = false;
};
