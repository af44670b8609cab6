/*
 * Plays the sign-in with made-up credentials: each request becomes an operation of the phone, and
 * its outcome is translated into the game's types and told on another thread. Nothing about a user
 * is kept between calls.
 */
#include "phone/AppleSignIn.h"

#include "engine/device/Ids.h"
#include "phone/Phone.h"

namespace {

const PhoneOperation k_logIn{"AppleSignIn.LogIn"}, k_getState{"AppleSignIn.GetCredentialState"};

class SimulatedAppleSignIn final : public AppleSignIn {
public:
    explicit SimulatedAppleSignIn(Phone& phone) : m_phone(phone) {}
    void LogIn(std::function<void(const Answer&)> onAnswer) override {
        m_phone.Begin(k_logIn, [onAnswer = std::move(onAnswer)](const Outcome& outcome) {
            // Anything but success must leave a text in `error`, since an empty one means success;
            // an outcome without a code therefore becomes "Cancelled".
            Answer answer;
            if (outcome.result == PhoneResult::Succeed)
                answer = {"", "001." + NewId(), "identity-" + NewId(), "code-" + NewId()};
            else
                answer.error = outcome.code.empty() ? "Cancelled" : outcome.code;
            // `answer` is a local held by reference, so OnOtherThread has to finish the call
            // before it returns.
            Phone::OnOtherThread([&] { onAnswer(answer); });
        });
    }
    // "fail NotFound" in the phone's script; just "fail" is a revoked one.
    void GetCredentialState(const std::string&, std::function<void(AppleCredentialState)> onAnswer) override {
        m_phone.Begin(k_getState, [onAnswer = std::move(onAnswer)](const Outcome& outcome) {
            const auto state =
                outcome.result == PhoneResult::Succeed
                    ? AppleCredentialState::Authorized
                    : EnumFromName<AppleCredentialState>(outcome.code).value_or(AppleCredentialState::Revoked);
            Phone::OnOtherThread([&] { onAnswer(state); });
        });
    }

private:
    Phone& m_phone;
};

PHONE_SERVICE(AppleSignIn, SimulatedAppleSignIn)

}  // namespace
