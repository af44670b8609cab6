/*
 * Notices a save from elsewhere and brings the game to restart on it. Look asks the cloud at
 * several occasions, news leads to OnNews, and Settle runs once the player is in a menu. StartAnew
 * leaves a mark in the preferences and quits the world; the next start reads the mark, then
 * deletes it and shows a message.
 */
#include "game/shell/OtherSave.h"

#include "engine/device/Device.h"
#include "foundation/EventCodes.h"
#include "foundation/PerRun.h"
#include "game/shell/Game.h"
#include "game/track/Level.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/save/VorlaSaveManager.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(OtherSave)

namespace {

constexpr PerRun<bool, OtherSave> g_startsAnew{};
constexpr const char* k_hasCome = "OtherSaveHasCome";

void Look() {
    if (ICloudProfileManager::Exists()) ICloudProfileManager::Get()->Look();
}

// Has no check of its own, so it may be handed on only where the cloud profile manager exists.
void Settle() { ICloudProfileManager::Get()->Settle(); }

}  // namespace

void OtherSave::Subscribe() {
    SubscribeTo(BootCodes::BOOT_GameStarted, [this] { OnGameStarted(); });
    SubscribeTo(VorlaUIEventCode::ScreenOpened, [](const EnumValue&, const Value& parameter) {
        const auto* screen = parameter.AsObject<VorlaScreenBase>();
        if (screen && screen->ScreenName() == ScreenNames::MainScreen) Look();
    });
    SubscribeTo(VorlaUIEventCode::OpenPopup, [](const EnumValue&, const Value& parameter) {
        // The event carries either the popup's name alone or a list that begins with it.
        const Value& popup = parameter.IsList() ? parameter[0] : parameter;
        if (popup.AsEnum<PopupNames>() == PopupNames::Store) Look();
    });
}

void OtherSave::OnGameStarted() {
    VorlaStore::GiveOwed();
    VorlaSaveManager::SaveFailed().Add(this, [this] { StartRoutine(TellOfFailedSave()); });
    if (ICloudProfileManager::Exists()) {
        ICloudProfileManager::Get()->NewsCame.Add(this, [] { OnNews(); });
        ICloudProfileManager::Get()->WasDeleted.Add(this, [] {
            const auto begin = [] {
                // Deleted first, so that the mark StartAnew writes isn't swept away with the rest.
                ICloudProfileManager::DeleteLocalData();
                StartAnew();
            };
            ShowMessage({VorlaCore::Localise("SAVE_DELETED_TITLE"), VorlaCore::Localise("SAVE_DELETED"), begin, begin});
        });
        VorlaScreenManager::WhenInMenu(&Settle);  // what came before
    }
    if (!HasJustCome()) return;
    // Deleted before the message is shown, so that only this one start speaks of it.
    EnginePrefs::Get().DeleteKey(k_hasCome);
    VorlaScreenManager::WhenInMenu([] {
        ShowMessage({LocalisationKeys::SAVE_HAS_COME_TITLE, LocalisationKeys::SAVE_HAS_COME});
    });
}

void OtherSave::OnNews() {
    VorlaScreenManager::WhenInMenu(&Settle);
    const VorlaScreenManager* screens = Game::ScreenManager();
    // Before anything is bought that the other save may not have.
    if (screens && screens->IsPopupOpen(PopupNames::Store) && !screens->IsPlayerElsewhere())
        EventRouter::Global().RouteEvent(VorlaUIEventCode::ClosePopup, PopupNames::Store);
}

// Not in the menus alone: from the results one can go straight into the next race.
Routine OtherSave::TellOfFailedSave() {
    co_await Until([] { return !Game::Level() || !Game::Level()->IsInRace(); });
    ShowMessage({LocalisationKeys::POPUP_SORRY, LocalisationKeys::SAVE_FAILED});
}

void OtherSave::OnPause(bool isPaused) {
    if (!isPaused) Look();
}

void OtherSave::OnFrame() {
    const bool isOnline = GetWorld().Service<Device>().IsOnline();
    // Only the change from offline to online looks. The flag begins as true, so a first frame that
    // is online isn't taken for a return.
    if (!std::exchange(m_wasOnline, isOnline) && isOnline) Look();
}

bool OtherSave::HasJustCome() { return EnginePrefs::Get().GetInt(k_hasCome) == 1; }

void OtherSave::StartAnew() {
    // Goes to EnginePrefs, because VorlaPlayerPrefs are held from the next line on and the mark
    // has to reach the next run.
    EnginePrefs::Get().SetInt(k_hasCome, 1);
    VorlaPlayerPrefs::Hold();  // until the end: what this run still believes is out of date
    g_startsAnew = true;
    World::Current().AskToQuit();
}

bool OtherSave::StartsAnew() { return g_startsAnew; }
