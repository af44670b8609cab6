/*
 * Starts the phone's consent platform, opens its dialog when needed and writes the answers into
 * the NoTracking switches. Success reaches the caller through m_onComplete once the switches are
 * set, failure through m_onFailed once the error is logged. Both waits, for the platform's start
 * and for its dialog to appear, are limited by the same patience.
 */
#include "platform/consent/ConsentManagementPlatform.h"

#include <algorithm>
#include <utility>

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "phone/Phone.h"
#include "platform/consent/DataProcessors.h"
#include "platform/consent/Privacy.h"

namespace {

// Seconds after which a platform that neither answers nor asks counts as broken. The start of the game waits for it.
constexpr double k_consentPatience = 5;

}  // namespace

void ConsentManagementPlatform::StartConsentFlow(const ConsentConfiguration& configuration, OnComplete onComplete,
                                                 std::function<void()> onFailed) {
    m_onComplete = std::move(onComplete);
    m_onFailed = std::move(onFailed);
    m_disableAndroidBackButton = configuration.DisableAndroidBackButton;
    if (TheHost().kind == HostKind::Editor) {
        // Called before StartConsentFlow returns, and no switch is touched.
        m_onComplete(false, false);
        return;
    }
    // ForceCMPDialog isn't looked at here: once the platform has started, a further call opens the
    // dialog in any case.
    if (m_hasBeenInitialized) {
        DisplayConsentDialog();
        return;
    }
    const auto go = [this, isForced = configuration.ForceCMPDialog](const ConsentPlatform::Status& status) {
        if (!status.error.empty()) {
            Fail("QN Consent init error " + status.error);
            return;
        }
        // Set only on success, so after a failed start the next call tries to start the platform
        // again.
        m_hasBeenInitialized = true;
        // With nothing to ask, the consents in the status are applied as they are and reported as
        // unchanged and not displayed.
        if (isForced || status.mustAsk)
            DisplayConsentDialog();
        else
            OnConsentUpdated(status.consents, false, false);
    };
    m_phone.Get<ConsentPlatform>().Start(
        WithTimeout<ConsentPlatform::Status>(m_phone, k_consentPatience, {.error = "no answer"}, go));
}

void ConsentManagementPlatform::DisplayConsentDialog() {
    if (m_dialog) return;
    // Numbers aren't used twice. If dialog 1 was given up and 2 is open, a late answer to 1 finds
    // m_dialog at 2 and is dropped.
    m_dialog = ++m_dialogs;
    ConsentPlatform& platform = m_phone.Get<ConsentPlatform>();
    platform.Ask(!m_disableAndroidBackButton, [this, dialog = m_dialog](const ConsentPlatform::Answer& answer) {
        if (m_dialog != dialog) return;  // too late: it was given up
        // Cleared before the callbacks run, as DisplayConsentDialog does nothing while m_dialog is
        // set and a callback may want to open it again.
        m_dialog = 0;
        if (answer.error.empty())
            OnConsentUpdated(answer.consents, answer.wasTouched, true);
        else
            Fail("QN Consent dialog error " + answer.error);
    });
    // Players may read as long as they like, but only what they see.
    m_phone.After(k_consentPatience, [this, &platform, dialog = m_dialog] {
        // Looks once, 5 seconds after asking. A dialog that was answered or is still on screen is
        // left alone.
        if (m_dialog != dialog || platform.IsAsking()) return;
        m_dialog = 0;
        Fail("QN Consent dialog error no answer");
    });
}

void ConsentManagementPlatform::OnConsentUpdated(const ConsentPlatform::Consents& consents, bool isDirty,
                                                 bool wasDisplayed) {
    for (const auto& [templateId, name, isGranted] : consents) {
        const auto known = std::ranges::find_if(
            k_dataProcessors, [&id = templateId](const DataProcessor& one) { return one.templateId == id; });
        // The switch means no tracking, so the consent is turned round: granted true stores false.
        // Networks that the answer doesn't name keep their switch.
        if (known != k_dataProcessors.end())
            Privacy::SetLimitTrackingEnabled(known->name, !isGranted);
        else
            LogWarning("QN Consent :: Unhandled DPS " + name + " -- Template id " + templateId);
    }
    m_onComplete(isDirty, wasDisplayed);
}

void ConsentManagementPlatform::Fail(const std::string& error) {
    LogError(error);
    m_onFailed();
}

void ConsentManagementPlatform::ResetCMPData() {
    if (m_hasBeenInitialized) m_phone.Get<ConsentPlatform>().Forget();
}
