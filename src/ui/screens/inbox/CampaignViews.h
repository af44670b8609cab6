#pragma once

#include "platform/campaigns/VorlaCampaigns.h"
#include "ui/framework/VorlaScrollRect.h"

class UIImage;
class UIRawImage;
class VorlaButton;

// What the inbox consists of: a list of messages, and the chosen one in full.
// Every element of theirs may be missing from the file.

// Shows one message with its large picture, which is unloaded when the next
// takes its place. Whoever is shown counts as seen.
class CampaignPanel : public UIComponent {
public:
    void RefreshData(Campaign* campaign);
    void OnCTAPressed();

    Ref<UIRawImage> m_backgroundImage;
    float m_backgroundImageTargetAlpha = 1;
    float m_backgroundImageFadeTime = 0.35f;  // s of real time
    Ref<VorlaText> m_dateText, m_titleText, m_messageText;
    Ref<RectTransform> m_ctaColumn;
    Ref<VorlaButton> m_ctaButton;
    Ref<VorlaText> m_ctaButtonText;
    FIELDS_AFTER(UIComponent, m_backgroundImage, m_backgroundImageTargetAlpha, m_backgroundImageFadeTime, m_dateText,
                 m_titleText, m_messageText, m_ctaColumn, m_ctaButton, m_ctaButtonText)
    METHODS(OnCTAPressed)

private:
    void RefreshCampaignUI();
    void LoadCampaignBackgroundImage(const std::shared_ptr<Texture>& texture);

    Ref<Campaign> m_campaign;
};

// The messages. Choosing one raises GameEventCode::CampaignOverlay_CampaignSelected with it.
class CampaignScrollRect : public VorlaScrollRect {
public:
    void Init(CampaignList campaignList, int selectedCampaignIndex);
    void Init(int selectedCampaignIndex);
    const CampaignList& Campaigns() const { return m_campaignList; }
    FIELDS_AFTER(VorlaScrollRect)

protected:
    void OnItemInstantiated(VorlaScrollerItem& item) override;
    void OnItemDestroyed(VorlaScrollerItem& item) override;
    void OnItemSelected(int index) override;

private:
    std::vector<class CampaignScrollRectItem*> m_scrollItems;
    CampaignList m_campaignList;
};

class CampaignScrollRectItem : public VorlaScrollerItem {
public:
    void Init(CampaignList campaignList) { m_campaignList = std::move(campaignList); }
    void OnWake() override;
    void OnIndexChanged(int index) override;
    void Select(bool isSelected, bool fromScrollRect) override;
    void OnPressed() { Select(true, false); }

    Ref<UIRawImage> m_thumbnailImage;
    Ref<UIImage> m_iconImage;
    Ref<RectTransform> m_selectedBottomBar, m_unselectedBottomBar;
    Ref<VorlaText> m_dateText;
    std::vector<Ref<VorlaText>> m_titleTextArray;
    Ref<UIImage> m_arrowImage, m_selectedEdgeImage;
    Ref<RectTransform> m_notSeenNotification;
    FIELDS_AFTER(VorlaScrollerItem, m_thumbnailImage, m_iconImage, m_selectedBottomBar, m_unselectedBottomBar,
                 m_dateText, m_titleTextArray, m_arrowImage, m_selectedEdgeImage, m_notSeenNotification)
    METHODS(OnPressed)

private:
    void RefreshData(int index);
    void RefreshUI();
    void RefreshSelectedState(bool isSelected);

    CampaignList m_campaignList;
    Ref<Campaign> m_targetCampaign;
    std::shared_ptr<Texture> m_ownPicture;  // of the file, for messages whose picture doesn't come
};
