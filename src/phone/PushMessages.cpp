#include "phone/PushMessages.h"

#include <utility>
#include <vector>

#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "phone/PhoneMessages.h"

namespace {

const PhoneOperation k_register{"Push.Register"}, k_show{"Push.Show"};
const PhoneEvent k_arrive{"Push.Arrive"};

constexpr const char* k_sender = "PushService";

class SimulatedPushMessages final : public PushMessages {
public:
    explicit SimulatedPushMessages(Phone& phone) : m_phone(phone) {
        phone.On(k_arrive, [this](const Outcome& outcome) {
            const PhoneMessage message = ReadPhoneMessage("push", outcome);
            if (!message.title.empty()) ShowToast(m_phone, k_show, message.title, message.body, message.picture);
            m_waiting.push_back({.From = k_sender, .Data = message.data});
            TellAll();
        });
    }

    void Listen(Listener listener) override {
        m_listener = std::move(listener);
        m_phone.Begin(k_register, [this](const Outcome& outcome) {
            if (outcome.result != PhoneResult::Succeed || !m_listener.OnToken) return;
            m_listener.OnToken(k_sender, KeptId(TheHost().phoneFolder + "/push-token"));
        });
        m_phone.After(0, [this] { TellAll(); });
    }
    void StopListening() override { m_listener = {}; }

private:
    void TellAll() {
        if (!m_listener.OnMessage) return;
        for (const PushMessage& message : std::exchange(m_waiting, {})) m_listener.OnMessage(k_sender, message);
    }

    Phone& m_phone;
    Listener m_listener;
    std::vector<PushMessage> m_waiting;
};

PHONE_SERVICE(PushMessages, SimulatedPushMessages)

}  // namespace
