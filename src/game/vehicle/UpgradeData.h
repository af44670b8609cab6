#pragma once

#include <string>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"
#include "engine/base/Types.h"

// What can be upgraded about a truck; `Truck::UpgradePart`. None stays last, for it tells their number.
ENUM(UpgradePart, Speed, Grip, Stability, Terrain, Boost, None)

// The numbers that make a truck drive as it does. A truck has them as built,
// an upgrade has what it adds to them. docs: TruckController.h names each.
struct TruckTuning {
    float m_centreOfMassOffsetX = 0, m_centreOfMassOffsetY = 0;
    float m_forwardSpeed = 0, m_maxTorque = 0, m_wheelFriction = 0, m_throttleTime = 0;
    float m_suspensionStiffness = 0, m_suspensionDamping = 0;
    float m_midAirTorque = 0, m_midAirMaxRotate = 0;
    float m_wheelMass = 0;
    float m_tarmacFrictionScale = 0, m_iceFrictionScale = 0, m_sandFrictionScale = 0, m_sandDragScale = 0,
          m_snowFrictionScale = 0, m_snowDragScale = 0, m_mudFrictionScale = 0, m_mudDragScale = 0;
    float m_maxThrust = 0, m_throttleTimeThrust = 0;
    float m_waterPoolBuoyancy = 0, m_waterPoolLinearDrag = 0, m_waterPoolAngularDrag = 0;
    float m_boostTime = 0;
    FIELDS(m_centreOfMassOffsetX, m_centreOfMassOffsetY, m_forwardSpeed, m_maxTorque, m_wheelFriction, m_throttleTime,
           m_suspensionStiffness, m_suspensionDamping, m_midAirTorque, m_midAirMaxRotate, m_wheelMass,
           m_tarmacFrictionScale, m_iceFrictionScale, m_sandFrictionScale, m_sandDragScale, m_snowFrictionScale,
           m_snowDragScale, m_mudFrictionScale, m_mudDragScale, m_maxThrust, m_throttleTimeThrust, m_waterPoolBuoyancy,
           m_waterPoolLinearDrag, m_waterPoolAngularDrag, m_boostTime)

    Vec2 CentreOfMassOffset() const { return {m_centreOfMassOffsetX, m_centreOfMassOffsetY}; }
};

// One level of one part. It holds the whole addition at that level, not a step.
struct UpgradeItem : TruckTuning {
    int m_cost = 0;  // in the truck's own coins, before the remote multiplier
    int m_scoreMultiplier = 1;
    FIELDS_AFTER(TruckTuning, m_cost, m_scoreMultiplier)

    int Cost() const;
    float ScoreMultiplier() const { return static_cast<float>(m_scoreMultiplier); }
};

struct UpgradeList {
    UpgradePart m_upgradePart = UpgradePart::Speed;
    std::vector<UpgradeItem> m_items;  // by level; the first adds nothing
    FIELDS(m_upgradePart, m_items)

    const UpgradeItem* GetUpgradeItemAtSpecifiedLevel(int level) const;  // null when it has no such level
    const UpgradeItem* GetLastUpgradeItem() const { return m_items.empty() ? nullptr : &m_items.back(); }
};

struct UpgradeData {
    std::vector<UpgradeList> m_upgradeLists;  // one for each part, in their order
    std::string m_truckType = "Micro";
    FIELDS(m_upgradeLists, m_truckType)

    const UpgradeList* GetList(UpgradePart part) const;
};
