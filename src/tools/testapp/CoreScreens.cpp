// Who the player is and what may be done with that, push messages, and help.
#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "engine/ui/UIControls.h"
#include "phone/Phone.h"
#include "phone/PushMessages.h"
#include "platform/consent/CCPAConsent.h"
#include "platform/core/BootLoader.h"
#include "platform/core/GooglePlayReview.h"
#include "platform/core/UserDetails.h"
#include "platform/core/VorlaCore.h"
#include "platform/notifications/PushNotificationHandler.h"
#include "platform/support/SupportProviders.h"
#include "platform/support/VorlaSupport.h"
#include "tools/testapp/TestApp.h"

namespace VorlaPlatform::Testing {

// Drives test screens for privacy consent, user id, app review, app set id, push messages and
// help. The components don't call one another; they hand the work to platform services and show
// the outcome in labels, the log or the test console. PlatformSetup shows stored state first and
// then subscribes, so later changes reach the same labels. The core must exist before its data is
// read: PlatformSetup and CloudMessaging create it, while AppTracking waits for it. CloudMessaging
// starts listening once the dependency check has answered and stops when it is destroyed.
class PlatformSetup : public Component {
public:
    using Decision = CCPAConsent::CCPADecision;
    using TestResult = DebugMessaging::TestResult;

    void OnWake() override { VorlaCore::Create(); }
    void OnStart() override {
        m_dataUse->SetOptions(NamesOf<Decision>());
        // The dropdown's index is cast straight to a Decision, so the names must stand in the
        // order of the enumerators, counted from 0.
        m_dataUse->m_onValueChanged.Add(
            [this](const Value& index) { SetDataUsageDecision(static_cast<Decision>(index.AsInt())); });

        m_consent = &GetObject().Add<CCPAConsent>();
        const auto showDecision = [this](Decision decision) { m_decision->SetText(EnumName(decision)); };
        if (m_consent->HasCCPADecision()) showDecision(m_consent->UserCCPADecision());
        m_consent->CCPAConsentUpdated.Add(this, showDecision);

        auto& user = GetObject().Add<UserDetails>();
        if (UserDetails::HasUserId()) DisplayUserID(UserDetails::UserId());
        user.OnUserIdUpdated.Add(this, [this](const std::string& id) { DisplayUserID(id); });

        m_review = &GetObject().Add<GooglePlayReview>();
    }

    // Writes the choice, then reads it back through m_consent to judge it. A value other than the
    // two below writes nothing, so it passes only if it is already stored. OnStart must have set
    // m_consent.
    void SetDataUsageDecision(Decision decision) {
        if (decision == Decision::DontLimitDataUse) CCPAConsent::DontLimitDataUse();
        if (decision == Decision::LimitedDataUse) CCPAConsent::LimitDataUse();
        const Decision stored = m_consent->UserCCPADecision();
        if (stored != decision)
            return DebugMessaging::Log("\n\nUser decision does not match what is saved.", TestResult::Fail);
        DebugMessaging::Log(
            "\nDecision: " + EnumName(decision) + "\nPrevious Decision: " + EnumName(stored) +
                "\n\nNo further action is required, change has been verified\n\nListeners are Game "
                "based, so long as value has changed to reflect decision, no further action is required",
            TestResult::Pass);
    }

    // Only stores the text; the label changes when OnUserIdUpdated brings the id to DisplayUserID.
    void OnSetUserId() { UserDetails::SetId(m_userId->GetText()); }
    void OnGooglePlayReview() {
        m_review->ShowGoogleInAppReview([](bool succeeded) {
            VorlaCore::Log("VorlaCore[GooglePlayReview] Returned: " + Value(succeeded).AsText());
        });
    }

    Ref<UIDropdown> m_dataUse;
    Ref<UIText> m_decision, m_currentUserId;
    Ref<UIInputField> m_userId;
    FIELDS_AFTER(Component, m_dataUse, m_decision, m_currentUserId, m_userId)
    METHODS(OnSetUserId, OnGooglePlayReview)

private:
    void DisplayUserID(const std::string& id) {
        // An id passes only if it isn't empty and equals the stored one: with "abc" given and
        // "abd" stored, the label reads "Invalid user id".
        if (id.empty() || id != UserDetails::UserId()) {
            m_currentUserId->SetText("Invalid user id");
            DebugMessaging::Log(
                "\nUserID: " + id + "\n\nNo UserID found / set or ID stored does not match what User has entered",
                TestResult::Fail);
            return;
        }
        m_currentUserId->SetText(id);
        DebugMessaging::Log("\nUserID: " + id + "\n\nPlease validate in Firebase / Amplitude",
                            TestResult::RequiresAction);
    }

    // Both are set by OnStart, not through FIELDS_AFTER, so what uses them has to run after it.
    Ref<CCPAConsent> m_consent;
    Ref<GooglePlayReview> m_review;
};

class AppTracking : public Component {
public:
    void OnStart() override { StartRoutine(ShowAppSetId()); }

    Ref<UIText> m_appSetId;
    FIELDS_AFTER(Component, m_appSetId)

private:
    Routine ShowAppSetId() {
        // Exists() comes first because Get() is used right after it. There is no time limit: the
        // label keeps its earlier text until the id is available.
        co_await Until([] { return VorlaCore::Exists() && VorlaCore::Get()->IsAppSetIdAvailable(); });
        m_appSetId->SetText(VorlaCore::Get()->AppSetId());
    }
};

// --- Push messages

class CloudMessaging : public Component {
public:
    void OnStart() override {
        VorlaCore::Create();
        // The answer may come after this component is gone, so the callback holds a Ref and tests
        // it instead of capturing this. The result itself isn't looked at.
        SdkDependencyCheck::StartDependencyCheck([self = Ref<CloudMessaging>(this)](bool) {
            if (self) self->Listen();
        });
    }
    // The handlers given to Listen capture this, so they must be withdrawn before the component
    // goes.
    void OnDestroy() override { Service().StopListening(m_listener); }

    Ref<UIText> m_token, m_sender;
    FIELDS_AFTER(Component, m_token, m_sender)

private:
    PushMessages& Service() const { return GetWorld().Service<Phone>().Get<PushMessages>(); }
    void Listen() {
        m_listener =
            Service().Listen({.OnToken =
                                  [this](const std::string&, const std::string& token) {
                                      // The log gets what ForLog makes of the token, the label the
                                      // token as received.
                                      LogInfo("Received Registration Token: " + PushNotificationHandler::ForLog(token));
                                      m_token->SetText(token);
                                  },
                              .OnMessage =
                                  [this](const std::string&, const PushMessage& message) {
                                      LogInfo("Received a new message from: " + message.From);
                                      m_sender->SetText(message.From);
                                  }});
    }
    int m_listener = 0;
};

// --- Help

class Crm : public Component {
public:
    void ShowFAQ() { VorlaSupport::ShowFAQ(); }
    FIELDS_AFTER(Component)
    METHODS(ShowFAQ)
};

class Support : public Component {
public:
    void OnWake() override {
        // The tag is added when the event fires, not here, and the values are left as they are.
        HelpshiftSupportStrategy::UpdateMetadata().Add(
            this, [](ValueMap&, std::vector<std::string>& tags) { tags.push_back("TestTag"); });
    }
    void OnFAQSelected() { VorlaSupport::ShowFAQ(); }
    FIELDS_AFTER(Component)
    METHODS(OnFAQSelected)
};

COMPONENT(PlatformSetup)
COMPONENT(AppTracking)
COMPONENT(CloudMessaging)
COMPONENT(Crm)
COMPONENT(Support)

}  // namespace VorlaPlatform::Testing
