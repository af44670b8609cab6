#pragma once

#include <string>

class Object;

// assets/data/economy.json holds all that pays and costs: a section for each
// component of the game's main object, with its fields' names without m_.
//
//   "Game": { "respawnCosts": [20, 40, 60, 80] }
//
// Here they get their numbers, before any of them needs one. Throws ContentError
// for a section or key that nobody has. A part of the game that stands alone
// takes what concerns it.
void ReadTuning(Object& game, const std::string& file = {});  // empty: the game's own
