#pragma once

#include <string>

// When an account is deleted, the game ends, and only then its data go: until
// the very end somebody might write them again. A mark in the data folder says
// so, and a start after a crash does what was left undone.
namespace DeletedAccount {

void Mark(const std::string& nextPreferences = "");  // what user.dat holds from then on; without any it goes, too
void Finish();                                       // while no game runs; does nothing without the mark

}  // namespace DeletedAccount
