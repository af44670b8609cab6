// A race, from the first press of a pedal to the finish, a death or a respawn.
//
//   before the start  m_raceTime is -1
//   running           the clock goes on
//   finished, dead    it stands; FinishRace has run
//   waiting           after a respawn, until a pedal is pressed

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/physics/Body.h"
#include "engine/physics/Physics.h"
#include "engine/render/Material.h"
#include "engine/render/Renderer.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/ResourceManager.h"
#include "game/ghosts/Leaderboard.h"
#include "game/ghosts/RaceRecorder.h"
#include "game/ghosts/ReplayManager.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/TouchLook.h"
#include "game/progression/StageInfo.h"
#include "game/progression/money/Currency.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/track/build/Hills.h"
#include "game/track/obstacles/LoopSection.h"
#include "game/track/props/PropObject.h"
#include "game/track/stunts/StuntTracker.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "phone/Phone.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/campaigns/VorlaCampaigns.h"
#include "platform/prefs/Prefs.h"
#include "ui/framework/ScreenNames.h"

namespace {

constexpr float k_startX = -5;  // where trucks wait for the start
// PushLauncher takes one off this count in each physics step and pushes as long as at least 1 is
// left, so a launch of 15 is 15 pushes in a row.
constexpr int k_launcherSteps = 15;

bool IsInMultiplayer() { return Game::MultiplayerManager() && Game::MultiplayerManager()->IsInMultiplayer(); }

bool IsInChallenge() { return Game::MultiplayerManager() && Game::MultiplayerManager()->IsInChallenge(); }

void Place(TruckController& truck, bool isReplay, Vec2 position) {
    truck.ResetPosition(isReplay, position, 0, {0, 0}, 0);
}

// A kinematic body no longer answers to forces. StartRace and ApplyReplayToPlayer hold a replayed
// truck this way, so that physics doesn't pull it off its recorded course. A shell that is missing
// is passed over.
void Freeze(const TruckController& truck, bool isFrozen) {
    for (Body* shell : {truck.RigidBodyNear(), truck.RigidBodyFar()}) {
        if (shell) shell->SetKinematic(isFrozen);
    }
}

}  // namespace

TouchLook* Level::FollowCamera() { return Game::GameCamera() ? Game::GameCamera()->GetTouchLook() : nullptr; }

Truck* Level::PlayerTruck() { return Game::Player() ? Game::Player()->LoadedTruck() : nullptr; }

// --- Questions

TruckController* Level::OpponentTruckController() const {
    return m_opponentTruck ? m_opponentTruck->TruckController() : nullptr;
}

// Whoever rolls back over the line or turns over behind it has still finished.
bool Level::HasFinished(const TruckController* truck) const {
    // Without stage data there is no finish, however far the truck has come.
    if (!m_stageInfo || !truck) return false;
    // Once the truck's own flag is set, a later death doesn't undo it. Before that, the position
    // counts only for a living truck: a wreck that slides over the line hasn't finished. Standing
    // exactly on the line isn't enough either.
    return truck->HasFinished() || (!truck->IsDead() && truck->PlayerPosition() > GetLevelDistance());
}
bool Level::PlayerHasFinished() const { return HasFinished(m_truckController.Get()); }
bool Level::OpponentHasFinished() const { return HasFinished(OpponentTruckController()); }
bool Level::PlayerIsDead() const { return m_truckController && m_truckController->IsDead(); }
bool Level::OpponentIsDead() const { return OpponentTruckController() && OpponentTruckController()->IsDead(); }

// With no truck the answer is infinity, which compares as later than every real race time.
float Level::PlayerTimeOfDeath() const {
    return m_truckController ? m_truckController->TimeOfDeath() : std::numeric_limits<float>::infinity();
}

// Cut to hundredths, not rounded: 12.349 s gives floor(1234.9) = 1234 and so 12.34. The -1 that
// stands for "not started" comes out as 0.
float Level::RaceTime() const { return std::max(0.0f, std::floor(m_raceTime * 100) * 0.01f); }

// --- Who races

void Level::SetupRace() {
    SetupPlayer();
    SetupOpponent();
}

// Leaves the recorder aimed but switched off; StartRace switches it on, so nothing is recorded
// while the truck waits at the start.
void Level::SetupPlayer() {
    if (!m_playerRaceRecorder) return;
    m_playerRaceRecorder->SetTarget(PlayerTruck());
    m_playerRaceRecorder->SetEnabled(false);
}

// Picks the ghost to race against, by the player's best distance and time on this stage. It runs
// at each fresh start, through ResetRun and PutTruckOnStart, so the rival can change between two
// runs. When there is no stage data or no replay manager, the description from before stays in
// use.
void Level::SetupOpponent() {
    if (!m_opponentRaceRecorder) return;
    if (m_stageInfo && Game::ReplayManager()) {
        m_opponentReplayDesc = Game::ReplayManager()->GetNextReplay(
            m_stageInfo->m_id, m_stageInfo->BestDistance(), m_stageInfo->BestTime(),
            IsInMultiplayer() ? ReplayType::Replay : ReplayType::Social, PlayerType::Opponent, false);
    }
    if (!m_opponentReplayDesc) {
        m_opponentRaceRecorder->Reset();
        m_opponentRaceRecorder->SetTarget(nullptr);
        UnloadOpponent();
        return;
    }
    // The data has to go in first, for the truck's model, mascot, hubs, paint and prestige in the
    // next call are read back out of the recorder.
    m_opponentRaceRecorder->SetData(m_opponentReplayDesc->m_ghostData);
    LoadOpponent(m_opponentRaceRecorder->TruckModel(), m_opponentRaceRecorder->MascotId(),
                 m_opponentRaceRecorder->HubsId(), m_opponentRaceRecorder->PaintJobId(),
                 m_opponentRaceRecorder->PrestigeLevel());
    // A new run has yet to beat this ghost; FinishRace sets the mark again if it does.
    m_opponentReplayDesc->wasBeaten = false;
}

// The controller goes before the object that owns it. With the pointer cleared,
// OpponentTruckController gives null, which the rest of the race code takes as "no ghost".
void Level::UnloadOpponent() {
    if (!m_opponentTruck) return;
    m_opponentTruck->DestroyController();
    Destroy(&m_opponentTruck->GetObject());
    m_opponentTruck = nullptr;
}

// See-through, so that the player never takes it for his own.
static void MakeGhostly(const Object& truck) {
    const auto skin = LoadResource<Material>("Ghost");
    // Parts that are switched off are painted as well, or they would show their ordinary skin once
    // they are switched on. Returning true keeps the walk going through the whole tree.
    truck.EachInTree(Inactive::Include, [&](const Object& part) {
        if (auto* mesh = part.Find<MeshRenderer>()) mesh->SetSharedMaterial(skin);
        return true;
    });
}

// The names come out of a ghost, which anybody may have written: only a truck that the game knows is loaded.
void Level::LoadOpponent(const std::string& truckType, const std::string& mascotId, const std::string& hubsId,
                         const std::string& paintJobId, int prestigeLevel) {
    if (truckType == "notFoundOnDealer") return;
    // A ghost in the same model keeps its truck and just gets new looks below. The clone was given
    // the model's name when it was made, which is what this comparison relies on.
    if (!m_opponentTruck || m_opponentTruck->GetObject().Name() != truckType) {
        UnloadOpponent();
        const Truck* known = Game::TruckLibrary() ? Game::TruckLibrary()->GetTruck(truckType) : nullptr;
        // The library's answer must bear the very name that was asked for. The old ghost is
        // already gone by now, so leaving here, or at the failed load below, means a race without
        // an opponent.
        if (!known || known->Name() != truckType) return;
        const Truck* model = ResourceManager::LoadResource<Truck>(truckType);
        if (!model) return;
        m_opponentTruck = Clone(model->GetObject(), {.name = truckType}).Find<Truck>();
        m_opponentTruck->LoadController(truckType, false);
    }
    TruckController* ghost = OpponentTruckController();
    if (!ghost) return;
    ghost->SetMascot(mascotId);
    ghost->SetHubs(hubsId);
    ghost->SetPaintJob(m_opponentTruck->Type(), paintJobId);
    ghost->SetPrestigeLevel(prestigeLevel);
    MakeGhostly(ghost->GetObject());  // last, for paint and mascot bring skins of their own
}

// The trucks' places in the set-up of a stage.
void Level::SetTrucks() {
    m_previousEnvironmentType = m_environmentType;
    // A truck must be loaded before TakePlayerTruck, which just picks up the controller of
    // whatever truck the player has at that moment.
    if (Game::Player() && !Game::Player()->LoadedTruck()) Game::Player()->LoadLastLoadedTruck();
    TakePlayerTruck();
    m_playerRaceRecorder = &GetObject().AddDisabled<RaceRecorder>();
    m_opponentRaceRecorder = &GetObject().AddDisabled<RaceRecorder>();
    // The opponent's recorder plays back from the outset. The player's becomes a replay only
    // through ApplyReplayToPlayer, and StartRace asks it which of the two it is.
    m_opponentRaceRecorder->SetReplay(true);
    TellTrucksTheEnvironment();
}

// Has to be called again whenever the player's truck may have been swapped, since the controller
// kept here belongs to one particular truck. With no truck it becomes null, which the callers must
// check.
void Level::TakePlayerTruck() {
    m_truckController = PlayerTruck() ? PlayerTruck()->TruckController() : nullptr;
    TellTrucksTheEnvironment();
}

void Level::TellTrucksTheEnvironment() {
    for (TruckController* truck : {m_truckController.Get(), OpponentTruckController()}) {
        if (truck) truck->SetEnvironmentType(EnumName(m_environmentType));
    }
}

void Level::PutTruckOnStart() {
    if (m_stageInfo) SetupOpponent();
    if (m_truckController) Place(*m_truckController, false, {k_startX, m_truckController->m_spawnHeight});
    GetWorld().Service<Physics>().StartAfresh();
    GetWorld().RestartSteps();  // or it would have settled for a step more or less by the start
}

// --- The run

void Level::StartRace() {
    if (m_stageInfo && m_stageInfo->Leaderboard()) m_stageInfo->Leaderboard()->GetSocialLeaderboard(false);
    // The truck may have been changed since the stage was set up, and everything below works on
    // m_truckController.
    TakePlayerTruck();

    if (m_playerRaceRecorder) {
        RaceRecorder& recorder = *m_playerRaceRecorder;
        recorder.SetEnabled(false);
        const bool isReplay = recorder.Replay();
        if (m_truckController) {
            // The same recorder serves live runs and replays. A live run sets the truck free and
            // has the camera track the player; a replay holds its bodies and has the camera track
            // the leader.
            Freeze(*m_truckController, isReplay);
            if (TouchLook* camera = FollowCamera()) {
                camera->m_trackingMode =
                    isReplay ? TouchLook::TrackingMode::TrackLeader : TouchLook::TrackingMode::TrackPlayer;
            }
            if (isReplay) m_truckController->SetRightInput(true);
        }
        recorder.SetSelfApply(isReplay);
        recorder.Restart();
        recorder.SetEnabled(true);
    }
    if (m_opponentRaceRecorder) {
        m_opponentRaceRecorder->SetTarget(m_opponentTruck.Get());
        // A ghost's recorder that is already on just starts from the beginning. After a fresh
        // reset it is off, so it is switched on here, provided that it has data and there is a
        // truck to move.
        if (m_opponentRaceRecorder->IsEnabled()) {
            m_opponentRaceRecorder->Restart();
        } else if (m_opponentRaceRecorder->HasData() && OpponentTruckController()) {
            m_opponentRaceRecorder->SetEnabled(true);
            m_opponentRaceRecorder->SetSelfApply(true);
            OpponentTruckController()->SetRightInput(true);
        }
    }

    // From 0 upwards UpdateRace lets the clock run; the -1 from before the start held it back.
    m_raceTime = 0;
    GetWorld().RestartSteps();  // or the same run takes longer, depending on when it starts
    m_hasToldFiveSeconds = false;
    if (m_useLauncher) m_launcherTimer = k_launcherSteps;

    if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->RaceStarted();
    if (VorlaCampaigns::Exists()) VorlaCampaigns::Get()->StopGettingCampaigns(false);
    if (Player* player = Game::Player()) {
        player->StuntBarFullAtLevelStart = player->StuntTracker() && player->StuntTracker()->IsBarFull();
    }
    if (PlayerTruck() && PlayerTruck()->HasLotsOfUpgradesAvailable() && SaveManager::Current()) {
        // Counted at the start, so a race that is given up counts as well.
        ++SaveManager::Current()->m_racesWithoutUpgrading;
    }
    if (IsInChallenge()) Game::MultiplayerManager()->KeepRace();
    // Comes last, so that whatever the calls above want to save isn't held back. FinishRace,
    // QuitRace or a fresh reset lifts it again.
    BlockSaving(true);
}

void Level::FinishRace() {
    // Lifted before anything else, since the steps below keep the run and would otherwise run into
    // the block.
    BlockSaving(false);
    if (IsInChallenge()) Game::MultiplayerManager()->KeepRace();
    Currency::KeepSpentInRun();  // saved with the run
    // Stops recording before KeepRun reads the data, so that the ghost ends where the run ends.
    if (m_playerRaceRecorder) m_playerRaceRecorder->SetEnabled(false);
    // Needs the course distance of the finished run, which is why CompleteStage sets it before it
    // calls this method.
    if (m_opponentReplayDesc && m_truckController && BeatsGhost()) m_opponentReplayDesc->wasBeaten = true;
    KeepRun();
    EventRouter::Global().RouteEvent(GameEventCode::Level_Finished);
    if (VorlaCampaigns::Exists()) VorlaCampaigns::Get()->StartGettingCampaigns();
}

void Level::KeepRun() {
    Truck* truck = PlayerTruck();
    if (!m_stageInfo || !truck || !truck->TruckController()) return;
    const bool hasFinished = PlayerHasFinished();
    // A run that ends in death hands over its distance in whole metres and no time: at 123.8 m it
    // reports 123 and k_noBestTimeValue. Moving the truck by MovePlayer or exceeding the speed
    // limit bars the upload for the whole run, respawns included, as only ResetRun clears those
    // two marks.
    m_stageInfo->OnRunCompleted({.truck = *truck,
                                 .hasFinished = hasFinished,
                                 .distance = static_cast<int>(truck->CourseDistance()),
                                 .time = hasFinished ? RaceTime() : StageInfo::k_noBestTimeValue,
                                 .coins = m_normalCurrencyCollected,
                                 .respawns = m_numRespawns,
                                 .ghost = m_playerRaceRecorder ? m_playerRaceRecorder->Data() : std::string(),
                                 .mayUpload = !m_playerWasDebugMoved && !m_maxVelocityExceeded});
}

// In a tournament they come at once.
void Level::ShowResults(float wait) {
    // Whatever is still waiting from an earlier call is stopped first, or the results would come
    // up twice.
    StopRoutine(m_wayToResults);
    if (!IsInChallenge())
        m_wayToResults = StartRoutine(WaitSecondsBeforeCompleteLevel(wait));
    else if (m_isInRace)
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::ResultsPvP2);
}

// Runs as a routine whose handle stays in m_wayToResults, so that Reset can stop it while it
// waits.
Routine Level::WaitSecondsBeforeCompleteLevel(float time) {
    co_await Seconds(time);
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::ResultsSP2);
}

// Further, or as far and faster; whoever has finished only needs the time. In whole metres,
// as ghosts know them: a stage of 240.00003 m isn't further than one of 240.
bool Level::BeatsGhost() const {
    // Both distances are cut to whole metres before they are compared: 187.9 m against a ghost's
    // 187 is a tie, and then the time decides. An equal time doesn't beat the ghost.
    const int distance = static_cast<int>(m_truckController->CourseDistance());
    const int ghostDistance = m_opponentReplayDesc->m_distanceCovered;
    if (distance > ghostDistance) return true;
    return (PlayerHasFinished() || distance == ghostDistance) && m_raceTime < m_opponentReplayDesc->m_timeTaken;
}

// A write costs a frame, and so does the cloud.
void Level::BlockSaving(bool isBlocked) {
    // Several paths lift the block one after another, as QuitRace and the ResetRun it leads to do;
    // the second call ends here.
    if (isBlocked == m_isSavingBlocked) return;
    m_isSavingBlocked = isBlocked;
    Prefs::m_blockAutoSave = isBlocked;
    if (ICloudProfileManager::Exists()) ICloudProfileManager::Get()->m_paused = isBlocked;
    if (Phone* phone = GetWorld().ServiceIfMade<Phone>()) phone->HoldLogs(isBlocked);
}

// Puts the stage back for a respawn at the last checkpoint (true) or for a new run (false). A
// respawn keeps clock, coins, stunts and ghost and adds one to the count of respawns; a new run
// clears them through ResetRun. That must come before PlacePlayer, which goes by the checkpoint
// that ResetRun forgets.
void Level::Reset(bool resetToLastRespawnLocation) {
    StopRoutine(m_wayToResults);  // who paused as he crossed the line may start again
    ForgetCollected(resetToLastRespawnLocation);
    if (resetToLastRespawnLocation)
        ++m_numRespawns;
    else
        ResetRun();
    PlacePlayer(resetToLastRespawnLocation);
    for (const Ref<PropObject>& prop : m_props) {
        if (prop) prop->ResetProp();
    }
    // Without a stepped position, the next UpdateWindows finds both trucks moved, whatever their
    // places. It then takes in all coins and cans and deals them anew, and looks at each prop
    // again, even if the player stands where he stood before.
    m_playerPositionStepped = m_opponentPositionStepped =
        std::nullopt;  // props are awake now, some where there is no ground
    for (const auto& pool : m_pools) {
        if (pool->IsStreamed())
            pool->PlaceAnew();
        else
            pool->Restart();
    }
    if (m_rendering) StreamTrack();  // now: the truck needs ground in the next step
    EventRouter::Global().RouteEvent(GameEventCode::Level_Reset);
}

// After a respawn the tank must last again, but coins are paid once a run, or crashing would pay.
void Level::ForgetCollected(bool isRespawn) {
    for (LevelSection& section : m_levelSections) {
        for (LevelSection::Fuel& fuel : section.m_fuel) fuel.m_collected = false;
        if (isRespawn) continue;
        for (LevelSection::Coin& coin : section.m_coins) coin.m_collected = false;
    }
}

void Level::ResetRun() {
    BlockSaving(false);  // the race is over until the next first press of a pedal, which may never come
    Currency::KeepSpentInRun();
    m_playerWasDebugMoved = m_maxVelocityExceeded = false;
    m_numRespawns = m_numBoosts = 0;
    EventRouter::Global().RouteEvent(
        VorlaUIEventCode::RefreshContent,
        ValueList{IsInMultiplayer() ? ScreenNames::HUDPvP : ScreenNames::RaceScreen, Value()});
    m_normalCurrencyCollected = m_premiumCurrencyCollected = 0;
    if (StuntTracker* stunts = Game::Player() ? Game::Player()->StuntTracker() : nullptr) {
        stunts->SetLevelXP(0);
        stunts->SetFlipCount(0);
    }
    m_furthestCheckpointPassed = nullptr;
    // Takes the race back to before its start: UpdateRace leaves the clock alone until StartRace
    // sets it to 0.
    m_raceTime = -1;
    SetupPlayer();
    // Switched off, so that the next StartRace takes the branch that sets the ghost going again.
    if (m_opponentRaceRecorder) m_opponentRaceRecorder->SetEnabled(false);
    SetupOpponent();

    TruckController* ghost = OpponentTruckController();
    if (!ghost) return;
    // The ghost stands as high as the player's truck; its own spawn height is used only when the
    // player has none.
    const TruckController& measure = m_truckController ? *m_truckController : *ghost;
    Place(*ghost, true, {k_startX, measure.m_spawnHeight});
    if (m_opponentRaceRecorder->HasData()) {
        m_opponentRaceRecorder->SetTarget(m_opponentTruck.Get());
        m_opponentRaceRecorder->Restart();
    }
    ghost->ResetWheelPositions({0, 0}, 0);
    // Lets go of the pedal that StartRace pressed for the ghost, or it would drive off before the
    // race begins.
    ghost->SetRightInput(false);
    m_opponentPosition = k_startX;
}

// A respawn goes to the last checkpoint passed; without one it goes back to the start line, with
// the clock still running.
void Level::PlacePlayer(bool isRespawn) {
    m_isWaitingForRespawnStart = false;
    Vec2 at(k_startX, 0);
    if (isRespawn && m_furthestCheckpointPassed) {
        // The middle of the checkpoint's section: from (100, 4) to (110, 6) it is (105, 5), and
        // the truck's spawn height comes on top. The clock then waits for RespawnStart.
        at = (m_furthestCheckpointPassed->m_startPos + m_furthestCheckpointPassed->m_endPos) * 0.5f;
        m_isWaitingForRespawnStart = true;
    } else {
        m_furthestCheckpointPassed = nullptr;
    }
    if (!m_truckController) return;
    // Read before the truck is moved and written back afterwards: who got to 350 m and respawns at
    // 200 still has 350 to his credit.
    const float furthest = isRespawn ? m_truckController->CourseDistance() : 0;  // counts for the whole run
    Place(*m_truckController, false, at + Vec2(0, m_truckController->m_spawnHeight));
    m_truckController->SetCourseDistance(furthest);
    if (HasRaceStarted() && !m_isWaitingForRespawnStart) Freeze(*m_truckController, false);  // the race goes on
    // UpdateRace would bring this up to date only in a later frame, while Reset goes on to stream
    // the track right after this.
    m_playerPosition = at.x;
}

// Lets the clock go on after a respawn and marks the spot in the recording. The clock stood while
// the truck waited, so the mark bears the time at which the run was broken off.
void Level::RespawnStart() {
    m_isWaitingForRespawnStart = false;
    if (m_playerRaceRecorder) m_playerRaceRecorder->AddRestartEvent(m_raceTime);
}

void Level::QuitRace() {
    BlockSaving(false);
    EventRouter::Global().RouteEvent(GameEventCode::Level_Quit);
    // In a tournament the service names another rival now.
    const ScreenNames next = IsInChallenge() ? ScreenNames::Pvp : ScreenNames::VehicleSelect;
    EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, next);
    Reset(false);
}

void Level::MovePlayer(int moveDelta) {
    if (m_levelSections.empty() || !m_truckController) return;
    const int last = static_cast<int>(m_levelSections.size()) - 1;
    // Going too far ends at the first or last section: from section 2, a move of -5 leads to
    // section 0.
    const LevelSection& section = *FindSection(std::clamp(GetCurrentSection(m_playerPosition) + moveDelta, 0, last));
    Place(*m_truckController, false, Vec2(section.m_startPos) + Vec2(3, 2));
    Freeze(*m_truckController, false);
    m_playerWasDebugMoved = true;
}

void Level::ApplyReplayToPlayer(const std::string& bytes) {
    RaceRecorder* recorder = m_playerRaceRecorder.Get();
    if (!recorder || !Game::Player()) return;
    recorder->SetEnabled(false);
    // Data that is refused ends the attempt here, with the recorder off and the player's truck as
    // it was.
    if (!recorder->SetData(bytes)) return;
    Truck* truck = Game::TruckLibrary()->GetTruck(recorder->TruckModel());
    Game::Player()->SetLastValidSelectedTruck(truck);
    Game::Player()->LoadTruck(truck->Name(), true);  // which hands it to this level, too
    // Asked for anew, because LoadTruck has just put another truck in place.
    recorder->SetTarget(PlayerTruck());
    recorder->SetReplay(true);
    Freeze(*m_truckController, true);
    recorder->SetSelfApply(true);
    recorder->SetEnabled(true);
}

// Undoes ApplyReplayToPlayer. The recorder stays off until StartRace, which then finds no replay
// and treats the run as a live one.
void Level::RemovePlayerReplay() {
    if (!m_playerRaceRecorder) return;
    m_playerRaceRecorder->SetEnabled(false);
    m_playerRaceRecorder->SetReplay(false);
    if (m_truckController) Freeze(*m_truckController, false);
    m_playerRaceRecorder->SetSelfApply(false);
    m_playerRaceRecorder->Restart();
}

// --- Each frame

void Level::UpdateRace() {
    // The clock stands before the start, after the finish, after a death and while a respawned
    // truck waits for the pedal. Since the finish is tested first, the frame that finds the truck
    // over the line adds no time.
    const bool isRunning = m_raceTime >= 0 && !PlayerHasFinished() && !PlayerIsDead() && !m_isWaitingForRespawnStart;
    if (isRunning) m_raceTime += static_cast<float>(GetWorld().Time().delta);
    if (m_raceTime >= 5 && !m_hasToldFiveSeconds) {
        m_hasToldFiveSeconds = true;
        if (AnalyticsCollector::Exists()) AnalyticsCollector::Get()->TrackFiveSeconds();
    }
    // The position says finished while the truck's own flag doesn't yet. CompleteStage sets that
    // flag at its end, so this happens once a run.
    if (PlayerHasFinished() && !m_truckController->HasFinished()) CompleteStage();
    if (m_truckController) m_playerPosition = m_truckController->PlayerPosition();
    if (const TruckController* ghost = OpponentTruckController()) m_opponentPosition = ghost->PlayerPosition();
}

void Level::CompleteStage() {
    // Exactly the stage's length, whatever the truck overshot by; FinishRace compares and keeps
    // this distance.
    m_truckController->SetCourseDistance(GetLevelDistance());
    FinishRace();
    Save* save = SaveManager::Current();
    // The first race of a new player leads straight to the choice of vehicles, with no results
    // screen.
    if (save && save->m_onboardingStep == OnBoardingStep::Intro) {
        if (Game::Player() && Game::TruckLibrary()) {
            Game::Player()->SetLastValidSelectedTruck(Game::TruckLibrary()->GetTruckByType(VehicleType::Micro));
        }
        save->m_onboardingStep = OnBoardingStep::Level1;
        EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::VehicleSelect);
    } else {
        ShowResults(3);  // the truck rolls out
    }
    m_truckController->SetHasFinished(true);
    if (TouchLook* camera = FollowCamera()) camera->m_trackTarget = false;
}

// --- Each physics step

void Level::OnStep() {
    GuideThroughLoops();
    PushLauncher();
    // Without checkpoints a respawn in a challenge leads back to the start line.
    if (!IsInChallenge()) NoteCheckpoints();
}

// A loop's way in and way out lie side by side: trucks leave their lane's depth
// for it, and more so towards the top.
void Level::GuideThroughLoops() {
    const auto smooth = [](float t) { return t * t * (3 - 2 * t); };
    for (const bool isPlayer : {true, false}) {
        TruckController* truck = isPlayer ? m_truckController.Get() : OpponentTruckController();
        if (!truck) continue;
        const float x = isPlayer ? m_playerPosition : m_opponentPosition;
        float offset = 0;
        for (const Ref<LoopSection>& loop : m_allLoopSections) {
            const Vec3 start = loop->m_startPos, end = loop->m_endPos;
            // Outside of all loops the offset stays 0, which returns the truck to its own lane.
            if (start.x < x && x < end.x) {
                const bool isOnA = loop->GetState(isPlayer) == LoopSection::State::A;
                float beside = isOnA ? loop->m_offsetStateA : loop->m_offsetStateB;
                const float toEnd = std::min(x - start.x, end.x - x);
                // Eases the shift in and out at both ends. With a blend of 4 m, a truck 1 m inside
                // has t = 0.25, and smooth gives 0.0625 * 2.5 = 0.156 of the full offset.
                if (loop->m_blendStartEnd > 0) beside *= smooth(std::clamp(toEnd / loop->m_blendStartEnd, 0.0f, 1.0f));
                const float risen = truck->PlayerHeight() - start.y - 2;
                // How far the truck has gone over to the top's offset. It begins 2 m above the
                // loop's start: with a blend of 4 m, a truck 5 m up has risen 3 and is at 0.75. A
                // blend of 0 switches over at once.
                const float top = loop->m_blendTop > 0 ? std::clamp(risen / loop->m_blendTop, 0.0f, 1.0f)
                                  : risen > 0          ? 1.0f
                                                       : 0.0f;
                offset = beside + (loop->m_offsetTop - beside) * top;
            }
            // The way through is set anew whenever a truck is before or behind the loop, so one
            // that respawns ahead of it begins with the start state again. Player and ghost have a
            // state each.
            if (x < start.x) loop->SetState(isPlayer, loop->m_startState);
            if (x > end.x) loop->SetState(isPlayer, loop->m_endState);
        }
        // The ghost's depth mirrors the player's, lane and loop offset alike, so the two keep to
        // opposite sides.
        truck->SetForceZPosition(isPlayer ? m_playerOffset.z + offset : -m_playerOffset.z - offset);
    }
}

const LoopSection* Level::LoopAround(float x) const {
    const auto found = std::ranges::find_if(
        m_allLoopSections, [&](const Ref<LoopSection>& loop) { return std::abs(x - loop->Foot().x) < loop->m_reach; });
    return found == m_allLoopSections.end() ? nullptr : found->Get();
}

void Level::PushLauncher() {
    if (!m_useLauncher || m_launcherTimer < 1) return;
    // Counted down even when there is no truck, so a launch can't be left over for a truck that
    // comes later.
    --m_launcherTimer;
    if (!m_truckController) return;
    const float angle = m_startAngle * k_radians;
    // An angle of 0 pushes forwards along the track, 90 straight up. The force goes to each body
    // in full, so a truck of more bodies gets more push in total.
    const Vec2 force = Vec2(std::cos(angle), std::sin(angle)) * (m_launcherForce * m_launcherForceScale);
    for (const Ref<Body>& body : m_truckController->AllRigidbodies()) {
        if (body) body->AddForce(force);
    }
}

void Level::NoteCheckpoints() {
    // A wreck that rolls into a checkpoint doesn't earn it.
    if (!m_truckController || m_truckController->IsDead()) return;
    const float x = m_truckController->PlayerPosition();
    for (const LevelSection& section : m_levelSections) {
        if (section.m_type != LevelSection::LevelSectionType::Checkpoint) continue;
        // Only a checkpoint further on than the last one counts. Driving back through an earlier
        // one, or standing in the same one, changes nothing and makes no sound.
        if (m_furthestCheckpointPassed && section.m_startPos.x <= m_furthestCheckpointPassed->m_startPos.x) continue;
        if (x <= section.m_startPos.x || x >= section.m_endPos.x) continue;
        // Points into m_levelSections itself, so the sections must stay where they are for as long
        // as this is kept.
        m_furthestCheckpointPassed = &section;
        EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Checkpoint);
    }
}
