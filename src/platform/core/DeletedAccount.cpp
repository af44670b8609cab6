#include "platform/core/DeletedAccount.h"

#include <filesystem>

#include "engine/base/Files.h"
#include "engine/device/HostInfo.h"

namespace fs = std::filesystem;

namespace {

std::string MarkFile() { return TheHost().dataFolder + "/deleted"; }

// Only what the game itself writes: somebody may keep other things in that folder.
bool IsOurs(const fs::path& file) {
    std::string name = file.filename();
    for (const std::string_view unfinished : {".new", ".next", ".damaged"}) {  // or put aside
        if (name.ends_with(unfinished)) name.resize(name.size() - unfinished.size());
    }
    if (name == "deviceid.dat") return false;  // the device's, not the player's
    for (const char* known : {"engine.json", "replacing", "039JSKBYBEE", "SeenCampaigns", "ReplayManager",
                              "Leaderboards", "RecordedInput"}) {
        if (name == known) return true;
    }
    return name.ends_with(".dat");
}

}  // namespace

void DeletedAccount::Mark(const std::string& nextPreferences) {
    WriteFile(MarkFile(), nextPreferences, FileAccess::OwnerOnly);
}

void DeletedAccount::Finish() {
    std::error_code ignored;
    FinishWriting();
    const auto nextPreferences = ReadFile(MarkFile());
    if (!nextPreferences) return;
    std::vector<fs::path> ours;
    for (const auto& entry : fs::directory_iterator(TheHost().dataFolder, ignored)) {
        if (IsOurs(entry.path())) ours.push_back(entry.path());
    }
    // The phone keeps receipts and who is signed in. What crashed tells of the player's game.
    for (const char* report : {"/crash-report.txt", "/log/CrashReports.log"})
        ours.emplace_back(TheHost().phoneFolder + report);
    for (const fs::path& file : ours) fs::remove_all(file, ignored);
    if (!nextPreferences->empty())
        WriteFile(TheHost().dataFolder + "/user.dat", *nextPreferences, FileAccess::OwnerOnly);
    fs::remove(MarkFile(), ignored);
}
