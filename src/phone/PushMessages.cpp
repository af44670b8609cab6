/*
 * Takes messages that the phone's script lets arrive, shows a toast for those with a title and
 * passes them to the game's listeners. Every message goes through m_waiting, which TellAll empties
 * once somebody listens, so none is lost before the first Listen. Listen also registers the phone,
 * and the token comes with the answer.
 */
#include "phone/PushMessages.h"

#include <map>
#include <utility>
#include <vector>

#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "phone/PhoneMessages.h"

namespace {

const PhoneOperation k_register{"Push.Register"}, k_showPush{"Push.Show"};
const PhoneEvent k_arrive{"Push.Arrive"};

constexpr const char* k_sender = "PushService";

class SimulatedPushMessages final : public PushMessages {
public:
    explicit SimulatedPushMessages(Phone& phone) : m_phone(phone) {
        phone.On(k_arrive, [this](const Outcome& outcome) {
            const PhoneMessage message = ReadPhoneMessage("push", outcome);
            const PushMessage push{.From = k_sender, .Data = message.data};
            if (!message.title.empty()) {
                ShowToast(m_phone, k_showPush, message.title, message.body, message.picture, [this, push] {
                    // Goes over a copy, as a handler may call Listen or StopListening meanwhile.
                    for (const auto& [id, listener] : std::map(m_listeners)) {
                        if (listener.OnPressed) listener.OnPressed(push);
                    }
                });
            }
            m_waiting.push_back(push);
            TellAll();
        });
    }

    int Listen(Listener listener) override {
        const int id = ++m_lastId;
        m_listeners[id] = std::move(listener);
        m_phone.Begin(k_register, [this, id](const Outcome& outcome) {
            // Looked up by id, since the listener may have been removed before the answer came.
            const auto found = m_listeners.find(id);
            if (outcome.result != PhoneResult::Succeed || found == m_listeners.end()) return;
            // A copy of the function, which stays alive even if the call removes its own listener.
            if (const auto onToken = found->second.OnToken)
                onToken(k_sender, KeptId(TheHost().phoneFolder + "/push-token"));
        });
        m_phone.After(0, [this] { TellAll(); });
        return id;
    }
    void StopListening(int listener) override { m_listeners.erase(listener); }

private:
    void TellAll() {
        // Leaves the messages waiting for whoever listens first.
        if (m_listeners.empty()) return;
        // Emptied before anybody is told, so a nested TellAll can't tell the same messages twice.
        // A listener that joins later doesn't get them again.
        for (const PushMessage& message : std::exchange(m_waiting, {})) {
            for (const auto& [id, listener] : std::map(m_listeners)) {
                if (listener.OnMessage) listener.OnMessage(k_sender, message);
            }
        }
    }

    Phone& m_phone;
    std::map<int, Listener> m_listeners;
    int m_lastId = 0;
    std::vector<PushMessage> m_waiting;
};

PHONE_SERVICE(PushMessages, SimulatedPushMessages)

}  // namespace
