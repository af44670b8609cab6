/*
 * Turns the calls of a help service into one window, PhoneSupport, and lines in the Support log.
 * Answers and breadcrumbs gather here between calls: the next window that opens takes the answers
 * along, while breadcrumbs are logged when the player starts to write. The Show calls differ only
 * in the Wish that they pass to Open.
 */
#include "phone/SupportDesk.h"

#include <deque>

#include "phone/Phone.h"

namespace {

constexpr size_t k_breadcrumbs = 20;

class SimulatedSupportDesk final : public SupportDesk {
public:
    explicit SimulatedSupportDesk(Phone& phone) : m_phone(phone) {}

    void Install(const std::string& appId, const std::string& domain, const ValueMap& configuration) override {
        Log({{"installed", appId}, {"domain", domain}, {"configuration", configuration}});
    }
    void Login(const ValueMap& user) override { Log({{"login", user}}); }
    void RegisterPushToken(const std::string& token) override {
        // Logs just the end of the token: "abcdef" gives "…cdef". The min keeps the start from
        // going below zero for tokens shorter than four characters.
        Log({{"pushToken", "…" + token.substr(token.size() - std::min<size_t>(4, token.size()))}});
    }
    void HandlePushNotification(const ValueMap& data) override {
        const Value* message = data.Find("message");
        // Several answers are joined with spaces and wait for the next Open. Data without a
        // message changes nothing.
        if (message) m_answers += (m_answers.empty() ? "" : " ") + message->AsText();
    }

    void ShowFAQs(const ValueMap& configuration) override { Open({.page = Page::Topics}, configuration); }
    void ShowFAQSection(const std::string& section, const ValueMap& configuration) override {
        Open({.page = Page::Section, .id = section}, configuration);
    }
    void ShowSingleFAQ(const std::string& question, const ValueMap& configuration) override {
        Open({.page = Page::Article, .id = question}, configuration);
    }
    void ShowConversation(const ValueMap& configuration) override {
        const Value* prefill = configuration.Find("conversationPrefillText");
        Open({.page = Page::Conversation, .prefill = prefill ? prefill->AsText() : ""}, configuration);
    }

    void LeaveBreadcrumb(const std::string& text) override {
        m_breadcrumbs.emplace_back(text);
        // The 21st breadcrumb pushes out the oldest.
        if (m_breadcrumbs.size() > k_breadcrumbs) m_breadcrumbs.pop_front();
    }

private:
    using Page = SupportDeskWindow::Page;

    void Log(ValueMap record) { m_phone.Log(SupportDeskWindow::k_log, std::move(record)); }

    void Open(SupportDeskWindow::Wish wish, const ValueMap& configuration) {
        if (m_window) return;  // one at a time
        const Value* contact = configuration.Find("enableContactUs");
        // Only the text "no" forbids writing; a missing key or another word allows it.
        wish.mayWrite = !contact || contact->AsText() != "no";
        // Taken after the check for an open window, so a refused call doesn't lose the answers,
        // and emptied so that each is shown once.
        wish.answers = std::exchange(m_answers, "");
        // The configuration is copied because onWrite can run after Open has returned. Breadcrumbs
        // are read when it runs, so they include those left in the meantime.
        const auto tellWhoWrites = [this, configuration] {
            Log({{"breadcrumbs", ValueList(m_breadcrumbs.begin(), m_breadcrumbs.end())},
                 {"configuration", configuration}});
        };
        // From an article or a list the log waits until the player goes on to a conversation; a
        // conversation that allows writing logs at once.
        if (wish.page != Page::Conversation)
            wish.onWrite = tellWhoWrites;
        else if (wish.mayWrite)
            tellWhoWrites();
        const auto prepare = [this, wish](PhoneWindow& window) {
            auto* ours = dynamic_cast<SupportDeskWindow*>(&window);
            if (ours) ours->Show(wish);
            m_window = ours;
        };
        m_phone.Open({.window = "PhoneSupport", .prepare = prepare}, {});
    }

    Phone& m_phone;
    Ref<SupportDeskWindow> m_window;
    std::deque<Value> m_breadcrumbs;
    std::string m_answers;
};

PHONE_SERVICE(SupportDesk, SimulatedSupportDesk)

}  // namespace
