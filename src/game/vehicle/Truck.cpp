/*
 * Keeps a truck's names, ownership, tuning, upgrades, prestige and looks, and handles the
 * TruckController that represents it in the world. Reset binds m_save, the saved record behind
 * ownership, levels and looks; without it levels read as zero and looks as "Default".
 * ApplyUpgrades rebuilds m_live from m_base, remote tuning and upgrade items, then hands the
 * result to the controller if there is one. LoadController makes the controller and, for the
 * player, applies prestige, upgrades, looks and track values in that order.
 */
#include "game/vehicle/Truck.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Text.h"
#include "engine/render/Sprite.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "foundation/ResourceManager.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/StageInfo.h"
#include "game/progression/UnlockCriterion.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/shell/Save.h"
#include "game/track/Level.h"
#include "game/vehicle/TruckCatalogue.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLoggingController.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/social/VorlaSocial.h"
#include "ui/framework/VorlaText.h"

COMPONENT(Truck)

Truck::Truck() = default;
Truck::~Truck() = default;

// A truck that was only given its name takes the rest from the catalogue.
void Truck::OnWake() {
    if (m_type == VehicleType::None && !m_name.empty()) GetWorld().Service<TruckCatalogue>().Describe(*this);
    // The copy has to come after Describe, which can still fill m_base. From here on ApplyUpgrades
    // writes to m_live alone, so m_base keeps the built values.
    m_live = m_base;
}

// --- Names and pictures

static std::string PrestigeSuffix(int prestigeLevel) {
    return prestigeLevel == 1 ? " GT" : prestigeLevel == 2 ? " SX" : "";
}

std::string Truck::ImageName() const { return "Render_" + UpperCase(m_name); }
std::string Truck::DescriptionText() const { return VorlaCore::Localise(m_displayName + "_DESC"); }
std::string Truck::LocalisedName() const { return LocalisedNameForPrestigeLevel(m_save ? SelectedPrestigeLevel() : 0); }
std::string Truck::LocalisedNameForPrestigeLevel(int prestigeLevel) const {
    return VorlaText::Localise(m_displayName) + PrestigeSuffix(prestigeLevel);
}
// Uses the internal name, not the localised one, so the result does not change with the language.
std::string Truck::NameForPrestigeLevel(int prestigeLevel) const { return m_name + PrestigeSuffix(prestigeLevel); }

std::shared_ptr<Sprite> Truck::GetThumbnail(int prestigeLevel) const {
    // Must match the thumbnail names SpriteManager builds: level 0 adds no digit, level 2 gives
    // "Monster2_Thumb" for "Monster".
    return Sprite::Find(m_name + (prestigeLevel > 0 ? std::to_string(prestigeLevel) : "") + "_Thumb");
}
std::shared_ptr<Sprite> Truck::CurrencyIcon() const {
    return m_currencyIcon.empty() ? nullptr : Sprite::Find(m_currencyIcon);
}
std::shared_ptr<Sprite> Truck::RewardPopupCrateIcon() const {
    return m_rewardPopupCrateIcon.empty() ? nullptr : Sprite::Find(m_rewardPopupCrateIcon);
}

SurfaceTypeFlags Truck::TerrainSpecialties() const {
    int32_t flags = 0;
    for (const SurfaceTypeFlags surface : m_terrainSpecialties) flags |= static_cast<int32_t>(surface);
    return static_cast<SurfaceTypeFlags>(flags);
}

// --- Owning it

bool Truck::IsAvailableInCurrentGameState() const {
    // The state is tested as a bit against a mask: state 4 with mask 6 leaves 4, so the truck is
    // available; with mask 3 nothing is left.
    return (static_cast<int>(Game::State()) & m_availableGameStates) != 0;
}
bool Truck::CanUnlock() const {
    // A truck without a criterion cannot be unlocked this way; a missing criterion does not mean
    // it is free.
    return m_unlockCriterion && m_unlockCriterion->IsSatisfied() && IsAvailableInCurrentGameState();
}
bool Truck::IsUnlocked() const { return m_save && m_save->m_isUnlocked; }

void Truck::SetIsUnlocked(bool isUnlocked) {
    if (!m_save) return;
    m_save->m_isUnlocked = isUnlocked;
    VorlaSaveManager::SaveLocal();
    VorlaSaveManager::SaveServer();
}

void Truck::Unlock() {
    // The flag is set before the library counts, so that this truck can be among the owned ones,
    // and the count is taken before the event, so that listeners cannot change it.
    SetIsUnlocked(true);
    ApplyUpgrades();
    ApplyCustomizations();
    const TruckLibrary* library = Game::TruckLibrary();
    const int owned = library ? library->NumOwnedVehicles() : 0;
    EventRouter::Global().RouteEvent(GameEventCode::Truck_Unlocked, Ref<Tracked>(this));
    // Exactly two, not two or more, or a third truck would report the achievement again.
    if (owned == 2) VorlaSocial::ReportAchievement("UnlockFirstCar", 100, ESocialProvider::k_eGooglePlayGameServices);
}

// This flag and the supercharge one lie in the player prefs under the truck's name, not in m_save.
// They can be read before Reset, but a renamed truck would lose them.
bool Truck::HasCoinMagnet() const { return VorlaPlayerPrefs::GetInt(std::string(k_hasCoinMagnet) + m_name) == 1; }
void Truck::SetHasCoinMagnet(bool hasMagnet) {
    VorlaPlayerPrefs::SetInt(std::string(k_hasCoinMagnet) + m_name, hasMagnet);
}
bool Truck::IsSupercharged() const { return VorlaPlayerPrefs::GetInt(m_name + "SC") == 1; }
void Truck::SetIsSupercharged(bool isSupercharged) { VorlaPlayerPrefs::SetInt(m_name + "SC", isSupercharged); }

void Truck::AddCurrency(int quantity) {
    if (Currency* currency = Game::Currency())
        currency->AddToBalance(Currency::Amount(CurrencyName(), quantity), false, false);
}

// --- How it drives

namespace {

// The choice between field and setter is made at compile time, so each use becomes a plain
// function whose address fits TuningValue::put.
template <auto Member>  // a field of the controller, or its setter
void Put(TruckController& truck, float value) {
    if constexpr (std::is_member_function_pointer_v<decltype(Member)>)
        (truck.*Member)(value);
    else
        truck.*Member = value;
}
template <int Axis>
void PutOffset(TruckController& truck, float value) {
    // The controller takes both coordinates at once, so the other axis is read first and written
    // back unchanged.
    Vec2 offset = truck.CentreOfMassOffset();
    offset[Axis] = value;
    truck.SetCentreOfMassOffset(offset);
}

// One row ties a remote key, a TruckTuning field, the way into the controller and the limits
// together. The same field pointer serves m_base, m_live and the upgrade items, so a further value
// needs a row here and no change in ApplyUpgrades.
struct TuningValue {
    const char* key;  // of remote tuning, behind the truck's name
    float TruckTuning::*value;
    void (*put)(TruckController&, float);
    float lowest, highest;  // what physics and camera can bear: some ten times what our trucks have
};
constexpr float k_least = 0.001f;  // masses and times divide
constexpr TuningValue k_tuning[] = {
    {".ComX", &TruckTuning::m_centreOfMassOffsetX, &PutOffset<0>, -5, 5},
    {".ComY", &TruckTuning::m_centreOfMassOffsetY, &PutOffset<1>, -5, 5},
    {".TopSpeed", &TruckTuning::m_forwardSpeed, &Put<&TruckController::m_forwardSpeed>, 0, 20000},
    {".MaxTorque", &TruckTuning::m_maxTorque, &Put<&TruckController::m_maxTorque>, 0, 5000},
    {".Friction", &TruckTuning::m_wheelFriction, &Put<&TruckController::SetWheelFriction>, 0, 20},
    {".ThrottleTime", &TruckTuning::m_throttleTime, &Put<&TruckController::m_throttleTime>, k_least, 20},
    {".SuspensionStiffness", &TruckTuning::m_suspensionStiffness, &Put<&TruckController::SetSuspensionStiffness>, 0,
     20},
    {".SuspensionDamping", &TruckTuning::m_suspensionDamping, &Put<&TruckController::SetSuspensionDamping>, 0, 10},
    {".MidAirTorque", &TruckTuning::m_midAirTorque, &Put<&TruckController::m_midAirTorque>, 0, 100},
    {".MaxRotateSpeed", &TruckTuning::m_midAirMaxRotate, &Put<&TruckController::m_midAirMaxRotate>, 0, 2000},
    {".WheelMass", &TruckTuning::m_wheelMass, &Put<&TruckController::SetWheelMass>, k_least, 2},
    {".TarmacFrictionScale", &TruckTuning::m_tarmacFrictionScale, &Put<&TruckController::m_tarmacFrictionScale>, 0, 20},
    {".IceFrictionScale", &TruckTuning::m_iceFrictionScale, &Put<&TruckController::m_iceFrictionScale>, 0, 20},
    {".SandFrictionScale", &TruckTuning::m_sandFrictionScale, &Put<&TruckController::m_sandFrictionScale>, 0, 20},
    {".SandDragScale", &TruckTuning::m_sandDragScale, &Put<&TruckController::m_sandDragScale>, 0, 20},
    {".SnowFrictionScale", &TruckTuning::m_snowFrictionScale, &Put<&TruckController::m_snowFrictionScale>, 0, 20},
    {".SnowDragScale", &TruckTuning::m_snowDragScale, &Put<&TruckController::m_snowDragScale>, 0, 20},
    {".MudFrictionScale", &TruckTuning::m_mudFrictionScale, &Put<&TruckController::m_mudFrictionScale>, 0, 20},
    {".MudDragScale", &TruckTuning::m_mudDragScale, &Put<&TruckController::m_mudDragScale>, 0, 20},
    {".MaxThrust", &TruckTuning::m_maxThrust, &Put<&TruckController::m_maxThrust>, 0, 300},
    {".ThrottleTimeThrust", &TruckTuning::m_throttleTimeThrust, &Put<&TruckController::m_throttleTimeThrust>, k_least,
     20},
    {".WaterPoolBuoyancy", &TruckTuning::m_waterPoolBuoyancy, &Put<&TruckController::m_waterPoolBuoyancy>, 0, 5},
    {".WaterPoolLinearDrag", &TruckTuning::m_waterPoolLinearDrag, &Put<&TruckController::m_waterPoolLinearDrag>, 0, 20},
    {".WaterPoolAngularDrag", &TruckTuning::m_waterPoolAngularDrag, &Put<&TruckController::m_waterPoolAngularDrag>, 0,
     50},
    {".BoostTime", &TruckTuning::m_boostTime, &Put<&TruckController::m_boostTime>, 0, 30},
};

}  // namespace

// Starts afresh from m_base each time, so repeated calls do not pile up. With a built speed of
// 1000, a remote one of 1200 and an upgrade of 300, the result is 1500; a remote 25000 is over the
// limit of 20000 and is ignored, which gives 1300. levelOverrides replaces the saved levels, so
// that a truck can be tuned without a record.
void Truck::ApplyUpgrades(const std::array<int, k_numParts>* levelOverrides) {
    for (const TuningValue& tuning : k_tuning) {
        const float built = m_base.*tuning.value;
        const float remote = VorlaAnalytics::GetABTestAttributeFloat(m_name + tuning.key, built);
        // A NaN fails both comparisons and so falls back to the built value; the clamp below would
        // let it through.
        const bool isUsable = remote >= tuning.lowest && remote <= tuning.highest;
        m_live.*tuning.value = isUsable ? remote : built;
    }
    if (!m_upgradeData) VorlaLoggingController::LogError("No upgrade data for: " + GetObject().Name());
    // Without upgrade data the loop is skipped, but the base tuning still reaches the controller.
    for (int i = 0; i < k_numParts && m_upgradeData; ++i) {
        const auto part = static_cast<UpgradePart>(i);
        if (!levelOverrides && !m_save) continue;
        const int level = levelOverrides ? (*levelOverrides)[static_cast<size_t>(i)] : CurrentUpgradeLevel(part);
        const UpgradeItem* item = GetUpgradeItem(part, level);
        for (const TuningValue& tuning : k_tuning) {
            // Only the item of the reached level is added, not those below it, so each item has to
            // hold the whole gain up to its level.
            if (item) m_live.*tuning.value += (*item).*tuning.value;
        }
    }
    for (const TuningValue& tuning : k_tuning) {
        float& value = m_live.*tuning.value;
        // Upgrades can push a valid value past its limit: 19000 and 3000 make 22000, which is cut
        // to 20000.
        value = std::clamp(value, tuning.lowest, tuning.highest);
        if (m_controller) tuning.put(*m_controller, value);
    }
}

// Worked out once and then kept; a negative m_maxMidAirTorque means not yet. It rests on m_base
// and the last terrain item, so neither remote tuning nor the current level counts.
float Truck::MaxMidAirTorque() const {
    if (m_maxMidAirTorque >= 0) return m_maxMidAirTorque;
    const UpgradeList* terrain = m_upgradeData ? m_upgradeData->GetList(UpgradePart::Terrain) : nullptr;
    const UpgradeItem* last = terrain ? terrain->GetLastUpgradeItem() : nullptr;
    return m_maxMidAirTorque = m_base.m_midAirTorque + (last ? last->m_midAirTorque : 0);
}

// --- The controller

// Its template. A name from a ghost's file finds a truck of the catalogue, or Micro.
static const TruckController* FindController(const std::string& truckType) {
    const Ref<TruckController> prewarmed = Truck::m_isControllerPrewarmed ? *Truck::m_truckTemplate : nullptr;
    // A prewarmed template serves one request only. It is cleared before its name is compared, so
    // one that does not fit is dropped as well.
    Truck::m_isControllerPrewarmed = false;
    Truck::m_truckTemplate = nullptr;
    if (prewarmed && prewarmed->GetObject().Name() == truckType + "Truck") return prewarmed.Get();
    // The catalogue is asked first, so that an arbitrary name from a file never becomes a resource
    // request.
    const bool isKnown = World::Current().Service<TruckCatalogue>().Has(truckType);
    const auto* stored = isKnown ? ResourceManager::LoadResource<TruckController>(truckType + "Truck") : nullptr;
    if (stored) return stored;
    VorlaLoggingController::LogError("There is no truck '" + truckType + "'; Micro takes its place");
    return ResourceManager::LoadResource<TruckController>(std::string(Truck::k_defaultTruckType) + "Truck");
}

void Truck::LoadController(const std::string& truckType, bool isPlayer) {
    // A controller that is already there is kept when this truck's own name is asked for. The
    // player's gets its upgrades and looks again, since they may have changed since it was made.
    if (m_controller && truckType == m_name) {
        if (!isPlayer) return;
        ApplyUpgrades();
        ApplyCustomizations();
        if (Level* level = Game::Level()) level->SetupCoinsForPlayerTruck();
        return;
    }
    // The old controller goes before the new template is looked up, so if none is found the truck
    // is left without a controller.
    DestroyController();
    const class TruckController* stored = FindController(truckType);
    if (!stored) return;

    constexpr float k_startX = -5;  // behind the start line
    const float spawnHeight = stored->m_spawnHeight;
    // The opponent drives on the mirrored side: a player offset of 0.5 puts it at -0.5.
    const float lane = isPlayer ? Level::m_playerOffset.z : -Level::m_playerOffset.z;
    const std::string name = (isPlayer ? "PlayerTruck_" : "OpponentTruck_") + truckType;
    m_controller = Clone(stored->GetObject(), {.position = Vec3(k_startX, spawnHeight, lane), .name = name})
                       .Find<class TruckController>();
    m_coinIconTexture = ResourceManager::LoadResource<Texture>("Coin" + truckType);
    m_controller->ConnectToCamera();
    if (isPlayer) GetWorld().KeepAcrossScenes(m_controller->GetObject());
    m_controller->ResetPosition(!isPlayer, {k_startX, spawnHeight}, 0, {0, 0}, 0);
    // An opponent is finished here. The saved prestige and upgrades belong to the player, so
    // whoever loads a ghost has to set its own, for instance through levelOverrides.
    if (!isPlayer) return m_controller->SetCollisionLayers(PlayerType::Opponent);
    m_controller->SetPrestigeLevel(m_save ? SelectedPrestigeLevel() : 0);
    ApplyUpgrades();
    ApplyCustomizations();
    UpdatePerTruckValues();
}

void Truck::DestroyController() {
    if (m_controller) Destroy(&m_controller->GetObject());
    m_controller = nullptr;
}

// Only the pointer changes hands; a controller held before is not destroyed.
void Truck::SetTruckController(class TruckController* controller) { m_controller = controller; }

float Truck::CourseDistance() const { return m_controller ? m_controller->CourseDistance() : 0; }

// Another's truck, such as a ghost's or one on show, starts out plain.
void Truck::ApplyCustomizations() {
    if (!m_controller) return;
    const bool isOwn = m_controller->IsPlayer();
    const auto equipped = [&](const std::string& id) { return isOwn ? id : std::string("Default"); };
    m_controller->SetMascot(equipped(EquippedMascotID()));
    m_controller->SetHubs(equipped(EquippedHubID()));
    m_controller->SetPaintJob(m_type, equipped(EquippedPaintJobID()));
}

void Truck::ApplyItemToController(const CustomisationItem& item) {
    // Puts the item on the truck without touching m_save, so the next ApplyCustomizations brings
    // the equipped one back.
    if (m_controller) m_controller->EquipItem(m_type, item);
}

// Lets the track adjust its props to this truck. LoadController calls it last, when the controller
// already carries its upgrades, and without a level it does nothing.
void Truck::UpdatePerTruckValues() {
    Level* level = Game::Level();
    if (!level) return;
    if (m_controller) m_controller->SetEnvironmentType(EnumName(level->m_environmentType));
    level->UpdatePerTruckPropValues();
    level->UpdatePerTruckDrawbridgeValues();
    level->UpdatePerTruckCrumbleValues();
    level->UpdatePerTruckBoosterValues();
    level->UpdatePerTruckSeeSawSmashValues();
    level->UpdatePerTruckDoorDropValues();
    level->UpdatePerTruckCatapultValues();
    level->UpdatePerTruckBuoyancyValues();
    level->UpdateLauncherForceScale();
    level->UpdateHillPhysics();
    level->SetupCoinsForPlayerTruck();
}

// --- Upgrades

// A damaged or foreign save may hold any level: it is cut to what the table has.
const UpgradeItem* Truck::GetUpgradeItem(UpgradePart part, int level) const {
    const auto place = static_cast<size_t>(part);
    if (!m_upgradeData || place >= m_upgradeData->m_upgradeLists.size()) return nullptr;
    const UpgradeList& list = m_upgradeData->m_upgradeLists[place];
    // With five items, level 9 becomes 4 and -1 becomes 0. The inner max keeps the upper bound at
    // 0 for an empty list, because clamp must not get a bound below its lower one.
    return list.GetUpgradeItemAtSpecifiedLevel(
        std::clamp(level, 0, std::max(static_cast<int>(list.m_items.size()) - 1, 0)));
}

// Each prestige level has a list of its own, so switching neither carries upgrades over nor loses
// them. The pointer leads into the saved record: writing through it changes the save.
std::vector<int32_t>* Truck::UpgradeLevels(int prestigeLevel) const {
    if (!m_save) return nullptr;
    switch (prestigeLevel) {
        case 0: return &m_save->m_upgradeLevels;
        case 1: return &m_save->m_gtUpgradeLevels;
        case 2: return &m_save->m_sxUpgradeLevels;
        default: return nullptr;
    }
}

int Truck::CurrentUpgradeLevel(UpgradePart part) const {
    const std::vector<int32_t>* levels = UpgradeLevels(SelectedPrestigeLevel());
    const auto place = static_cast<size_t>(part);
    // No record, an unknown prestige level and a list too short for the part all count as level 0.
    return levels && place < levels->size() ? (*levels)[place] : 0;
}

int Truck::MaxUpgradeLevel() const {
    const int prestige = SelectedPrestigeLevel();
    return prestige == 1 ? k_gtMaxLevels : prestige == 2 ? k_sxMaxLevels : k_defaultMaxLevel;
}

bool Truck::IsMaxUpgraded(UpgradePart part) const { return CurrentUpgradeLevel(part) >= HighestLevel(); }

void Truck::IncrementUpgradeLevel(UpgradePart part) {
    // Takes no payment; the caller has to charge for it. At the highest level SetUpgradeLevel cuts
    // the value, so nothing rises, yet the race counter below still starts over.
    SetUpgradeLevel(part, CurrentUpgradeLevel(part) + 1);
    if (::Save* save = SaveManager::Current()) save->m_racesWithoutUpgrading = 0;
}

// Changes the list of the selected prestige only, and applies the upgrades at once so that a
// loaded truck feels them. The save is changed in memory but not written out here.
void Truck::SetUpgradeLevel(UpgradePart part, int level) {
    std::vector<int32_t>* levels = UpgradeLevels(SelectedPrestigeLevel());
    const auto place = static_cast<size_t>(part);
    if (levels && place < levels->size()) (*levels)[place] = std::clamp(level, 0, HighestLevel());
    ApplyUpgrades();
}

int Truck::TotalUpgradeLevel() const {
    int total = 0;
    for (int part = 0; part < k_numParts; ++part) total += CurrentUpgradeLevel(static_cast<UpgradePart>(part));
    return total;
}

int Truck::MaxTotalUpgradeLevel() const {
    const int parts = SelectedPrestigeLevel() <= 0 ? k_numParts - 1 : k_numParts;  // boosts come with prestige
    return parts * HighestLevel();
}

int Truck::GetCostOfNextUpgrade(UpgradePart part) const {
    if (IsMaxUpgraded(part)) return 0;
    // An item carries the price of reaching its level, so going from 2 to 3 costs what item 3
    // says. A result of 0 may also mean fully upgraded or no item, so callers should check
    // IsMaxUpgraded first.
    const UpgradeItem* next = GetUpgradeItem(part, CurrentUpgradeLevel(part) + 1);
    return next ? next->Cost() : 0;
}

void Truck::EnsureSufficientFundsForFirstUpgrade() {
    Currency* currency = Game::Currency();
    const int cost = GetCostOfNextUpgrade(UpgradePart::Speed);
    // Tops the balance up to the cost instead of adding to it: with a cost of 100, a balance of 40
    // becomes 100 and one of 150 stays.
    if (currency && currency->GetBalance(CurrencyName()) < cost)
        currency->SetBalance(Currency::Amount(CurrencyName(), cost));
}

// Whether to remind the player: all open parts, or all but one, could be paid now.
bool Truck::HasLotsOfUpgradesAvailable() const {
    const Currency* currency = Game::Currency();
    int available = 0, affordable = 0;
    for (int i = 0; i < k_numParts; ++i) {
        const auto part = static_cast<UpgradePart>(i);
        if (IsMaxUpgraded(part)) continue;
        ++available;
        // Each price is held against the full balance by itself, not against what the others would
        // leave. With four open parts three must be affordable; a single open part never brings a
        // reminder.
        if (currency && currency->CanAfford(Currency::Amount(CurrencyName(), GetCostOfNextUpgrade(part)))) ++affordable;
    }
    return available > 1 && affordable >= available - 1;
}

std::string Truck::UpgradeString() const {
    std::string text;
    for (int part = 0; part < k_numParts; ++part) {
        const int level = CurrentUpgradeLevel(static_cast<UpgradePart>(part));
        // One character for each part, so levels 3, 10 and 0 read "3A0". This holds up to level
        // 35, which is Z; ParseUpgradeString turns it back.
        text += static_cast<char>(level < 10 ? '0' + level : 'A' + level - 10);
    }
    return text;
}

std::string Truck::UpgradeStringCommaSeparated() const {
    std::string text;
    for (int part = 0; part < k_numParts; ++part) {
        text += (part > 0 ? "," : "") + std::to_string(CurrentUpgradeLevel(static_cast<UpgradePart>(part)));
    }
    return text;
}

// Parts beyond a short text stay at 0 and surplus characters are ignored: "3A" gives 3, 10 and
// then zeros. Other characters are not rejected, a small a giving 42, but GetUpgradeItem cuts such
// levels when they are applied.
std::array<int, Truck::k_numParts> Truck::ParseUpgradeString(std::string_view text) {
    std::array<int, k_numParts> levels{};
    for (size_t i = 0; i < std::min(levels.size(), text.size()); ++i) {
        levels[i] = text[i] >= '0' && text[i] <= '9' ? text[i] - '0' : text[i] - 'A' + 10;
    }
    return levels;
}

// --- Prestige

int Truck::UnlockedPrestigeLevel() const { return m_save ? m_save->m_unlockedPrestige : 0; }
void Truck::SetUnlockedPrestigeLevel(int level) {
    if (m_save) m_save->m_unlockedPrestige = level;
}
int Truck::SelectedPrestigeLevel() const { return m_save ? m_save->m_selectedPrestige : 0; }
// The upgrades are not applied again here, although the levels now come from another list; call
// ApplyUpgrades for the new tuning.
void Truck::SetSelectedPrestigeLevel(int level) {
    if (m_save) m_save->m_selectedPrestige = level;
    if (m_controller) m_controller->SetPrestigeLevel(level);
}

int Truck::CostForPrestigeLevel(int level) {
    return level == 1 ? k_prestigeLevel1Cost : level == 2 ? k_prestigeLevel2Cost : 0;
}

bool Truck::CanBeImported() const {
    if (Game::State() == Game::GameState::Beta || !m_save) return false;
    // The highest unlocked prestige must be the selected one, with a further one still to come:
    // unlocked 1 with 0 selected is refused.
    return SelectedPrestigeLevel() < k_numPrestiges && SelectedPrestigeLevel() == UnlockedPrestigeLevel();
}

// --- Its saved record

void Truck::Init(int index) {
    // Comes first so that the saved record is bound before the stage and its goals are set up.
    Reset();
    const SetLibrary* stages = Game::SetLibrary();
    if (stages && !m_requiredStageName.empty()) {
        m_requiredStage = stages->FindStageByName(m_requiredStageName);
        if (m_unlockCriterion) m_unlockCriterion->m_stage = m_requiredStage;
    }
    if (m_unlockCriterion && m_unlockCriterion->Stage()) m_unlockCriterion->Stage()->AddGoal(this);
    // One bit for each truck: index 3 gives 8. The shift is unsigned so that bit 31 is well
    // defined, and from index 32 on the bits repeat.
    m_unlockId = static_cast<int>(1u << (index % 32));
}

void Truck::Reset() {
    ::Save* save = SaveManager::Current();
    if (!save) return;
    // The record belongs to the save that is current now, so a change of save calls for another
    // Reset.
    m_save = save->GetDataForTruck(m_type);
    // Looks like a no-op, but it passes the stored prestige on to a controller that is already
    // loaded.
    SetSelectedPrestigeLevel(SelectedPrestigeLevel());
    for (int prestige = 0; prestige <= k_numPrestiges; ++prestige) {
        // UpgradeLevels returns null above level 2, so raising k_numPrestiges past that needs a
        // new case there first.
        std::vector<int32_t>& levels = *UpgradeLevels(prestige);
        // Lists only grow: a save with too few parts gets zeros for the rest, and a longer list
        // keeps its extra entries.
        levels.resize(std::max(levels.size(), size_t(k_numParts)));
    }
}

// An absent ID and an empty one count alike, so callers always get a usable name.
static std::string OrDefault(const std::optional<std::string>& id) { return id && !id->empty() ? *id : "Default"; }

std::string Truck::EquippedMascotID() const { return m_save ? OrDefault(m_save->m_currentMascotID) : "Default"; }
std::string Truck::EquippedHubID() const { return m_save ? OrDefault(m_save->m_currentHubsID) : "Default"; }
std::string Truck::EquippedPaintJobID() const { return m_save ? OrDefault(m_save->m_currentPaintJobID) : "Default"; }
// This and the next two setters change only the record; the truck shows the new choice after
// ApplyCustomizations.
void Truck::SetEquippedMascotID(const std::string& id) {
    if (m_save) m_save->m_currentMascotID = id;
}
void Truck::SetEquippedHubID(const std::string& id) {
    if (m_save) m_save->m_currentHubsID = id;
}
void Truck::SetEquippedPaintJobID(const std::string& id) {
    if (m_save) m_save->m_currentPaintJobID = id;
}
