/*
 * Runs a review in two steps: Request stores a fresh ticket and hands it out, and Launch spends it
 * to open the star window. The window adds the chosen number to its closing text, from which
 * Launch's outcome gets the stars that it logs.
 */
#include "phone/StoreReview.h"

#include "engine/device/Ids.h"
#include "phone/PhoneWindow.h"

namespace {

const PhoneOperation k_request{"StoreReview.Request"}, k_launch{"StoreReview.Launch"};

class PhoneReview final : public PhoneWindow {
public:
    std::vector<Ref<UIImage>> m_stars;  // the lit ones
    FIELDS_AFTER(PhoneWindow, m_stars)
    METHODS(OnStar)

    void OnStar(int number) {
        m_chosen = number;
        // Star numbers count from 1 and indices from 0: number 3 lights 0, 1 and 2 and darkens the
        // rest.
        for (size_t i = 0; i < m_stars.size(); ++i) m_stars[i]->GetObject().SetActive(static_cast<int>(i) < number);
    }
    void Close(std::string outcome) override {
        // With four stars the text becomes succeed {"stars": 4}; other outcomes pass unchanged.
        if (outcome == "succeed") outcome += R"( {"stars": )" + std::to_string(m_chosen) + "}";
        PhoneWindow::Close(outcome);
    }

private:
    int m_chosen = 0;
};
COMPONENT(PhoneReview)

class SimulatedStoreReview final : public StoreReview {
public:
    explicit SimulatedStoreReview(Phone& phone) : m_phone(phone) {}
    void Request(OnAnswer onAnswer) override {
        m_phone.Begin(k_request, [=, this](const Outcome& outcome) {
            m_ticket = NewId();
            onAnswer({ErrorOf(outcome), m_ticket});
        });
    }
    void Launch(const std::string& ticket, OnAnswer onAnswer) override {
        // The exchange empties m_ticket during the comparison, so a wrong ticket uses up the
        // stored one too. An empty ticket stops before that and leaves it.
        if (ticket.empty() || ticket != std::exchange(m_ticket, ""))
            return m_phone.After(0, [onAnswer] { onAnswer({"InvalidTicket", ""}); });
        m_phone.Begin(k_launch, {.window = "PhoneReview"}, [=, this](const Outcome& outcome) {
            m_phone.Log("StoreReview", {{"result", EnumName(outcome.result)}, {"stars", outcome.data["stars"]}});
            onAnswer({ErrorOf(outcome), ""});
        });
    }

private:
    static std::string ErrorOf(const Outcome& outcome) {
        // Closing the window without a review is no error; only Fail gives one.
        if (outcome.result != PhoneResult::Fail) return "";
        return outcome.code.empty() ? "Unknown" : outcome.code;
    }

    Phone& m_phone;
    std::string m_ticket;  // good for one window
};

PHONE_SERVICE(StoreReview, SimulatedStoreReview)

}  // namespace
