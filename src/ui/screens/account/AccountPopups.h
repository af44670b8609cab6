#pragma once

#include "ui/framework/PopupData.h"
#include "ui/screens/dialogs/UIConfirmPopup.h"

class UIInputField;

// PopupNames::AccountDeletionCodePopup: a number that nobody types by accident.
struct UIAccountDeletionCodePopupData : VorlaPopupData {
    using Action = std::function<void()>;
    UIAccountDeletionCodePopupData() = default;
    template <class Title, class Body>
    UIAccountDeletionCodePopupData(Title title, Body body, Action confirm)
        : VorlaPopupData(std::move(title), std::move(body)), ConfirmAction(std::move(confirm)) {}
    Action ConfirmAction;  // only after the right number
    bool m_closeIfNoConnection = false;
    FIELDS_AFTER(VorlaPopupData, m_closeIfNoConnection)
};

class UIAccountDeletionCodePopup : public VorlaPopupBase<UIAccountDeletionCodePopupData> {
public:
    void OnWillTransitionIn() override;
    void Confirm(Object* source) override;

    Ref<VorlaText> m_generatedCodeText;
    Ref<UIInputField> m_inputText;
    FIELDS_AFTER(VorlaPopupBase, m_generatedCodeText, m_inputText)

private:
    std::string m_generatedNumber;  // a new one at each opening
};

// PopupNames::AccountDeletionConfirmPopup: the last question, with the way to the form for those who want their data
// deleted elsewhere, too.
struct UIAccountDeletionConfirmPopupData : UIConfirmPopupData {
    using UIConfirmPopupData::UIConfirmPopupData;
    FIELDS_AFTER(UIConfirmPopupData)
};

class UIAccountDeletionConfirmPopup : public UIConfirmPopupOf<UIAccountDeletionConfirmPopupData> {
public:
    void OnDeleteURLPressed();
    FIELDS_AFTER(UIConfirmPopupOf<UIAccountDeletionConfirmPopupData>)
    METHODS(OnDeleteURLPressed)
};

class UIAgeGatePopup : public UIConfirmPopup {
public:
    void OnStart() override;
    void OnAgeRangeClicked(int level);  // 0 to 12, 13 to 15, 16 to 17, older
    FIELDS_AFTER(UIConfirmPopup)
    METHODS(OnAgeRangeClicked)
};

// Links the game with an account elsewhere. It stays open until that has worked or was given up.
class UIFacebookPopup : public UIConfirmPopup {
public:
    void OnWillTransitionIn() override;
    void Confirm(Object* source) override;  // with Facebook
    void OnAppleClicked();
    FIELDS_AFTER(UIConfirmPopup)
    METHODS(OnAppleClicked)

private:
    void Link(ESocialProvider provider);
    void OfferRetry(ESocialProvider provider);
};

// Two phones went on alone, and only the player knows which of the saves he wants.
class UIConflictPopup : public VorlaPopupBase<UIConflictPopupData> {
public:
    void OnDataReceived(UIConflictPopupData& data) override;
    void OnHasTransitionedIn() override;
    void OnHasTransitionedOut() override;
    void OnUseCloud();
    void OnUseLocal();

    Ref<VorlaText> m_localMetresTravelledText, m_localLevelsUnlockedText, m_localVehiclesOwnedText, m_localCoinsText,
        m_localGemsText, m_localLastPlayedText;
    Ref<VorlaText> m_cloudMetresTravelledText, m_cloudLevelsUnlockedText, m_cloudVehiclesOwnedText, m_cloudCoinsText,
        m_cloudGemsText, m_cloudLastPlayedText;
    FIELDS_AFTER(VorlaPopupBase, m_localMetresTravelledText, m_localLevelsUnlockedText, m_localVehiclesOwnedText,
                 m_localCoinsText, m_localGemsText, m_localLastPlayedText, m_cloudMetresTravelledText,
                 m_cloudLevelsUnlockedText, m_cloudVehiclesOwnedText, m_cloudCoinsText, m_cloudGemsText,
                 m_cloudLastPlayedText)
    METHODS(OnUseCloud, OnUseLocal)
};
