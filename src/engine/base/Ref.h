#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// Anything that a Ref can point to: objects and components. The handle's
// generation changes when the thing is destroyed, so every Ref reads as none
// from that moment, before the memory is freed.
class Tracked {
public:
    struct Handle {
        uint32_t slot = 0;
        uint32_t generation = 0;
        bool operator==(const Handle&) const = default;
    };

    Tracked();
    Tracked(const Tracked&) = delete;
    Tracked& operator=(const Tracked&) = delete;
    virtual ~Tracked();

    Handle GetHandle() const { return m_handle; }
    static bool IsAlive(Handle handle);
    bool IsGone() const { return !IsAlive(m_handle); }
    int32_t InstanceId() const { return m_instanceId; }  // unique in this run

protected:
    void Forget();  // every Ref to this reads as none from now on

private:
    Handle m_handle;
    int32_t m_instanceId;
};

// The only way to keep a reference to an object or component longer than one
// call. T may be incomplete where the Ref is declared, and may be an interface.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(U* target) {
        if (!target) return;
        if constexpr (std::is_base_of_v<Tracked, U>) {
            Set(target, target->GetHandle());
        } else {
            const auto* tracked = dynamic_cast<const Tracked*>(target);
            assert(tracked && "a Ref can only point to objects and components");
            Set(target, tracked->GetHandle());
        }
    }
    template <class U>
    requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>) Ref(const Ref<U>& other) : Ref(other.Get()) {}

    T* Get() const { return Tracked::IsAlive(m_handle) ? m_target : nullptr; }
    explicit operator bool() const { return Get() != nullptr; }
    T* operator->() const {
        T* target = Get();
        assert(target && "the reference is none");
        return target;
    }
    T& operator*() const { return *operator->(); }
    Tracked::Handle GetHandle() const { return m_handle; }

    friend bool operator==(const Ref& a, const Ref& b) { return a.Get() == b.Get(); }
    friend bool operator==(const Ref& a, const T* b) { return a.Get() == b; }
    friend bool operator==(const Ref& a, std::nullptr_t) { return a.Get() == nullptr; }

private:
    void Set(T* target, Tracked::Handle handle) {
        if (!Tracked::IsAlive(handle)) return;  // made from something that is being destroyed
        m_target = target;
        m_handle = handle;
    }

    T* m_target = nullptr;
    Tracked::Handle m_handle;
};
