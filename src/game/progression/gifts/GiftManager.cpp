/*
 * Keeps the times of two gifts and pays out their gems. The setup fills the gifts from a remote
 * value and reads their times from the preferences, or makes them due at a first start. The
 * getters pass the times through Game::EndOfPause, and the questions about what is due build on
 * these getters. A claim then takes one of two ways: offline it pays here and moves the times on,
 * while with a server the answer replaces times and gifts alike.
 */
#include "game/progression/gifts/GiftManager.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "foundation/TimeUtils.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/VorlaBackend.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "ui/framework/ScreenNames.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(GiftManager)

namespace {

// Players' times are stored under these keys. With another name HasKey finds nothing, and the
// setup makes the gift due at once.
constexpr const char* k_nextGift = "NextGiftTime";
constexpr const char* k_nextConsecutiveGift = "NextConsecutiveGiftTime";

// Unreadable ones are over, so their gift is due.
DateTime StoredTime(const char* key) { return ParseDate(VorlaPlayerPrefs::GetString(key)).value_or(DateTime()); }

}  // namespace

LootBundle::LootBundle(const Value& response) {
    // Anything but a map leaves the bundle empty, and IsValidGift then refuses it.
    if (!response.IsMap()) return;
    for (const auto& [name, serverName] : Currency::k_currencyServerNames) {
        const Value* quantity = response.Map()->Find(serverName);
        if (quantity)
            m_currencyQuantities[std::string(name)] = static_cast<int32_t>(quantity->AsInt64());  // lower half
    }
}

bool LootBundle::IsValidGift() const { return m_currencyQuantities.Has(Currency::k_premium); }

// --- Setting up

void GiftManager::OnWake() {
    // The handler is for values that arrive later; the direct call below takes those that are
    // there already.
    VorlaAnalytics::Get()->ABTestDataReceived.Add(this, [this] { SetupServerlessGiftManager(); });
    SetupServerlessGiftManager();
}

void GiftManager::SetupServerlessGiftManager() {
    const std::string text = VorlaAnalytics::GetABTestAttributeString("GiftManagerConfig", "");
    // Without a config the times aren't touched either. With one, a repeated setup replaces the
    // gifts but reads the stored times again, so a wait isn't started anew.
    if (text.empty()) return;
    const Value config = ParseJson(text);
    if (config.Size() > 0) {
        const auto number = [&](const char* key) {
            if (config[key].GetKind() != Value::Kind::Int64)
                throw std::runtime_error(std::string("GiftManagerConfig needs a whole number '") + key + "'");
            return config[key].AsInt64();
        };
        // Goes by the server's name for gems, so a configured gift passes through the same
        // constructor as one from a server answer.
        const auto holding = [](int64_t gems) { return LootBundle(ValueMap{{"hardCurrency1", gems}}); };
        // All three before any is used.
        const int64_t daily = number("GiftRewardAmount"), consecutive = number("ConsecutiveGiftRewardAmount"),
                      hours = number("ConsecutiveGiftCooldown");
        m_nextGift = holding(daily);
        m_nextConsecutiveGift = holding(consecutive);
        m_consecutiveCooldown = static_cast<int32_t>(hours);
    }
    // At a first start there is no key: the gift is due now, and that moment is stored. Later
    // starts keep what they find.
    if (VorlaPlayerPrefs::HasKey(k_nextGift))
        m_timeNextGiftAvailable = StoredTime(k_nextGift);
    else
        SetTimeNextGiftAvailable(Game::ServerTime());
    if (VorlaPlayerPrefs::HasKey(k_nextConsecutiveGift))
        m_timeNextConsecutiveGiftAvailable = StoredTime(k_nextConsecutiveGift);
    else
        SetTimeNextConsecutiveGiftAvailable(Game::ServerTime());
}

void GiftManager::SetTimeNextGiftAvailable(DateTime time) {
    // Preferences and field change together, so a restart finds the same time.
    VorlaPlayerPrefs::SetString(k_nextGift, FormatDate(time));
    m_timeNextGiftAvailable = time;
}
void GiftManager::SetTimeNextConsecutiveGiftAvailable(DateTime time) {
    VorlaPlayerPrefs::SetString(k_nextConsecutiveGift, FormatDate(time));
    m_timeNextConsecutiveGiftAvailable = time;
}

// --- What is due

DateTime GiftManager::TimeNextGiftAvailable() {
    // Hands over the stored end, the end of a pause begun now, and a way to store another end.
    // Asking for the time may therefore write to the preferences.
    return Game::EndOfPause(m_timeNextGiftAvailable, TimeUtils::NextDay(Game::ServerTime()),
                            [this](DateTime end) { SetTimeNextGiftAvailable(end); });
}
DateTime GiftManager::TimeNextConsecutiveGiftAvailable() {
    return Game::EndOfPause(m_timeNextConsecutiveGiftAvailable, NextConsecutiveGift(),
                            [this](DateTime end) { SetTimeNextConsecutiveGiftAvailable(end); });
}
DateTime GiftManager::NextConsecutiveGift() const {
    // With a cooldown of 4 hours, a claim at 10:00 gives 14:00.
    return Game::ServerTime() + TimeSpan::FromHours(m_consecutiveCooldown);
}

TimeSpan GiftManager::TimeToNextGift() { return TimeNextGiftAvailable() - Game::ServerTime(); }
TimeSpan GiftManager::TimeToNextConsecutiveGift() { return TimeNextConsecutiveGiftAvailable() - Game::ServerTime(); }

bool GiftManager::IsGiftAvailable() {
    // The test of the consecutive time serves for the daily gift too, because RedeemGiftOffline
    // sets it no later than the daily time.
    return m_nextGift && m_nextGift->IsValidGift() && VorlaBackend::IsConnected() &&
           TimeToNextConsecutiveGift() <= TimeSpan();
}

const LootBundle* GiftManager::CurrentGift() {
    // The pointer leads into this manager's own field, so what it shows changes when a setup or a
    // server answer replaces the gift.
    const auto given = [](const std::optional<LootBundle>& gift) { return gift ? &*gift : nullptr; };
    if (TimeToNextGift() <= TimeSpan()) return given(m_nextGift);
    return TimeToNextConsecutiveGift() <= TimeSpan() ? given(m_nextConsecutiveGift) : nullptr;
}

void GiftManager::RedeemGiftOffline(bool isDoubled, const Completion& onComplete) {
    {
        const SavedAsOne together;  // the gems, and when the next ones come
        const int multiplier = isDoubled ? 2 : 1;
        // Whichever comes first: claimed at 22:00 with 4 hours of cooldown and the next daily gift
        // at 00:00, it waits until 00:00, not 02:00.
        const auto waitForNext = [this] {
            SetTimeNextConsecutiveGiftAvailable(std::min(NextConsecutiveGift(), m_timeNextGiftAvailable));
        };
        if (TimeToNextGift() <= TimeSpan()) {
            Grant(m_nextGift, multiplier);
            // Must come before waitForNext, which reads this time. The other way round the minimum
            // would be the old time, already past, and the second gift would be paid in the same
            // claim.
            SetTimeNextGiftAvailable(TimeUtils::NextDay(Game::ServerTime()));
            waitForNext();
        }
        if (TimeToNextConsecutiveGift() <= TimeSpan()) {
            Grant(m_nextConsecutiveGift, multiplier);
            waitForNext();
        }
    }
    // Outside the block, so the saving as one has ended before the caller hears of it. It reports
    // true even when nothing was due.
    if (onComplete) onComplete(true);
}

void GiftManager::Grant(const std::optional<LootBundle>& gift, int multiplier) {
    // Without a gift nothing is paid, but the caller still moves its time on.
    if (!gift) return;
    const int32_t gems = multiplier * gift->Quantity(Currency::k_premium);
    Game::Currency()->AddToBalance({Currency::k_premium, gems}, false);
    VorlaScreenManager::RefreshTopBar();
}

// --- With a server

void GiftManager::PostGiftShownToServer(bool isDoubled, const Completion& onComplete) {
    constexpr int k_maxServerRetriesBeforeFailure = 3;
    // Holds its own copy of the callback, since the answer may come after this method has
    // returned.
    const auto complete = [onComplete](bool isDone) {
        if (onComplete) onComplete(isDone);
    };
    const auto succeed = [=, this](const Value& answer) {
        // Parsed first, so the callback already sees the new times and gifts.
        ParseGiftResponse(answer);
        complete(true);
    };
    const auto fail = [=](int, const std::string&) {
        VorlaLoggingController::LogError(
            std::string("GiftManager] - Error when posting to award the gift, doubled = '") +
            (isDoubled ? "True" : "False") + "'.");
        complete(false);
    };
    const bool isSent = Game::NetworkRequest("api/game/dailygift", ValueMap{{"doubled", isDoubled}}, succeed, fail,
                                             false, k_maxServerRetriesBeforeFailure);
    // A request that wasn't sent is reported as failed here, so the caller isn't left waiting.
    if (!isSent) fail(0, "");
}

void GiftManager::GetGiftFromServer() {
    Game::NetworkRequest("api/user/dailygift", {}, [this](const Value& answer) { ParseGiftResponse(answer); });
}

void GiftManager::ParseGiftResponse(const Value& response) {
    const Value& gift = response["dailyGift"];
    // An answer without this map leaves times and gifts as they were.
    if (!gift.IsMap()) return;
    const auto time = [&](const char* key) {
        const DateTime given = TimeUtils::ParseJavaScriptISODateTimeString(gift[key].AsText());
        // A time that can't be read counts as now, which makes that gift due.
        return given.IsSet() ? given : UtcNow();
    };
    const DateTime nextConsecutive = time("dateNextConsecutiveGiftAvailable"), next = time("dateNextGiftAvailable");
    m_timeNextConsecutiveGiftAvailable = nextConsecutive;
    m_timeNextGiftAvailable = next;
    m_nextGift = LootBundle(gift["nextGift"]);
    m_nextConsecutiveGift = LootBundle(gift["nextConsecutiveGift"]);
}
