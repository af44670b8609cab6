#pragma once

#include "engine/scene/World.h"

// A variable that lasts for one run of the game: reached from anywhere like a
// global, but new with every World, so that no test sees what another left.
//
//   static constexpr PerRun<bool, struct BlockAutoSaveTag> m_blockAutoSave{};
template <class T, class Tag>
class PerRun {
public:
    T& Get() const { return World::Current().Service<Holder>().value; }
    T& operator*() const { return Get(); }
    T* operator->() const { return &Get(); }
    operator T&() const { return Get(); }
    const PerRun& operator=(T value) const {
        Get() = std::move(value);
        return *this;
    }

private:
    struct Holder {
        explicit Holder(World&) {}
        T value{};
    };
};
