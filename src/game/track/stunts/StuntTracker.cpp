/*
 * Turns the motion of the player's truck into stunt events, cheers and XP, and keeps the stunt bar
 * and its lock in the player prefs. OnFrame first opens a lock that is due, then updates air time,
 * wheel times and rotation in an order that matters, since later steps read what earlier ones set.
 * XP from stunts passes through Gain, which drops it while the bar is locked. The lock is a
 * special bar value together with a stored end date.
 */
#include "game/track/stunts/StuntTracker.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/Audio.h"
#include "engine/base/Clock.h"
#include "engine/base/Codes.h"
#include "engine/base/Random.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "game/presentation/SoundEvents.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/ScreenNames.h"

COMPONENT(StuntTracker)

namespace {

constexpr float k_flipDegrees = 270;   // a turn counts before it is whole
constexpr float k_wheelStuntTime = 1;  // seconds on two wheels
// Seconds off the ground up to which the wheels still count: longer is a jump.
constexpr float k_longestHop = 0.3f;
constexpr float k_landingTransition = 0.0005f;  // seconds back to the normal sound
constexpr float k_airLoopNearness = 10;

void Cheer() { EventRouter::Global().RouteEvent(AudioEventCode::CrowdCheering, TheRandom().Float(500, 1000)); }

}  // namespace

void StuntTracker::OnWake() { m_xp = VorlaPlayerPrefs::GetFloat(kStuntLevelKey); }

void StuntTracker::OnStart() {
    if (!UnlockTime()) ResetUnlockTime();
    EventRouter::Global().RouteEvent(UIEventCode::TopBar_EnableStuntButton, false);
}

void StuntTracker::SetTruckController(TruckController* controller) { m_truckController = controller; }

// --- A frame

void StuntTracker::OnFrame() {
    OpenWhenDue();
    if (!WatchedTruck()) {  // a crash or the finish in the air is heard clearly
        if (m_playingAirSnapshot) MixFor(m_mainSnapshot, k_landingTransition);
        return;
    }
    const TruckController& truck = *m_truckController;
    const float seconds = static_cast<float>(GetWorld().Time().delta);
    const bool isGrounded = truck.AreWheelsGrounded() || truck.AreShellsGrounded();

    TrackAir(isGrounded, seconds);
    TrackWheels(truck, seconds);
    // Needs the times that TrackAir and TrackWheels have just set. It comes before new stunts are
    // started, so a flip counted in the landing frame isn't ended in that same frame.
    EndStuntWhenOver();
    // Runs on the ground too, to keep m_currentZRotation up to date; clearing the sum afterwards
    // makes each jump start near 0 degrees.
    TrackRotation(truck);
    if (isGrounded) m_totalZRotation = 0;
    ReportWheelStunts(seconds);
}

const TruckController* StuntTracker::WatchedTruck() const {
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    const TruckController* controller = truck ? truck->TruckController() : nullptr;
    if (!controller || controller->IsDead() || controller->HasFinished() || controller->PlayerPosition() <= 0)
        return nullptr;
    return m_truckController.Get();
}

void StuntTracker::TrackAir(bool isGrounded, float seconds) {
    if (isGrounded) {
        if (m_playingAirSnapshot) MixFor(m_mainSnapshot, k_landingTransition);
        // Pays for the whole jump, not just the part above the threshold: with the defaults 2
        // seconds earn 2 XP, while 1.4 seconds earn nothing because m_trackingAirTime was never
        // set.
        if (m_trackingAirTime) {
            EventRouter::Global().RouteEvent(UIEventCode::StuntAirEnd);
            Gain(m_airTime * m_airtimeXpMultiplier);
        }
        m_trackingAirTime = false;
        m_airTime = 0;
        return;
    }
    m_airTime += seconds;
    if (m_airTime > m_airTimeAudioThreshold) {
        if (m_lowpassFilterEnabled && !m_playingAirSnapshot) MixFor(m_airTimeSnapshot, m_airTimeAudioTransition);
        EventRouter::Global().RouteEvent(AudioEventCode::BigAirLoop, k_airLoopNearness);
    }
    if (m_airTime <= m_airtimeThreshold || m_trackingAirTime) return;
    m_trackingAirTime = true;
    EventRouter::Global().RouteEvent(UIEventCode::StuntAirStart);
}

void StuntTracker::MixFor(AudioSnapshot snapshot, float seconds) {
    GetWorld().Service<Audio>().Mixer().TransitionTo(snapshot, seconds);
    m_playingAirSnapshot = snapshot == m_airTimeSnapshot;
}

void StuntTracker::TrackWheels(const TruckController& truck, float seconds) {
    // Shell contact or a real jump cancels both times. In a shorter hop both go on counting, so a
    // wheelie survives a bump.
    if (truck.AreShellsGrounded() || m_airTime >= k_longestHop) {
        m_endoTime = m_wheelieTime = 0;
        return;
    }
    m_endoTime = truck.IsRearWheelGrounded() ? 0 : m_endoTime + seconds;
    m_wheelieTime = truck.IsFrontWheelGrounded() ? 0 : m_wheelieTime + seconds;
}

void StuntTracker::EndStuntWhenOver() {
    const bool isOver = (m_currentStunt == StuntType::Endo && m_endoTime == 0) ||
                        (m_currentStunt == StuntType::Wheelie && m_wheelieTime == 0) ||
                        (IsFlipping() && m_airTime == 0);
    if (!isOver) return;
    EventRouter::Global().RouteEvent(UIEventCode::StuntEnd, "Stunt" + EnumName(m_currentStunt));
    m_currentStunt = StuntType::None;
}

void StuntTracker::TrackRotation(const TruckController& truck) {
    if (!truck.TransformNear()) return;
    const float angle = truck.TransformNear()->Angles().z;
    // Takes the shorter way round, so that passing 360 doesn't look like almost a full turn back:
    // from 350 to 10 degrees gives fmod(200, 360) - 180 = 20.
    m_totalZRotation += std::fmod(angle - m_currentZRotation + 540, 360.0f) - 180;
    m_currentZRotation = angle;
    if (std::abs(m_totalZRotation) <= k_flipDegrees) return;
    const bool isBackwards = m_totalZRotation > 0;
    // Takes off a whole turn, though little more than 270 degrees were needed: 271 becomes -89, so
    // a second flip in the same jump needs about 360 degrees more.
    m_totalZRotation += isBackwards ? -360.0f : 360.0f;
    Gain(m_flipXpMultiplier);
    ++m_flipCount;
    StartStunt(isBackwards ? StuntType::BackFlip : StuntType::Flip);
}

void StuntTracker::ReportWheelStunts(float seconds) {
    if (m_wheelieTime > k_wheelStuntTime && m_currentStunt != StuntType::Wheelie) StartStunt(StuntType::Wheelie);
    if (m_endoTime > k_wheelStuntTime && m_currentStunt != StuntType::Endo) StartStunt(StuntType::Endo);
    if (m_currentStunt != StuntType::Wheelie && m_currentStunt != StuntType::Endo) return;
    // Pays by the frame once the stunt has started, so the first second earns nothing: 3 seconds
    // of wheelie give about 2 XP with the default multiplier.
    Gain(seconds * m_wheelieEndoXpMultiplier);
}

void StuntTracker::StartStunt(StuntType stunt) {
    m_currentStunt = stunt;
    Cheer();
    EventRouter::Global().RouteEvent(UIEventCode::StuntStart, "Stunt" + EnumName(stunt));
}

void StuntTracker::Gain(float xp) {
    // The lock is the exact value k_lockedXp, so adding XP to it would open the bar. The level's
    // XP is held back as well.
    if (IsLocked()) return;
    SetXP(m_xp + xp);
    m_levelXP += xp;
}

// --- The bar and its lock

void StuntTracker::SetXP(float xp) {
    // Saves at once and sets no upper limit, so the bar can go past m_xpNeededForStuntChest;
    // IsBarFull allows for that.
    m_xp = xp;
    VorlaPlayerPrefs::SetFloat(kStuntLevelKey, xp);
}

void StuntTracker::OpenWhenDue() {
    if (!IsLocked()) return;
    const std::optional<DateTime> time = UnlockTime();
    // A missing date counts as due, so after UnlockNow a locked bar opens here. The next period
    // starts right away, though the bar is open.
    if (time && *time >= UtcNow()) return;
    SetXP(0);
    ResetUnlockTime();
}

// Reading may also write: a date that can't be parsed is replaced by a full new period, and
// Game::EndOfPause gets a callback that stores another end.
std::optional<DateTime> StuntTracker::UnlockTime() {
    const std::string stored = VorlaPlayerPrefs::GetString(k_unlockTimeKey);
    if (stored.empty()) return std::nullopt;
    const std::string text = FromBase64(stored).value_or(stored);
    if (std::optional<DateTime> time = ParseDate(text)) {
        time->kind = DateTime::Kind::Utc;
        return Game::EndOfPause(*time, LockedFromNow(), [this](DateTime end) { SetUnlockTime(end); });
    }
    VorlaLoggingController::LogError("[StuntTracker] - Stunt Lock Start Time string '" + text +
                                     "' is not a valid date time value so may have been tampered with.");
    ResetUnlockTime();
    // Reads the date just written, so the recursion ends only if ParseDate accepts what FormatDate
    // makes.
    return UnlockTime();
}

void StuntTracker::SetUnlockTime(const std::optional<DateTime>& time) {
    if (time)
        VorlaPlayerPrefs::SetString(k_unlockTimeKey, ToBase64(FormatDate(*time)));
    else
        UnlockNow();
}

void StuntTracker::UnlockNow() { VorlaPlayerPrefs::DeleteKey(k_unlockTimeKey); }

DateTime StuntTracker::LockedFromNow() const { return UtcNow() + TimeSpan::FromHours(m_lockTimeHours); }
void StuntTracker::ResetUnlockTime() {
    SetUnlockTime(LockedFromNow());
    SetCurrentChestRaceNum(0);
}

double StuntTracker::SecondsUntilNextStuntChest() {
    // Without a stored date a new period starts first, so that there is a value to dereference.
    // The result is negative once the end has passed.
    if (!UnlockTime()) ResetUnlockTime();
    return (*UnlockTime() - UtcNow()).TotalSeconds();
}

int StuntTracker::UnlockCost() {
    if (!UnlockTime()) ResetUnlockTime();
    const int hours = (*UnlockTime() - UtcNow()).Hours();
    // The hour under way is charged in full. With the defaults, hours at 3 give 20 + 20 * 4 = 100,
    // and from 23 on the cap of 500 holds.
    return std::min(m_unlockCost, m_unlockCostMin + m_unlockCostDeclinePerHour * (hours + 1));
}

int StuntTracker::CurrentChestRaceNum() { return VorlaPlayerPrefs::GetInt(k_currentChestRaceNumKey); }
void StuntTracker::SetCurrentChestRaceNum(int number) { VorlaPlayerPrefs::SetInt(k_currentChestRaceNumKey, number); }

StuntTracker::StuntReward StuntTracker::IssueReward() {
    // The lock value needs a fresh end date with it: if the old one had passed, OpenWhenDue would
    // open the bar again on its next run.
    SetXP(k_lockedXp);
    ResetUnlockTime();
    m_lastChestForced = false;
    return StuntReward::None;
}

float StuntTracker::BoostForce() const {
    const Player* player = Game::Player();
    const Truck* truck = player ? player->LoadedTruck() : nullptr;
    return m_boostForce * (truck ? truck->BoostForceScale() : 1);
}

void StuntTracker::ApplyLatestABTestData() {
    VorlaCore::Log("StuntTracker: applying latest AB test data");
    const auto tuneFloat = [](const char* key, float& value) {
        // Hands over the present value and replaces it, so a second call starts from the first
        // one's result.
        value = VorlaAnalytics::GetABTestAttributeFloat(key, value);
    };
    const auto tuneInt = [](const char* key, int& value) { value = VorlaAnalytics::GetABTestAttributeInt(key, value); };
    tuneFloat("StuntAirtimeThreshold", m_airtimeThreshold);
    tuneFloat("StuntAirtimeXpMultiplier", m_airtimeXpMultiplier);
    tuneFloat("StuntWheelieEndoXpMultiplier", m_wheelieEndoXpMultiplier);
    tuneFloat("StuntFlipXpMultiplier", m_flipXpMultiplier);
    tuneInt("StuntUnlockCost", m_unlockCost);
    tuneInt("StuntUnlockCostMin", m_unlockCostMin);
    tuneInt("StuntUnlockCostDeclinePerHour", m_unlockCostDeclinePerHour);
    tuneInt("StuntLockTimeHours", m_lockTimeHours);
    tuneInt("StuntXpNeededForStuntChest", m_xpNeededForStuntChest);
    tuneInt("StuntNumOfDefinedStuntChests", m_numOfDefinedStuntChests);
    tuneInt("StuntCurrencyAwarded", m_currencyAwarded);
    tuneInt("StuntPremiumAward", m_premiumAward);
}
