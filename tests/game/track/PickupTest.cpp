// What the player's own truck gets from the track.
#include <gmock/gmock.h>

#include "PlayersTruck.h"
#include "engine/audio/AudioSource.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "game/progression/money/Currency.h"
#include "game/track/Level.h"
#include "game/track/obstacles/CheckpointSection.h"
#include "game/track/pickups/CoinObject.h"
#include "game/track/pickups/FuelObject.h"

using testing::ElementsAre;

namespace {

class Pickups : public PlayersTruckScene {
protected:
    // The base class has already put the truck at x = 10, so the coin appears right where it
    // stands. That it was taken is noted in m_record, which the tests read.
    Pickups() {
        m_level = &m_game->AddDisabled<Level>();
        Game::SetLevel(m_level);
        m_currency = &m_game->Add<Currency>();
        m_currency->AddCurrency("MicroCoins");
        m_coin = Clone(*FindTemplate("Coin"), {.position = Vec3(10, 1, -3.9f)}).Find<CoinObject>();
        m_coin->SetCoin(&m_record);
        m_coin->SetCurrencyName("MicroCoins");
    }
    int Balance() const { return m_currency->GetBalance("MicroCoins"); }

    Level* m_level;
    Currency* m_currency;
    CoinObject* m_coin;
    LevelSection::Coin m_record;
};

TEST_F(Pickups, CoinsAreCreditedByTier) {
    const int before = Balance();
    // Tiers count from 1: of the values 5, 10 and 20 that the scene gives the game, tier 2 pays
    // the second.
    m_coin->SetValue(2);
    m_coin->ResetCoin();
    Wait(0.2);
    EXPECT_TRUE(m_record.m_collected);
    EXPECT_EQ(Balance(), before + 10);
    EXPECT_EQ(m_coin->Find<AudioSource>()->Clip()->Name(), "CoinSilver") << "each tier has its note";
    EXPECT_EQ(m_level->NormalCurrencyCollected(), 10) << "five colliders of the truck touch it, once counts";
}

TEST_F(Pickups, AMagnetDrawsCoinsToTheTruck) {
    m_coin->GetObject().SetPosition({16, 4, -3.9f});
    m_coin->ResetCoin();
    // The second without a magnet shows that the coin, now 6 ahead and 3 higher than before, is
    // beyond the truck's own reach. Otherwise taking it later would prove nothing.
    Wait(1);
    EXPECT_FALSE(m_record.m_collected);
    m_player->SetLastValidSelectedTruck(m_player->LoadedTruck());
    m_player->LoadedTruck()->SetHasCoinMagnet(true);
    VorlaPlayerPrefs::SetInt("IsMagnetAvailable", 1);
    Wait(1.5);
    EXPECT_TRUE(m_record.m_collected);
}

TEST_F(Pickups, FuelFillsTheTank) {
    LevelSection::Fuel record;
    m_level->StartRace();
    // Burns some fuel first, so that the rise to above 0.99 has to come from the can.
    Wait(3);
    EXPECT_LT(Truck().FuelLevel(), 0.99f);
    Object& can = Clone(*FindTemplate("Fuel"), {.position = Vec3(Truck().PlayerPosition() + 1, 1, -3.9f)});
    can.Find<FuelObject>()->SetFuel(&record);
    Wait(0.2);
    EXPECT_TRUE(record.m_collected);
    EXPECT_GT(Truck().FuelLevel(), 0.99f);
}

TEST_F(Pickups, ACheckpointIsReachedOnceARace) {
    Hear(EnumTypeOf(GameEventCode{}));
    Object& gate = Clone(*FindTemplate("TropicalCheckpoint"), {.position = Vec3(20, 0, 0)});
    for (const char* run : {"first", "second"}) {
        PutTruckAt(19);
        Wait(0.1);
        EXPECT_THAT(m_events, ElementsAre()) << run;
        EXPECT_TRUE(gate.FindInTree("Waiting")->IsActive()) << run;
        // Passes the gate at 20, goes back behind it and passes again: three crossings, of which
        // one event may come.
        for (const float x : {21.0f, 15.0f, 22.0f}) {
            PutTruckAt(x);
            Wait(0.1);
        }
        EXPECT_THAT(m_events, ElementsAre("Checkpoint_Reached")) << run;
        EXPECT_TRUE(gate.FindInTree("Reached")->IsActive()) << run;
        // The gate is off while the truck goes back to 10, so it wakes with the truck before it
        // and has to wait afresh in the second run.
        gate.SetActive(false);
        PutTruckAt(10);
        gate.SetActive(true);
        m_events.clear();
    }
}

}  // namespace
