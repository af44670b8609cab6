#include "phone/StoreReview.h"

#include "phone/PhoneWindow.h"

namespace {

const PhoneOperation k_request{"StoreReview.Request"};

class PhoneReview final : public PhoneWindow {
public:
    std::vector<Ref<UIImage>> m_stars;  // the lit ones
    FIELDS_AFTER(PhoneWindow, m_stars)
    METHODS(OnStar)

    void OnStar(int number) {
        m_chosen = number;
        for (size_t i = 0; i < m_stars.size(); ++i) m_stars[i]->GetObject().SetActive(static_cast<int>(i) < number);
    }
    void Close(std::string outcome) override {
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
    void Request(std::function<void(const std::string&)> onAnswer) override {
        m_phone.Begin(k_request, {.window = "PhoneReview"}, [=, this](const Outcome& outcome) {
            m_phone.Log("StoreReview", {{"result", EnumName(outcome.result)}, {"stars", outcome.data["stars"]}});
            const bool hasFailed = outcome.result == PhoneResult::Fail;
            onAnswer(!hasFailed ? "" : outcome.code.empty() ? "Unknown" : outcome.code);
        });
    }

private:
    Phone& m_phone;
};

PHONE_SERVICE(StoreReview, SimulatedStoreReview)

}  // namespace
