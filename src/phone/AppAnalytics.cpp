/*
 * Turns each call of the game's analytics into one record and passes it to the phone's log, with
 * no state of its own beyond the phone. The platform's log level is looked up for each record, so
 * a change takes effect at once.
 */
#include "phone/AppAnalytics.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "phone/AppPlatform.h"
#include "phone/Phone.h"

namespace {

class SimulatedAppAnalytics final : public AppAnalytics {
public:
    explicit SimulatedAppAnalytics(Phone& phone) : m_phone(phone) {}
    void SetCollectionEnabled(bool isEnabled) override { Log({{"collects", isEnabled}}); }
    void LogEvent(const std::string& name, const ValueMap& parameters) override {
        Log({{"event", name}, {"parameters", parameters}});
    }
    void SetUserProperty(const std::string& name, const std::string& value) override {
        Log({{"property", name}, {"value", value}});
    }
    void SetUserId(const std::string& id) override { Log({{"user", id}}); }
    void SetForChild(bool isForChild) override { Log({{"child", isForChild}}); }

private:
    void Log(ValueMap record) {
        // Printed first, because the next line moves the record away.
        if (m_phone.Get<AppPlatform>().LogLevel() == AppLogLevel::Verbose) LogInfo("AppAnalytics " + ToJson(record));
        m_phone.Log("AppAnalytics", std::move(record));
    }
    Phone& m_phone;
};

PHONE_SERVICE(AppAnalytics, SimulatedAppAnalytics)

}  // namespace
