#include "phone/AdvertMediation.h"

#include <map>
#include <optional>

#include "phone/Phone.h"

namespace {

class SimulatedAdvertMediation final : public AdvertMediation {
public:
    explicit SimulatedAdvertMediation(Phone& phone) : m_phone(phone) {}
    void Start() override { m_phone.Log("AdvertMediation", {{"started", true}}); }
    void SetUserConsent(bool isGiven) override { Tell("userConsent", isGiven); }
    void SetDoNotSell(bool isOn) override { Tell("doNotSell", isOn); }

private:
    void Tell(const char* what, bool value) {
        if (std::exchange(m_told[what], value) != value) m_phone.Log("AdvertMediation", {{what, value}});
    }

    Phone& m_phone;
    std::map<std::string, std::optional<bool>> m_told;
};

PHONE_SERVICE(AdvertMediation, SimulatedAdvertMediation)

}  // namespace
