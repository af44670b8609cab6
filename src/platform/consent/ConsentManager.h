#pragma once

#include <functional>
#include <memory>

#include "foundation/VorlaSingleton.h"
#include "platform/consent/Age.h"
#include "platform/consent/AgeGate.h"
#include "platform/consent/ConsentManagementPlatform.h"

// Learns how old the player is and what his data may be used for, and sets the
// privacy switches that follow from it. Afterwards the game asks it for both.
class ConsentManager : public VorlaSingleton<ConsentManager> {
public:
    static constexpr const char* k_CMPSeenCountKey = "CMPSeenCount";  // in the installation's preferences
    static constexpr const char* k_hasSeenCMPKey = "HasSeenCMP";      // in the player's, of this device alone

    struct ConsentFlowConfiguration {
        IAgeGate* AgeGate;
        std::unique_ptr<IAge> Age;
        bool IsCmpRequired = true;  // the region's rules want a consent platform
    };
    void Initialize(ConsentFlowConfiguration configuration);
    Routine StartConsentFlow(std::function<void()> onComplete);

    // The consent dialog once more. Tells whether the player has changed anything.
    void DisplayCMPDialog(std::function<void(bool hasChanged)> onComplete, bool allowBackButton);
    bool CanResurfaceCMP() const;
    void EnableCCPA(bool isEnabled);
    void Reset();  // the next start asks for the age again

    IAge& Age() const { return *m_age; }
    const IAgeRestrictions& AgeRestrictions() const { return *m_ageRestrictions; }
    static bool FetchHasSeenCMP();
    static void WriteHasSeenCMP(bool hasSeenCMP);
    // For the debug panel.
    std::string AgeRestrictionImpl() const { return m_ageRestrictions->name; }
    std::string AgeGateImpl() const { return m_ageGateName; }
    std::string AgeStorageImpl() const { return m_age->Name(); }

    bool AppTrackingRequestedThisSession = false;
    bool CMPRequestedThisSession = false;
    bool UsercentricsFailedToInitialise = false;  // the last time that the consent platform was wanted

private:
    Routine StartAgeGateFlow(AgeGroup& group);
    Routine StartDisplayATT();
    Routine StartCMPFlow(bool forceShowCMP, bool allowBackButton, std::function<void(bool)> onComplete);
    void ApplyAgeRestrictions() const;

    ConsentManagementPlatform m_consentManagementPlatform{GetPhone()};
    IAgeGate* m_ageGate = nullptr;  // gone when the game begins
    std::string m_ageGateName;
    std::unique_ptr<IAge> m_age = std::make_unique<AgeLocalStorageStrategy>();
    const IAgeRestrictions* m_ageRestrictions = &IAgeRestrictions::Of(AgeGroup::None);  // until the flow knows better
    bool m_isCmpRequired = true;

    static Phone& GetPhone();
};
