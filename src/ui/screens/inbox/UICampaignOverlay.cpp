/*
 * Lists the inbox messages and pays the present of a message when it is first shown. A refresh
 * builds the list, picks the first unread message or else the oldest, and makes sure that it
 * reaches OnCampaignsSelected, which pays first and then fills the panel. A message chosen later
 * comes to the same method as an event. The record of paid presents is used twice: it stops a
 * second payment, and it keeps seen and paid messages out of the next list.
 */
#include "ui/screens/inbox/UICampaignOverlay.h"

#include <algorithm>

#include "engine/animation/Animator.h"
#include "engine/ui/UIImage.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

COMPONENT(UICampaignOverlay)

namespace {

// Which presents have been paid, by campaign, with the time at which that was
// activated. Stands beside the money, in the same file and the same cloud: the
// list of what the player has seen forgets, and can be lost.
class PaidPresents {
public:
    // An entry alone is not enough: a campaign that counts as new since the stored time is unpaid
    // again, though its id is known.
    bool Has(const Campaign& campaign) const {
        const Value* paid = m_paid.Find(campaign.Id());
        return paid && !campaign.IsNewSince(paid->AsInt64());
    }
    void Add(const Campaign& campaign) {
        m_paid[campaign.Id()] = campaign.TimeActivated();
        VorlaPlayerPrefs::SetString(k_key, ToJson(m_paid));
    }

private:
    static constexpr const char* k_key = "PaidCampaigns";

    // A missing key, text that does not parse and JSON that is not a map all end as an empty map,
    // so the members above need no case for failure.
    static ValueMap Read() {
        try {
            const Value paid = ParseJson(VorlaPlayerPrefs::GetString(k_key, "{}"));
            return paid.IsMap() ? *paid.Map() : ValueMap();
        } catch (const std::exception&) {
            return {};
        }
    }
    // Read once, when the object is made. Make a new one for each use: Add writes the whole map
    // back, so of two kept side by side the later writer would drop what the other had added.
    ValueMap m_paid = Read();
};

// Callers read the custom data without a test once this has said yes. An amount of 0 or less is no
// reward.
bool HasReward(const Campaign& campaign) {
    const auto data = campaign.GetCustomData<UICampaignOverlay::CampaignJsonData>();
    return data && !data->currencyType.empty() && data->currencyAmount > 0;
}

// The oldest first. What was unpacked earlier is gone.
CampaignList FindMessages() {
    if (!VorlaCampaigns::Exists()) return {};
    const VorlaCampaigns& campaigns = *VorlaCampaigns::Get();
    CampaignList messages = campaigns.InboxCampaigns();
    // All three must hold. A message without a present stays after it was seen, and so does a seen
    // one whose present is still unpaid, so that showing it can pay. The record is read once for
    // the whole pass.
    std::erase_if(messages, [&, paid = PaidPresents()](const Ref<Campaign>& message) {
        return campaigns.HasSeenCampaign(*message) && HasReward(*message) && paid.Has(*message);
    });
    std::ranges::stable_sort(messages, {}, [](const Ref<Campaign>& message) { return message->TimeActivated(); });
    return messages;
}

}  // namespace

void CampaignOverlayBase::RefreshContent(const Value& payload) {
    VorlaScreenBase::RefreshContent(payload);
    if (!m_closeButton) return;
    m_closeButton->GetObject().SetActive(true);
    m_closeButton->SetInteractable(true);
}

void CampaignOverlayBase::CloseOverlayAndPopup() {
    Close();
    EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::CampaignPopup);
}

void UICampaignOverlay::RefreshContent(const Value& payload) {
    CampaignOverlayBase::RefreshContent(payload);
    const CampaignList campaigns = FindMessages();
    const bool hasContent = !campaigns.empty();
    m_noCampaignsContainer->SetActive(!hasContent);
    m_campaignPanel->GetObject().SetActive(hasContent);
    m_campaignScrollRect->GetObject().SetActive(hasContent);
    if (!hasContent) return;
    const auto unread = std::ranges::find_if(
        campaigns, [](const Ref<Campaign>& campaign) { return !VorlaCampaigns::Get()->HasSeenCampaign(*campaign); });
    // With a seen message followed by two unread ones the index is 1; with all of them seen it is
    // 0. The list is not empty here, so there is always one to point at.
    const auto first = unread == campaigns.end() ? campaigns.begin() : unread;
    const int index = static_cast<int>(first - campaigns.begin());
    // Cleared so that the test below can tell whether Init or Snap has already led to
    // OnCampaignsSelected. A second call for the same message would find the present paid and hide
    // it at once.
    m_shown = nullptr;
    m_campaignScrollRect->Init(campaigns, index);
    m_campaignScrollRect->Snap(static_cast<float>(index));
    if (m_shown != *first) OnCampaignsSelected(first->Get());  // an open inbox has heard of it from its list
}

void UICampaignOverlay::OnWillTransitionIn() {
    CampaignOverlayBase::OnWillTransitionIn();
    if (VorlaCampaigns::Exists()) {
        SubscribeToEvent(VorlaCampaigns::Get()->CampaignsUpdated,
                         [this](const CampaignList&) { OnCampaignsUpdated(); });
    }
    SubscribeToEvent(GameEventCode::CampaignOverlay_CampaignSelected,
                     [this](const EnumValue&, const Value& campaign) { OnCampaignsSelected(campaign); });
}

void UICampaignOverlay::OnCampaignsSelected(const Value& parameter) {
    auto* campaign = parameter.AsObject<Campaign>();
    if (!campaign) return LogError("CampaignOverlay:OnCampaignsSelected - expected to receive a valid Campaign.");
    m_shown = campaign;
    const bool isPaid = RewardCampaignData(*campaign);
    m_present->SetActive(isPaid);
    if (isPaid) {
        m_present->Find<Animator>()->Play("Show");  // anew, for each present
        // Can be dereferenced without a test, for a payment needs HasReward first.
        const auto present = *campaign->GetCustomData<CampaignJsonData>();
        m_presentText->SetText("+" + std::to_string(present.currencyAmount));
        m_presentIcon->SetSprite(Currency::GetCurrencyIcon(present.currencyType));
    }
    m_campaignPanel->RefreshData(campaign);
}

void UICampaignOverlay::OnCampaignsUpdated() {
    if (m_noCampaignsContainer->IsActive()) return RefreshContent({});  // the first ones have come
    m_campaignScrollRect->Init(FindMessages(), -1);                     // the panel goes on showing what it shows
}

bool UICampaignOverlay::RewardCampaignData(const Campaign& campaign) {
    PaidPresents paid;
    if (!HasReward(campaign) || paid.Has(campaign)) return false;
    const auto data = *campaign.GetCustomData<CampaignJsonData>();
    CampaignAnalytics::CampaignRewarded(&campaign, data.currencyType, data.currencyAmount);
    // Lives until the return, and so spans both the new balance and the entry in the record.
    const SavedAsOne together;  // or a crash in between would pay it again
    const bool isPaid = Game::Currency()->AddToBalance({data.currencyType, data.currencyAmount}, true, false);
    // A payment that was refused is not entered, so the present can be tried again when the
    // message is next shown.
    if (isPaid) paid.Add(campaign);
    return isPaid;
}
