#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "foundation/Multicast.h"

// Covers the screen from the press on a price until the store has answered. It
// must listen before the purchase starts, for that may fail inside the call:
//
//   m_wait.Begin([this] { … });                         however it ends without the goods
//   m_wait.Hear(store.PurchaseComplete, [this] { … });  and how it ends well
//   if (!Game::IAPManager()->StartPurchase(id)) m_wait.End();
class PurchaseWait {
public:
    ~PurchaseWait() = default;
    void Begin(std::function<void()> onFailure);
    template <class... A, class F>
    void Hear(Multicast<A...>& event, F handler) {
        event.Add(m_ears.get(), std::move(handler));
    }
    void End();
    bool IsWaiting() const { return m_ears != nullptr; }

private:
    std::unique_ptr<Tracked> m_ears;  // gone, nothing is heard any more
};
