#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Component.h"
#include "foundation/PerRun.h"
#include "game/progression/IUnlockable.h"
#include "game/vehicle/UpgradeData.h"
#include "game/vehicle/VehicleType.h"

class CustomisationItem;
class StageInfo;
class Texture;
class TruckController;
struct TruckSaveData;
enum class SurfaceTypeFlags : int32_t;

// One model of truck: its name and price, how it drives as built, and what the
// player made of it. It loads the TruckController that races, and keeps that
// in step with the upgrades.
//
// assets/data/trucks.json describes them all. The template of a truck's own
// name ("Micro") makes a single one, for a ghost; it has no saved record.
class Truck : public Component, public IUnlockable {
public:
    using PlayerType = ::PlayerType;
    using UpgradePart = ::UpgradePart;
    using SaveData = TruckSaveData;
    MEMBER_ENUM(TruckPurchaseLocation, None, Offer, PrestigePopup, VehicleScreen, MPVehicleScreen)
    MEMBER_ENUM(TruckPurchaseResult, NotEnoughCurrency = -1, ReadyButNeedsRainbowCurrency, ReadyToProcess)

    static constexpr std::string_view k_defaultTruckType = "Micro", k_hasCoinMagnet = "HasCoinMagnet";
    static constexpr int k_defaultMaxLevel = 10, k_gtMaxLevels = 12, k_sxMaxLevels = 14;  // levels for each part
    static constexpr int k_numPrestiges = 2;
    static constexpr int k_prestigeLevel1Cost = 500, k_prestigeLevel2Cost = 1000;
    static constexpr int k_numParts = static_cast<int>(UpgradePart::None);

    Truck();
    ~Truck() override;

    // --- What trucks.json says
    std::string m_name;             // "Micro": begins every key and resource name of this truck
    std::string m_displayName;      // text key; with _DESC that of its description
    int m_availableGameStates = 0;  // bits of Game::GameState
    int m_cost = 0;                 // gems
    std::shared_ptr<UnlockCriterion> m_unlockCriterion;
    VehicleType m_type = VehicleType::None;
    float m_launcherForceScale = 1, m_boosterForceScale = 1, m_boostForceScale = 1, m_seeSawSmashRotateForceScale = 1,
          m_doorDropBreakScale = 1, m_propCollisionForceScale = 1, m_propBlastForceScale = 1, m_propWindForceScale = 1,
          m_propBreakForceScale = 1, m_propBreakTimerScale = 1, m_catapultForceScale = 1, m_catapultFlapHeight = 0;
    std::shared_ptr<UpgradeData> m_upgradeData;
    std::string m_requiredStageName;  // for the vehicle screen, while the truck is locked
    Colour m_colour{0, 0, 0, 1};
    TruckTuning m_base;
    std::string m_currencyIcon, m_rewardPopupCrateIcon;  // sprites
    std::vector<SurfaceTypeFlags> m_terrainSpecialties;
    FIELDS_AFTER(Component, m_name, m_displayName, m_availableGameStates, m_cost, m_unlockCriterion, m_type,
                 m_launcherForceScale, m_boosterForceScale, m_boostForceScale, m_seeSawSmashRotateForceScale,
                 m_doorDropBreakScale, m_propCollisionForceScale, m_propBlastForceScale, m_propWindForceScale,
                 m_propBreakForceScale, m_propBreakTimerScale, m_catapultForceScale, m_catapultFlapHeight,
                 m_upgradeData, m_requiredStageName, m_colour, m_base, m_currencyIcon, m_rewardPopupCrateIcon,
                 m_terrainSpecialties)

    // A controller template that the splash screen loaded ahead; the first LoadController takes it.
    static constexpr PerRun<bool, struct IsControllerPrewarmedTag> m_isControllerPrewarmed{};
    static constexpr PerRun<Ref<class TruckController>, struct TruckTemplateTag> m_truckTemplate{};

    // --- Names and pictures
    const std::string& Name() const { return m_name; }
    VehicleType Id() const { return m_type; }
    VehicleType Type() const { return m_type; }
    int UnlockID() const { return m_unlockId; }
    std::string CurrencyName() const { return m_name + "Coins"; }
    std::string IconName() const { return m_name + "Profile"; }
    std::string ImageName() const;  // "Render_MICRO"
    std::string DescriptionText() const;
    std::string LocalisedName() const override;  // at the selected prestige level: "Micro GT"
    std::string LocalisedNameForPrestigeLevel(int prestigeLevel) const;
    std::string NameForPrestigeLevel(int prestigeLevel) const;  // for analytics
    std::shared_ptr<Sprite> GetThumbnail(int prestigeLevel) const;
    std::shared_ptr<Sprite> DefaultIcon() const override { return GetThumbnail(0); }
    std::shared_ptr<Sprite> CurrencyIcon() const;
    std::shared_ptr<Sprite> RewardPopupCrateIcon() const;
    const std::shared_ptr<Texture>& CoinTexture() const { return m_coinIconTexture; }
    const Colour& GetColour() const { return m_colour; }
    void SetColour(const Colour& colour) { m_colour = colour; }
    SurfaceTypeFlags TerrainSpecialties() const;
    StageInfo* RequiredStage() const { return m_requiredStage.Get(); }

    // --- How hard obstacles push it
    float LauncherForceScale() const { return m_launcherForceScale; }
    float BoosterForceScale() const { return m_boosterForceScale; }
    float BoostForceScale() const { return m_boostForceScale; }
    float SeeSawSmashRotateForceScale() const { return m_seeSawSmashRotateForceScale; }
    float DoorDropBreakForceScale() const { return m_doorDropBreakScale; }
    float PropCollisionForceScale() const { return m_propCollisionForceScale; }
    float PropBlastForceScale() const { return m_propBlastForceScale; }
    float PropWindForceScale() const { return m_propWindForceScale; }
    float PropBreakForceScale() const { return m_propBreakForceScale; }
    float PropBreakTimerScale() const { return m_propBreakTimerScale; }
    float CatapultForceScale() const { return m_catapultForceScale; }
    float CatapultFlapHeight() const { return m_catapultFlapHeight; }

    // --- Owning it
    const UnlockCriterion* FirstUnlockCriterion() const override { return m_unlockCriterion.get(); }
    bool IsUnlocked() const override;
    void SetIsUnlocked(bool isUnlocked);  // and saves
    bool IsAvailableInCurrentGameState() const override;
    bool CanUnlock() const;
    void Unlock();
    void Lock() { SetIsUnlocked(false); }
    bool HasCoinMagnet() const;
    void SetHasCoinMagnet(bool hasMagnet);
    bool IsSupercharged() const;
    void SetIsSupercharged(bool isSupercharged);
    void AddCurrency(int quantity);

    // --- The truck that drives
    class TruckController* TruckController() const {
        return m_controller.Get();
    }
    void SetTruckController(class TruckController* controller);
    void LoadController(const std::string& truckType, bool isPlayer);
    void Reload() { LoadController(m_name, true); }
    void DestroyController();
    // Works out how it drives now: as built or as remotely configured, plus one row of each part.
    void ApplyUpgrades(const std::array<int, k_numParts>* levelOverrides = nullptr);
    void ApplyCustomizations();
    void ApplyItemToController(const CustomisationItem& item);
    void UpdatePerTruckValues();  // tells the loaded stage
    float CourseDistance() const;
    float MaxMidAirTorque() const;
    const TruckTuning& Live() const { return m_live; }

    // --- Upgrades, at the selected prestige level
    const UpgradeItem* GetUpgradeItem(UpgradePart part, int level) const;
    int CurrentUpgradeLevel(UpgradePart part) const;
    int MaxUpgradeLevel() const;  // how many levels a part has
    bool IsMaxUpgraded(UpgradePart part) const;
    void IncrementUpgradeLevel(UpgradePart part);  // the caller pays and saves
    void DebugSetUpgradeLevel(UpgradePart part, int level) { SetUpgradeLevel(part, level); }
    int TotalUpgradeLevel() const;
    int MaxTotalUpgradeLevel() const;
    bool IsAtMaxUpgrades() const { return TotalUpgradeLevel() >= MaxTotalUpgradeLevel(); }
    int GetCostOfNextUpgrade(UpgradePart part) const;
    void EnsureSufficientFundsForFirstUpgrade();
    bool HasLotsOfUpgradesAvailable() const;
    std::string UpgradeString() const;                // "03ACD"
    std::string UpgradeStringCommaSeparated() const;  // "0,3,10,12,13"
    static std::array<int, k_numParts> ParseUpgradeString(std::string_view text);

    // --- Prestige: 0, 1 "GT", 2 "SX"
    int UnlockedPrestigeLevel() const;
    void SetUnlockedPrestigeLevel(int level);
    int SelectedPrestigeLevel() const;
    void SetSelectedPrestigeLevel(int level);
    static int CostForPrestigeLevel(int level);
    int NextPrestigeCost() const { return CostForPrestigeLevel(UnlockedPrestigeLevel() + 1); }
    bool CanBeImported() const;

    // --- Its saved record
    void Init(int index);
    void Reset();  // after another save took the place of the old one
    const std::shared_ptr<SaveData>& Save() const { return m_save; }
    std::string EquippedMascotID() const;
    std::string EquippedHubID() const;
    std::string EquippedPaintJobID() const;
    void SetEquippedMascotID(const std::string& id);
    void SetEquippedHubID(const std::string& id);
    void SetEquippedPaintJobID(const std::string& id);

    bool m_expandDebug = false;

    void OnWake() override;

private:
    int HighestLevel() const { return MaxUpgradeLevel() - 1; }
    std::vector<int32_t>* UpgradeLevels(int prestigeLevel) const;  // of the saved record; null when there are none
    void SetUpgradeLevel(UpgradePart part, int level);

    Ref<StageInfo> m_requiredStage;
    TruckTuning m_live;
    Ref<class TruckController> m_controller;
    std::shared_ptr<Texture> m_coinIconTexture;
    mutable float m_maxMidAirTorque = -1;
    std::shared_ptr<SaveData> m_save;
    int m_unlockId = 0;
};
