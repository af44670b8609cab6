/*
 * Turns scripted outcomes into messages for the game about what led to the installation and which
 * link opened the app. Initialize must name the receiver before Start, since Tell drops its
 * message when there is none. Start asks for the conversion and lets links through; a link that
 * comes earlier waits in m_link. SendEvent and the setters only leave a line in the log.
 */
#include "phone/InstallAttribution.h"

#include "engine/base/Json.h"
#include "engine/scene/Object.h"
#include "phone/Phone.h"

namespace {

const PhoneOperation k_getConversion{"InstallAttribution.GetConversion", 1};
const PhoneEvent k_openLink{"InstallAttribution.OpenLink"};

class SimulatedInstallAttribution final : public InstallAttribution {
public:
    explicit SimulatedInstallAttribution(Phone& phone) : m_phone(phone) {
        phone.On(k_openLink, [this](const Outcome& outcome) {
            // Only the latest link waits: a second one before Start replaces the first.
            m_link = outcome;
            if (m_hasStarted) TellLink();
        });
    }

    void Initialize(const std::string&, const std::string&, const Ref<Object>& receiver) override {
        m_receiver = receiver;
    }
    void Start() override {
        m_hasStarted = true;
        m_phone.Begin(k_getConversion, [this](const Outcome& outcome) {
            const ValueMap usual{{"af_status", "Organic"}};
            Tell("onConversionDataSuccess", "onConversionDataFail", outcome, usual);
        });
        // Goes through the phone's queue, so the receiver isn't called while Start is still
        // running.
        if (m_link) m_phone.After(0, [this] { TellLink(); });
    }
    void Stop() override { m_hasStarted = false; }
    void SendEvent(const std::string& name, const OrderedMap<std::string, std::string>& values) override {
        ValueMap copy;
        for (const auto& [key, text] : values) copy[key] = text;
        m_phone.Log("InstallAttribution", {{"event", name}, {"values", copy}});
    }
    void SetCustomerUserId(const std::string& id) override { m_phone.Log("InstallAttribution", {{"user", id}}); }
    void SetForChild(bool isForChild) override { m_phone.Log("InstallAttribution", {{"child", isForChild}}); }

private:
    void TellLink() {
        // Emptying m_link before telling means that a link is told once, though both the hearer
        // and Start may ask for it.
        if (const auto link = std::exchange(m_link, std::nullopt))
            Tell("onAppOpenAttribution", "onAppOpenAttributionFailure", *link, {});
    }
    void Tell(const char* onSuccess, const char* onFailure, const Outcome& outcome, const ValueMap& usual) {
        if (!m_receiver) return;
        // A success without a map falls back to `usual`: a plain "succeed" for the conversion
        // sends {"af_status": "Organic"}.
        if (outcome.result == PhoneResult::Succeed)
            m_receiver->Send(onSuccess, ToJson(outcome.data.IsMap() ? outcome.data : Value(usual)));
        else
            m_receiver->Send(onFailure, outcome.code);
    }

    Phone& m_phone;
    Ref<Object> m_receiver;
    std::optional<Outcome> m_link;  // nobody has heard of it yet
    bool m_hasStarted = false;
};

PHONE_SERVICE(InstallAttribution, SimulatedInstallAttribution)

}  // namespace
