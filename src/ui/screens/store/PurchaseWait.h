#pragma once

#include <functional>
#include <memory>
#include <string>

#include "engine/base/Ref.h"

// Covers the screen from the press on a price until the store has answered for
// that product. Others may be paid for meanwhile, as a parent's yes comes when it
// likes. It must listen before the purchase starts, for that may fail inside the
// call:
//
//   m_wait.Begin(id, [this] { … });  however it ends, or none; what was bought is there by then
//   if (!Game::IAPManager()->StartPurchase(id)) m_wait.End();
class PurchaseWait {
public:
    ~PurchaseWait() { End(); }
    void Begin(const std::string& productId, std::function<void()> onEnd);
    void End();
    bool IsWaiting() const { return m_ears != nullptr; }

private:
    std::unique_ptr<Tracked> m_ears;  // gone, nothing is heard any more
};
