#pragma once

#include <functional>

#include "game/progression/offers/PlayerOffers.h"

// Where offers come from and who decides about them.
class IPlayerOfferRequests {
public:
    using OfferData = PlayerOffers::OfferData;
    virtual ~IPlayerOfferRequests() = default;
    virtual void RequestOffers() = 0;
    virtual void RequestReceipts() = 0;
    virtual bool TriggerOffer(const PlayerOffers::Offer& offer) = 0;
    // Without a currency, an offer that has a product is bought in the store.
    virtual void ClaimOffer(const PlayerOffers::Offer& offer, const std::string& currencyType, bool isQuietRequest) = 0;
    virtual void SaveReceipts(const PlayerOffers::Receipts& receipts) = 0;
};

// This device alone: remote values, and receipts in the preferences.
class LocalPlayerOfferRequests final : public IPlayerOfferRequests {
public:
    explicit LocalPlayerOfferRequests(PlayerOffers& offers) : m_offers(offers) {}
    void RequestOffers() override;
    void RequestReceipts() override;
    bool TriggerOffer(const PlayerOffers::Offer& offer) override;
    void ClaimOffer(const PlayerOffers::Offer& offer, const std::string& currencyType, bool isQuietRequest) override;
    void SaveReceipts(const PlayerOffers::Receipts& receipts) override;

private:
    PlayerOffers& m_offers;
};

// A server that keeps the offers. The game ships without one, so nothing installs this.
class NetworkPlayerOfferRequests final : public IPlayerOfferRequests {
public:
    struct Request {
        std::string endPoint;
        Value payload = {};
        std::function<void(const Value& answer)> onSuccess = {};
        std::function<void(int code, const std::string& message)> onFailure = {};
        bool isQuiet = true;
        int maxRetries = 10;
    };
    using Send = std::function<bool(const Request&)>;  // whether it is on its way

    explicit NetworkPlayerOfferRequests(PlayerOffers& offers, Send send = {});
    void RequestOffers() override;
    void RequestReceipts() override;
    bool TriggerOffer(const PlayerOffers::Offer& offer) override;
    void ClaimOffer(const PlayerOffers::Offer& offer, const std::string& currencyType, bool isQuietRequest) override;
    void SaveReceipts(const PlayerOffers::Receipts&) override {}  // the server has them

private:
    PlayerOffers& m_offers;
    Send m_send;
};
