#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Value.h"

class Phone;

ENUM(CloudAccount, Available, NotDetermined, Restricted, None)
ENUM(CloudChange, ServerChange, InitialSync, QuotaViolation, AccountChange)

// The phone's cloud key-value store. The "cloud" is a file beside the phone's
// own, which a reset of the game leaves alone, or in a folder that several
// phones share: GAME_CLOUD. By the phone's script "CloudStore.Synchronise" may
// fail, "CloudStore.SignIn" happens with "succeed" or "fail None", and
// "CloudStore.Change" with what another phone has stored.
//
// Reading and writing only touch memory, which is empty at first. Synchronise
// exchanges it with the cloud: all changes of ours arrive there or none. Where
// another phone has meanwhile changed the same entries, none do: then it fails,
// memory holds what the cloud has, and m_onDataChanged has told so before.
//
// Every synchronise is answered exactly once, in a later frame and on the main
// thread, by its callback and then by the event, also when it failed: the
// start-up waits for it. One that the game's end cuts off is still carried out.
class CloudStore {
public:
    explicit CloudStore(Phone& phone);
    ~CloudStore();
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
    void SetInt(const std::string& key, int32_t value) { m_entries[key] = value; }
    void SetBool(const std::string& key, bool value) { m_entries[key] = value; }
    void SetFloat(const std::string& key, float value) { m_entries[key] = value; }
    void SetString(const std::string& key, std::string value) { m_entries[key] = std::move(value); }
    void Remove(const std::string& key) { m_entries.Remove(key); }
    ValueMap Snapshot() const;                       // each with its own kind; "version" as int64
    int32_t IntInCloud(std::string_view key) const;  // as of the last exchange, whatever was set since

    void Synchronise(std::function<void(bool isDone)> onFinished = {});

    std::function<void(const User&)> m_onUserChanged;
    std::function<void(CloudChange, const std::vector<std::string>& keys)> m_onDataChanged;
    std::function<void(bool isDone)> m_onSynchronised;

    static constexpr size_t k_quota = 1 << 20;  // bytes, keys and values together

private:
    struct Exchange;
    const Value& Find(std::string_view key) const;
    void StartExchange();
    void FinishExchange(std::chrono::steady_clock::time_point asked, double seconds);
    void Tell(CloudChange change, const std::vector<std::string>& keys) const;

    Phone& m_phone;
    std::string m_file;
    ValueMap m_entries;
    ValueMap m_known;  // the cloud's, as far as we have seen them
    bool m_hasSeenCloud = false, m_isOnline = false;
    int m_unanswered = 0;
    std::optional<User> m_user;
    std::shared_ptr<Exchange> m_exchange;              // on its way
    std::vector<std::function<void(bool)>> m_waiting;  // for the next one
};
