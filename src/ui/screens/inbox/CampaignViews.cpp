/*
 * Fills the inbox: a list of messages, and a panel with the chosen one in full. The list doesn't
 * call the panel but raises an event with the chosen campaign; the panel shows whatever
 * RefreshData is given and records it as seen. Both sides ask whether unseen messages remain and
 * raise NoNewMessages if there are none, so that event can come more than once. List items are
 * reused for other indexes, and each keeps its own copy of the campaign list.
 */
#include "ui/screens/inbox/CampaignViews.h"

#include "engine/ui/UIImage.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

COMPONENT(CampaignPanel)
COMPONENT(CampaignScrollRect)
COMPONENT(CampaignScrollRectItem)

namespace {

void Write(const Ref<VorlaText>& text, const std::string& words) {
    if (text) text->SetText(words);
}

bool IsSeen(const Campaign& campaign) {
    // Without the service, a message counts as not seen.
    return VorlaCampaigns::Exists() && VorlaCampaigns::Get()->HasSeenCampaign(campaign);
}

void TellWhenAllAreSeen() {
    if (VorlaCampaigns::Exists() && !VorlaCampaigns::Get()->HasUnseenCampaigns(Campaign::IntentType::InboxMessage))
        EventRouter::Global().RouteEvent(UIEventCode::NoNewMessages);
}

}  // namespace

// --- The chosen one

void CampaignPanel::RefreshData(Campaign* campaign) {
    // The order matters: first no callback can deliver the picture any more, then the image lets
    // go of it, and only then is it unloaded.
    if (m_campaign) {
        m_campaign->RemoveCreativeTextureCallback(*this);
        if (m_backgroundImage) m_backgroundImage->SetTexture(nullptr);
        m_campaign->UnloadCreativeTexture();
    }
    m_campaign = campaign;
    RefreshCampaignUI();
    CampaignAnalytics::CampaignOpened(campaign);
}

void CampaignPanel::RefreshCampaignUI() {
    if (!m_campaign) return;
    // Only a message not seen before is recorded and announced. It is recorded first, so that
    // listeners and the check for unseen messages already count it.
    if (VorlaCampaigns::Exists() && !IsSeen(*m_campaign)) {
        VorlaCampaigns::Get()->AddSeenCampaign(m_campaign->Id(), m_campaign->Version());
        EventRouter::Global().RouteEvent(GameEventCode::Campaign_Seen, m_campaign.Get());
        TellWhenAllAreSeen();  // the list chose it before it was seen
    }
    // Transparent at once; the picture fades in when it arrives, with the default values from 0 to
    // 1 in 0.35 s.
    if (m_backgroundImage) m_backgroundImage->FadeTo(0, 0);
    m_campaign->GetCreativeTexture(*this, [this](const auto& texture) { LoadCampaignBackgroundImage(texture); });
    Write(m_dateText, m_campaign->ActivationDate());
    Write(m_titleText, m_campaign->GetTitle());
    Write(m_messageText, m_campaign->GetMessage());
    const bool hasKey = m_campaign->HasCtaTarget();
    // The button's words are written below even without a target, but column and button are then
    // hidden.
    SetShown(m_ctaColumn, hasKey);
    SetShown(m_ctaButton, hasKey);
    Write(m_ctaButtonText, m_campaign->GetButtonText());
}

void CampaignPanel::LoadCampaignBackgroundImage(const std::shared_ptr<Texture>& texture) {
    // Without a texture the image stays transparent.
    if (!texture || !m_backgroundImage) return;
    m_backgroundImage->SetTexture(texture);
    m_backgroundImage->FadeTo(m_backgroundImageTargetAlpha, m_backgroundImageFadeTime);
}

void CampaignPanel::OnCTAPressed() {
    if (!m_campaign || !m_campaign->HasCtaTarget()) return;
    m_campaign->OpenCtaTarget();
    CampaignAnalytics::CallToActionPressed(m_campaign.Get());
}

// --- The list

void CampaignScrollRect::Init(CampaignList campaignList, int selectedCampaignIndex) {
    m_campaignList = std::move(campaignList);
    Init(selectedCampaignIndex);
}

void CampaignScrollRect::Init(int selectedCampaignIndex) {
    // Existing items get the new list before the refresh, since they look up their index in their
    // own copy. m_campaignList is set by then too, as OnItemSelected reads it.
    for (CampaignScrollRectItem* item : m_scrollItems) item->Init(m_campaignList);
    SetItemCount(static_cast<int>(m_campaignList.size()));
    SetSelectedIndex(selectedCampaignIndex);
    RefreshContent();
}

void CampaignScrollRect::OnItemInstantiated(VorlaScrollerItem& item) {
    VorlaScrollRect::OnItemInstantiated(item);
    // Items created after Init get the list here. Those of another type are left to the base
    // class.
    auto* ours = dynamic_cast<CampaignScrollRectItem*>(&item);
    if (!ours) return;
    ours->Init(m_campaignList);
    m_scrollItems.push_back(ours);
}

void CampaignScrollRect::OnItemDestroyed(VorlaScrollerItem& item) {
    VorlaScrollRect::OnItemDestroyed(item);
    // The vector holds plain pointers, so a destroyed item has to leave it, or the next Init would
    // call into it. An item of another type matches nothing.
    std::erase(m_scrollItems, &item);
}

void CampaignScrollRect::OnItemSelected(int index) {
    VorlaScrollRect::OnItemSelected(index);
    // With three messages, -1 and 3 raise no event.
    if (index < 0 || index >= static_cast<int>(m_campaignList.size())) return;
    EventRouter::Global().RouteEvent(GameEventCode::CampaignOverlay_CampaignSelected,
                                     m_campaignList[static_cast<size_t>(index)].Get());
}

// --- One of the list

void CampaignScrollRectItem::OnWake() {
    VorlaScrollerItem::OnWake();
    // Kept before a thumbnail can replace it, so that RefreshUI can put it back.
    if (m_thumbnailImage) m_ownPicture = m_thumbnailImage->GetTexture();
}

void CampaignScrollRectItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    RefreshData(index);
}

void CampaignScrollRectItem::RefreshData(int index) {
    // An index outside the list leaves the item with the message it has.
    if (index < 0 || index >= static_cast<int>(m_campaignList.size())) return;
    // The item is about to show another message, and a late thumbnail of the old one would replace
    // the new picture.
    if (m_targetCampaign) m_targetCampaign->RemoveCreativeTextureThumbnailCallback(*this);
    m_targetCampaign = m_campaignList[static_cast<size_t>(index)];
    RefreshUI();
}

void CampaignScrollRectItem::RefreshUI() {
    if (!m_targetCampaign) return;
    if (m_thumbnailImage) m_thumbnailImage->SetTexture(m_ownPicture);  // or that of the last message stays
    // The item's own picture stays if no texture comes.
    m_targetCampaign->GetCreativeTextureThumbnail(*this, [this](const auto& texture) {
        if (texture && m_thumbnailImage) m_thumbnailImage->SetTexture(texture);
    });
    for (const Ref<VorlaText>& title : m_titleTextArray) Write(title, m_targetCampaign->GetTitle());
    Write(m_dateText, m_targetCampaign->ActivationDate());
    SetShown(m_notSeenNotification, !IsSeen(*m_targetCampaign));
}

void CampaignScrollRectItem::Select(bool isSelected, bool fromScrollRect) {
    // OnPressed arrives here with fromScrollRect false, which lets the base class tell a press
    // from a selection made by the list.
    VorlaScrollerItem::Select(isSelected, fromScrollRect);
    RefreshSelectedState(isSelected);
}

void CampaignScrollRectItem::RefreshSelectedState(bool isSelected) {
    SetShown(m_selectedBottomBar, isSelected);
    SetShown(m_arrowImage, isSelected);
    SetShown(m_selectedEdgeImage, isSelected);
    SetShown(m_unselectedBottomBar, !isSelected);
    // The mark goes as soon as the item is selected, without asking whether the message is
    // recorded as seen. That record is made by CampaignPanel, which therefore asks again for
    // unseen messages afterwards. An item without a mark skips the question here.
    if (!isSelected || !m_notSeenNotification) return;
    SetShown(m_notSeenNotification, false);
    TellWhenAllAreSeen();
}
