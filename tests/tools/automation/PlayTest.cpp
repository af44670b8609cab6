// Plays the real program as a stranger would: over HTTP alone, without a window.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/net/Http.h"
#include "engine/scene/World.h"

namespace {

// Owns one game process and the folder it saves in, and talks to it as an HTTP client. Failures
// are thrown as exceptions, so a test ends at the first step that doesn't work and needs no checks
// between its calls. The folder outlives End and Start, which lets a test stop the game and start
// it again on the same save; only the destructor removes it.
class RunningGame {
public:
    // Without an age group it is a first start. `outcomes` is the phone's script.
    explicit RunningGame(const std::string& installation = R"({"PlayerAgeGroup": 3})",
                         const std::string& outcomes = "{}")
        : m_folder(testing::TempDir() + "played-game" + std::to_string(getpid())) {
        // A folder left by an earlier process with the same number would bring its save along, so
        // it goes first. The process number in the name keeps test programs that run side by side
        // apart.
        std::filesystem::remove_all(m_folder);
        std::filesystem::create_directories(m_folder + "/phone");
        WriteFile(m_folder + "/engine.json", installation);
        WriteFile(m_folder + "/phone/outcomes.json", outcomes);
        Start();
    }
    ~RunningGame() {
        // The process has to be gone before its folder is, or it could still write there.
        End(SIGTERM);
        std::filesystem::remove_all(m_folder);
    }
    // May be called again after End. The address, the token and the id of the facts object belong
    // to one process, so they are found anew each time.
    void Start() {
        m_url.clear();
        m_facts.clear();
        int ends[2];
        if (pipe(ends) != 0) throw std::runtime_error("no pipe");
        m_process = fork();
        if (m_process == 0) {
            // From here to execl this is the child. Its standard output becomes the pipe, on which
            // the parent waits for the address, and its errors go to the log file that Log and
            // Errors read.
            dup2(ends[1], STDOUT_FILENO);
            dup2(open((m_folder + "/log").c_str(), O_CREAT | O_WRONLY, 0600), STDERR_FILENO);
            setenv("GAME_DATA", m_folder.c_str(), 1);
            execl(PROGRAM, PROGRAM, "--headless", "--automation", nullptr);
            // Reached only if the program could not be started. It leaves without the exit
            // handlers of the copied test process, and the closing pipe tells the parent.
            _exit(127);
        }
        // As long as the parent held a writing end itself, a child that died early would never
        // bring the end of the file, and the read below would hang.
        close(ends[1]);
        FILE* output = fdopen(ends[0], "r");
        // 63 characters and the closing zero fill each array; the widths in the format must stay
        // one below the size.
        char url[64], token[64];
        if (fscanf(output, "automation %63s token %63s", url, token) == 2) m_url = url, m_token = token;
        fclose(output);
        // No address means that the line never came or looked different. The log goes into the
        // message, as the folder may be gone by the time anyone looks.
        if (m_url.empty()) throw std::runtime_error("the game doesn't start: " + Log());
    }
    // Waits until the process has really ended, so that a following Start finds the folder free
    // and no zombie stays.
    void End(int signal) const {
        kill(m_process, signal);
        waitpid(m_process, nullptr, 0);
    }

    // Blocks until the answer is there and returns just its value. Both a status other than 200
    // and an answer whose own status is not 0 are thrown, with the command and the body in the
    // message.
    Value Call(const std::string& command, ValueMap data) {
        const auto call = m_world.Service<Http>().Send({.url = m_url + "/" + command,
                                                        .headers = {{"Authorization", "Bearer " + m_token}},
                                                        .body = ToJson(data),
                                                        .timeout = 60});
        while (!call->IsDone()) {
            // The timeout counts on this world's clock, which gains 0.001 s a round: 60 s are
            // 60000 rounds, and with the sleep at least 12 real seconds. Changing the step changes
            // the real patience too.
            m_world.Frame(0.001);
            usleep(200);
        }
        const Value answer = call->Status() == 200 ? ParseJson(call->Body()) : Value();
        if (answer["status"].AsText() != "0") throw std::runtime_error(command + ": " + call->Body() + call->Error());
        return answer["value"];
    }

    std::string Find(const std::string& name) {
        // A slash makes it a path: scoreText is looked up by name, ResultsSP2/continueButton by
        // path. An object with a slash in its name can't be found by that name here.
        const std::string strategy = name.find('/') == name.npos ? "name" : "xpath";
        return Call("FindElement", {{"strategy", strategy}, {"selector", name}})["ELEMENT"].AsText();
    }
    std::string Fact(const std::string& name) {
        // The id is asked for once per process and kept, as facts are read very often. Start
        // clears it.
        if (m_facts.empty()) m_facts = Find("Automation:GameFacts");
        return Call("ElementReflection", {{"elementId", m_facts}, {"type", "property"}, {"name", name}}).AsText();
    }
    float Number(const std::string& fact) { return std::stof(Fact(fact)); }

    void Frames(int count) { Call("RunFrames", {{"frames", count}}); }
    void WaitFor(const std::string& fact, const std::string& value) {
        // The fact is read before any frame is run, so one that is already right costs no game
        // time. Otherwise ten frames pass between two looks, and after 300 of them, 3000 frames,
        // the wait ends with an exception that names the screen.
        for (int tries = 0; Fact(fact) != value; ++tries) {
            if (tries == 300) throw std::runtime_error(fact + " stays " + Fact(fact) + " instead of " + value + " on " + Fact("Screen"));
            Frames(10);
        }
    }
    void Click(const std::string& name) {
        // A press during a transition could be lost, so this waits until the game takes presses.
        // Hold and LetGo don't wait, and a test that needs it has to do so itself.
        WaitFor("AcceptsPresses", "True");
        Call("ClickElement", {{"elementId", Find(name)}});
    }
    void Hold(const std::string& name) { Call("TouchDownElement", {{"elementId", Find(name)}}); }
    void LetGo(const std::string& name) { Call("TouchUpElement", {{"elementId", Find(name)}}); }

    // From the results through the menus to the next start line.
    void GoOnToRace() {
        // One press per round, then 60 frames for its effect, and a fresh look at screen and
        // popup. The order of the cases matters: most popups are answered before the screen behind
        // them is considered. Where nothing matches, a tap on the gas pedal moves things on. After
        // 15 presses without reaching a race, the place where it got stuck is thrown.
        for (int presses = 0; Fact("Screen") != "RaceScreen"; ++presses) {
            const std::string screen = Fact("Screen");
            const std::string popup = Fact("Popup");
            if (presses == 15) throw std::runtime_error("the way ends at " + screen + " " + popup);
            if (popup.ends_with("UnlockPopUp")) Click(popup + "/frame/okButton");  // a stage or truck was earned
            else if (popup == "ConfirmPopup") Click("ConfirmPopup/frame/titleText/answers/cancelButton");  // whether he likes it
            else if (popup == "SpecialOffer_Popup") Click(popup + "/frame/closeButton");
            else if (popup == "HighwayUnlockPopup") Click("HighwayUnlockPopup/frame/closeButton");
            else if (screen == "ResultsSP2") Click("ResultsSP2/continueButton");
            else if (screen == "LevelSelect") Click("LevelSelect/go/continueButton");
            else if (popup == "UpgradePopup") Click("UpgradePopup/frame/title/confirmButton");
            else if (screen == "VehicleSelect" && Fact("OnboardingStep") == "Upgrade") Click("upgradesPanel/upgradeUIs/button");
            else if (screen == "VehicleSelect") Click("VehicleSelect/go/raceButton");
            else Hold("gasPedalButton"), LetGo("gasPedalButton");
            Frames(60);
        }
    }

    void SetPhoneOutcome(const std::string& outcome) {
        Call("ElementReflection", {{"elementId", Find("Automation:GameFacts")},
                                   {"type", "method1:" + outcome},
                                   {"name", "SetPhoneOutcome"}});
    }
    // What a service of the phone was told last of that, or nothing.
    Value Told(const std::string& service, const std::string& what) const {
        // A service that was never told anything may have no file; that counts as an empty log and
        // gives none.
        std::istringstream lines(ReadFile(m_folder + "/phone/log/" + service + ".log").value_or(""));
        Value told;
        for (std::string line; std::getline(lines, line);) {
            const Value record = ParseJson(line);
            if (!record[what].IsNone()) told = record[what];
        }
        return told;
    }

    const std::string& Folder() const { return m_folder; }
    // The second number in statm is the resident memory in pages. With pages of 4096 bytes, 50000
    // of them give 204, as the division drops the rest.
    long Megabytes() const {
        std::ifstream file("/proc/" + std::to_string(m_process) + "/statm");
        long pages = 0, resident = 0;
        file >> pages >> resident;
        return resident * sysconf(_SC_PAGESIZE) / 1000000;
    }
    std::string Log() const {
        std::ifstream file(m_folder + "/log");
        std::stringstream text;
        text << file.rdbuf();
        return text.str();
    }
    std::vector<std::string> Errors() const {
        std::istringstream log(Log());
        std::vector<std::string> errors;
        for (std::string line; std::getline(log, line);) {
            const bool isError = line.starts_with("error") || line.starts_with("exception");
            // A fresh install has nothing to load, and says so.
            if (isError && line.find("No Local Save Data found!") == line.npos) errors.push_back(line);
        }
        return errors;
    }

private:
    // This is not the game's world, which lives in the other process. It moves only inside Call.
    World m_world;  // for its HTTP client
    std::string m_folder, m_url, m_token, m_facts;
    pid_t m_process = 0;
};

TEST(Program, SaysWhenItCantDoWhatIsAsked) {
    const auto exitCode = [](const std::string& options, const std::string& environment = "") {
        // The environment is put in front of the command for the shell, and all output is dropped;
        // only the exit code counts.
        return WEXITSTATUS(std::system((environment + " " PROGRAM " --headless " + options + " >/dev/null 2>&1").c_str()));
    };
    EXPECT_EQ(exitCode("--help"), 0);
    EXPECT_EQ(exitCode("--hedless"), 1);
    EXPECT_EQ(exitCode("--scene Nowhere"), 1);
    EXPECT_EQ(exitCode("--frames 2 --picture /nowhere/at/all.png"), 1);
    // Stays alive to the end of the test, so its folder is in use when the last line starts a
    // second game on it. The line before uses no such folder and must succeed.
    const RunningGame game;
    EXPECT_EQ(exitCode("--frames 2"), 0);
    EXPECT_EQ(exitCode("--frames 2", "GAME_DATA='" + game.Folder() + "'"), 1) << "two games with one save";
}

// From the first question to the first metres, and what the advert service may do then.
struct FirstStartCase {
    const char* name;
    const char* age;                  // the key
    // Three states: none means that the service must not start at all, while false means that it
    // starts and is told no.
    std::optional<bool> userConsent;  // none: there is no advert service
    bool refusesOne = false;
    const char* outcomes = "{}";
};

class FirstStart : public testing::TestWithParam<FirstStartCase> {};

TEST_P(FirstStart, LeadsIntoARace) {
    const FirstStartCase& c = GetParam();
    RunningGame game("{}", c.outcomes);
    game.Frames(5);
    // Has to be set before the age is chosen, since that press is what leads to the question.
    if (c.refusesOne) game.SetPhoneOutcome("ConsentPlatform.Ask ask");
    game.Click(c.age);
    if (c.refusesOne) {
        game.Frames(30);
        game.Click("chooseButton");
        for (const char* partner : {"AppLovin", "FacebookAudienceNetwork", "ironSource", "Mintegral", "PipReel",
                                    "GoogleAds", "SuperSonic", "Fyber"})
            game.Click(std::string("PhoneConsent/frame/partners/") + partner + "/allowed");
        game.Click("saveButton");
    }
    game.WaitFor("Popup", "TermsOfServicePopup");
    game.Click("TermsOfServicePopup/frame/frame/confirmButton");
    game.WaitFor("Popup", "");
    game.Frames(90);  // by now the phone has written its logs
    // The negation asks whether the optional is empty, not whether consent was refused. For AChild
    // it is true, so nothing may have started; for ATeenager it holds false, so the negation is
    // false and the service must have started, with userConsent false and doNotSell true.
    EXPECT_EQ(game.Told("AdvertMediation", "started").IsNone(), !c.userConsent);
    if (c.userConsent) {
        EXPECT_EQ(game.Told("AdvertMediation", "userConsent"), Value(*c.userConsent));
        EXPECT_EQ(game.Told("AdvertMediation", "doNotSell"), Value(!*c.userConsent));
    }
    game.Hold("gas");
    game.Frames(90);
    // Whatever the phone answered or failed to answer, 90 frames on the gas must bring the truck
    // more than ten metres on. This also catches a start that hangs behind a missing answer.
    EXPECT_GT(game.Number("Distance"), 10);
}

// The silent rows are about services that never reply. The way to the race must still open, and
// without an answer the consent counts as refused.
INSTANTIATE_TEST_SUITE_P(
    Of, FirstStart,
    testing::Values(FirstStartCase{"AChild", "age0", std::nullopt},
                    FirstStartCase{"ATeenager", "age1", false},
                    FirstStartCase{"AGrownUpWhoAllowsAll", "age3", true},
                    FirstStartCase{"AGrownUpWhoRefusesOnePartner", "age3", false, true},
                    FirstStartCase{"AGrownUpWhosePhoneIsSilent", "age3", false, false,
                                   R"({"ConsentPlatform.Start": "silent", "AppPlatform.CheckDependencies": "silent",
                                       "RemoteValues.Fetch": "silent", "ProductAnalytics.Create": "silent",
                                       "InstallAttribution.GetConversion": "silent", "Server.Answer": "silent",
                                       "CloudStore.Synchronise": "silent"})"},
                    FirstStartCase{"AGrownUpWhoseDialogNeverComes", "age3", false, false,
                                   R"({"ConsentPlatform.Ask": "silent"})"}),
    [](const auto& row) { return row.param.name; });

TEST(PlayedGame, CrashIsReportedByTheNextStart) {
    RunningGame game;
    game.WaitFor("Popup", "TermsOfServicePopup");
    // Ends the game by the signal of a bad memory access, while its folder stays for the next
    // start.
    game.End(SIGSEGV);
    game.Start();
    game.WaitFor("Popup", "TermsOfServicePopup");
    game.Frames(90);
    // Ten characters are signal 11 with its line break, so a longer number such as 110 would not
    // pass.
    EXPECT_EQ(game.Told("CrashReports", "crash").AsText().substr(0, 10), "signal 11\n");
}

TEST(PlayedGame, AnotherStageStartsWhileTheResultsAreOnTheirWay) {
    RunningGame game;
    game.Call("StartStage", {{"stage", "Tropical01"}});
    game.Hold("gas");
    game.WaitFor("HasFinished", "True");
    // Far enough for the results to be under way, but the test doesn't wait for their screen. The
    // checks right after StartStage then show that the old race's ending doesn't push the new one
    // aside.
    game.Frames(60);
    game.Call("StartStage", {{"stage", "Tropical02"}, {"truck", "Buggy"}});
    EXPECT_EQ(game.Fact("Screen"), "RaceScreen");
    EXPECT_EQ(game.Fact("Stage"), "Tropical02");
    EXPECT_EQ(game.Fact("Truck"), "Buggy");
}

TEST(PlayedGame, TheSameScriptIsTheSameRaceHoweverSlowTheClientIs) {
    std::vector<std::string> ends;
    // In microseconds: the first run doesn't pause, the second waits 30 ms ten times. Both ask for
    // the same 5 times 207 frames, so real time is the difference during the race.
    for (const useconds_t pause : {0, 30'000}) {
        RunningGame game;
        if (pause > 0) game.WaitFor("Popup", "TermsOfServicePopup");  // by then another race stands ready
        game.Call("StartStage", {{"stage", "Canyon11"}, {"truck", "Tank"}});  // where much is broken
        for (int press = 0; press < 5; ++press) {
            game.Hold("gas");
            usleep(pause);
            game.Frames(200);
            game.LetGo("gas");
            usleep(pause);
            game.Frames(7);
        }
        // Compared as text, so time and distance must agree to the last digit shown.
        ends.push_back(game.Fact("RaceTime") + " s, " + game.Fact("Distance") + " m");
    }
    EXPECT_EQ(ends[0], ends[1]);
}

TEST(PlayedGame, TenRacesInARow) {
    RunningGame game;
    game.WaitFor("Popup", "TermsOfServicePopup");
    game.Click("TermsOfServicePopup/frame/frame/confirmButton");
    game.WaitFor("Popup", "");
    long afterSeventh = 0;
    for (int race = 0; race < 10; ++race) {
        SCOPED_TRACE("race " + std::to_string(race));
        // The next race must be standing at its start line before the gas is pressed, or the
        // distances below would mix two races.
        game.WaitFor("HasStarted", "False");
        game.WaitFor("AcceptsPresses", "True");
        if (const std::string tip = game.Fact("Popup"); tip.starts_with("Tutorial")) {  // on gas, then on the brake
            game.Click(tip + "/frame/confirmButton");
            game.WaitFor("Popup", "");
        }
        game.Hold("gas");
        game.Frames(60);
        const float distance = game.Number("Distance"), fuel = game.Number("Fuel");
        EXPECT_GT(distance, 5);
        EXPECT_LT(fuel, 1);

        game.LetGo("gas");
        game.Click("pauseButton");
        game.WaitFor("Popup", "PausePopup");
        game.Frames(30);
        // Read only after 30 frames in the pause, then compared 30 frames later: the clock has to
        // stand still and not merely run slower.
        const std::string time = game.Fact("RaceTime");
        game.Frames(30);
        EXPECT_EQ(game.Fact("RaceTime"), time);
        game.Click("resumeButton");
        game.WaitFor("Popup", "");

        game.Hold("gas");
        game.Frames(30);
        EXPECT_GT(game.Number("Distance"), distance);
        EXPECT_LT(game.Number("Fuel"), fuel);
        // Full gas gets over the first stages; whoever dies behind a checkpoint is asked first.
        while (game.Fact("Screen") == "RaceScreen") {
            // Steps of 90 frames keep the number of calls small. A respawn offer is closed each
            // time it shows, because the race doesn't go on to its results while it is open.
            game.Frames(90);
            if (game.Fact("Popup").starts_with("Respawn")) game.Click(game.Fact("Popup") + "/frame/closeButton");
        }
        game.LetGo("gas");
        EXPECT_EQ(game.Fact("Screen"), "ResultsSP2");

        game.Frames(60);
        if (game.Fact("Popup") == "TutorialMascotPopup") game.Click("TutorialMascotPopup/frame/closeButton");
        const std::string score = game.Call("GetElementText", {{"elementId", game.Find("scoreText")}}).AsText();
        // A finished race shows its time, one that ended early its metres without the fraction:
        // 123.9 gives 123.
        if (game.Fact("HasFinished") == "True") EXPECT_EQ(score.substr(0, 2), "0:") << "a time";
        else EXPECT_EQ(score, std::to_string(static_cast<int>(game.Number("Distance"))));
        game.GoOnToRace();
        if (race == 6) afterSeventh = game.Megabytes();  // the rest bring little that is new
    }
    // Three races lie between the two measurements, so a stage that left 20 MB behind each time
    // would reach the limit.
    EXPECT_LT(game.Megabytes(), afterSeventh + 60) << "a stage stays each time";
    EXPECT_EQ(game.Errors(), std::vector<std::string>());
}

}  // namespace
