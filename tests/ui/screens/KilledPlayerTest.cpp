// A player who races, buys, draws cards and reads letters, and whose game is killed at any moment. Each start finds
// all that he has as it stood at the end of one frame: nothing is lost, doubled, or there by half.
//
// PLAYER_KILLS=200 tries harder, SEED=7 plays otherwise.
#include <sys/mman.h>

#include <atomic>
#include <cstdio>
#include <random>

#include "engine/base/Json.h"
#include "engine/base/ShiftedClock.h"
#include "engine/ui/UIControls.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/StageInfo.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/shell/Save.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/screens/Letters.h"
#include "ui/screens/PlayedRace.h"
#include "ui/screens/garage/UIUpgrade.h"

namespace {

// A life starts 25 hours after the one before, so the third begins 75 hours on.
constexpr int k_letters = 20, k_mostMoments = 1000;
constexpr double k_hoursALife = 25;  // then the card road is open again

// What outlives the killed.
struct Memory {
    using Moment = char[500];
    // Plain arrays of characters, because a std::string would keep its text on the heap of the
    // process that gets killed. A description has to stay below 500 characters with its closing
    // zero, or it is cut and no longer equals what is found later.
    Moment moments[k_mostMoments] = {};  // of his last life, one for each change of what he has
    std::atomic<int> numMoments = 0;
    // Tells the parent that the start is over and the game may be killed in the middle of play.
    std::atomic<bool> isPlaying = false;
    // Index of the newest moment known to be on the disk. Anything older is no longer a valid
    // find.
    std::atomic<int> lastSaved = 0;  // what he has seen done is there after any crash
    std::atomic<int> races = 0, upgrades = 0, cards = 0, bags = 0, letters = 0, faults = 0;

    // Called at the end of every frame, but a frame that changed nothing adds no moment.
    void Remember(const std::string& belongings) {
        if (numMoments == k_mostMoments || (numMoments > 0 && belongings == moments[numMoments - 1])) return;
        std::snprintf(moments[numMoments], sizeof(Moment), "%s", belongings.c_str());
        // The count goes up only when the text is complete. A kill in the middle of the copying
        // leaves a torn entry beyond the count, where Check doesn't look.
        ++numMoments;
    }
    // With lastSaved 4 and numMoments 7, the found state has to equal moment 4, 5 or 6. An older
    // one means that something saved was lost, and one that matches none is a mixture of several
    // frames.
    void Check(const std::string& found) {
        for (int i = lastSaved; i < numMoments; ++i) {
            if (found == moments[i]) return;
        }
        ++faults;
        std::printf("FAULT. Found:\n%s\nSaved before:\n%s\nLast:\n%s\n", found.c_str(), moments[lastSaved],
                    moments[numMoments - 1]);
    }
};

// One run of the game inside a forked child, from the boot scene to the kill. Belongings describes
// the state in one line, Play changes it and records it frame by frame, and the next Life compares
// its own line with that record.
class Life {
public:
    explicit Life(Memory& memory) : m_memory(memory) {
        bool hasStarted = false;
        // The subscription stands before the scene is loaded, so the event can't slip by. It
        // refers to a local variable and therefore lives no longer than this constructor.
        const RouterSubscription onStart(EventRouter::Global(),
                                         [&](const EnumValue&, const Value&) { hasStarted = true; },
                                         {BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        if (!Waits(20, [&] { return hasStarted; })) throw std::runtime_error("the game doesn't start");
    }

    // Everything goes into one text, so a single comparison shows whether all parts come from the
    // same frame. New gems beside an old list of paid letters would match no moment.
    static std::string Belongings() {
        const Currency& money = *Game::Currency();
        const class Truck& truck = *Game::TruckLibrary()->GetTruck("Micro");
        // What is promised but not yet paid counts as owned. A balance of 100 with 30 promised
        // reads the same as 130 with nothing promised, so the step from one to the other is no
        // change.
        const auto amount = [&](std::string_view currency) {
            return std::to_string(money.GetBalance(currency) +
                                  VorlaPlayerPrefs::GetInt("Promised" + std::string(currency)));
        };
        int runs = 0;
        for (const auto& stage : Game::SetLibrary()->Stages()) runs += stage->Runs();
        // Without a saved road the empty object takes its place, so the description works for a
        // fresh player as well.
        const Value road = ParseJson(VorlaPlayerPrefs::GetString("H2WState", "{}"))["state"];
        return "gems " + amount(Currency::k_premium) + ", nuts " + amount(Currency::k_workshop) + ", coins " +
               amount(truck.CurrencyName()) + ", upgrades " + truck.UpgradeString() + ", paid letters " +
               std::to_string(ParseJson(VorlaPlayerPrefs::GetString("PaidCampaigns", "{}")).Size()) + ", mile " +
               ToJson(road["step"]) + ToJson(road["currentPrize"]) + ToJson(road["retriesPurchased"]) +
               ToJson(road["ended"]) + (HighwayManager::HasFlippedLatest() ? " flipped" : "") + ", runs " +
               std::to_string(runs) + ", metres " + std::to_string(SaveManager::Current()->m_metresTravelled);
    }

    // Runs in life 0 only. It gives enough money to keep purchases going and completes the first
    // stages, then waits for the disk, because the child ends right afterwards and life 1 has to
    // find all of this.
    void BecomeRich() {
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        for (const auto& stage : Game::SetLibrary()->Stages()) {
            if (stage->m_id <= 2) stage->DebugSetCompleted(true);
        }
        Game::Currency()->SetBalance(Currency::k_premium, 100'000);
        Game::Currency()->SetBalance(Game::TruckLibrary()->GetTruck("Micro")->CurrencyName(), 100'000);
        m_player.Wait(2);
        m_player.Press("TermsOfServicePopup/frame/frame/confirmButton");
        m_player.Wait(1);
        VorlaSaveManager::SaveLocal();
        FinishWriting();
    }

    // Never returns: the loop runs until the parent kills the process. That is also why the two
    // frame hooks may refer to local variables.
    void Play(std::minstd_rand& random) {
        m_memory.isPlaying = true;
        // What a frame wants written waits until that frame is remembered, unless it waits for the disk itself.
        std::shared_ptr<std::atomic<bool>> isRemembered;
        m_world.OnPhase(Phase::Input, -1000, [&] {
            isRemembered = std::make_shared<std::atomic<bool>>(false);
            WriteLater("", [isRemembered] {
                // At most 300 waits of 100 microseconds, some 30 milliseconds. Without a limit, a
                // frame that waits for the disk would wait for this job, and the job for the end
                // of that frame.
                for (int i = 0; i < 300 && !*isRemembered; ++i) usleep(100);
            });
        });
        // Remembering comes before the release. The other way round, a state could reach the disk
        // and the kill could come before anyone had noted it.
        m_world.OnPhase(Phase::End, 1000, [&] {
            m_memory.Remember(Belongings());
            *isRemembered = true;
        });
        while (true) {
            try {
                switch (random() % 4) {
                    case 0: Race(); break;
                    case 1: Upgrade(random); break;
                    case 2: DrawCards(random); break;
                    case 3: ReadLetter(); break;
                }
            } catch (const std::runtime_error&) {  // the key isn't there: no money, no letter, no road today
            }
            // The order of these two steps matters. Only when the disk is done may the latest
            // moment become the oldest one allowed; a kill in between merely leaves Check more
            // lenient.
            FinishWriting();
            m_memory.lastSaved = m_memory.numMoments - 1;
        }
    }

private:
    // Moves game time alone, in steps of a thirtieth, without sleeping: 5 seconds are about 150
    // frames.
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += 1 / 30.0) m_world.Frame(1 / 30.0);
        return isOver();
    }
    static bool IsOpen(PopupNames popup) { return Game::ScreenManager()->IsPopupOpen(popup); }
    // The answer is taken before the extra second, which only lets the new screen settle.
    bool GoesTo(ScreenNames screen) {
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, screen);
        const bool isThere = Waits(5, [&] { return IsOn(screen); });
        m_player.Wait(1);
        return isThere;
    }
    static bool IsOn(ScreenNames screen) {
        const VorlaScreenBase* current = Game::ScreenManager()->CurrentScreen();
        return current && current->ScreenName() == screen;
    }
    // A key can be in sight and still be locked, so both are asked.
    bool CanPress(const char* key) const {
        return m_player.IsSeen(key) && m_player.Find(key).Find<UISelectable>()->Interactable();
    }

    // Two seconds of real driving, then the truck is set down one metre past the end of the level,
    // so a whole race fits into a short life.
    void Race() {
        // Between two stages there is none.
        const auto hasStage = [] { return Game::Level() && Game::Level()->PlayerTruckController(); };
        if (!GoesTo(ScreenNames::RaceScreen) || !Waits(5, hasStage)) return;
        const int finger = m_player.Hold("RaceScreen/gas");
        m_player.Wait(2);
        m_player.Release(finger);
        // The stage may have gone during the drive, so it is looked for again before the truck is
        // touched.
        if (!hasStage()) return;
        const float end = Game::Level()->GetLevelDistance() + 1;
        Game::Level()->PlayerTruckController()->ResetPosition(false, {end, 3}, 0, {5, 0}, 0);
        m_memory.races += Waits(6, [] { return IsOn(ScreenNames::ResultsSP2); });
        m_player.Wait(3);
    }
    void Upgrade(std::minstd_rand& random) {
        if (!GoesTo(ScreenNames::VehicleSelect)) return;
        const class Truck& truck = *Game::TruckLibrary()->GetTruck("Micro");
        const int before = truck.TotalUpgradeLevel();
        const std::vector<UIUpgrade*> parts = m_world.FindAll<UIUpgrade>();
        m_player.Tap(RectOf(*parts[random() % parts.size()]->GetObject().FindInTree("button")).ScreenRect().Centre());
        m_player.Wait(0.7);
        if (IsOpen(PopupNames::UpgradePopup)) m_player.Press("UpgradePopup/frame/title/confirmButton");
        m_player.Wait(0.5);
        // The difference is 1 after a purchase and 0 when nothing was bought, so pressing in vain
        // isn't counted.
        m_memory.upgrades += truck.TotalUpgradeLevel() - before;
    }
    void DrawCards(std::minstd_rand& random) {
        if (!GoesTo(ScreenNames::MainScreen)) return;
        m_player.Press("highwayButton");
        if (!Waits(3, [] { return IsOpen(PopupNames::HighwayHelpPopup); })) return;
        m_player.Wait(0.5);
        m_player.Press("HighwayHelpPopup/frame/confirmButton");
        // Up to three miles, each with a card from 1 to 3 drawn at random. The loop ends early if
        // no card can be pressed within 10 seconds, and the claim below is then tried all the
        // same.
        for (int mile = 0; mile < 3 && Waits(10, [&] { return CanPress("card1/button"); }); ++mile) {
            m_player.Wait(0.3);
            m_player.Press("card" + std::to_string(1 + random() % 3) + "/button");
            m_player.Wait(2.3);
            ++m_memory.cards;
            m_player.Press("continueButton");
            m_player.Wait(0.7);
            if (m_player.IsSeen("payButton")) m_player.Press("payButton");
        }
        if (!Waits(10, [&] { return CanPress("claimButton"); })) return;
        m_player.Press("claimButton");
        m_player.Wait(0.7);
        m_player.Press("ConfirmPopup/frame/titleText/answers/confirmButton");
        m_memory.bags += Waits(2, [] { return IsOpen(PopupNames::HighwayRewardPopup); });
        m_player.Wait(0.7);
        m_player.Press("HighwayRewardPopup/frame/confirmButton");
        Waits(10, [] { return IsOn(ScreenNames::MainScreen); });
    }
    void ReadLetter() {
        if (!GoesTo(ScreenNames::MainScreen)) return;
        for (int i = 0; i < 300 && !VorlaCampaigns::Get()->HasAnyInboxCampaigns(); ++i) {  // over real HTTP
            m_world.Frame(1 / 60.0);
            usleep(1000);
        }
        const int before = Game::Currency()->GetBalance(Currency::k_premium);
        m_player.Press("campaignbutton");
        m_player.Wait(0.7);
        // Adds 1 when the gems have grown, whatever the amount, so this counts openings that paid.
        m_memory.letters += Game::Currency()->GetBalance(Currency::k_premium) > before;
        m_player.Strike(Key::Escape);
    }

    Memory& m_memory;
    // Has to stand before the driver, which is built from it.
    World m_world;
    ScreenDriver m_player{m_world};
};

// A variable that isn't set gives the fallback, and one that isn't a number gives 0.
int Setting(const char* name, int fallback) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : fallback;
}

TEST(KilledPlayer, KeepsWhatHeHas) {
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "frames are so long here that the disk can't wait for their ends";
#endif
    const TestPhone phone;
    ValueList letters;
    for (int i = 0; i < k_letters; ++i) letters.emplace_back(Letter("letter" + std::to_string(i), i, 30));
    SendLetters(phone, letters);
    // Shared pages stay common to parent and children after a fork and survive the kill. An
    // ordinary object would be copied, and the child's notes would die with it.
    Memory& memory =
        *new (mmap(nullptr, sizeof(Memory), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Memory;
    const int kills = Setting("PLAYER_KILLS", 4);
    std::minstd_rand random(static_cast<unsigned>(Setting("SEED", 1)));
    // Four kills make six lives: 0 gets rich, 1 to 4 play and are killed, and 5 only checks what 4
    // left behind.
    for (int life = 0; life <= kills + 1; ++life) {
        // The child draws from its own copy, which doesn't move this generator, so it is moved on
        // here for each life.
        random.discard(1);
        // Has to happen before the fork, or the parent would take the last life's flag for this
        // one's.
        memory.isPlaying = false;
        // Text still in the buffer would be copied into the child and printed twice.
        std::fflush(stdout);
        const pid_t game = fork();
        if (game == 0) {
            const ShiftedClock clock(life * k_hoursALife);
            Life played(memory);
            if (life == 0)
                played.BecomeRich();
            else if (memory.numMoments > 0)
                memory.Check(Life::Belongings());
            memory.numMoments = memory.lastSaved = 0;
            memory.Remember(Life::Belongings());
            std::fflush(stdout);
            if (life > 0 && life <= kills) played.Play(random);
            FinishWriting();
            // Leaves at once, so the child doesn't run on into the rest of the test program.
            _exit(0);
        }
        if (life > 0 && life <= kills) {
            // Each fourth may die while it starts.
            for (int i = 0; i < 20'000 && life % 4 != 0 && !memory.isPlaying; ++i) usleep(1000);
            // Up to three seconds more. SIGKILL can't be caught, so the game gets no chance to
            // save.
            usleep(static_cast<useconds_t>(random() % 3'000'000));
            kill(game, SIGKILL);
        }
        int status = 0;
        waitpid(game, &status, 0);
        // The raw status is the number of the signal for a killed process and 0 for a clean exit.
        // A life that ended by itself before its kill is noticed here.
        ASSERT_EQ(status, life > 0 && life <= kills ? SIGKILL : 0) << "life " << life;
    }
    EXPECT_EQ(memory.faults, 0);
    std::printf("%d kills: %d races, %d upgrades, %d cards, %d bags of prizes, %d presents\n", kills,
                memory.races.load(), memory.upgrades.load(), memory.cards.load(), memory.bags.load(),
                memory.letters.load());
    munmap(&memory, sizeof(Memory));
}

}  // namespace
