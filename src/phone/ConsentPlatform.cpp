/*
 * Plays the consent dialog of the simulated phone and keeps the player's choice between runs. Load
 * reads the partners from a file and lays the kept choice over them; Start and Ask both rely on
 * it. Ask opens the window, which returns its switches as JSON in an outcome text, and Keep turns
 * that into consents and saves them. The phone's script can give shorter outcomes, which Keep
 * understands as well.
 */
#include "phone/ConsentPlatform.h"

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/scene/Resources.h"
#include "engine/ui/ScreenFile.h"
#include "phone/PhoneWindow.h"

namespace {

using Consents = ConsentPlatform::Consents;

const PhoneOperation k_startConsent{"ConsentPlatform.Start", 0}, k_askConsent{"ConsentPlatform.Ask"};

constexpr const char* k_keptConsent = "consent";  // between runs

std::string WhyItFailed(const Outcome& outcome) { return outcome.code.empty() ? "Unknown" : outcome.code; }

// What a partner looks like in the list.
struct Partner {
    std::string name, templateId, label;
    FIELDS(name, templateId, label)
};

// First the question alone; who wants to choose gets a switch for each partner.
class PhoneConsent final : public PhoneWindow {
public:
    Ref<Object> m_question, m_partners, m_chooseButton, m_saveButton, m_closeButton;
    std::string m_cell;  // a part with a toggle and a text
    FIELDS_AFTER(PhoneWindow, m_question, m_partners, m_chooseButton, m_saveButton, m_closeButton, m_cell)
    METHODS(OnChoose, OnSave)

    void Prepare(const std::vector<Partner>& partners, const Consents& consents, bool mayBeLeft) {
        m_mayBeLeft = mayBeLeft;
        m_closeButton->SetActive(mayBeLeft);
        for (size_t i = 0; i < partners.size(); ++i) {
            Object& cell = Clone(*FindPart(m_cell), {.parent = m_partners.Get()});
            // OnSave reads this name back as the key of the choice, so it must be the partner's
            // name and not the label.
            cell.SetName(partners[i].name);
            cell.FindInChildren<UIText>()->SetText(partners[i].label);
            // Partners and consents are matched by index alone, which holds because Load builds
            // one consent for each partner, in the same order.
            cell.FindInChildren<UIToggle>()->SetIsOn(consents[i].isGranted);
        }
    }
    void OnChoose() {
        for (const auto& [object, isShown] :
             {std::pair{m_question, false}, {m_chooseButton, false}, {m_partners, true}, {m_saveButton, true}})
            object->SetActive(isShown);
    }
    void OnSave() {
        ValueMap choice;
        for (const Object* cell : m_partners->Children())
            choice[cell->Name()] = cell->FindInChildren<UIToggle>()->IsOn();
        // With A on and B off the outcome is succeed {"A":true,"B":false}, which Keep later looks
        // up by name.
        Close("succeed " + ToJson(choice));
    }
    void Close(std::string outcome) override {
        // When the player must choose, a "cancel" is swallowed and the window stays. Other
        // outcomes still close it.
        if (outcome != "cancel" || m_mayBeLeft) PhoneWindow::Close(std::move(outcome));
    }

private:
    bool m_mayBeLeft = true;
};
COMPONENT(PhoneConsent)

class SimulatedConsentPlatform final : public ConsentPlatform {
public:
    explicit SimulatedConsentPlatform(Phone& phone) : m_phone(phone) {}

    void Start(std::function<void(const Status&)> onReady) override {
        m_phone.Begin(k_startConsent, [this, onReady = std::move(onReady)](const Outcome& outcome) {
            // On failure nothing is loaded: the status carries only the error, and mustAsk stays
            // false.
            if (outcome.result != PhoneResult::Succeed) return onReady({.error = WhyItFailed(outcome)});
            Load();
            onReady({"", !m_hasChosen, m_consents});
        });
    }

    void Ask(bool mayBeLeft, std::function<void(const Answer&)> onAnswer) override {
        // Ask may come after Forget, which empties the partners, so it can't count on what Start
        // has loaded.
        Load();
        PhoneQuestion question{.window = "PhoneConsent"};
        question.prepare = [this, mayBeLeft](PhoneWindow& window) {
            // The cast relies on the window named in the question being a PhoneConsent.
            m_window = static_cast<PhoneConsent*>(&window);
            m_window->Prepare(m_partners, m_consents, mayBeLeft);
        };
        m_phone.Begin(k_askConsent, std::move(question),
                      [this, onAnswer = std::move(onAnswer)](const Outcome& outcome) {
                          if (outcome.result == PhoneResult::Fail)
                              return onAnswer({m_consents, false, WhyItFailed(outcome)});
                          // What is neither a success nor a failure leaves m_consents as they were
                          // and reports that no choice was made.
                          const bool wasTouched = outcome.result == PhoneResult::Succeed;
                          if (wasTouched) Keep(outcome);
                          onAnswer({m_consents, wasTouched});
                      });
    }

    bool IsAsking() const override { return m_window.Get() != nullptr; }

    void Forget() override {
        // An empty map is what Load takes for "never chosen", so the next Start asks for the
        // dialog again.
        m_phone.Save(k_keptConsent, {});
        m_partners.clear();  // read anew when they are needed
    }

private:
    void Load() {
        // A filled partner list doubles as the mark that all is loaded. While it is empty, each
        // call tries again.
        if (!m_partners.empty()) return;
        Guarded("the partners of the consent dialog", nullptr, [&] {
            const std::string file = AssetFolder() + "/phone/consent/partners.json";
            ReadContentJson(TypeOf<std::vector<Partner>>(), &m_partners, ReadFile(file).value_or("[]"), file);
        });
        const ValueMap kept = m_phone.Load(k_keptConsent);
        m_hasChosen = !kept.IsEmpty();
        m_consents.clear();
        for (const Partner& partner : m_partners) {
            // A partner that the kept choice doesn't name, such as one added since, is not
            // granted.
            const Value* isGranted = kept.Find(partner.name);
            m_consents.push_back({partner.templateId, partner.name, isGranted && isGranted->AsBool()});
        }
    }

    void Keep(const Outcome& outcome) {
        ValueMap kept;
        for (Consent& consent : m_consents) {
            const Value& own = outcome.data[consent.name];
            // A partner without an entry of his own follows the code: plain "succeed" grants all,
            // "succeed none" grants nobody, and succeed {"A": false} denies A and grants the rest.
            consent.isGranted = own.IsNone() ? outcome.code != "none" : own.AsBool();
            kept[consent.name] = consent.isGranted;
        }
        m_hasChosen = true;
        m_phone.Save(k_keptConsent, kept);
        m_phone.Log("ConsentPlatform", kept);
    }

    Phone& m_phone;
    Ref<PhoneConsent> m_window;
    std::vector<Partner> m_partners;
    Consents m_consents;  // in the order of the partners
    bool m_hasChosen = false;
};

PHONE_SERVICE(ConsentPlatform, SimulatedConsentPlatform)

}  // namespace
