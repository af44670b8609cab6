#pragma once

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/money/Currency.h"
#include "game/progression/offers/PlayerOffers.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/ScreenNames.h"

// One run of the whole game, from the start to an open store. The data folder is
// the phone's and outlives it.
struct StoreRun {
    World world;
    std::vector<std::string> told;  // by popups, in the player's words

    explicit StoreRun(bool hasOffers = true) {
        LoadSceneFile("Boot");
        onPopup = Subscribe(
            EventRouter::Global(),
            [this](const EnumValue&, const Value& popup) {
                if (const auto data = PayloadAs<VorlaPopupData>(popup[1])) told.push_back(data->m_body);
            },
            std::vector<EnumValue>{VorlaUIEventCode::OpenPopup});
        if (!Waits(20, [&] { return VorlaStore::IsStoreSetup() && Offers().m_networkOffersReceived == hasOffers; }))
            throw std::runtime_error("the store stays closed");
        Wait(1.5);  // what was paid meanwhile comes in, and offers are looked through
    }
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) world.Frame(1 / 30.0);
        return isOver();
    }
    void Wait(double seconds) {
        Waits(seconds, [] { return false; });
    }
    // False when the purchase manager refuses; the outcome is then the next one's.
    bool Buy(const std::string& productId, const std::string& outcome = "succeed", double seconds = 1.5) {
        world.Service<Phone>().SetNext("Store.Buy", outcome);
        const bool hasStarted = Game::IAPManager()->StartPurchase(productId);
        Wait(seconds);
        return hasStarted;
    }
    bool HasAlert() const {  // of the phone, above all popups
        return std::ranges::any_of(world.Roots(), [](const Object* root) { return root->Name() == "PhoneAlert"; });
    }
    static PlayerOffers& Offers() { return *Game::Player()->PlayerOffers(); }
    static PlayerOffers::Offer Available(const std::string& productId) {
        return Offers().GetAvailableOfferForProductId(productId);
    }
    static int Balance(std::string_view currency) { return Game::Currency()->GetBalance(currency); }
    static int Gems() { return Balance(Currency::k_premium); }

private:
    RouterSubscription onPopup;
};
