#pragma once

#include "foundation/EventCodes.h"

// What happened, for the sounds that scenes and templates hold. Loops take how
// far away it was, squared. Animations store the numbers: append, never renumber.
ENUM(AudioEventCode, None = -1, GiftOpens, GiftContentsAppear, GiftTruck, GiftCoins, GiftDiamond, BridgeCrumble,
     RopeBridge, BombTimer, RunOutOfFuel, SuccessStunt, SuccessWheelie, SuccessBigAir, FuelCollected, RaceWon, RaceLost,
     SetMusicVolumeMultiplier, UIEngineRev, HawkCry, BigAirLoop, DuckMusic, UnduckMusic, CrowdCheering)
