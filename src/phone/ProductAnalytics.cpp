/*
 * Turns sessions, events, user details and revenue into small maps, which all pass through Log to
 * the phone's log. It keeps no state between calls, so it enforces no order among them, and
 * Initialize ignores its key.
 */
#include "phone/ProductAnalytics.h"

#include "phone/Phone.h"

namespace {

const PhoneOperation k_create{"ProductAnalytics.Create"};

class SimulatedProductAnalytics final : public ProductAnalytics {
public:
    explicit SimulatedProductAnalytics(Phone& phone) : m_phone(phone) {}
    // Anything but Succeed counts as not there, and each call asks the phone anew.
    bool IsThere() override { return m_phone.Now(k_create).result == PhoneResult::Succeed; }
    void Initialize(const std::string&, bool) override {}
    void StartSession() override { Log({{"session", "start"}}); }
    void EndSession() override { Log({{"session", "end"}}); }
    void LogEvent(const std::string& name, const ValueMap& properties) override {
        Log({{"event", name}, {"properties", properties}});
    }
    void SetUserId(const std::string& id) override { Log({{"user", id}}); }
    void SetForChild(bool isForChild) override { Log({{"child", isForChild}}); }
    void SetUserProperties(const ValueMap& properties) override { Log({{"userProperties", properties}}); }
    void LogRevenue(const Revenue& revenue) override {  // its receipt is nobody's business
        // The price goes in as given, not multiplied: 3 pieces at 2.0 log a revenue of 2.0 and a
        // quantity of 3.
        Log({{"revenue", revenue.price}, {"product", revenue.productId}, {"quantity", revenue.quantity}});
    }

private:
    void Log(ValueMap record) { m_phone.Log("ProductAnalytics", std::move(record)); }
    Phone& m_phone;
};

PHONE_SERVICE(ProductAnalytics, SimulatedProductAnalytics)

}  // namespace
