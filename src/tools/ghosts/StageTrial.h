#pragma once

#include <string>

// For authors: drives a stage with one truck or all, as bought, by somebody who
// only holds the gas, by one who lets go of it in the air, by a careful one, and by
// six who stop every 24 m, each 4 m further on, with a tank that never empties. All go on from the checkpoint
// after a death, or where neither pedal brings the truck on: it hangs. Prints a line for
// each: time, coins, the emptiest tank, how long the first ghost was in the picture, the
// longest stretch with nothing but road, deaths and their places.
//
// `stage` is a stage's name, or that of a file which isn't in the list yet. With
// PICTURES=folder the careful drive of the named or recommended truck leaves a picture
// there for every two seconds, and any truck one where it hangs. False when one did, or never arrived.
bool TryStage(const std::string& stage, const std::string& truck = {});

// Plays all stages in their order from a fresh save, with the trucks that a player has won by then, and where a
// goal asks for a time also with upgrades. Those who hesitate drive each of these trucks, too. Prints a line for
// each race. False when a stage stays closed or undone, or a truck hangs.
bool TryCareer();
