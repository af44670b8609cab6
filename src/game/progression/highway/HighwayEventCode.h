#pragma once

#include "engine/base/Enum.h"

// How screen, cards, scene and manager of the card road talk, over the bus and
// without parameters. First what is asked for, from QueryReady_State on the answers.
//
//   NextMile -> the manager draws the next mile, the cards leave, the truck pulls away
//   QueryReady_Continue -> the scene puts up the next checkpoint -> ShowCards -> CardSelected -> …
ENUM(HighwayEventCode, GetState, Start, NextMile, RetryMile, Abandon, AwardAllPrizes, CardSelected, CardsFinishMove,
     ShowCards, UpdatePrizes, FailWin, FailExit, QueryReady_State, QueryReady_Bank, QueryReady_Retry,
     QueryReady_Abandon, QueryReady_Continue)
