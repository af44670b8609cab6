/*
 * Runs the popups that show campaigns and the buttons that choose among them. On opening, the
 * shared base takes a list from the subclass's FindCampaigns, sorts it and passes the first entry
 * to DisplayCampaign. A button of the column finds its popup among its parents, takes its campaign
 * from there by index and calls the same DisplayCampaign when toggled on. Pictures come through
 * callbacks registered under their receiver, so these are removed before a receiver turns to
 * another campaign.
 */
#include "ui/screens/inbox/CampaignPopups.h"

#include <algorithm>

#include "engine/render/Sprite.h"
#include "engine/ui/UIImage.h"
#include "game/shell/AnalyticsCollector.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

COMPONENT(UIInterstitialCampaignPopup)
COMPONENT(UICampaignsPopup)
COMPONENT(UICampaignButton)
COMPONENT(UICampaignPanel)
COMPONENT(UICampaign)

namespace {

// Empty words hide the element.
void ShowWords(const Ref<VorlaText>& text, const std::string& words) {
    text->SetText(words);
    SetShown(text, !words.empty());
}

AnalyticsCollector::Campaign ForReport(const Campaign& campaign) {
    return {campaign.Id(), campaign.Name(), EnumName(campaign.Intent())};
}

}  // namespace

// --- One campaign

void CampaignPopupBase::OnWillTransitionIn() {
    // Both FindCampaigns here use the service unchecked, so they are called only when it exists;
    // otherwise the popup opens empty.
    m_campaigns = VorlaCampaigns::Exists() ? FindCampaigns() : CampaignList();
    // Stable, so campaigns activated at the same time keep the service's order: times 30, 10, 10
    // become 10, 10, 30, and the first of the two tens is shown.
    std::ranges::stable_sort(m_campaigns, {}, [](const Ref<Campaign>& campaign) { return campaign->TimeActivated(); });
    DisplayCampaign(m_campaigns.empty() ? nullptr : m_campaigns.front().Get());
    VorlaScreenBase::OnWillTransitionIn();
}

void CampaignPopupBase::DisplayCampaign(Campaign* campaign) {
    // Otherwise a late picture of the former campaign could appear with the words of the new one.
    if (m_shown) m_shown->RemoveCreativeTextureCallback(*this);
    m_shown = campaign;
    // Everything goes out of sight first, so a null campaign leaves the popup blank and nothing of
    // the former one remains where the new one has no content.
    SetShown(m_imageMain, false);
    SetShown(m_title, false);
    SetShown(m_message, false);
    SetShown(m_ctaButton, false);
    // Listeners add up: without this, one press would also open the targets of campaigns shown
    // earlier.
    m_ctaButton->m_onClick.RemoveListeners();
    if (!campaign) return;

    m_ctaButton->m_actionType = ButtonActionType::Custom;
    m_ctaButton->m_onClick.Add([this, shown = m_shown] { OnCTAButtonPressed(shown); });
    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->SetCampaignImpression(ForReport(*campaign));
    VorlaCampaigns::Get()->AddSeenCampaign(campaign->Id(), campaign->Version());
    // The image stays hidden until a picture arrives, and for good if it comes as null.
    campaign->GetCreativeTexture(*this, [this](const std::shared_ptr<Texture>& picture) {
        if (!picture) return;
        m_imageMain->SetSprite(Sprite::Whole(picture));
        SetShown(m_imageMain, true);
    });
    ShowWords(m_title, campaign->GetTitle());
    ShowWords(m_message, campaign->GetMessage());
    if (!campaign->HasCtaTarget()) return;
    SetShown(m_ctaButton, true);
    m_ctaButton->GetObject().FindInChildren<VorlaText>(Inactive::Include)->SetText(campaign->GetButtonText());
}

void CampaignPopupBase::OnCTAButtonPressed(const Ref<Campaign>& campaign) {
    // Without a campaign the press still closes the popup.
    if (campaign) {
        if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->SetCampaignClicked(ForReport(*campaign));
        campaign->OpenCtaTarget();
    }
    Close();
}

void CampaignPopupBase::OnDisable() {
    // The listener holds a plain this, so it goes when the popup is disabled; the next opening
    // adds it again through DisplayCampaign.
    if (m_ctaButton) m_ctaButton->m_onClick.RemoveListeners();
}

CampaignList UIInterstitialCampaignPopup::FindCampaigns() const {
    const VorlaCampaigns& campaigns = *VorlaCampaigns::Get();
    // If one of three is unseen, the list holds just that one; once all three are seen, it holds
    // all three again.
    CampaignList unseen = campaigns.UnseenCampaigns(Campaign::IntentType::Interstitial);
    return unseen.empty() ? campaigns.InterstitialCampaigns() : unseen;
}

// --- A column of them

CampaignList UICampaignsPopup::FindCampaigns() const { return VorlaCampaigns::Get()->InboxCampaigns(); }

void UICampaignsPopup::OnWillTransitionIn() {
    // The base has to run first: it fills m_campaigns, whose size is the item count.
    CampaignPopupBase::OnWillTransitionIn();
    m_scrollRect->SetItemCount(static_cast<int>(m_campaigns.size()));
    m_scrollRect->RefreshContent();
}

Campaign* UICampaignsPopup::GetCampaignAtIndex(int index) const {
    // With three campaigns, -1 and 3 give null, and a button with such an index hides itself in
    // UpdateButton.
    const bool isThere = index >= 0 && index < static_cast<int>(m_campaigns.size());
    return isThere ? m_campaigns[static_cast<size_t>(index)].Get() : nullptr;
}

UICampaignsPopup* UICampaignButton::Panel() const { return GetObject().FindInParents<UICampaignsPopup>(); }

void UICampaignButton::OnIndexChanged(int index) {
    // Must happen while m_campaign is still the old one, or its thumbnail could land on this
    // button after the index has changed.
    if (m_campaign) m_campaign->RemoveCreativeTextureThumbnailCallback(*this);
    m_index = index;
    const UICampaignsPopup* panel = Panel();
    m_campaign = panel ? panel->GetCampaignAtIndex(index) : nullptr;
    UpdateButton();
}

void UICampaignButton::UpdateButton() {
    GetObject().SetName("CampaignButton" + std::to_string(m_index));
    GetObject().SetActive(m_campaign.Get() != nullptr);
    if (!m_campaign) return;
    m_signPost->SetActive(!VorlaCampaigns::Get()->HasSeenCampaign(*m_campaign));
    m_campaign->GetCreativeTextureThumbnail(*this, [this](const std::shared_ptr<Texture>& picture) {
        if (picture)
            m_thumbnail->SetSprite(Sprite::Whole(picture));
        else if (m_campaign)
            LogError("VorlaCampaigns: Campaign is missing a thumbnail: " + m_campaign->Name());
    });
}

void UICampaignButton::OnToggled(bool state) {
    // Being switched off is reported too, and needs no action.
    if (!state) return;
    if (!m_campaign) return LogError("No Campaign found for button: " + GetObject().Name());
    // m_campaign is set only from a panel that OnIndexChanged found, so there is one to call.
    // Displaying marks the campaign as seen, and the update after it takes the sign away.
    Panel()->DisplayCampaign(m_campaign.Get());
    UpdateButton();
}

// --- A grid of them

void UICampaignPanel::SetRowCount(int itemCount) { m_scrollRect->SetCellCount(itemCount); }

void UICampaignPanel::Reset(CampaignList campaigns) {
    m_campaigns = std::move(campaigns);
    SetRowCount(static_cast<int>(m_campaigns.size()));
    m_scrollRect->Snap(0);
    UpdateButtons();
}

void UICampaignPanel::UpdateButtons() {
    // Redraws the campaign each button already holds; choosing another by index is left to
    // OnIndexChanged.
    for (UICampaignButton* button : Buttons()) button->UpdateButton();
}

std::vector<UICampaignButton*> UICampaignPanel::Buttons() const {
    // Buttons without a campaign are inactive, and have to be found as well to be shown again.
    return GetObject().FindAllInChildren<UICampaignButton>(Inactive::Include);
}
