/*
 * Shows a run of the card road: the row of cards that is dealt, the picked card, cards of looks,
 * the list of prizes on board and the mile sign. The row, the picked card and the prize items
 * listen to highway events and read Run() when one arrives, so the run must be up to date before
 * an event is told. ShowCards deals the row, CardSelected moves it, and the end of that move
 * brings in the picked card through CardsFinishMove. Later steps of the picked card are handed to
 * the enclosing UIHighwayScreen.
 */
#include "ui/screens/highway/HighwayCards.h"

#include <algorithm>
#include <array>

#include "engine/animation/Animator.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UILayout.h"
#include "game/progression/highway/HighwayCalculator.h"
#include "game/progression/highway/HighwayEventCode.h"
#include "game/progression/looks/CustomisationData.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckLibrary.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/screens/highway/Highway.h"
#include "ui/screens/highway/UIHighwayScreen.h"

COMPONENT(UIHighwayCard)
COMPONENT(HighwayCardAnimHandler)
COMPONENT(HighwaySelectedCardAnimHandler)
COMPONENT(UIHighwayCardAward)
COMPONENT(UIHighwayPrizeManager)
COMPONENT(UIHighwayPrizeScrollerItem)
COMPONENT(UIHighwayRewardIcon)
COMPONENT(UIMileCounter)

namespace {

// Null when the manager knows no truck name for the look; callers then show an empty truck name.
const Truck* TruckOf(const CustomisationItem& item) {
    const std::string name = Game::CustomisationManager()->GetTruckName(item.m_itemGUID);
    return name.empty() ? nullptr : Game::TruckLibrary()->GetTruck(name);
}

}  // namespace

// --- A card

void UIHighwayCard::AddCardToHand() { m_animPanel->SetActive(true); }
// Hides the panel but leaves the card in the row's m_cardObjects, so EndOutro can show it again.
void UIHighwayCard::RemoveCardFromHand() { m_animPanel->SetActive(false); }
void UIHighwayCard::MakeInteractable(bool interactable) {
    if (m_button) m_button->SetInteractable(interactable);
}

// Asks the run whether this step is a roadblock, while FlipNotPrize asks the prize it is given.
// Either way a turned card can no longer be pressed.
void UIHighwayCard::FlipPrize(const Prize& prize) {
    if (Run().currentStepIsRoadblock)
        RoadblockIcon();
    else
        IconAndAmount(prize);
    MakeInteractable(false);
}

void UIHighwayCard::FlipNotPrize(const Prize& prize) {
    if (prize.isRoadblock)
        RoadblockIcon();
    else
        IconAndAmount(prize);
    MakeInteractable(false);
}

// Sets all three together, so nothing of the card's former prize stays behind; an empty text
// clears its field.
void UIHighwayCard::Show(const std::shared_ptr<Sprite>& icon, const std::string& amount, const std::string& type) {
    m_icon->SetSprite(icon);
    m_amount->SetText(amount);
    m_prizeType->SetText(type);
}

// Undoes what RoadblockIcon did to the background before it fills the card, as cards are used
// again. A prize of type k_customisation must hold at least one look, since front() is taken
// unchecked. A prize with an empty type leaves picture and texts as they were.
void UIHighwayCard::IconAndAmount(const Prize& prize) {
    m_background->SetSprite(Highway().defaultCardBG);
    SetShown(m_truckIcon, false);
    SetShown(m_multiplierObject, false);
    const std::string type = prize.PrizeType();
    if (type == Prize::k_customisation) {
        const CustomisationItem& item = prize.customisationItems.front();
        const Truck* truck = TruckOf(item);
        Show(item.Thumbnail(), item.LocalisedName(), truck ? truck->LocalisedNameForPrestigeLevel(0) : "");
        if (truck && m_truckIcon) {
            m_truckIcon->SetSprite(truck->GetThumbnail(0));
            SetShown(m_truckIcon, true);
        }
    } else if (!type.empty()) {
        Show(Highway().SpriteOf(type), std::to_string(prize.Amount(type)),
             VorlaText::Localise(std::string(Currency::LocalisationKey(type))));
    }
    // Written ahead of time: DuplicateToWorkshop reads the amount back from this text when the
    // look is exchanged.
    if (Run().currentPrize.isDuplicate && m_duplicateReplacementAmount)
        m_duplicateReplacementAmount->SetText(std::to_string(Run().currentPrize.Amount(Currency::k_workshop)));
}

void UIHighwayCard::RoadblockIcon() {
    Show(Highway().roadblockSprite, VorlaText::Localise(LocalisationKeys::HTW_ROADBLOCK), "");
    SetShown(m_multiplierObject, false);
    SetShown(m_truckIcon, false);
    if (m_multiplier) m_multiplier->SetText("");
    m_background->SetSprite(Highway().failCardBG);
}

// Needs IconAndAmount to have run for the duplicate, because the amount comes from the text it
// wrote.
void UIHighwayCard::DuplicateToWorkshop() {
    Show(Highway().workshopSprite, m_duplicateReplacementAmount ? m_duplicateReplacementAmount->GetText() : "",
         VorlaText::Localise(LocalisationKeys::CURRENCY_WORKSHOP));
    SetShown(m_truckIcon, false);
}

// --- The row of cards

void HighwayCardAnimHandler::OnWake() {
    m_animator = Find<Animator>();
    SubscribeTo(*this, HighwayEventCode::Start, [this] { ResetAnim(); });
    SubscribeTo(*this, HighwayEventCode::ShowCards, [this] {
        CardsAppear();
        SetRoadblock();
    });
    SubscribeTo(*this, HighwayEventCode::CardSelected, [this] { CardsMove(); });
    SubscribeTo(*this, HighwayEventCode::NextMile, [this] { CardsDisappear(); });
    SubscribeTo(*this, HighwayEventCode::RetryMile, [this] { CardsDisappear(); });
    SubscribeTo(*this, HighwayEventCode::QueryReady_Abandon, [this] { CardsDisappearFail(); });
}

void HighwayCardAnimHandler::ResetAnim() {
    // A trigger still pending from a run that broke off would otherwise fire after the reset.
    for (const char* trigger : {"Intro", "Move", "Outro"}) m_animator->ResetTrigger(trigger);
    m_animator->SetBool("IsFail", false);
    m_animator->SetTrigger("Reset");
    MakeCardsNotInteractable();  // until they are dealt
}

void HighwayCardAnimHandler::CardsAppear() {
    constexpr size_t k_othersOfFour = 3;
    UILayout* row = GetObject().FindInChildren<UILayout>();
    // The lost prizes are the cards not picked, so 3 of them mean a row of 4, and only that row is
    // arranged anew. They are counted while dealing, so they must be known before the player
    // picks.
    if (row && Run().lostPrizesThisStep.size() == k_othersOfFour) row->Arrange();
    m_animator->SetTrigger("Intro");
}

void HighwayCardAnimHandler::SetRoadblock() { m_animator->SetBool("IsRoadblock", Run().currentStepIsRoadblock); }

void HighwayCardAnimHandler::CardsMove() {
    m_animator->SetTrigger("Move");
    // Should the deal still be pending, it must not start after the row has moved.
    m_animator->ResetTrigger("Intro");
}

void HighwayCardAnimHandler::CardsDisappear() {
    m_animator->SetBool("IsFail", false);
    m_animator->SetTrigger("Outro");
}

// Sets the flag without the Outro trigger. It stays set until CardsDisappear or ResetAnim clears
// it.
void HighwayCardAnimHandler::CardsDisappearFail() { m_animator->SetBool("IsFail", true); }

void HighwayCardAnimHandler::FanCardsAudioEffect() { PlaySound(SoundClipNames::HtwShowCards); }

void HighwayCardAnimHandler::MakeCardsInteractable() {
    for (const auto& card : m_cardObjects) {
        // Cards that are not on show are passed over and keep the state they had.
        if (card->GetObject().IsActiveInHierarchy()) card->MakeInteractable(true);
    }
}

void HighwayCardAnimHandler::MakeCardsNotInteractable() {
    for (const auto& card : m_cardObjects) card->MakeInteractable(false);
}

void HighwayCardAnimHandler::OnCardsFinishMove() {
    Tell(HighwayEventCode::CardsFinishMove);
    // The picked card takes over from the one in the row, which is hidden. A negative m_index is
    // caught as well: cast to size_t, -1 becomes the largest value and fails the test.
    if (static_cast<size_t>(m_index) < m_cardObjects.size())
        m_cardObjects[static_cast<size_t>(m_index)]->RemoveCardFromHand();
}

// Puts back the card that OnCardsFinishMove hid, so the next deal has the whole row. Done earlier,
// it would show up again while the row is still leaving.
void HighwayCardAnimHandler::EndOutro() {
    Game::HighwayManager()->m_cardOutroIsDone = true;
    for (const auto& card : m_cardObjects) card->AddCardToHand();
}

// --- The picked card

void HighwaySelectedCardAnimHandler::OnWake() {
    m_animator = Find<Animator>();
    SubscribeTo(*this, HighwayEventCode::Start, [this] { ResetAnim(); });
    SubscribeTo(*this, HighwayEventCode::CardsFinishMove, [this] { MoveCard(); });
    for (const auto event :
         {HighwayEventCode::NextMile, HighwayEventCode::RetryMile, HighwayEventCode::QueryReady_Abandon})
        SubscribeTo(*this, event, [this] { CardDisappear(); });
}

void HighwaySelectedCardAnimHandler::OnCardSelected(int index) {
    // Where the picked card starts for each place in the row: index 2 gives 0.6. Other indices
    // leave the last value in place.
    static constexpr std::array k_places{0.0f, 0.3f, 0.6f, 1.0f};
    if (index >= 0 && static_cast<size_t>(index) < k_places.size())
        m_animator->SetFloat("CardMove", k_places[static_cast<size_t>(index)]);
}

void HighwaySelectedCardAnimHandler::ResetAnim() {
    for (const char* trigger : {"Intro", "Outro"}) m_animator->ResetTrigger(trigger);
    m_animator->SetTrigger("Reset");
}

void HighwaySelectedCardAnimHandler::MoveCard() {
    // A roadblock goes before a duplicate: 1 for a roadblock, 0.5 for a duplicate, 0 for a plain
    // prize. The value is kept because CardResultAudioEffect picks its sound by it later, where a
    // duplicate sounds like a prize.
    m_winFail = Run().currentStepIsRoadblock ? 1 : Run().currentPrize.isDuplicate ? 0.5f : 0;
    m_animator->SetFloat("WinFail", m_winFail);
    m_animator->SetTrigger("Intro");
}

void HighwaySelectedCardAnimHandler::CardDisappear() { m_animator->SetTrigger("Outro"); }

void HighwaySelectedCardAnimHandler::CardFlipAudioEffect() { PlaySound(SoundClipNames::HtwDrawCard); }

void HighwaySelectedCardAnimHandler::CardResultAudioEffect() {
    PlaySound(m_winFail == 1 ? SoundClipNames::HtwRoadblock : SoundClipNames::HtwNotRoadblock);
    if (auto* screen = GetObject().FindInParents<UIHighwayScreen>()) screen->OnCardTurned();
}

void HighwaySelectedCardAnimHandler::DuplicateUIChange() {
    // The card changes first, so it already shows the workshop amount when the screen is told of
    // the exchange.
    m_selectedCard->DuplicateToWorkshop();
    if (auto* screen = GetObject().FindInParents<UIHighwayScreen>()) screen->OnPrizeExchanged();
}

// --- A card of a look

void UIHighwayCardAward::Setup(const CustomisationItem& item, bool isBeingAwarded) {
    const bool isOwned = Game::CustomisationManager()->IsItemUnlocked(item);
    // An award goes before ownership, so a look that is owned and being awarded plays Award, yet
    // still gets its checkmark.
    if (isBeingAwarded)
        m_animator->SetTrigger("Award");
    else if (isOwned)
        m_animator->SetTrigger("Owns");
    m_checkmark->SetActive(isOwned);
    // A look neither owned nor being awarded keeps the pictures and texts that the card already
    // has.
    if (!isBeingAwarded && !isOwned) return;

    const Truck* truck = TruckOf(item);
    m_icon->SetSprite(item.Thumbnail());
    m_setName->SetText(item.LocalisedName());
    m_carName->SetText(truck ? truck->LocalisedNameForPrestigeLevel(0) : "");
    if (truck) m_carIcon->SetSprite(truck->GetThumbnail(0));
    m_multiplier->GetObject().Parent()->SetActive(false);
}

void UIHighwayCardAward::ResetAnimation() {
    m_animator->Rebind();
    for (const char* trigger : {"Award", "Owns"}) m_animator->ResetTrigger(trigger);
}

// --- What is on board

// Under which a prize that was just won is found on board.
static std::string KeyOf(const HighwayManager::HighwayPrize& prize) {
    // Must be tested first: AddPrizeToUI puts no look on board for a duplicate, so the look's GUID
    // might not be found there.
    if (prize.isDuplicate) return std::string(Currency::k_workshop);
    return prize.customisationItems.empty() ? prize.PrizeType() : prize.customisationItems.front().m_itemGUID;
}

// Both go together. A key left in the dictionary alone would not count as new and would never get
// a place in the list again.
void UIHighwayPrizeManager::Reset() {
    m_prizeUIList.clear();
    m_prizeUIDict.clear();
}

// Amounts are summed afresh from zero, so a repeated call doubles nothing. With 200 of a currency
// from earlier miles and 50 just won, it shows 250, or 200 if the mile was not won. The earlier
// prizes must not contain the current one yet, or it would count twice.
void UIHighwayPrizeManager::UpdatePrizeUIs(bool hasWonMile) {
    for (auto& [key, amount] : m_prizeUIDict) amount = 0;  // places are kept
    AddPrizeToUI(Run().cumulativePreviousPrizes);
    if (hasWonMile) AddPrizeToUI(Run().currentPrize);
    // Count and amounts must be ready before UpdatePrizes, as the items read them when it arrives.
    SetItemCount(static_cast<int>(m_prizeUIList.size()));
    Tell(HighwayEventCode::UpdatePrizes);
    if (!hasWonMile) return;
    // A new key stands at the end of the list, a known one at its old place. A prize without a key
    // is not found and nothing scrolls.
    const auto place = std::ranges::find(m_prizeUIList, KeyOf(Run().currentPrize));
    if (place != m_prizeUIList.end()) AutoScroll(static_cast<float>(place - m_prizeUIList.begin()));  // there it lands
}

void UIHighwayPrizeManager::AddPrizeToUI(const HighwayManager::HighwayPrize& prize) {
    const auto add = [this](const std::string& key, int amount) {
        // try_emplace leaves a known amount alone, so the list gets a key once, in the order of
        // winning, and later prizes add to it.
        const auto [entry, isNew] = m_prizeUIDict.try_emplace(key, 0);
        if (isNew) m_prizeUIList.push_back(key);
        entry->second += amount;
    };
    for (const auto& [currency, amount] : prize.m_prizeAmounts) add(currency, amount);
    if (prize.isDuplicate) return;
    for (const CustomisationItem& item : prize.customisationItems) add(item.m_itemGUID, 1);
}

int UIHighwayPrizeManager::AmountOf(const std::string& key) const {
    const auto found = m_prizeUIDict.find(key);
    return found == m_prizeUIDict.end() ? 0 : found->second;
}

void UIHighwayPrizeScrollerItem::OnWake() {
    VorlaScrollerItem::OnWake();
    SubscribeTo(*this, HighwayEventCode::Start, [this] { m_animator->SetTrigger("Reset"); });
    // An item's index may stay the same while the list behind it changes, so it also reads its key
    // and amount anew here. UpdatePrize goes first because UpdateAmount looks up the key it
    // stores.
    SubscribeTo(*this, HighwayEventCode::UpdatePrizes, [this] {
        UpdatePrize(Index());
        UpdateAmount();
    });
    SubscribeTo(*this, HighwayEventCode::Abandon, [this] { m_animator->SetTrigger("Outro"); });
}

void UIHighwayPrizeScrollerItem::OnIndexChanged(int index) {
    VorlaScrollerItem::OnIndexChanged(index);
    UpdatePrize(index);
    UpdateAmount();
}

void UIHighwayPrizeScrollerItem::UpdatePrize(int index) {
    const auto* list = GetObject().FindInParents<UIHighwayPrizeManager>();
    if (!list || index < 0 || static_cast<size_t>(index) >= list->Keys().size()) return;
    m_prizeString = list->Keys()[static_cast<size_t>(index)];
    // The key is a currency or the GUID of a look. It is tried as a currency first, and without a
    // sprite it is looked up among the looks.
    std::shared_ptr<Sprite> picture = Highway().SpriteOf(m_prizeString);
    if (!picture) {
        if (const auto item = Game::CustomisationManager()->Data().GetItem(m_prizeString)) picture = item->Thumbnail();
    }
    m_prizeImage->SetSprite(picture);
    m_prizeImage2->SetSprite(picture);

    const HighwayManager::HighwayPrize& won = Run().currentPrize;
    // Add plays where an amount grows: 50 won on top of 200 plays it, the first 50 of a currency
    // does not. A duplicate plays it even if it brings the first workshop amount.
    const bool hasGrown = won.isDuplicate || Run().cumulativePreviousPrizes.Amount(m_prizeString) > 0;
    if (hasGrown && m_prizeString == KeyOf(won)) m_animator->SetTrigger("Add");
}

void UIHighwayPrizeScrollerItem::UpdateAmount() {
    const auto* list = GetObject().FindInParents<UIHighwayPrizeManager>();
    if (list && !m_prizeString.empty()) m_prizeAmount->SetText(std::to_string(list->AmountOf(m_prizeString)));
}

// --- The sign

void UIMileCounter::SetUI(int mile) {
    GetObject().SetActive(mile <= HighwayCalculator::k_lastMile);
    m_number->SetText(std::to_string(mile));
    m_currentNumber->SetText(std::to_string(mile));
    if (!m_anim) return;
    m_anim->GetObject().SetActive(mile > 0);  // the place before the first one stays free
    // Mile 30 divides by both, so super is tested first: 30 gives 1, 25 gives 0.5 and 7 gives 0.
    // Mile 0 would pass as super too, but m_anim is hidden for it.
    const bool isSuper = mile % 30 == 0, isJackpot = mile % 5 == 0;
    m_anim->SetFloat("JackpotState", isSuper ? 1 : isJackpot ? 0.5f : 0);
    m_jackpotText->SetText(isSuper     ? VorlaText::Localise(LocalisationKeys::HTW_SUPER_JACKPOT)
                           : isJackpot ? VorlaText::Localise(LocalisationKeys::HTW_JACKPOT)
                                       : "");
}
