/*
 * Keeps two tables of text values, m_fetched and m_active, and moves data from the first to the
 * second only when an Activate succeeds. A successful Fetch rebuilds m_fetched from the shipped
 * file, then the file in the phone's folder, then the data of the outcome. Activate copies it over
 * m_active and saves that, and the constructor reads the saved copy back on the next start.
 */
#include "phone/RemoteValues.h"

#include <limits>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/device/Device.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"

namespace {

const PhoneOperation k_fetch{"RemoteValues.Fetch"}, k_activate{"RemoteValues.Activate", 0};

constexpr double k_patience = 60;                      // s; a day's quests wait for the end of it
constexpr const char* k_keptValues = "remote-active";  // between runs
constexpr const char* k_shipped = "/data/economy.json";

// All values travel as text.
std::string ToText(const Value& value) { return value.IsText() ? value.AsText() : ToJson(value); }

class SimulatedRemoteValues final : public RemoteValues {
public:
    explicit SimulatedRemoteValues(Phone& phone) : m_phone(phone) {
        for (const auto& [key, value] : phone.Load(k_keptValues)) m_active[key] = value.AsText();
    }

    void Fetch(std::function<void(bool)> onEnd, double cacheExpiry) override {
        const auto end = [this, onEnd = std::move(onEnd), cacheExpiry](const Outcome& outcome) {
            const bool isDone =
                outcome.result == PhoneResult::Succeed && m_phone.GetWorld().Service<Device>().IsOnline();
            const double now = m_phone.GetWorld().Time().real;
            // A fetch inside the expiry skips the download but still reports success. With one at
            // 100 s and an expiry of 3600, a fetch at 2000 s keeps the old values, and the first
            // to download again comes at 3700 s or later.
            if (isDone && now >= m_fetchedAt + cacheExpiry) {
                Download(outcome.data);
                m_fetchedAt = now;
            }
            onEnd(isDone);
        };
        m_phone.Begin(k_fetch, WithTimeout<Outcome>(m_phone, k_patience, {.result = PhoneResult::Fail}, end));
    }

    void Activate(std::function<void()> onEnd) override {
        m_phone.Begin(k_activate, [this, onEnd = std::move(onEnd)](const Outcome& outcome) {
            // Equal tables need no new save; onEnd runs in either case, also after a failure.
            if (outcome.result == PhoneResult::Succeed && m_active != m_fetched) {
                m_active = m_fetched;
                ValueMap kept;
                for (const auto& [key, text] : m_active) kept[key] = text;
                m_phone.Save(k_keptValues, kept);
            }
            onEnd();
        });
    }

    const Texts& Active() override {
        // Values filled in here are not saved, so they are read anew in each run until an Activate
        // stores some.
        if (m_active.IsEmpty()) AddFile(m_active, AssetFolder() + k_shipped, "remoteConfiguration");
        return m_active;
    }

private:
    void Download(const Value& scripted) {
        m_fetched.Clear();
        // The order decides who wins: Add overwrites a key that is already there, so the scripted
        // values beat both files.
        AddFile(m_fetched, AssetFolder() + k_shipped, "remoteConfiguration");
        AddFile(m_fetched, TheHost().phoneFolder + "/remote-values.json", nullptr);
        Add(m_fetched, scripted);
    }
    static void Add(Texts& texts, const Value& values) {
        if (!values.IsMap()) return;
        for (const auto& [key, value] : *values.Map()) texts[key] = ToText(value);
    }
    static void AddFile(Texts& texts, const std::string& file, const char* part) {
        Guarded("the remote values", nullptr, [&] {
            // A file that can't be read adds nothing and leaves the earlier values standing.
            // Without a part, the whole document is taken as the map.
            const auto text = ReadFile(file);
            if (text) Add(texts, part ? ParseContentJson(*text, file)[part] : ParseContentJson(*text, file));
        });
    }

    Phone& m_phone;
    Texts m_fetched, m_active;
    // Minus infinity lets the first successful fetch through, whatever finite expiry it brings.
    double m_fetchedAt = -std::numeric_limits<double>::infinity();  // real time
};

PHONE_SERVICE(RemoteValues, SimulatedRemoteValues)

}  // namespace
