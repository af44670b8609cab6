#pragma once

#include "engine/scene/Component.h"
#include "foundation/PerRun.h"

class PoolManager;

// An effect that is taken from a pool and comes back to it instead of being
// made and destroyed each time.
class PoolItem : public Component {
public:
    MEMBER_ENUM(PoolType, None = -1, CoinFX, FuelFX, StuntFX)  // the number is the pool's place

    PoolType m_type = PoolType::None;
    FIELDS_AFTER(Component, m_type)

    void ReturnAfter(float duration);  // seconds of game time
    void Reset() { m_autoReturn = false; }
    void Return();
    void OnFrame() override;

private:
    bool m_autoReturn = false;
    double m_returnTime = 0;
};

// Marks a pool. Its first child is the template of its items and is never handed
// out; the others are the items available.
class Pool : public Component {};

// The pools are the objects below it, in the order of PoolType.
class PoolManager : public Component {
public:
    static PoolManager* Current() { return g_current->Get(); }  // none before it woke

    // The item stays in its pool until the caller moves it elsewhere; until
    // then the same one is given again. An empty pool grows.
    PoolItem* GetItem(PoolItem::PoolType itemType);
    template <class T>
    T* GetItem(PoolItem::PoolType itemType) {
        return dynamic_cast<T*>(GetItem(itemType));
    }
    void ReturnItem(PoolItem& item);

    void OnWake() override { g_current = this; }
    void OnStart() override;

private:
    Pool* PoolOf(PoolItem::PoolType itemType) const;  // logs when there is none

    static constexpr PerRun<Ref<PoolManager>, PoolManager> g_current{};
    std::vector<Ref<Pool>> m_pools;
};
