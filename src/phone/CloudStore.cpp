/*
 * Keeps a player's entries in memory and merges them with a JSON file that several phones may
 * share. m_entries is what the game reads and sets, m_known what the cloud held when last seen,
 * and their difference is what this phone has to send. Synchronise queues an answer, StartExchange
 * gives copies of both maps to an Exchange that works beside the game, and FinishExchange takes
 * the result back in a later frame. Requests that arrive during an exchange wait for the next one.
 */
#include "phone/CloudStore.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <thread>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"

// In the file each entry names its kind, which plain JSON would lose:
// {"Premium": {"int": 250}, "dat": "{…}"}

namespace {

const PhoneOperation k_synchronise{"CloudStore.Synchronise", 0};
const PhoneEvent k_signIn{"CloudStore.SignIn"}, k_change{"CloudStore.Change"};

constexpr double k_exchangeTime = 0.05;           // s; disks take up to 40 ms, and frames don't wait for them
constexpr std::chrono::seconds k_longestTurn{2};  // another phone that takes longer hangs

using SteadyClock = std::chrono::steady_clock;

std::string CloudFolder() { return TheHost().cloudFolder.empty() ? TheHost().phoneFolder : TheHost().cloudFolder; }

Value Pack(const Value& value) {
    switch (value.GetKind()) {
        case Value::Kind::Int32: return ValueMap{{"int", value}};
        case Value::Kind::Float: return ValueMap{{"float", value}};
        default: return value;  // bools and texts speak for themselves
    }
}

// Undoes Pack: {"int": 250} becomes 250 again, and what isn't a map passes unchanged. A map
// without "int" is read as a float.
Value Unpack(const Value& packed) {
    if (!packed.IsMap()) return packed;
    if (!packed["int"].IsNone()) return packed["int"].AsInt();
    return packed["float"].AsFloat();
}

std::string DamagedCopy(const std::string& file) { return file + ".damaged"; }

ValueMap Read(const std::string& file) {
    ValueMap entries;
    const auto text = ReadFile(file);
    if (!text) return entries;
    try {
        const Value packed = ParseJson(*text);
        if (!packed.IsMap()) throw std::runtime_error("it holds no entries");
        for (const auto& [key, value] : *packed.Map()) entries[key] = Unpack(value);
    } catch (const std::exception& error) {
        // Whoever mends it by hand still has it.
        std::rename(file.c_str(), DamagedCopy(file).c_str());
        LogError("The cloud's file is damaged and was put aside as '" + DamagedCopy(file) + "': " + error.what());
        // The loop may have filled in some entries before the error, and half a cloud must not
        // pass for a whole one.
        entries.Clear();
    }
    return entries;
}

std::string AsText(const ValueMap& entries) {
    ValueMap packed;
    for (const auto& [key, value] : entries) packed[key] = Pack(value);
    return ToJson(packed);
}

// The keys under which the two differ.
std::vector<std::string> Differences(const ValueMap& a, const ValueMap& b) {
    // The first loop finds what changed or is missing in b, the second only what is new there, so
    // no key comes twice. {x: 1, y: 2} against {x: 1, y: 3, z: 4} gives y and z.
    std::vector<std::string> keys;
    for (const auto& [key, value] : a) {
        const Value* other = b.Find(key);
        if (!other || !(*other == value)) keys.push_back(key);
    }
    for (const auto& [key, value] : b) {
        if (!a.Has(key)) keys.push_back(key);
    }
    return keys;
}

// A key missing in from was removed there, so it is removed here too. That is how deletions
// travel.
void Take(ValueMap& entries, const ValueMap& from, const std::string& key) {
    if (const Value* value = from.Find(key))
        entries[key] = *value;
    else
        entries.Remove(key);
}

// The phones of one player take turns. One that hangs in its own costs the others nothing but this exchange.
class Turn {
public:
    explicit Turn(const std::string& file) {
        std::error_code ignored;
        std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
        m_file = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        const auto due = SteadyClock::now() + k_longestTurn;
        // The lock is tried each millisecond without blocking, since a blocking flock could not be
        // given up after k_longestTurn. Only a lock held elsewhere is waited for; other errors end
        // the loop.
        while (m_file >= 0 && flock(m_file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK && !m_isMissed) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_isMissed = SteadyClock::now() > due;
        }
    }
    ~Turn() {
        // Closing the descriptor also gives up the lock, so the turn lasts as long as this object.
        // A copy would close it twice.
        if (m_file >= 0) close(m_file);
    }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;
    bool IsMissed() const { return m_isMissed; }

private:
    int m_file;
    bool m_isMissed = false;
};

PHONE_SERVICE(CloudStore, CloudStore)

}  // namespace

// Runs beside the game, behind whatever the game had to write before: no phone
// ever tells the cloud more than it has kept itself.
struct CloudStore::Exchange {
    ValueMap known, wanted;
    std::vector<std::function<void(bool)>> callbacks;

    std::atomic<bool> isOver = false;  // before that nobody else reads the rest
    bool isDone = false, isRefused = false, isTooLarge = false, isMissed = false;
    ValueMap cloud;                    // what it holds now
    std::vector<std::string> foreign;  // changed by others since we looked

    void Run(const std::string& file) {
        Guarded("the cloud", nullptr, [&] { Swap(file); });
        // Stored last: whoever reads true from this atomic also sees all that Swap has written to
        // the plain fields.
        isOver = true;
    }

private:
    void Swap(const std::string& file) {
        // Without a turn this stays the result. FinishExchange then sets m_known to what it was,
        // and our changes still count as unsent.
        cloud = known;
        const Turn turn(file + ".lock");
        isMissed = turn.IsMissed();
        if (isMissed) return LogWarning("The cloud is busy with another phone");
        cloud = Read(file);
        foreign = Differences(known, cloud);
        const std::vector<std::string> own = Differences(known, wanted);
        // One clash refuses the whole exchange. With coins 5 known, 7 wanted and 6 in the cloud,
        // coins is in both lists and nothing is written. If the other phone changed only gems,
        // both changes are merged.
        isRefused =
            std::ranges::any_of(own, [&](const std::string& key) { return std::ranges::count(foreign, key) > 0; });
        isDone = !isRefused;
        // With nothing of our own to send, the exchange succeeds without writing, and foreign
        // still brings the others' news.
        if (isRefused || own.empty()) return;
        ValueMap merged = cloud;
        for (const std::string& key : own) Take(merged, wanted, key);
        const std::string text = AsText(merged);
        isTooLarge = text.size() > k_quota;
        isDone = !isTooLarge && WriteFile(file, text);
        std::error_code none;
        // Who removes all means all. A word to his other phones may stay.
        if (isDone && merged.Size() <= 1) std::filesystem::remove(DamagedCopy(file), none);
        // Only after a successful write. Otherwise m_known would soon equal m_entries, and the
        // unsent changes would never be found again.
        if (isDone) cloud = std::move(merged);
    }
};

CloudStore::CloudStore(Phone& phone)
    : m_phone(phone), m_file(CloudFolder() + "/cloud.json"), m_user(User{KeptId(CloudFolder() + "/cloud-user")}) {
    phone.On(k_signIn, [this](const Outcome& outcome) {
        SetAccount(outcome.result == PhoneResult::Succeed
                       ? CloudAccount::Available
                       : EnumFromName<CloudAccount>(outcome.code).value_or(CloudAccount::None));
    });
    phone.On(k_change, [this](const Outcome& outcome) {
        if (!outcome.data.IsMap()) throw std::runtime_error("it needs the entries that have changed");
        const Turn turn(m_file + ".lock");
        ValueMap cloud = Read(m_file);
        std::vector<std::string> keys;
        for (const auto& [key, value] : *outcome.data.Map()) {
            // The entry goes into the file, the memory and m_known alike, so the next exchange
            // sees it neither as ours nor as foreign.
            cloud[key] = m_entries[key] = m_known[key] = Unpack(value);
            keys.push_back(key);
        }
        WriteFile(m_file, AsText(cloud));
        Tell(CloudChange::ServerChange, keys);
    });
}

CloudStore::~CloudStore() {
    if (m_unanswered == 0 || !m_isOnline || !IsAvailable()) return;
    FinishWriting();
    // What the interrupted exchange has written is in the cloud already. If m_known didn't learn
    // of it, the last exchange would take our own entries for another phone's and refuse. That
    // last one runs right here, and nobody is called back.
    if (m_exchange && m_exchange->foreign.empty()) m_known = m_exchange->cloud;
    Exchange last;
    last.known = m_known;
    last.wanted = m_entries;
    last.Run(m_file);
}

void CloudStore::SetAccount(CloudAccount status) {
    // The status counts at once, but the listener hears of it later and gets the status of that
    // moment. Two changes in quick succession may thus both report the second.
    m_user->status = status;
    m_phone.After(0, [this] {
        if (m_onUserChanged) m_onUserChanged(*m_user);
    });
}

const Value& CloudStore::Find(std::string_view key) const {
    // Static, because callers get a reference that must outlive this call.
    static const Value none;
    const Value* value = m_entries.Find(key);
    return value ? *value : none;
}

int32_t CloudStore::IntInCloud(std::string_view key) const {
    const Value* value = m_known.Find(key);
    return value ? value->AsInt() : 0;
}

ValueMap CloudStore::Snapshot() const {
    ValueMap entries = m_entries;
    if (Value* version = entries.Find("version")) *version = version->AsInt64();
    return entries;
}

void CloudStore::Tell(CloudChange change, const std::vector<std::string>& keys) const {
    if (m_onDataChanged) Guarded("the cloud's news", nullptr, [&] { m_onDataChanged(change, keys); });
}

void CloudStore::Synchronise(std::function<void(bool)> onFinished) {
    ++m_unanswered;
    m_isOnline = m_phone.GetWorld().Service<Device>().IsOnline();
    m_phone.Begin(k_synchronise, [this, onFinished = std::move(onFinished)](const Outcome& outcome) {
        const auto answer = [this, onFinished](bool isDone) {
            // Counted from the request to its answer, so the destructor knows whether something is
            // still owed.
            --m_unanswered;
            if (onFinished) Guarded("the cloud's answer", nullptr, [&] { onFinished(isDone); });
            if (m_onSynchronised) Guarded("the cloud's answer", nullptr, [&] { m_onSynchronised(isDone); });
        };
        m_isOnline = m_phone.GetWorld().Service<Device>().IsOnline();
        if (outcome.result != PhoneResult::Succeed || !IsAvailable() || !m_isOnline) return answer(false);
        m_waiting.push_back(answer);
        // A running exchange took its copy of the entries earlier and may lack what was set since,
        // so this request stays in m_waiting for the next.
        if (!m_exchange) StartExchange();
    });
}

void CloudStore::StartExchange() {
    m_exchange = std::make_shared<Exchange>();
    // Copies, as the game may go on setting entries while the exchange runs. All who wait now are
    // answered by this one exchange.
    m_exchange->known = m_known;
    m_exchange->wanted = m_entries;
    m_exchange->callbacks = std::exchange(m_waiting, {});
    // Under a name of its own, or reading the file would wait for this very work.
    WriteLater(m_file + ".exchange", [exchange = m_exchange, file = m_file] { exchange->Run(file); });
    m_phone.After(k_exchangeTime, [this, start = SteadyClock::now()] { FinishExchange(start, k_exchangeTime); });
}

// The time since asked is real, seconds is what the game believes has passed. After 0.05 s of game
// time but only 10 ms of real time, 10 is less than 25, so it blocks until the writing is done.
// Otherwise it looks again in a later frame.
void CloudStore::FinishExchange(SteadyClock::time_point asked, double seconds) {
    // No frame waits for the cloud, unless frames run faster than time does: then nobody watches.
    const bool isHurried = SteadyClock::now() - asked < std::chrono::duration<double>(seconds / 2);
    if (isHurried) FinishWriting();
    if (!m_exchange->isOver) {
        const double last = m_phone.GetWorld().Time().real;
        return m_phone.After(
            0, [this, last, now = SteadyClock::now()] { FinishExchange(now, m_phone.GetWorld().Time().real - last); });
    }
    // The member is cleared before anybody is told, so that a new exchange can start, while the
    // local pointer keeps the results alive.
    const auto exchange = std::exchange(m_exchange, nullptr);
    // What was set meanwhile belongs to what was there before, not to the other phone's.
    if (!exchange->foreign.empty()) m_entries = exchange->cloud;
    // Without foreign changes m_entries was left alone, so what the game set during the exchange
    // now differs from m_known and goes out with the next one.
    m_known = exchange->cloud;
    if (exchange->isTooLarge) Tell(CloudChange::QuotaViolation, {});
    // The old value decides, and a missed turn doesn't count as having seen the cloud. At first
    // m_known is empty, so all that the cloud holds comes as foreign and is told as InitialSync.
    const bool isFirst = !std::exchange(m_hasSeenCloud, m_hasSeenCloud || !exchange->isMissed);
    if (!exchange->foreign.empty())
        Tell(isFirst ? CloudChange::InitialSync : CloudChange::ServerChange, exchange->foreign);
    for (const auto& answer : exchange->callbacks) answer(exchange->isDone);
    if (!m_waiting.empty()) StartExchange();
}
