#pragma once

#include "platform/social/SocialTypes.h"
#include "ui/framework/VorlaScreenBase.h"

// Linking the game with an account elsewhere, and deleting all that the player
// has here: after a warning, a number to type and a last question.
class UIAccountManagement : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;

    void OnUnlinkFacebookAccountClicked();
    void OnDeleteAccountClicked();

    // For players who are signed in with Apple: they sign in once more, then the server deletes the account.
    void SubscribeToSocialLoginUpdates();
    void DeleteLocalData();
    void RebootApp();

    Ref<Object> m_unlinkFacebookAccountButton;
    Ref<VorlaText> m_unlinkFacebookAccountText;
    FIELDS_AFTER(VorlaScreenBase, m_unlinkFacebookAccountButton, m_unlinkFacebookAccountText)
    METHODS(OnUnlinkFacebookAccountClicked, OnDeleteAccountClicked, SubscribeToSocialLoginUpdates, DeleteLocalData,
            RebootApp)

private:
    void SetFBButtonText();
    void AskForCode();
    void DeleteAccount(bool isAllowed);
    void SendDeleteAccountRequest();

    int m_onLogout = 0;  // what it hears for good, once it was open
    bool m_isSignedInWithApple = false;
};
