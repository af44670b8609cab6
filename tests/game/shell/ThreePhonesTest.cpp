// Three phones of one player share a cloud, and whatever can happen to phones happens to them: no network,
// kills, wrong clocks, an old backup, damaged files. Each thing that the player does leaves its mark in the
// save, in the preferences and among his gems, so that each start can tell whether all is there, and once.
//
// ROUNDS=200 plays longer, SEED=7 another story.
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <bitset>
#include <random>

#include "engine/base/Json.h"
#include "engine/base/ShiftedClock.h"
#include "game/progression/gifts/GiftManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/shell/PhoneRun.h"
#include "game/shell/Player.h"
#include "phone/CloudStore.h"
#include "phone/Phone.h"

namespace fs = std::filesystem;

namespace {

// Deed n is marked as stage 100000 + n, far from the low stage numbers. The limit sizes the arrays
// in Memory: 200 rounds with two phones and at most four deeds each make 1600, so a much longer
// story needs a higher limit.
constexpr int k_phones = 3, k_mostDeeds = 2000, k_firstStage = 100'000;
constexpr int k_packOfGems = 2000;
constexpr double k_hoursARound = 3;

using Deeds = std::bitset<k_mostDeeds>;

// What outlives the killed: the player's own memory.
struct Memory {
    // Several processes use this struct at once through shared memory, hence the atomic counters.
    // Its members must hold their data in place: the contents of a string or vector would lie in
    // the heap of one process, out of the others' sight.
    std::atomic<int> numDeeds = 0;
    Deeds seen[k_phones];  // shown as saved on that phone
    Deeds givenUp;         // by his choice between two saves
    int gems[k_mostDeeds] = {};
    int giftRound[k_mostDeeds] = {};  // 0: no gift
    int startGems = -1;
    std::atomic<int> starts = 0, restarts = 0, questions = 0, purchases = 0, gifts = 0, kills = 0, faults = 0;
    char story[k_phones][100] = {};  // of this round, to tell with a fault
};

std::string PreferenceOf(int deed) { return "OwnsCosmetic_deed" + std::to_string(deed); }

// Reads the marks back from a save: stage 100012 is deed 12, and stages outside the range of marks
// are skipped. A value that isn't a map has no deeds.
Deeds DeedsIn(const Value& save) {
    Deeds deeds;
    if (!save.IsMap() || !save["m_stageData"].IsMap()) return deeds;
    for (const auto& [id, stage] : *save["m_stageData"].Map()) {
        const int deed = std::stoi(id) - k_firstStage;
        if (deed >= 0 && deed < k_mostDeeds) deeds.set(static_cast<size_t>(deed));
    }
    return deeds;
}

// A text that can't be parsed counts as a save without deeds, so damaged or absent files need no
// special care from the callers.
Deeds DeedsIn(const std::string& text) {
    try {
        return DeedsIn(ParseJson(text));
    } catch (const std::exception&) {
        return {};
    }
}

class ThreePhones : public testing::Test {
protected:
    TestPhone phone;
    // Copied at the start, since a PhoneRun points dataFolder at its own phone. It must stay below
    // the TestPhone, which is made first.
    std::string folder = TheHost().dataFolder;
    // A shared mapping is inherited across fork, so what a child has written here stays even when
    // it is killed in the middle of a run.
    Memory& memory =
        *new (mmap(nullptr, sizeof(Memory), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Memory;
    ~ThreePhones() override { munmap(&memory, sizeof(Memory)); }

    std::string Folder(int which) const { return folder + "/" + Name(which); }
    static std::string Name(int which) { return std::string(1, static_cast<char>('a' + which)); }

    // Faults are counted in the shared memory because a child's failed expectation doesn't reach
    // the parent's test. The flush gets the line out before a kill can swallow it.
    void Complain(int which, const std::string& what) {
        ++memory.faults;
        std::printf("FAULT on phone %s: %s (%s)\n", Name(which).c_str(), what.c_str(), memory.story[which]);
        std::fflush(stdout);
    }

    static Deeds Here() { return DeedsIn(ToValue(*SaveManager::Current())); }

    // Needs a save without an open conflict. The balance must be the starting gems, plus 2000 for
    // each product bought, plus what each deed present brought or cost: one pack, a deed of 30 and
    // one of -7 make 2023 above the start.
    void Check(int which) {
        const Deeds here = Here();
        int gems = memory.startGems + k_packOfGems * SaveManager::Current()->m_numProductsPurchased;
        std::vector<int> gifts;
        for (int deed = 0; deed < memory.numDeeds; ++deed) {
            const auto index = static_cast<size_t>(deed);
            if (here[index] != (VorlaPlayerPrefs::GetInt(PreferenceOf(deed)) == 1))
                Complain(which, "deed " + std::to_string(deed) + " is in one file only");
            if (memory.seen[which][index] && !memory.givenUp[index] && !here[index])
                Complain(which, "deed " + std::to_string(deed) + " is lost");
            if (!here[index]) continue;
            gems += memory.gems[index];
            if (const int round = memory.giftRound[index]) gifts.push_back(round);
        }
        if (PhoneRun::Gems() != gems)
            Complain(which, "there are " + std::to_string(PhoneRun::Gems()) + " gems, not " + std::to_string(gems));
        // Two phones may each redeem the same round's gift while apart, but one save must not hold
        // both. Sorting brings equal rounds together, as adjacent_find compares neighbours only.
        std::ranges::sort(gifts);
        if (std::ranges::adjacent_find(gifts) != gifts.end()) Complain(which, "one gift was paid twice");
        memory.seen[which] = here;
    }

    void Choose(PhoneRun& run, bool takesCloud) {
        ++memory.questions;
        const Deeds here = Here(), cloud = DeedsIn(run.GetWorld().Service<Phone>().Get<CloudStore>().GetString("dat"));
        // Only deeds missing from the chosen side are given up: with 1 and 2 here and 1 and 3 in
        // the cloud, taking the cloud gives up 2. This must be noted before the conflict is
        // resolved, while both sides can still be read.
        memory.givenUp |= takesCloud ? here & ~cloud : cloud & ~here;
        VorlaSaveManager::ResolveConflict(takesCloud ? ConflictResolution::TakeServer : ConflictResolution::TakeLocal);
        run.Wait(2);
    }

    // Something that brings gems, or costs some.
    void Do(int which, const std::function<void()>& deed, int giftRound = 0) {
        // The atomic increment gives each deed a number of its own, even when two phones play at
        // once.
        const int number = memory.numDeeds++;
        const auto index = static_cast<size_t>(number);
        {
            const SavedAsOne together;
            const int before = PhoneRun::Gems();
            memory.giftRound[index] = giftRound;
            deed();
            // Taken as a difference, so spending comes out negative. It is noted before the block
            // ends, so that a kill after the save can't leave a deed of unknown worth.
            memory.gems[index] = PhoneRun::Gems() - before;
            SaveManager::Current()->GetDataForStage(k_firstStage + number)->m_totalRuns = 1;
            VorlaPlayerPrefs::SetInt(PreferenceOf(number), 1);
        }
        // Only a deed whose writing has finished counts as seen. One cut off by a kill before that
        // may be missing later without a fault.
        FinishWriting();
        memory.seen[which].set(index);
    }

    void Buy(PhoneRun& run) {
        const int before = Game::IAPManager()->NumProductsPurchased();
        if (!Game::IAPManager()->StartPurchase("gems.pocket")) return;
        // Purchases get no deed mark; Check relies on the save's own product count. This number
        // only serves the closing report.
        memory.purchases += run.Waits(5, [&] { return Game::IAPManager()->NumProductsPurchased() > before; });
    }

    void Live(int which, int round, unsigned seed) {  // 0: he only looks in
        std::minstd_rand random(seed);
        const auto chance = [&](int percent) { return static_cast<int>(random() % 100) < percent; };
        // With seed 0 the phone is online, its clock is right and no deeds follow, so such a visit
        // only settles and checks.
        const bool isOnline = seed == 0 || chance(70), isClockRight = seed == 0 || chance(80);
        std::snprintf(memory.story[which], sizeof memory.story[which], "round %d, %s%s", round,
                      isOnline ? "online" : "offline", isClockRight ? "" : ", wrong clock");
        // Each round lies 3 hours after the one before, and a wrong clock is off by -1000 to 999
        // hours. The clock is made before the run so that the game already starts under it.
        const ShiftedClock clock(round * k_hoursARound + (isClockRight ? 0 : static_cast<int>(random() % 2000) - 1000));
        PhoneRun run(folder, Name(which), isOnline);
        ++memory.starts;
        if (memory.startGems < 0) memory.startGems = PhoneRun::Gems();
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        run.OpenMenu();
        while (VorlaSaveManager::IsInConflict()) Choose(run, chance(50));
        Check(which);
        for (int i = seed == 0 ? -1 : static_cast<int>(random() % 4); i >= 0; --i) {
            // Of ten draws five earn gems, two spend them, one tries a gift and two buy a pack,
            // the last only when online.
            const int kind = static_cast<int>(random() % 10);
            if (kind < 5) {
                Do(which, [&] {
                    SaveManager::Current()->m_metresTravelled += 100;
                    Game::Currency()->AddToBalance({Currency::k_premium, 10 + static_cast<int>(random() % 50)});
                });
            } else if (kind < 7) {
                Do(which, [] {
                    Game::Currency()->Buy({Currency::k_premium, 7}, Currency::PurchaseType::Upgrade, "Speed", [] {});
                });
            } else if (kind < 8) {
                GiftManager& gifts = *Game::Player()->GiftManager();
                // Gifts are tied to the round they are paid in, which holds only while the clock
                // is right, so a phone with a wrong clock takes none.
                if (!isClockRight || !gifts.IsGiftAvailable()) continue;
                ++memory.gifts;
                Do(
                    which, [&] { gifts.RedeemGiftOffline(false, {}); }, round + 1);
            } else if (isOnline) {
                Buy(run);
            }
            run.Wait(0.2);
        }
        memory.restarts += run.Restarts();
    }

    // In a process of its own.
    pid_t Start(int which, int round, unsigned seed) {
        // A fork copies unflushed output, which would then be printed twice, but not other
        // threads, so pending writes are finished first.
        FinishWriting();
        std::fflush(stdout);
        const pid_t child = fork();
        if (child != 0) return child;
        Live(which, round, seed);
        std::fflush(stdout);
        // Leaves at once, so that the child never returns into the test body and goes on with the
        // parent's rounds. _exit doesn't flush, hence the line before.
        _exit(HasFailure() ? 1 : 0);
    }
    void End(pid_t child, int which, int killAfter) {  // microseconds; 0: not at all
        if (killAfter > 0) {
            usleep(static_cast<useconds_t>(killAfter));
            kill(child, SIGKILL);
            ++memory.kills;
        }
        int status = 0;
        waitpid(child, &status, 0);
        // A killed child always ends with a status other than 0, so the status tells something
        // only when no kill was meant.
        if (killAfter == 0 && status != 0) Complain(which, "the game ended with " + std::to_string(status));
    }

    // What stays of a phone whose save or preferences can't be read: what was there before its last save.
    void Damage(int which, bool isSave) {
        const std::string file = Folder(which) + (isSave ? "/save.dat" : "/user.dat");
        const std::string text = ReadFile(file).value_or("");
        if (text.size() < 10) return;
        WriteFile(file, text.substr(0, text.size() - 3));
        // Narrows what must be there to the deeds also found in the previous save, whichever of
        // the two files was cut.
        memory.seen[which] &= DeedsIn(ReadFile(Folder(which) + "/save_previous.dat").value_or(""));
    }
};

int Setting(const char* name, int fallback) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : fallback;
}

TEST_F(ThreePhones, LoseNothingAndPayNothingTwice) {
    const int rounds = Setting("ROUNDS", 15);
    std::minstd_rand random(static_cast<unsigned>(Setting("SEED", 1)));
    const std::string backup = folder + "/backup";
    int backedUp = -1, restored = 0, damaged = 0;
    Deeds seenInBackup;
    for (int round = 0; round < rounds; ++round) {
        // Luck 0 to 2 damages the save, 3 to 5 the preferences, 6 to 11 restores the backup and 12
        // to 19 makes one. As long as there is no backup, 6 to 11 make one too.
        const int which = static_cast<int>(random() % k_phones), luck = static_cast<int>(random() % 100);
        if (fs::exists(Folder(which) + "/save.dat")) {
            if (luck < 6) {
                Damage(which, luck < 3);
                ++damaged;
            } else if (luck < 12 && backedUp >= 0) {  // perhaps onto another phone
                fs::remove_all(Folder(which));
                fs::copy(backup, Folder(which), fs::copy_options::recursive);
                // The expectation goes back in time with the files, or each deed since the backup
                // would be reported as lost.
                memory.seen[which] = seenInBackup;
                ++restored;
            } else if (luck < 20) {
                fs::remove_all(backup);
                fs::copy(Folder(which), backup, fs::copy_options::recursive);
                seenInBackup = memory.seen[which];
                backedUp = which;
            }
        }
        // At least 1, since 0 means no kill; at most 1.5 seconds of real time, so even the same
        // SEED can end differently.
        const int killAfter = random() % 4 == 0 ? 1 + static_cast<int>(random() % 1'500'000) : 0;
        const int other = (which + 1) % k_phones;  // sometimes he plays on two at a time
        const auto seed = static_cast<unsigned>(random());
        const pid_t second = random() % 4 == 0 ? Start(other, round, seed + 1) : 0;
        End(Start(which, round, seed), which, killAfter);
        if (second) End(second, other, 0);
        ASSERT_LT(memory.faults, 5);
    }
    // Each phone looks in twice, in the order a, b, c, a, b, c: what c brings to the cloud in the
    // first pass reaches a and b only in the second.
    for (int i = 0; i < 2 * k_phones; ++i) End(Start(i % k_phones, rounds + i, 0), i % k_phones, 0);
    EXPECT_EQ(memory.faults, 0);
    EXPECT_EQ(memory.seen[0], memory.seen[1]) << "in the end all phones have the same";
    EXPECT_EQ(memory.seen[1], memory.seen[2]);
    const auto count = [](const std::atomic<int>& number) { return number.load(); };
    std::printf(
        "%d rounds: %d starts, %d killed, %d begun anew with another save, %d questions, %d deeds, %d purchases, "
        "%d gifts, %d backups restored, %d files damaged\n",
        rounds, count(memory.starts), count(memory.kills), count(memory.restarts), count(memory.questions),
        count(memory.numDeeds), count(memory.purchases), count(memory.gifts), restored, damaged);
}

}  // namespace
