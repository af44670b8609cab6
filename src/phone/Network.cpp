/*
 * Lets the script switch the connection on and off: the event sets both Device and Http, so that
 * the two agree, and FindsDomain then builds on what Device says.
 */
#include "phone/Network.h"

#include "engine/device/Device.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"

namespace {

const PhoneEvent k_connect{"Network.Connect"};
const PhoneOperation k_findDomain{"Network.FindDomain"};

class SimulatedNetwork final : public Network {
public:
    explicit SimulatedNetwork(Phone& phone) : m_phone(phone) {
        phone.On(k_connect, [&world = phone.GetWorld()](const Outcome& outcome) {
            const bool isOnline = outcome.result == PhoneResult::Succeed;
            // "succeed Carrier" gives Carrier; a code that names no Reachability counts as Wifi.
            const auto kind = EnumFromName<Reachability>(outcome.code).value_or(Reachability::Wifi);
            world.Service<Device>().SetReachability(isOnline ? kind : Reachability::None);
            world.Service<Http>().SetOnline(isOnline);
        });
    }
    bool FindsDomain(const std::string&) override {
        // Offline, the script isn't asked, so a queued outcome for the domain stays for a later
        // call.
        return m_phone.GetWorld().Service<Device>().IsOnline() &&
               m_phone.Now(k_findDomain).result == PhoneResult::Succeed;
    }

private:
    Phone& m_phone;
};

PHONE_SERVICE(Network, SimulatedNetwork)

}  // namespace
