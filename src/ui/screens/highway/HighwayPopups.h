#pragma once

#include <functional>
#include <vector>

#include "game/progression/looks/CustomisationItem.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaText.h"
#include "ui/screens/dialogs/UIConfirmPopup.h"

class UIHighwayCardAward;
class UIHighwayRewardIcon;
class UIImage;

// The popups of the card road, in the order in which a run meets them.

// The road has opened. Opened with true it can't be closed, only followed.
class UIHighwayUnlockFeaturePopup : public UIConfirmPopup {
public:
    void OnWake() override;
    void RefreshContent(const Value& payload) override;
    void Confirm(Object* source) override;
    void OnBackButton() override {}
    void GoToHighway();  // shows the way there
    void Later();        // and it isn't told again
    void NoNetwork();
    FIELDS_AFTER(UIConfirmPopup)
    METHODS(GoToHighway, Later)
};

// A parent has said yes.
class UIHighwayParentalUnlockPopup : public UIConfirmPopup {
public:
    void OnWake() override;
    void Confirm(Object* source) override;
    void OnBackButton() override {}
    void NoNetwork();
    FIELDS_AFTER(UIConfirmPopup)
};

// The road is still closed; leads to the stage that opens it.
class UIHighwayUnlockCriteriaPopup : public VorlaPopupBase<> {
public:
    void Confirm(Object* source) override;
    Ref<VorlaText> m_criteriaText;
    FIELDS_AFTER(VorlaPopupBase, m_criteriaText)
};

struct UIHighwayHelpPopupData : VorlaPopupData {
    std::function<void()> ConfirmAction;
    FIELDS_AFTER(VorlaPopupData)
};

// The rules. However it is left, the run starts.
class UIHighwayHelpPopup : public VorlaPopupBase<UIHighwayHelpPopupData> {
public:
    using Data = UIHighwayHelpPopupData;
    void Confirm(Object* source) override;
    void OnBackButton() override { Confirm(nullptr); }
    void OnHelp();
    FIELDS_AFTER(VorlaPopupBase)
    METHODS(OnHelp)
};

// A roadblock: pay and have the mile dealt again, or go home with nothing.
class UIHighwayContinuePopup : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;
    void OnWillTransitionOut() override;
    void OnBackButton() override { Lose(); }
    void Pay();
    void CheckForLose();
    void Lose();

    Ref<VorlaText> m_retryAmount, m_retryText;
    FIELDS_AFTER(VorlaScreenBase, m_retryAmount, m_retryText)
    METHODS(Pay, CheckForLose)

private:
    void ShowPrice(int gems);
};

struct UIHighwayRewardsPopupData : VorlaPopupData {
    std::function<void()> ConfirmAction;
    FIELDS_AFTER(VorlaPopupData)
};

// What the bank has paid.
class UIHighwayRewardsPopup : public VorlaPopupBase<UIHighwayRewardsPopupData> {
public:
    using Data = UIHighwayRewardsPopupData;
    void RefreshContent(const Value& payload) override;
    void Confirm(Object* source) override;
    void OnBackButton() override { Confirm(nullptr); }

    std::vector<Ref<UIHighwayRewardIcon>> m_rewards;  // gems, crowns, nuts, fuel, looks
    FIELDS_AFTER(VorlaPopupBase, m_rewards)
};

struct UIHighwaySetCompletionPopupData : VorlaPopupData {
    CustomisationItem item;  // won just now
    std::function<void()> ConfirmAction;
    FIELDS_AFTER(VorlaPopupData)
};

// A look that was won, beside the rest of its set.
class UIHighwaySetCompletionPopup : public VorlaPopupBase<UIHighwaySetCompletionPopupData> {
public:
    using Data = UIHighwaySetCompletionPopupData;
    void OnDataReceived(Data& data) override;
    void Confirm(Object* source) override;
    void OnBackButton() override { Confirm(nullptr); }

    Ref<VorlaText> m_carName, m_setName, m_totalNum;
    Ref<UIImage> m_carIcon, m_checkmark;
    Ref<UIHighwayCardAward> m_paintCard, m_mascotCard, m_hubCard;
    Ref<Object> m_textObj;
    FIELDS_AFTER(VorlaPopupBase, m_carName, m_setName, m_carIcon, m_paintCard, m_mascotCard, m_hubCard, m_totalNum,
                 m_checkmark, m_textObj)
};

struct UIHighwayRequestRetryPopupData : UIConfirmPopupData {
    using UIConfirmPopupData::UIConfirmPopupData;
    void SetOneButton(bool isOneButton) { m_isOneButton = isOneButton; }
    void SetConfirmationText(LocalisationKeys text) { m_confirmButtonText = text; }
    void SetCancelText(LocalisationKeys text) { m_cancelButtonText = text; }
    void ShowCloseButton(bool isShown) { m_showCloseButton = isShown; }
    void SetCloseButtonTriggersCancel(bool triggersCancel) { m_closeButtonTriggersCancel = triggersCancel; }
    FIELDS_AFTER(UIConfirmPopupData)
};

// The network is slow: wait on, or leave?
class UIHighwayRequestRetryPopup : public UIConfirmPopupOf<UIHighwayRequestRetryPopupData> {
public:
    using Data = UIHighwayRequestRetryPopupData;
    void OnBackButton() override { Cancel(nullptr); }
    FIELDS_AFTER(UIConfirmPopupOf<UIHighwayRequestRetryPopupData>)
};
