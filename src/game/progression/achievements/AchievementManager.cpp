/*
 * Keeps running counts in the preferences and reports an achievement when a count reaches a set
 * number; running dry and refuelling is reported without a count.
 */
#include "game/progression/achievements/AchievementManager.h"

#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"

COMPONENT(AchievementManager)

namespace {

int CountOneMore(const char* key) {
    const int count = VorlaPlayerPrefs::GetInt(key) + 1;
    VorlaPlayerPrefs::SetInt(key, count);
    return count;
}

}  // namespace

void AchievementManager::Report(const std::string& achievement) {
    VorlaSocial::ReportAchievement(achievement, 100, ESocialProvider::k_eGooglePlayGameServices);
}

void AchievementManager::LevelComplete() {
    // Exact matches report each step once as the count climbs: the fifth level sends Fivehill, the
    // sixth sends nothing.
    switch (CountOneMore(k_levelsCompleteKey)) {
        case 1: return Report("Krestover");
        case 5: return Report("Fivehill");
        case 10: return Report("Winning");
        default: return;
    }
}

void AchievementManager::VorlaGhostBeaten() {
    switch (CountOneMore(k_vorlaGhostsBeatenKey)) {
        case 10: return Report("Ghosthunter");
        case 20: return Report("Ghostbuster");
        default: return;
    }
}

void AchievementManager::RefuelWhenEmpty() { Report("Gotgas"); }
