#pragma once

#include <deque>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "engine/base/DateTime.h"
#include "foundation/EventSubscriptions.h"
#include "game/multiplayer/RestMPNetworkInterface.h"
#include "game/multiplayer/TournamentReward.h"
#include "phone/PhoneServer.h"

class Phone;
class StageInfo;

// The tournament service for developers: ./play --tournaments. The phone's server
// answers for it, so the calls go over real HTTP and the phone's script can make
// them late, broken or lost. docs/tournaments.md tells how to play with it.
//
// It keeps the account, too: what a call costs or wins goes off or onto the
// balances of this game, and the season's state is kept and written with them.
class TournamentService : public EventSubscriber {
public:
    // assets/phone/tournaments/season.json
    struct Settings {
        struct Prize {
            int32_t premium = 0, workshop = 0, prestige = 0;
            FIELDS(premium, workshop, prestige)
        };
        double seasonMinutes = 20, awardingSeconds = 10;
        double cooldownMinutes = 30;
        int32_t cooldownCost = 200, cooldownCostStep = 50;  // gems
        int32_t retryCost = 20, opponentCost = 40;          // gems
        int32_t unlockStage = 1;
        int32_t freeFuel = 2;  // cans a season
        int32_t promotionSlots = 3, demotionSlots = 3;
        std::vector<Prize> prizes;  // from the first place on
        FIELDS(seasonMinutes, awardingSeconds, cooldownMinutes, cooldownCost, cooldownCostStep, retryCost, opponentCost,
               unlockStage, freeFuel, promotionSlots, demotionSlots, prizes)
    };
    struct Player {  // of assets/phone/people/people.json
        std::string id = {}, name = {};
        int32_t score = 0;
        float form = 0;  // of a rival: the better, the further he gets ahead of the player
        FIELDS(id, name, score, form)
    };
    struct Resting {
        std::string vehicleName;
        int32_t prestigeLevel = 0;
        DateTime until;
        FIELDS(vehicleName, prestigeLevel, until)
    };
    struct Try {  // at the race that is open
        GUID raceToken;
        std::string call;  // that started it
        int32_t gems = 0;  // paid for it
        FIELDS(raceToken, call, gems)
    };

protected:
    void Subscribe() override;

private:
    using Request = PhoneServer::Request;
    using Response = PhoneServer::Response;
    using Answer = std::function<ValueMap(const Value& asked)>;

    void Begin();
    Routine Send(RestMPNetworkInterface::Request request, RestMPNetworkInterface::Success onSuccess,
                 RestMPNetworkInterface::Failure onFailure);
    Routine Fetch(std::string path, std::function<void(const std::string&)> onGhost, std::function<void()> onFailure);

    void On(const std::string& path, Answer answer);
    const Response* FindAnswer(const std::string& call) const;
    void Remember(const std::string& call, const Response& answer);
    ValueMap Status();
    ValueMap Sync();
    ValueMap Opponent() const;
    void RefuseIfOver(const Value& asked) const;
    ValueMap RefreshOpponent(const Value& asked);
    ValueMap StartRace(const Value& asked);
    ValueMap EndRace(const Value& asked);
    ValueMap ClaimReward(const Value& asked);
    ValueMap RemoveCooldown(const Value& asked);
    ValueMap ClaimFreeFuel();
    Response Ghost(const std::string& path) const;

    void BeginSeason();
    void EndSeason();
    void LookAtClock();
    TimeSpan RivalsPause() const;  // between two of their races
    void RaceRivals();
    void WithdrawRace();
    void GiveUp(const std::string& call);
    void GiveBackTries(size_t first);
    void Save() const;
    void Give(const TournamentReward& prize);
    const StageInfo& Stage(int ahead = 0) const;  // of this round, or one that comes after it
    int GhostIndex() const;                       // from easy to hard, as the streak grows; another one for money
    std::string RivalsRun() const;                // his ghost; empty when none came with the stage

    Phone* m_phone = nullptr;
    Settings m_settings;
    std::vector<Player> m_people;
    std::deque<std::pair<std::string, Response>> m_answers;  // by the call's id: one asked again is paid once

    std::string m_call;  // the one that is being answered

    // What outlives the run
    struct State {
        int32_t season = 0;
        GUID seasonId;
        DateTime seasonEnd;
        League league = League::Wood;
        int32_t score = 0, winStreak = 0, freeFuel = 0, retryCost = 0;
        int32_t goldMedals = 0, silverMedals = 0, bronzeMedals = 0;
        int32_t round = 0, rival = 0;  // which stage, and how many others were asked for there
        int32_t races = 0;             // that the player has ended in this season
        int32_t unusedGems = 0;        // paid for rivals and rests since then; a season that ends gives them back
        std::vector<Try> tries;        // in their order; empty while no race is open
        std::vector<Player> rivals;
        DateTime rivalsRace;  // when they do next
        std::vector<Resting> resting;
        bool hasPrize = false;
        TournamentReward prize;
        FIELDS(season, seasonId, seasonEnd, league, score, winStreak, freeFuel, retryCost, goldMedals, silverMedals,
               bronzeMedals, round, rival, races, unusedGems, tries, rivals, rivalsRace, resting, hasPrize, prize)
    };
    State m_state;
};

void OpenTournaments(World& world);  // once the game has started
