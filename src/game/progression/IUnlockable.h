#pragma once

#include <memory>
#include <string>

struct Sprite;
struct UnlockCriterion;

// What a goal of a stage can open: another stage, or a truck.
class IUnlockable {
public:
    virtual ~IUnlockable() = default;
    virtual const UnlockCriterion* FirstUnlockCriterion() const = 0;  // null when it has none
    virtual std::string LocalisedName() const = 0;
    virtual bool IsUnlocked() const = 0;
    virtual bool IsAvailableInCurrentGameState() const = 0;
    virtual std::shared_ptr<Sprite> DefaultIcon() const = 0;
};
