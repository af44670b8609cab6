/*
 * Answers whether the platform can be used, through an operation of the phone, and keeps the log
 * level that others read from here.
 */
#include "phone/AppPlatform.h"

#include "phone/Phone.h"

namespace {

// Fails with the name of a DependencyStatus. The start of every run waits for it.
const PhoneOperation k_checkDependencies{"AppPlatform.CheckDependencies", 0.05};

class SimulatedAppPlatform final : public AppPlatform {
public:
    explicit SimulatedAppPlatform(Phone& phone) : m_phone(phone) {}

    void CheckDependencies(std::function<void(DependencyStatus)> onAnswer) override {
        // Success means Available. A failure is looked up by its code, so "Outdated" gives
        // Outdated, while a code that names no status gives Unknown; onAnswer is called for every
        // outcome.
        m_phone.Begin(k_checkDependencies, [onAnswer = std::move(onAnswer)](const Outcome& outcome) {
            if (outcome.result == PhoneResult::Succeed)
                onAnswer(DependencyStatus::Available);
            else
                onAnswer(EnumFromName<DependencyStatus>(outcome.code).value_or(DependencyStatus::Unknown));
        });
    }

    void SetLogLevel(AppLogLevel level) override { m_logLevel = level; }
    AppLogLevel LogLevel() const override { return m_logLevel; }

private:
    Phone& m_phone;
    AppLogLevel m_logLevel = AppLogLevel::Normal;
};

PHONE_SERVICE(AppPlatform, SimulatedAppPlatform)

}  // namespace
