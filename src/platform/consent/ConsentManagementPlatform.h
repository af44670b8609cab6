#pragma once

#include <functional>

#include "phone/ConsentPlatform.h"

// Leads the player through the phone's consent dialog and turns the answer into
// the NoTracking switch of each advert network. The platform remembers the
// answer, so nothing of it is stored here.
class ConsentManagementPlatform {
public:
    struct ConsentConfiguration {
        bool ForceCMPDialog = false;            // also when there is nothing to ask
        bool DisableAndroidBackButton = false;  // there is no way around an answer
    };
    using OnComplete = std::function<void(bool hasChangedSettings, bool wasDisplayed)>;

    explicit ConsentManagementPlatform(class Phone& phone) : m_phone(phone) {}

    // While a dialog is open, its answer goes to whoever came last.
    void StartConsentFlow(const ConsentConfiguration& configuration, OnComplete onComplete,
                          std::function<void()> onFailed);
    void ResetCMPData();

private:
    void DisplayConsentDialog();
    void OnConsentUpdated(const ConsentPlatform::Consents& consents, bool isDirty, bool wasDisplayed);
    void Fail(const std::string& error);

    Phone& m_phone;
    OnComplete m_onComplete;
    std::function<void()> m_onFailed;
    bool m_disableAndroidBackButton = false;
    bool m_hasBeenInitialized = false;
    int m_dialog = 0;  // which one; 0 while none is open
    int m_dialogs = 0;
};
