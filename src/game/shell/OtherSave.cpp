#include "game/shell/OtherSave.h"

#include "engine/ui/EventSystem.h"
#include "foundation/EventCodes.h"
#include "game/shell/Game.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/PaidPurchases.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(OtherSave)

namespace {

constexpr const char* k_hasCome = "OtherSaveHasCome";

void Tell(LocalisationKeys words) {
    UIConfirmPopupData data(LocalisationKeys::None, words);
    data.m_isOneButton = true;
    VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);
}

void Look() {
    if (ICloudProfileManager::Exists()) ICloudProfileManager::Get()->Look();
}

// Somebody who is choosing loses nothing by being interrupted. Not so in a race, at its results, between two cards,
// or while something is being paid for.
bool IsInMenu() {
    const VorlaScreenManager* screens = Game::ScreenManager();
    const VorlaScreenBase* screen = screens ? screens->CurrentScreen() : nullptr;
    if (!screen || !screen->IsOpen()) return false;
    switch (screen->ScreenName()) {
        case ScreenNames::MainScreen:
        case ScreenNames::LevelSelect:
        case ScreenNames::VehicleSelect:
        case ScreenNames::Options: break;
        default: return false;
    }
    const EventSystem* events = EventSystem::Current();
    const bool isPaying = (events && events->TakesAll()) || screens->IsOverlayOpen(OverlayNames::LoadingOverlay);
    return !isPaying && (!screens->IsAnyPopupOpen() || screens->IsPopupOpen(PopupNames::Store));
}

}  // namespace

void OtherSave::Subscribe() {
    SubscribeTo(BootCodes::BOOT_GameStarted, [this] { OnGameStarted(); });
    SubscribeTo(VorlaUIEventCode::ScreenOpened, [](const EnumValue&, const Value& parameter) {
        const auto* screen = parameter.AsObject<VorlaScreenBase>();
        if (screen && screen->ScreenName() == ScreenNames::MainScreen) Look();
    });
    SubscribeTo(VorlaUIEventCode::OpenPopup, [](const EnumValue&, const Value& parameter) {
        const Value& popup = parameter.IsList() ? parameter[0] : parameter;
        if (popup.AsEnum<PopupNames>() == PopupNames::Store) Look();
    });
}

void OtherSave::OnGameStarted() {
    m_hasStarted = true;
    PaidPurchases::GiveOwed();
    VorlaSaveManager::CloudLoadComplete().Add(this, [](bool, bool) { PaidPurchases::GiveOwed(); });
    VorlaSaveManager::SaveFailed().Add(this, [] { Tell(LocalisationKeys::SAVE_FAILED); });
    if (!HasJustCome()) return;
    EnginePrefs::Get().DeleteKey(k_hasCome);
    Tell(LocalisationKeys::SAVE_HAS_COME);
}

void OtherSave::OnPause(bool isPaused) {
    if (!isPaused) Look();
}

void OtherSave::OnFrame() {
    const bool isOnline = GetWorld().Service<Device>().IsOnline();
    if (!std::exchange(m_wasOnline, isOnline) && isOnline) Look();
    if (!m_hasStarted || !ICloudProfileManager::Exists()) return;
    ICloudProfileManager& cloud = *ICloudProfileManager::Get();
    if (cloud.IsToSettle() && IsInMenu()) cloud.Settle();
}

bool OtherSave::HasJustCome() { return EnginePrefs::Get().GetInt(k_hasCome) == 1; }

void OtherSave::StartAnew() {
    EnginePrefs::Get().SetInt(k_hasCome, 1);
    VorlaPlayerPrefs::Hold();  // until the end: what this run still believes is out of date
    World::Current().AskToStartAnew();
}
