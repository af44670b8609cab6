#include "ui/screens/store/PurchaseWait.h"

#include "foundation/EventCodes.h"
#include "platform/store/VorlaStore.h"
#include "ui/screens/dialogs/UILoadingOverlay.h"

void PurchaseWait::Begin(std::function<void()> onFailure) {
    m_ears = std::make_unique<Tracked>();
    UILoadingOverlay::Show();
    VorlaStore& store = *VorlaStore::Get();
    const auto fail = [onFailure = std::move(onFailure)] { onFailure(); };
    Hear(store.PurchaseComplete, [](const std::string&, bool) {
        EventRouter::Global().RouteEvent(VorlaAudioEventCode::PlayOneShotSound, SoundClipNames::Purchase);
    });
    Hear(store.PurchaseHasFailed, fail);
    Hear(store.PurchaseIsCancelled, fail);
    Hear(store.StoreSetupFailed, fail);
    Hear(store.PurchaseDeferred, [fail](const std::string&) { fail(); });  // it comes when it has been paid
}

void PurchaseWait::End() {
    if (std::exchange(m_ears, nullptr)) UILoadingOverlay::Hide();
}
