/*
 * Joins one purchase to the loading overlay: Begin listens to five store events, and whichever
 * ends the purchase calls End and then the caller's function. All the listeners hang on m_ears, so
 * dropping that one object ends the wait.
 */
#include "ui/screens/store/PurchaseWait.h"

#include "foundation/EventCodes.h"
#include "platform/store/VorlaStore.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

void PurchaseWait::Begin(const std::string& productId, std::function<void()> onEnd) {
    m_ears = std::make_unique<Tracked>();
    UILoadingOverlay::Show();
    VorlaStore& store = *VorlaStore::Get();
    const Tracked* ears = m_ears.get();
    const auto end = [this, onEnd = std::move(onEnd)] {
        End();
        if (onEnd) onEnd();
    };
    store.PurchaseConfirmed.Add(ears, [=](const std::string& id, bool, const std::string&) {  // and given
        if (id != productId) return;
        EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Purchase);
        end();
    });
    store.PurchaseDeferred.Add(ears, [=](const std::string& id) {  // it comes when it has been paid
        if (id == productId) end();
    });
    store.PurchaseHasFailed.Add(ears, end);  // these three only speak of the one that is waited for
    store.PurchaseIsCancelled.Add(ears, end);
    store.StoreSetupFailed.Add(ears, end);
}

void PurchaseWait::End() {
    // The exchange lets End be called twice, or without a Begin: the overlay is hidden once for a
    // wait, and not at all when none was running.
    if (std::exchange(m_ears, nullptr)) UILoadingOverlay::Hide();
}
