#include "platform/ads/VorlaAds.h"

#include <algorithm>

#include "phone/AdvertMediation.h"
#include "phone/Phone.h"
#include "platform/consent/DataProcessors.h"
#include "platform/consent/PrivacyConsent.h"

void VorlaAds::Initialize(bool /*optOutOfPersonalizedAds*/, bool useDefaultImpl) {
    if (useDefaultImpl) return;
    TellWhatIsAllowed();
    GetWorld().Service<Phone>().Get<AdvertMediation>().Start();
    GetObject().Add<PrivacyConsent>().OnUpdated.Add(
        this, [this](const std::string&, PrivacyConsent::ConsentTypes, bool) { TellWhatIsAllowed(); });
}

// All networks share the one service: it hears a yes only while none of them
// has a switch against it on, or one partner's yes would undo another's no.
void VorlaAds::TellWhatIsAllowed() {
    using Types = PrivacyConsent::ConsentTypes;
    const auto isOn = [](Types own) {
        return std::ranges::any_of(k_dataProcessors, [own](const DataProcessor& network) {
            return std::ranges::any_of(PrivacyConsent::GetStatusesForDps(network.name), [own](const auto& one) {
                return one.Allow && (one.Consent == own || one.Consent == Types::FullPrivacy ||
                                     one.Consent == Types::NoTracking);
            });
        });
    };
    auto& mediation = GetWorld().Service<Phone>().Get<AdvertMediation>();
    mediation.SetUserConsent(!isOn(Types::GDPR));
    mediation.SetDoNotSell(isOn(Types::CCPA));
}
