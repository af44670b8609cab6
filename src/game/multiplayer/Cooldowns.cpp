// Trucks rest after a tournament race, unless somebody pays for their fuel. And
// what the service gives away: fuel, and the prizes of a season.

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

#include "engine/base/Numbers.h"
#include "engine/base/TextForms.h"
#include "game/multiplayer/IMPNetworkInterface.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/UIUtils.h"
#include "ui/framework/VorlaScreenManager.h"

// Keeps, for each truck name and prestige level, the server time at which its rest ends, and
// derives from it the time left, the texts and the price of ending it early. An entry doesn't
// vanish when its time is over; it stays until a removal erases it, so the queries compare with
// the server's clock. A paid removal runs from the checks over a confirmation to the service, and
// the entry goes only after its consent. Free fuel and season prizes are claimed through the same
// Ask, with the outcome reported to a callback.
const DateTime* MultiplayerManager::FindCooldown(const std::string& vehicleName, int prestigeLevel) const {
    const auto vehicle = m_vehicleCooldowns.find(vehicleName);
    if (vehicle == m_vehicleCooldowns.end()) return nullptr;
    const auto end = vehicle->second.find(prestigeLevel);
    // Points into the map, so it must not be used after that entry has been erased.
    return end == vehicle->second.end() ? nullptr : &end->second;
}

void MultiplayerManager::SetVehicleCooldown(const std::string& vehicleName, int prestigeLevel,
                                            std::optional<DateTime> end) {
    constexpr double k_usualHours = 4;
    // An end that is given wins; otherwise a rest set at 10:00 server time ends at 14:00. An
    // earlier entry for the same truck and level is overwritten.
    m_vehicleCooldowns[vehicleName][prestigeLevel] =
        end ? *end : Game::ServerTime() + TimeSpan::FromHours(k_usualHours);
}

// Turns a duration into a point in time, so the rest runs on by itself and nothing has to be
// counted down. With a remaining time of zero or less the entry is over from the start.
void MultiplayerManager::SetVehicleCooldown(const std::string& vehicleName, int prestigeLevel, TimeSpan remaining) {
    SetVehicleCooldown(vehicleName, prestigeLevel, Game::ServerTime() + remaining);
}

TimeSpan MultiplayerManager::GetCooldown(const std::string& vehicleName, int prestigeLevel) const {
    const DateTime* end = FindCooldown(vehicleName, prestigeLevel);
    // Negative once the end has passed, so callers test for more than zero and not for unequal.
    return end ? *end - Game::ServerTime() : TimeSpan();
}

bool MultiplayerManager::HasCooldown(const std::string& vehicleName, int prestigeLevel) const {
    // With m_enable off no truck counts as resting, though the entries stay. The time left, the
    // texts and the price don't look at this switch.
    return m_enable && GetCooldown(vehicleName, prestigeLevel) > TimeSpan();
}

bool MultiplayerManager::HasAnyVehiclesInCooldown() const {
    // Asks HasCooldown rather than whether the maps are filled, because ended entries and emptied
    // inner maps may still be there.
    return std::ranges::any_of(m_vehicleCooldowns, [this](const auto& vehicle) {
        return std::ranges::any_of(vehicle.second,
                                   [&](const auto& level) { return HasCooldown(vehicle.first, level.first); });
    });
}

DateTime MultiplayerManager::GetLastCooldownTime() const {
    // Returned as it is when there are no entries. Ended ones take part too, so the result may lie
    // in the past.
    DateTime last;
    for (const auto& [vehicle, levels] : m_vehicleCooldowns) {
        for (const auto& [level, end] : levels) last = std::max(last, end);
    }
    return last;
}

std::string MultiplayerManager::GetCooldownTimeAsString(const std::string& vehicleName, int prestigeLevel) const {
    const DateTime* end = FindCooldown(vehicleName, prestigeLevel);
    // The moment of the end, not the time left, and empty without an entry; GetCooldownAsString
    // gives the countdown.
    return end ? FormatServerDate(*end) : "";
}

std::string MultiplayerManager::GetCooldownAsString(const std::string& vehicleName, int prestigeLevel) const {
    // Rounded up, so with 0.2 s left it still shows one second, and READY appears only when the
    // rest is really over. A missing entry also gives READY.
    const auto seconds = static_cast<int>(std::ceil(GetCooldown(vehicleName, prestigeLevel).TotalSeconds()));
    if (seconds <= 0) return "READY";
    // 3725 s are 1 hour, 2 minutes and 5 seconds; 754 s have no full hour and show as 12:34.
    const int hours = seconds / 3600 % 24, minutes = seconds / 60 % 60;
    return hours == 0 ? FormatText("{0:00}:{1:00}", {minutes, seconds % 60})
                      : FormatText("{0:00}:{1:00}:{2:00}", {hours, minutes, seconds % 60});
}

// In float32, like the service. A price is raised to the next step, also one that stands on a step.
int MultiplayerManager::GetCooldownPremiumCost(const std::string& vehicleName, int prestigeLevel) const {
    const auto hours = static_cast<float>(GetCooldown(vehicleName, prestigeLevel).TotalHours());
    // The part of a full rest that is left, times the span between least and full price. With 2
    // hours left, a base time of 240, a full price of 50 and a least one of 10 it is 2 / 4 * 40 =
    // 20, which makes a price of 30.
    const float share = hours / (m_baseVehicleCooldownTime / 60) *
                        static_cast<float>(m_baseCooldownPremiumCost - m_minimumCooldownPremiumCost);
    const int64_t price = int64_t{m_minimumCooldownPremiumCost} + ToInt(static_cast<double>(share));
    // At least 1, or the remainder below would divide by zero.
    const int64_t step = std::max(m_cooldownPremiumCostRoundUpValue, 1);
    // With steps of 5, 32 becomes 32 + 5 - 2 = 35, and 30 becomes 35 as well. Zero and negative
    // prices are left alone. The sums are in 64 bits, so they can't overflow before the clamp
    // brings them back into an int.
    const int64_t raised = price > 0 ? price + step - price % step : price;
    return static_cast<int>(
        std::clamp<int64_t>(raised, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}

// --- Ending the rest

void MultiplayerManager::RemoveVehicleCooldown(const std::string& vehicleName, int prestigeLevel,
                                               RemoveCooldownType type, std::function<void(bool, bool)> onComplete) {
    const Action leave = [this] { ReturnToMainScreen(); };
    if (!IsConnected([=, this] { RemoveVehicleCooldown(vehicleName, prestigeLevel, type, onComplete); }, leave)) return;
    // Comes before the search for the entry, and its result is kept: the second value given to
    // onComplete tells whether the season has ended, the first whether a running rest was lifted.
    const bool hasEnded = LeaveIfEnded();
    if (hasEnded || !FindCooldown(vehicleName, prestigeLevel)) return onComplete(false, hasEnded);

    const bool isOver = GetCooldown(vehicleName, prestigeLevel) <= TimeSpan();
    // Neither case needs payment or the service. An entry already over is erased but reported as
    // false, for there was no rest to lift; ClientOnly on a running one reports true.
    if (isOver || type == RemoveCooldownType::ClientOnly) {
        m_vehicleCooldowns[vehicleName].erase(prestigeLevel);
        return onComplete(!isOver, false);
    }
    const bool isPremium = type == RemoveCooldownType::Premium;
    // Premium pays by the time left, stamina a flat 1.
    const Currency::Amount price(isPremium ? Currency::k_premium : Currency::k_stamina,
                                 isPremium ? GetCooldownPremiumCost(vehicleName, prestigeLevel) : 1);
    if (!Game::Currency()->CanAfford(price)) {
        // A negative balance counts as 0: for a price of 1 and a balance of -3 the popup asks for
        // 1, not 4.
        const int missing = price.Quantity() - std::max(Game::Currency()->GetBalance(price.Name()), 0);
        NotEnoughPopupData data(LocalisationKeys::POPUP_YOU_NEED, LocalisationKeys::None, isPremium, missing,
                                [] { VorlaScreenManager::OpenPopup(PopupNames::Store); }, {});
        data.m_confirmationButtonText = LocalisationKeys::BUTTON_BUY;
        VorlaScreenManager::OpenPopup(PopupNames::NotEnoughPopup, data);
        // Told at once, which is why the popup above gets no cancel action. After a purchase the
        // player has to start the removal anew.
        return onComplete(false, false);
    }
    const char* body =
        isPremium ? "POPUP_PVP_PURCHASE_COOLDOWN_BODY_PREMIUM" : "POPUP_PVP_PURCHASE_COOLDOWN_BODY_STAMINA";
    // The price shown is the one worked out when the popup opens, and PayForCooldown sends none
    // along. Declining asks LeaveIfEnded again, since the season may end while the popup stands
    // open.
    UIConfirmPopupData data(
        LocalisationKeys::POPUP_PVP_PURCHASE_COOLDOWN_TITLE, FormatText(Game::Localise(body), {price.Quantity()}),
        [=, this] { PayForCooldown(vehicleName, prestigeLevel, type, onComplete); },
        [=, this] { onComplete(false, LeaveIfEnded()); });
    data.m_isOnPurpose = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void MultiplayerManager::RemoveAllCooldowns(RemoveCooldownType type) {
    const auto cooldowns = m_vehicleCooldowns;  // for each one removed leaves the map
    for (const auto& [vehicle, levels] : std::views::reverse(cooldowns)) {
        for (const auto& [level, end] : std::views::reverse(levels)) {
            RemoveVehicleCooldown(vehicle, level, type, [type](bool, bool) {
                // PayForCooldown raises the overlay and leaves lowering it to this callback.
                // ClientOnly never raises it.
                if (type != RemoveCooldownType::ClientOnly) ShowLoadingOverlay(false);
            });
        }
    }
}

void MultiplayerManager::RemoveAllExpiredCooldowns() {
    for (auto& [vehicle, levels] : m_vehicleCooldowns) {
        // An entry that ends at this very moment goes too, which fits HasCooldown, where it no
        // longer counts. The truck's own entry stays, even with no levels left.
        std::erase_if(levels, [](const auto& level) { return level.second <= Game::ServerTime(); });
    }
}

void MultiplayerManager::PayForCooldown(const std::string& vehicleName, int prestigeLevel, RemoveCooldownType type,
                                        std::function<void(bool, bool)> onComplete) {
    // Name and callback are captured as copies, here and for the answer, because the references
    // passed in may be gone by the time these run.
    const Action retry = [=, this] { PayForCooldown(vehicleName, prestigeLevel, type, onComplete); };
    if (!IsConnected(retry, [this] { ReturnToMainScreen(); })) return;
    ValueMap arguments = SeasonArguments();
    arguments["vehicleName"] = vehicleName;
    arguments["prestigeLevel"] = prestigeLevel;
    arguments["removeType"] = static_cast<int32_t>(type);
    ShowLoadingOverlay(true);
    Ask([=, this](ValueMap& response) { return m_MPNetworkInterface->removeVehicleCooldown(arguments, response); }, {},
        [=, this](bool success) {
            bool hasEnded = false;
            if (success) {
                // Erased only now, so after a failed request the truck rests on as before.
                m_vehicleCooldowns[vehicleName].erase(prestigeLevel);
                AnalyticsCollector::Spend spend;
                spend.purchaseType = EnumName(Currency::PurchaseType::VehicleCooldown);
                spend.item = vehicleName;
                spend.stamina = 1;
                if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->CurrencySpent(spend);
            } else {
                hasEnded = LeaveIfEnded();
                if (!hasEnded) SayProblem(LocalisationKeys::CONNECTION_TO_SERVER_FAILED);
            }
            onComplete(success, hasEnded);
        });
}

// --- Presents

void MultiplayerManager::ClaimFreeStamina(Done onComplete) {
    if (!IsConnected([=, this] { ClaimFreeStamina(onComplete); }, [=] { onComplete(false); })) return;
    ShowLoadingOverlay(true);
    // onComplete gets the result directly, so lowering the overlay is not done here and falls to
    // whoever passes it in.
    Ask([this](ValueMap& response) { return m_MPNetworkInterface->claimFreeStamina(response); }, {}, onComplete);
}

void MultiplayerManager::DisplayRewards() const {
    // Without a reward the popup gets a default one instead of reading an empty optional.
    VorlaScreenManager::OpenPopup(PopupNames::Popup_TournamentEnd,
                                  TournamentEndPopupData(m_status.m_reward.value_or(TournamentReward())));
}

void MultiplayerManager::ClaimRewards(std::function<void(bool, const std::optional<TournamentReward>&)> onComplete) {
    // The prize waits at the service, which is asked for it when the player comes again.
    const Action leave = [this] {
        ClearStatus();
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::Popup_TournamentEnd);
    };
    // The way out when there is no connection: the status is cleared and the popup closed before
    // the caller hears false without a reward.
    const Action cancel = [=] {
        leave();
        onComplete(false, {});
    };
    if (!IsConnected([=, this] { ClaimRewards(onComplete); }, cancel)) return;
    // A copy, since m_status loses its reward on success and the callbacks still hand it on
    // afterwards.
    const std::optional<TournamentReward> reward = m_status.m_reward;
    const Done onAnswer = [=, this](bool success) {
        ShowLoadingOverlay(false);
        if (success) {
            m_status.m_reward.reset();
            return onComplete(true, reward);
        }
        // Confirming reports false together with the reward, which is still kept in m_status, so
        // it can be claimed again. Declining runs leave and doesn't call onComplete.
        VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, UIConfirmPopupData(
                                                                    LocalisationKeys::CONNECTION_ERROR_TITLE,
                                                                    LocalisationKeys::CONNECTION_TO_SERVER_FAILED,
                                                                    [=] { onComplete(false, reward); }, leave));
    };
    // Without a reward there is no claimId to send, so it takes the path of a failed answer
    // without a request.
    if (!reward) return onAnswer(false);
    const ValueMap arguments{{"claimId", reward->m_claimId.ToString()}};
    ShowLoadingOverlay(true);
    Ask([=, this](ValueMap& response) { return m_MPNetworkInterface->claimReward(arguments, response); }, {}, onAnswer);
}
