/*
 * Runs the consent questions in order and turns the answers into privacy switches.
 * StartConsentFlow waits for the age, looks up the restrictions that belong to it and applies
 * them, then goes on to the tracking permission and the consent dialog where the age allows them.
 * Initialize must come first, since the flow reads through m_ageGate. DisplayCMPDialog later
 * reuses the same dialog routine as the first run.
 */
#include "platform/consent/ConsentManager.h"

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "phone/Phone.h"
#include "platform/consent/AppTrackingAuthorization.h"
#include "platform/consent/DataProcessors.h"
#include "platform/consent/Privacy.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

COMPONENT(ConsentManager)

namespace {

std::string TrueFalse(bool value) { return value ? "True" : "False"; }

}  // namespace

Phone& ConsentManager::GetPhone() { return World::Current().Service<Phone>(); }

void ConsentManager::Initialize(ConsentFlowConfiguration configuration) {
    m_ageGate = configuration.AgeGate;
    // Copied now, because the debug panel may ask for the name when the gate no longer exists.
    m_ageGateName = m_ageGate->Name();
    m_age = std::move(configuration.Age);
    m_isCmpRequired = configuration.IsCmpRequired;
}

Routine ConsentManager::StartConsentFlow(std::function<void()> onComplete) {
    AgeGroup group = AgeGroup::None;
    // The routine fills in group by reference, which works because this routine's frame keeps the
    // variable alive across the wait.
    co_await StartAgeGateFlow(group);
    m_ageRestrictions = &IAgeRestrictions::Of(group);
    LogInfo("Age group: " + EnumName(m_age->GetAgeGroup()) +
            ", should show CMP: " + TrueFalse(m_ageRestrictions->canConsentToCmp) +
            ", should show ATT: " + TrueFalse(m_ageRestrictions->canConsentToAtt));
    // Done before either question, so the limits already hold while the player is reading. An
    // answer to the dialog may then overwrite NoTracking for the networks it names.
    ApplyAgeRestrictions();
    if (m_ageRestrictions->canConsentToAtt) co_await StartDisplayATT();
    if (m_ageRestrictions->canConsentToCmp) {
        // Forces the dialog until it has been seen once: a count of 0 is below 1 and forces it, a
        // count of 1 leaves the choice to the platform.
        co_await StartCMPFlow(EnginePrefs::Get().GetInt(k_CMPSeenCountKey) < 1, false, nullptr);
        if (UsercentricsFailedToInitialise) {  // nobody could be asked: that is a no
            // These three calls reach the advert networks only; the analytics services keep what
            // ApplyAgeRestrictions gave them.
            Privacy::EnableCoppa(true);
            Privacy::EnableFullPrivacy(true);
            Privacy::EnableLimitTracking();
        }
    }
    // Reached after a failed dialog too, so the game starts either way.
    if (onComplete) onComplete();
}

Routine ConsentManager::StartAgeGateFlow(AgeGroup& group) {
    LogInfo("Consent Flow StartAgeGateFlow");
    // A gate that needn't be shown gives its fixed group, which is not stored. Otherwise a stored
    // age wins and the gate is put away, and only without one is the player asked.
    if (!m_ageGate->ShouldShowAgeGate()) {
        group = m_ageGate->GetAgeGroup();
    } else if (m_age->HasAge()) {
        group = m_age->GetAgeGroup();
        m_ageGate->Dismiss();
    } else {
        m_ageGate->Show();
        co_await Until([this] { return m_ageGate->HasSelectedAge(); });
        group = m_ageGate->GetAgeGroup();
        // Written only after the choice, so a run that ends while the gate is open leaves no
        // answer behind.
        m_age->SetAgeGroup(group);
    }
}

// Nothing here switches NoTracking off: that is the player's own choice.
void ConsentManager::ApplyAgeRestrictions() const {
    // Written for true and false alike, so each advert network has an entry for both rules from
    // here on.
    Privacy::EnableCoppa(m_ageRestrictions->isAgeRestricted);
    Privacy::EnableFullPrivacy(m_ageRestrictions->isAgeRestricted);
    // EnableCoppa covers the advert networks alone, so the analytics services get their switch one
    // by one.
    for (const std::string& name : IncludedDataProcessors::GetDPSNames())
        Privacy::SetCoppaEnabled(name, m_ageRestrictions->isAgeRestricted);
    // Either ban is enough: an age that may be tracked but not shown personalized ads still gets
    // NoTracking.
    if (!m_ageRestrictions->canConsentToAnyTracking || !m_ageRestrictions->canConsentToPersonalizedAds)
        Privacy::EnableLimitTracking();
}

Routine ConsentManager::StartDisplayATT() {
    LogInfo("Consent Flow StartDisplayATT");
    // Must return here, because a request that doesn't call back would leave the wait below
    // without an end.
    if (!AppTrackingAuthorization::IsAppTrackingPermissionRequired()) co_return;
    AppTrackingAuthorization::RequestAppTrackingAuthorization(
        [this](AppTrackingAuthorization::Status) { AppTrackingRequestedThisSession = true; });
    co_await Until([this] { return AppTrackingRequestedThisSession; });
}

Routine ConsentManager::StartCMPFlow(bool forceShowCMP, bool allowBackButton, std::function<void(bool)> onComplete) {
    LogInfo("Consent Flow StartCMPFlow");
    bool hasChanged = false;
    // Cleared at each try, so that an earlier failure doesn't block CanResurfaceCMP after a dialog
    // that worked.
    UsercentricsFailedToInitialise = false;
    if (m_isCmpRequired && TheHost().kind != HostKind::Editor) {
        const auto isComplete = std::make_shared<bool>(false);  // an answer may come after this routine was stopped
        const auto hasCmpChanged = std::make_shared<bool>(false);
        // Holds copies of both pointers, which keeps the flags alive for as long as the platform
        // holds the callback.
        const auto complete = [=, this](bool hasChangedSettings, bool wasSeen) {
            LogInfo("CMP flow complete");
            *isComplete = true;
            *hasCmpChanged = hasChangedSettings;
            CMPRequestedThisSession = true;
            EnginePrefs& prefs = EnginePrefs::Get();
            if (wasSeen) prefs.SetInt(k_CMPSeenCountKey, prefs.GetInt(k_CMPSeenCountKey) + 1);
            // Once true, the mark isn't overwritten here: a later start that shows no dialog
            // passes false, and that would make CanResurfaceCMP refuse.
            if (!FetchHasSeenCMP()) WriteHasSeenCMP(wasSeen);
        };
        // Ends the wait as an answer does, but leaves the seen count and mark alone, so a dialog
        // that was never seen is forced again at the next start.
        const auto fail = [=, this] {
            CMPRequestedThisSession = true;
            UsercentricsFailedToInitialise = true;
            *isComplete = true;
        };
        const ConsentManagementPlatform::ConsentConfiguration configuration{
            .ForceCMPDialog = forceShowCMP, .DisableAndroidBackButton = !allowBackButton};
        m_consentManagementPlatform.StartConsentFlow(configuration, complete, fail);
        co_await Until([&] { return *isComplete; });
        hasChanged = *hasCmpChanged;
    }
    // Also called, with false, when no dialog was wanted or the platform failed.
    if (onComplete) onComplete(hasChanged);
}

void ConsentManager::DisplayCMPDialog(std::function<void(bool)> onComplete, bool allowBackButton) {
    StartRoutine(StartCMPFlow(true, allowBackButton, std::move(onComplete)));
}

bool ConsentManager::CanResurfaceCMP() const {
    // Until the flow has learnt the age, the restrictions asked here are those of AgeGroup::None.
    return m_ageRestrictions->canConsentToCmp && FetchHasSeenCMP() && !UsercentricsFailedToInitialise;
}

void ConsentManager::EnableCCPA(bool isEnabled) { Privacy::EnableCCPA(isEnabled); }

// Clears what later starts would remember. Privacy switches already set and m_ageRestrictions stay
// as they are until the flow runs again.
void ConsentManager::Reset() {
    m_age->Reset();
    m_consentManagementPlatform.ResetCMPData();
    WriteHasSeenCMP(false);
}

bool ConsentManager::FetchHasSeenCMP() {
    const bool hasSeenCMP = VorlaPlayerPrefs::GetBool(k_hasSeenCMPKey, false, false);
    LogInfo("CMP Fetch Has Seen: " + TrueFalse(hasSeenCMP));
    return hasSeenCMP;
}

void ConsentManager::WriteHasSeenCMP(bool hasSeenCMP) {
    LogInfo("CMP Write Has Seen: " + TrueFalse(hasSeenCMP));
    VorlaPlayerPrefs::SetBool(k_hasSeenCMPKey, hasSeenCMP, false);
}
