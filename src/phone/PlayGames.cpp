/*
 * Plays the game service of the phone: who is signed in, the player's best times and badges, and
 * the window that shows them. Load brings back what an earlier run kept, and must have run before
 * m_player, m_scores and m_progress mean anything; Keep writes all three at once. Sign-in, scores
 * and user lookups go through Phone::Begin, and its outcome decides what is kept and answered. The
 * other players come from files and are only read.
 */
#include "phone/PlayGames.h"

#include <algorithm>

#include "engine/base/Files.h"
#include "engine/base/Guard.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/device/Ids.h"
#include "engine/render/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "engine/ui/ScreenFile.h"
#include "engine/ui/UIImage.h"
#include "phone/PhoneWindow.h"

// The phone asks once who is driving, and knows it from then on. Where nobody
// sits at the screen, only "ask" in the phone's script opens that question.

namespace {

const PhoneOperation k_signIn{"PlayGames.SignIn"}, k_report{"PlayGames.Report"}, k_loadUsers{"PlayGames.LoadUsers"};

constexpr const char* k_keptPlayer = "play-games";  // between runs
constexpr const char* k_stranger = "defaultuser";   // picture of who never picked a driver
constexpr size_t k_ranksShown = 8;

// The other players, who are made up.
struct Person {
    std::string id, name, picture, locale, truck;
    bool isFriend = false;
    FIELDS(id, name, picture, locale, truck, isFriend)
};

std::string AsTime(int64_t milliseconds) {
    // 83450 ms are 1 whole minute, and the 23450 ms left over make it "1:23.45".
    return FormatText("{0}:{1:00.00}", {milliseconds / 60000, static_cast<double>(milliseconds % 60000) / 1000});
}

// The player, the best runs of one leaderboard, and the badges, whose rows stand in the window's file by their ids.
class PhoneProfile final : public PhoneWindow {
public:
    Ref<UIImage> m_avatar;
    Ref<Object> m_scores;
    std::string m_cell;  // a part with the texts "nameText" and "scoreText"
    FIELDS_AFTER(PhoneWindow, m_avatar, m_scores, m_cell)

    void ShowPlayer(const PlayGames::Profile& player) {
        SetText("nameText", player.name);
        m_avatar->SetSprite(Sprite::Find(player.picture));
    }
    void ShowAchievements(const ValueMap& progress) {
        int done = 0, all = 0;
        // The rows decide what is counted: one without progress is open, and progress without a
        // row isn't seen. With five rows, two of them at 100, the text is "2 / 5".
        for (Object* row : GetObject().FindInTree("achievements")->Children()) {
            const Value* percent = progress.Find(row->Name());
            const bool isDone = percent && percent->AsDouble() >= 100;
            row->FindInTree("doneIcon")->SetActive(isDone);
            ++all, done += isDone;
        }
        SetText("countText", std::to_string(done) + " / " + std::to_string(all));
    }
    void AddScore(const std::string& name, const std::string& score) {
        const Object* part = FindPart(m_cell);
        Object& cell = Clone(*part, {.parent = m_scores.Get()});
        // Looked up in the cell, not by SetText, which would search the whole window, where the
        // player's own "nameText" is.
        cell.FindInTree("nameText")->FindInChildren<UIText>()->SetText(name);
        cell.FindInTree("scoreText")->FindInChildren<UIText>()->SetText(score);
    }
};
COMPONENT(PhoneProfile)

class SimulatedPlayGames final : public PlayGames {
public:
    explicit SimulatedPlayGames(Phone& phone) : m_phone(phone) {}
    void Initialize(Configuration configuration) override { m_configuration = std::move(configuration); }

    void Authenticate(bool isSilent, std::function<void(SignIn)> onAnswer) override {
        Load();
        const auto finish = [this, onAnswer = std::move(onAnswer)](const Outcome& outcome) {
            // Offline, even a success from the script doesn't sign the player in.
            m_isAuthenticated =
                outcome.result == PhoneResult::Succeed && m_phone.GetWorld().Service<Device>().IsOnline();
            // Who was asked names a driver and his picture, "Disco:CustIconMascotDisco".
            const size_t colon = outcome.code.find(':');
            if (m_isAuthenticated && colon != std::string::npos) {
                m_player.name = outcome.code.substr(0, colon);
                m_player.picture = outcome.code.substr(colon + 1);
                Keep();
            }
            // Only a cancelled question counts as refused; a failure, or a success while offline,
            // gives Failed.
            const bool isRefused = outcome.result == PhoneResult::Cancel;
            Log({{"signedIn", m_isAuthenticated}, {"scopes", ToValue(m_configuration.scopes)}});
            onAnswer(m_isAuthenticated ? SignIn::Done : isRefused ? SignIn::Refused : SignIn::Failed);
        };
        // Needs Load to have run: before that the picture is empty, which would pass for a picked
        // driver, and the question would not open.
        if (isSilent || m_player.picture != k_stranger)
            m_phone.Begin(k_signIn, finish);
        else
            m_phone.Begin(k_signIn, {.window = "PhoneSignIn"}, finish);
    }
    bool IsAuthenticated() const override { return m_isAuthenticated; }
    const Profile& LocalUser() const override { return m_player; }
    std::string ServerAuthCode() override { return m_isAuthenticated ? "4/" + NewId() : ""; }

    void LoadUsers(const std::vector<std::string>& ids,
                   std::function<void(const std::vector<Profile>&)> onAnswer) override {
        // The ids are copied, since the answer may come after this call has returned.
        m_phone.Begin(k_loadUsers, [=, this](const Outcome& outcome) {
            std::vector<Profile> found;
            // The order is that of the file, not of ids, and ids nobody has are left out.
            for (const Person& person : People()) {
                if (outcome.result == PhoneResult::Succeed && std::ranges::count(ids, person.id))
                    found.push_back({person.id, person.name, person.picture});
            }
            onAnswer(found);
        });
    }

    void ReportScore(int64_t score, const std::string& leaderboardId, std::function<void(bool)> onAnswer) override {
        Load();
        m_phone.Begin(k_report, [=, this](const Outcome& outcome) {
            const bool isTaken = outcome.result == PhoneResult::Succeed && m_isAuthenticated;
            const Value* best = m_scores.Find(leaderboardId);
            // The lower time wins: with 83450 kept, 82000 replaces it and 84000 doesn't, though
            // both are answered with true.
            if (isTaken && (!best || score < best->AsInt64())) {  // all of them are times
                m_scores[leaderboardId] = score;
                Keep();
            }
            Log({{"leaderboard", leaderboardId}, {"score", score}, {"isTaken", isTaken}});
            if (onAnswer) onAnswer(isTaken);
        });
    }
    void ReportProgress(const std::string& achievementId, double percent) override {
        Load();
        const Value* before = m_progress.Find(achievementId);
        // Progress only grows, so a repeated or lower percent is neither logged nor written.
        if (achievementId.empty() || (before && before->AsDouble() >= percent)) return;
        m_progress[achievementId] = percent;
        Log({{"achievement", achievementId}, {"percent", percent}});
        Keep();
    }

    void ShowAchievements() override { Open({}); }
    void ShowLeaderboards(const std::string& leaderboardId) override { Open(leaderboardId); }

private:
    void Log(ValueMap record) const {
        // Must come first, as the next line moves the record away.
        if (m_configuration.isLogging) LogInfo("PlayGames " + ToJson(record));
        m_phone.Log("PlayGames", std::move(record));
    }
    void Load() {
        // A filled id shows that this has run, so a later call can't undo what changed since.
        if (!m_player.id.empty()) return;
        const Value kept = m_phone.Load(k_keptPlayer);
        m_player = {kept["id"].AsText(NewId()), kept["name"].AsText("Zest’s friend"),
                    kept["picture"].AsText(k_stranger)};
        if (const ValueMap* scores = kept["scores"].Map()) m_scores = *scores;
        if (const ValueMap* progress = kept["achievements"].Map()) m_progress = *progress;
        // A new player is kept at once, else the next run would make another id.
        if (kept["id"].IsNone()) Keep();
    }
    void Keep() const {
        // Replaces the whole record, so without Load before it the kept scores would be lost.
        m_phone.Save(k_keptPlayer, {{"id", m_player.id},
                                    {"name", m_player.name},
                                    {"picture", m_player.picture},
                                    {"scores", m_scores},
                                    {"achievements", m_progress}});
    }

    const std::vector<Person>& People() {
        // While the list is empty, as after a missing file, each call reads it again.
        if (m_people.empty()) {
            Guarded("the phone's players", nullptr, [&] {
                const std::string file = AssetFolder() + "/phone/people/people.json";
                ReadContentJson(TypeOf<std::vector<Person>>(), &m_people, ReadFile(file).value_or("[]"), file);
            });
        }
        return m_people;
    }

    // Everybody's best on one leaderboard, the fastest first.
    std::vector<std::pair<std::string, int64_t>> Ranks(const std::string& leaderboardId) {
        std::vector<std::pair<std::string, int64_t>> ranks;
        // The player goes in first, and the stable sort keeps him ahead of others with the same
        // time.
        if (const Value* own = m_scores.Find(leaderboardId)) ranks.emplace_back(m_player.name, own->AsInt64());
        Guarded("the phone's leaderboards", nullptr, [&] {
            const std::string file = AssetFolder() + "/phone/people/scores.json";
            const Value all = ParseContentJson(ReadFile(file).value_or("{}"), file);
            const ValueList* scores = all[leaderboardId].List();
            for (const Value& score : scores ? *scores : ValueList()) {
                const auto person = std::ranges::find(People(), score[0].AsText(), &Person::id);
                // The file holds hundredths of a second: 8345 becomes 83450 ms, the unit of
                // m_scores. Entries of people who aren't in the list are dropped.
                if (person != People().end()) ranks.emplace_back(person->name, 10 * score[1].AsInt64());
            }
        });
        std::ranges::stable_sort(ranks, {}, &std::pair<std::string, int64_t>::second);
        return ranks;
    }

    void Open(std::string leaderboardId) {
        Load();
        // Without an id the first board with a time of the player's is shown, or "stage_01" when
        // he has none.
        if (leaderboardId.empty()) leaderboardId = m_scores.IsEmpty() ? "stage_01" : m_scores.begin()->first;
        PhoneQuestion question{.window = "PhoneProfile"};
        question.prepare = [this, leaderboardId](PhoneWindow& window) {
            // PhoneWindow::Open checks only for a PhoneWindow; that it is a PhoneProfile rests on
            // the template of that name.
            auto& profile = static_cast<PhoneProfile&>(window);
            profile.ShowPlayer(m_player);
            profile.ShowAchievements(m_progress);
            const auto ranks = Ranks(leaderboardId);
            // Only the first eight get a row, so a player who is slower than these doesn't find
            // himself here.
            for (size_t i = 0; i < std::min(ranks.size(), k_ranksShown); ++i)
                profile.AddScore(std::to_string(i + 1) + "  " + ranks[i].first, AsTime(ranks[i].second));
        };
        m_phone.Open(std::move(question), [](const Outcome&) {});
    }

    Phone& m_phone;
    Configuration m_configuration;
    Profile m_player;
    bool m_isAuthenticated = false;
    ValueMap m_scores, m_progress;  // ms by leaderboard, percent by achievement
    std::vector<Person> m_people;
};

PHONE_SERVICE(PlayGames, SimulatedPlayGames)

}  // namespace
