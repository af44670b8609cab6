/*
 * Plays the window for a new e-mail: Open first asks the script whether there is a mail program at
 * all, then shows the mail as a question and logs how it ended. Nothing is sent; the log line is
 * the only result.
 */
#include "phone/MailComposer.h"

#include <filesystem>

#include "phone/Phone.h"

namespace {

const PhoneOperation k_open{"Mail.Open"}, k_send{"Mail.Send"};

class SimulatedMailComposer final : public MailComposer {
public:
    explicit SimulatedMailComposer(Phone& phone) : m_phone(phone) {}

    bool Open(const Mail& mail) override {
        if (m_phone.Now(k_open).result != PhoneResult::Succeed) return false;
        // The window shows the bare file name, while the log keeps the whole path.
        const std::string file = std::filesystem::path(mail.attachment).filename();
        PhoneQuestion question{.window = "PhonePage",
                               .texts = {{"titleText", mail.subject},
                                         {"bodyText", "@ " + mail.address + "\n\n" + mail.body + "\n\n" + file}}};
        // The mail is captured by copy because the answer comes after Open has returned. A
        // "silent" outcome leaves no line.
        m_phone.Begin(k_send, std::move(question), [this, mail](const Outcome& outcome) {
            m_phone.Log("Mail", {{"to", mail.address},
                                 {"subject", mail.subject},
                                 {"body", mail.body},
                                 {"attachment", mail.attachment},
                                 {"result", EnumName(outcome.result)}});
        });
        return true;
    }

private:
    Phone& m_phone;
};

PHONE_SERVICE(MailComposer, SimulatedMailComposer)

}  // namespace
