/*
 * Gets offers and receipts for PlayerOffers and carries out its triggers and claims, either on
 * this device or with a server. The local class reads remote values and preferences and answers
 * inside the call; the network class sends requests and answers from their callbacks. Both hand
 * their results to the same PlayerOffers methods, so a claim granted here ends in
 * ParseClaimOfferResponse whoever decided it. They also share its flags: a request for offers or
 * receipts is over when its Requested flag is false, and Refresh waits for both.
 */
#include "game/progression/offers/OfferRequests.h"

#include <algorithm>
#include <optional>

#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "foundation/EventCodes.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {

constexpr const char* k_offersConfigKey = "OffersConfig";
constexpr const char* k_receiptsKey = "OfferReceipts";

// What a text that came from outside holds below the key, or the complaint that it holds nothing.
std::optional<ValueList> ListIn(const Value& answer, const char* key, const char* complaint) {
    // The list is copied out, so it outlives the answer it came from. An empty list is still a
    // list and passes; nullopt means that the key holds none.
    if (const ValueList* list = answer[key].List()) return *list;
    VorlaLoggingController::LogError(std::string(complaint) + key);
    return std::nullopt;
}

Value ReadAnswer(const std::string& text, const char* what) {
    try {
        return ParseJson(text);
    } catch (const std::exception& error) {
        VorlaLoggingController::LogError(std::string(what) + " can't be read: " + error.what());
        return {};
    }
}

void FailClaim() { EventRouter::Global().RouteEvent(GameEventCode::PlayerOffers_OfferClaimFailed); }

// False: the store refused, and nobody will hear of it otherwise.
void BuyInStore(const PlayerOffers::OfferData& offer) {
    if (!Game::IAPManager() || !Game::IAPManager()->StartPurchase(offer.m_productId)) FailClaim();
}

}  // namespace

// --- This device

void LocalPlayerOfferRequests::RequestOffers() {
    m_offers.m_networkOffersReceived = false;
    // Leaves before the last line, so the Requested flag keeps its value until ABTestDataReceived
    // makes PlayerOffers ask again.
    if (!VorlaAnalytics::HasReceivedABTestData()) return;
    const std::string text = VorlaAnalytics::GetABTestAttributeString(k_offersConfigKey, "");
    // An empty text still ends the request, but m_networkOffersReceived stays false, and
    // GivePaidOffers then holds back until the waiting time is over.
    if (!text.empty()) {
        const auto offers = ListIn(ReadAnswer(text, k_offersConfigKey), PlayerOffers::k_offersJsonKey,
                                   "PlayerOffers:LocalRequestOffers - did not receive the response key: ");
        if (offers) m_offers.ReceiveOffers(*offers);
    }
    m_offers.m_networkOffersRequested = false;
}

void LocalPlayerOfferRequests::RequestReceipts() {
    m_offers.m_networkReceiptsReceived = false;
    if (VorlaPlayerPrefs::HasKey(k_receiptsKey)) {
        const Value stored = ReadAnswer(VorlaPlayerPrefs::GetString(k_receiptsKey), k_receiptsKey);
        const auto receipts = ListIn(stored, PlayerOffers::k_receiptsJsonKey,
                                     "PlayerOffers:NetworkRequestReceipts - did not receive the response key: ");
        // ReceiveOfferReceipts saves what it took under the same key, so a damaged entry is gone
        // from the preferences after this reading.
        if (receipts) m_offers.ReceiveOfferReceipts(*receipts);
    }
    m_offers.m_networkReceiptsRequested = false;
}

bool LocalPlayerOfferRequests::TriggerOffer(const PlayerOffers::Offer& offer) {
    const bool isPurchasable = offer->m_type == OfferData::Type::Purchasable;
    if (!isPurchasable && std::ranges::count(m_offers.m_offersTriggering, offer) > 0) return false;
    // The receipt starts the offer's time: triggered now, with 0 claims. A purchasable offer gets
    // an empty value, hence no receipt, and the answer is false.
    m_offers.OfferTriggered(offer,
                            isPurchasable ? Value() : m_offers.MakeReceipt(offer->m_guid, Game::ServerTime(), 0));
    return !isPurchasable;
}

void LocalPlayerOfferRequests::ClaimOffer(const PlayerOffers::Offer& offer, const std::string& currencyType, bool) {
    if (currencyType.empty() && !offer->m_productId.empty()) return BuyInStore(*offer);
    const auto receipt = m_offers.GetOfferReceipt(offer->m_guid);
    // A claim needs a receipt with room for one more: with m_maxClaims 1 and one claim made, 1 < 2
    // ends it here, before money is taken.
    if (!receipt || offer->m_maxClaims < receipt->m_numTimesClaimed + 1) return FailClaim();

    // Builds the answer that a server would give, with one claim more and the old trigger date. It
    // refers to locals, so it has to run before this method returns.
    const auto claim = [&] {
        const Value claimed =
            m_offers.MakeReceipt(offer->m_guid, receipt->m_triggeredDateTime, receipt->m_numTimesClaimed + 1);
        m_offers.ParseClaimOfferResponse(ValueMap{{PlayerOffers::k_receiptJsonKey, claimed}});
    };
    // A currency other than premium is priced from m_softCurrency1Cost. Without a currency, or at
    // a price of 0, the cost is Zero and still goes through Buy.
    const int32_t price = currencyType == Currency::k_premium ? offer->m_hardCurrency1Cost : offer->m_softCurrency1Cost;
    const Currency::Amount cost =
        currencyType.empty() || price == 0 ? Currency::Amount::Zero() : Currency::Amount(currencyType, price);
    // Analytics are off here because ParseClaimOfferResponse reports the bought offer itself.
    if (!Game::Currency()->Buy(cost, Currency::PurchaseType::Vehicle, offer->m_name, claim, false)) FailClaim();
}

void LocalPlayerOfferRequests::SaveReceipts(const PlayerOffers::Receipts& receipts) {
    ValueList list;
    for (const auto& [id, receipt] : receipts)
        list.push_back(m_offers.MakeReceipt(id, receipt->m_triggeredDateTime, receipt->m_numTimesClaimed));
    VorlaPlayerPrefs::SetString(k_receiptsKey, ToJson(ValueMap{{PlayerOffers::k_receiptsJsonKey, list}}));
}

// --- A server

NetworkPlayerOfferRequests::NetworkPlayerOfferRequests(PlayerOffers& offers, Send send)
    : m_offers(offers), m_send(std::move(send)) {
    if (m_send) return;
    m_send = [](const Request& request) {
        return Game::NetworkRequest(request.endPoint, request.payload, request.onSuccess, request.onFailure,
                                    request.isQuiet, request.maxRetries);
    };
}

namespace {
std::string StatusText(int code, const std::string& message) {
    return FormatText("Status Code: {0} - Error Message: {1}", {code, message});
}
}  // namespace

void NetworkPlayerOfferRequests::RequestOffers() {
    m_offers.m_networkOffersReceived = false;
    Request request{.endPoint = "api/user/activeoffers"};
    // The callbacks keep a bare pointer to this object, so it has to live until the answer or the
    // failure has come.
    request.onSuccess = [this](const Value& answer) {
        const auto offers = ListIn(answer, PlayerOffers::k_offersJsonKey,
                                   "PlayerOffers:NetworkRequestOffers - did not receive the response key: ");
        if (offers) m_offers.ReceiveOffers(*offers);
        m_offers.m_networkOffersRequested = false;
    };
    request.onFailure = [this](int code, const std::string& message) {
        VorlaLoggingController::LogError("PlayerOffers:NetworkRequestOffers - " + StatusText(code, message));
        m_offers.m_networkOffersRequested = false;
    };
    m_offers.m_networkOffersRequested = true;  // the answer may come inside the call
    if (!m_send(request)) m_offers.m_networkOffersRequested = false;
}

void NetworkPlayerOfferRequests::RequestReceipts() {
    m_offers.m_networkReceiptsReceived = false;
    Request request{.endPoint = "api/user/offerreceipts"};
    request.onSuccess = [this](const Value& answer) {
        const auto receipts = ListIn(answer, PlayerOffers::k_receiptsJsonKey,
                                     "PlayerOffers:NetworkRequestReceipts - did not receive the response key: ");
        if (receipts) m_offers.ReceiveOfferReceipts(*receipts);
        m_offers.m_networkReceiptsRequested = false;
    };
    request.onFailure = [this](int code, const std::string& message) {
        VorlaLoggingController::LogError("PlayerOffers:NetworkRequestReceipts - " + StatusText(code, message));
        m_offers.m_networkReceiptsRequested = false;
    };
    // If the flag were set after an answer that came inside m_send, it would stay true, and
    // Refresh would go on waiting.
    m_offers.m_networkReceiptsRequested = true;
    if (!m_send(request)) m_offers.m_networkReceiptsRequested = false;
}

bool NetworkPlayerOfferRequests::TriggerOffer(const PlayerOffers::Offer& offer) {
    if (offer->m_type == OfferData::Type::Purchasable) {
        // A purchasable offer has no time that starts with its trigger, so the server isn't asked
        // and no receipt is made.
        m_offers.OfferTriggered(offer, {});
        return false;
    }
    auto& triggering = m_offers.m_offersTriggering;
    if (std::ranges::count(triggering, offer) > 0) return false;
    // Marks the offer as under way, so a second trigger before the answer is refused. Success,
    // failure and a refused send each take the mark off, or the offer couldn't be triggered again.
    triggering.push_back(offer);

    Request request{.endPoint = "api/user/triggeroffer", .payload = ValueMap{{"offerId", offer->m_guid.ToString()}}};
    request.onSuccess = [this, offer](const Value& answer) {
        std::erase(m_offers.m_offersTriggering, offer);
        const Value& receipt = answer[PlayerOffers::k_receiptJsonKey];
        if (receipt.IsMap()) return m_offers.OfferTriggered(offer, receipt);
        VorlaLoggingController::LogError(
            "PlayerOffers:NetworkTriggerOffer - did not receive the response key: offerReceipt");
    };
    request.onFailure = [this, offer](int, const std::string&) { std::erase(m_offers.m_offersTriggering, offer); };
    if (!m_send(request)) std::erase(triggering, offer);
    return true;
}

void NetworkPlayerOfferRequests::ClaimOffer(const PlayerOffers::Offer& offer, const std::string& currencyType,
                                            bool isQuietRequest) {
    if (currencyType.empty() && !offer->m_productId.empty()) return BuyInStore(*offer);
    // Premium is sent as hardCurrency1, its server name. A lock box is sent without a currency
    // even if one was passed.
    ValueMap payload;
    if (!currencyType.empty() && offer->m_type != OfferData::Type::LockBox)
        payload["currencyType"] = Currency::ServerName(currencyType);
    payload["offerId"] = offer->m_guid.ToString();
    Request request{.endPoint = "api/game/claimoffer", .payload = payload, .isQuiet = isQuietRequest};
    request.onSuccess = [this](const Value& answer) { m_offers.ParseClaimOfferResponse(answer); };
    request.onFailure = [](int, const std::string&) { FailClaim(); };
    if (!m_send(request)) FailClaim();
}
