#pragma once

#include "platform/consent/AgeGroup.h"

// Where the player's age group is kept.
class IAge {
public:
    virtual ~IAge() = default;
    bool HasAge() const { return GetAgeGroup() != AgeGroup::None; }
    virtual AgeGroup GetAgeGroup() const = 0;
    virtual void SetAgeGroup(AgeGroup group) = 0;
    void Reset() { SetAgeGroup(AgeGroup::None); }
    virtual const char* Name() const = 0;
};

// In this installation's preferences, so that one answer is enough.
class AgeLocalStorageStrategy final : public IAge {
public:
    static constexpr const char* k_ageGroupKey = "PlayerAgeGroup";
    AgeGroup GetAgeGroup() const override;
    void SetAgeGroup(AgeGroup group) override;
    const char* Name() const override { return "AgeLocalStorageStrategy"; }
};

// Nowhere: every start asks.
class AgeGateAlwaysStrategy final : public IAge {
public:
    AgeGroup GetAgeGroup() const override { return AgeGroup::None; }
    void SetAgeGroup(AgeGroup) override {}
    const char* Name() const override { return "AgeGateAlwaysStrategy"; }
};
