#pragma once

#include "engine/base/Value.h"
#include "platform/prefs/Prefs.h"
#include "platform/save/WhichSave.h"

// What stands in the player's profile: preferences and, under "dat", the save. In the cloud it is all in
// one list; here the preferences have a file of their own.
namespace ProfileEntries {

constexpr const char* k_save = "dat";
constexpr const char* k_version = "version";
constexpr const char* k_game = "game";        // the version of the game that wrote last
constexpr const char* k_history = "history";  // see SaveCopy
constexpr const char* k_timeStamp = "timeStamp";
constexpr const char* k_noted = "notedProgress";  // the mark to which the time stamp belongs; only here
constexpr const char* k_deletions = "deletions";  // how often this account was deleted before
constexpr size_t k_maxKeyLength = 64;             // UTF-16 units

ValueMap Of(const Prefs& preferences);
bool IsPreference(const std::string& key);  // and not what the profile keeps for itself, or for this phone
// Money that is none isn't there: the save has its balances once more.
void RemoveWhatIsNoMoney(ValueMap& entries);

SaveCopy Describe(const std::string& save, const ValueMap& preferences);

// What both sides have, for whoever must choose.
struct ConflictData {
    int32_t m_cloudPremium = 0, m_localPremium = 0;
    int32_t m_cloudLifetime = 0, m_localLifetime = 0;
    int32_t m_cloudCars = 0, m_localCars = 0;
    std::string m_cloudTimeStamp, m_localTimeStamp;  // of the last save, as people read it; empty: unknown
};
ConflictData Summarise(const Prefs& local, const ValueMap& cloud);

// What the player has agreed to and his parents have said holds for him, whichever copy he keeps.
void KeepAnswers(Prefs& kept, const ValueMap& givenUp);

}  // namespace ProfileEntries
