#pragma once

#include "ui/framework/VorlaScreenBase.h"
#include "ui/screens/inbox/CampaignViews.h"

// Base of overlays that show campaigns.
class CampaignOverlayBase : public VorlaScreenBase {
public:
    void RefreshContent(const Value& payload) override;
    bool IgnoreRaycastBack() const override { return false; }  // they cover the screen, and back closes them
    virtual bool WillHandleOnBackButton() { return false; }
    virtual void HandleOnBackButton() {}
    void CloseOverlayAndPopup();

    Ref<VorlaButton> m_closeButton;
    FIELDS_AFTER(VorlaScreenBase, m_closeButton)
    METHODS(CloseOverlayAndPopup)
    MARKS({"m_closeButton", FieldMark::Optional})
};

// The inbox. A message may hold a present, which is paid when the message is
// first shown, once and for all; the next opening leaves such a message out.
class UICampaignOverlay : public CampaignOverlayBase {
public:
    struct CampaignJsonData {
        int32_t priority = 0;
        std::string currencyType;  // "Premium"
        int32_t currencyAmount = 0;
        FIELDS(priority, currencyType, currencyAmount)
    };

    void RefreshContent(const Value& payload) override;
    void OnWillTransitionIn() override;

    Ref<CampaignPanel> m_campaignPanel;
    Ref<CampaignScrollRect> m_campaignScrollRect;
    Ref<Object> m_noCampaignsContainer;
    Ref<Object> m_present;  // jumps out of the message that has just paid it
    Ref<VorlaText> m_presentText;
    Ref<UIImage> m_presentIcon;
    FIELDS_AFTER(CampaignOverlayBase, m_campaignPanel, m_campaignScrollRect, m_noCampaignsContainer, m_present,
                 m_presentText, m_presentIcon)

private:
    void OnCampaignsSelected(const Value& parameter);
    void OnCampaignsUpdated();
    static bool RewardCampaignData(const Campaign& campaign);

    Ref<Campaign> m_shown;
};
