#pragma once

#include "platform/campaigns/VorlaCampaigns.h"
#include "ui/framework/ScreenTransitionListener.h"
#include "ui/framework/VorlaScrollerItem.h"

class UIImage;
class VorlaButton;
class VorlaScrollRect;

// Popups that show one campaign at a time, the oldest first. Whoever is shown counts as seen.
class CampaignPopupBase : public VorlaScreenBase {
public:
    void OnWillTransitionIn() override;
    void OnDisable() override;
    void DisplayCampaign(Campaign* campaign);

    Ref<VorlaText> m_title, m_message;
    Ref<UIImage> m_imageMain;
    Ref<VorlaButton> m_ctaButton;
    FIELDS_AFTER(VorlaScreenBase, m_title, m_message, m_imageMain, m_ctaButton)

protected:
    virtual CampaignList FindCampaigns() const = 0;
    CampaignList m_campaigns;  // as they were at the last opening

private:
    void OnCTAButtonPressed(const Ref<Campaign>& campaign);
    Ref<Campaign> m_shown;
};

// PopupNames::CampaignInterstitial: one message, as large as the screen allows. One that the player knows
// already comes last.
class UIInterstitialCampaignPopup : public CampaignPopupBase {
public:
    FIELDS_AFTER(CampaignPopupBase)

protected:
    CampaignList FindCampaigns() const override;
};

// PopupNames::CampaignPopup: an inbox with a column of pictures. The game opens UICampaignOverlay instead.
class UICampaignsPopup : public CampaignPopupBase {
public:
    void OnWillTransitionIn() override;
    Campaign* GetCampaignAtIndex(int index) const;  // none past either end

    Ref<VorlaScrollRect> m_scrollRect;
    FIELDS_AFTER(CampaignPopupBase, m_scrollRect)

protected:
    CampaignList FindCampaigns() const override;
};

// A picture of that column.
class UICampaignButton : public VorlaScrollRectRow::RowItem {
public:
    Campaign* Item() const { return m_campaign.Get(); }
    void OnIndexChanged(int index) override;
    void OnToggled(bool state);
    void UpdateButton();

    Ref<UIImage> m_thumbnail;
    Ref<Object> m_signPost;  // not seen yet
    FIELDS_AFTER(RowItem, m_thumbnail, m_signPost)
    METHODS(OnToggled)

private:
    UICampaignsPopup* Panel() const;

    int m_index = 0;
    Ref<Campaign> m_campaign;
};

// A grid of them, for a screen that shows more than one column. None does yet.
class UICampaignPanel : public ScreenTransitionListener {
public:
    void SetRowCount(int itemCount);
    void SetContentHeight(int /*itemCount*/) {}  // the list knows its own
    void Reset(CampaignList campaigns);
    void UpdateButtons();
    std::vector<UICampaignButton*> Buttons() const;

    Ref<VorlaScrollRect> m_scrollRect;
    FIELDS_AFTER(ScreenTransitionListener, m_scrollRect)

private:
    CampaignList m_campaigns;
};

// An element that only follows its screen.
class UICampaign : public ScreenTransitionListener {
public:
    FIELDS_AFTER(ScreenTransitionListener)
};
