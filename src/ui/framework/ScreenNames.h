#pragma once

#include <memory>
#include <string>

#include "foundation/EventCodes.h"
#include "foundation/SerializableEnum.h"

ENUM_AHEAD(LocalisationKeys)

// What can be shown, and what travels with the commands that show it. Each name
// has an entry in assets/screens/screens.xml and is the name of its template.
//
//   EventRouter::Global().RouteEvent(VorlaUIEventCode::GoToScreen, ScreenNames::LevelSelect);
//   EventRouter::Global().RouteEvent(VorlaUIEventCode::OpenOverlay, ValueList{OverlayNames::OutOfFuel, payload});
//   VorlaScreenManager::OpenPopup(PopupNames::ConfirmPopup, data);

ENUM(ScreenNames, None, MainScreen, RaceScreen, VehicleSelect, LevelSelect, Options, Pvp, ResultsPvP2, ResultsSP2,
     HighwayScreen, ARVehicleViewer, HUDPvP, HUDPvP_1, AccountScreen, PrivacySettings)

ENUM(PopupNames, None, YesNoPopup, MissingScreenPopup, WinPopup, LosePopup, QuitPopup, PausePopup, RespawnPopup,
     TutorialBrakePopup, TutorialGasPopup, TutorialGasAndBrakePopup, TutorialMascotPopup, GiftPopup, ConfirmPopup,
     MessagePopup, NotEnoughPopup, UpgradePopup, Respawn_Popup_C, Respawn_Popup_I, UnlockPopUp, Facebook_Popup,
     Popup_NoNetwork, Popup_TournamentEnd, PopupTournamentUnlockCriteria, Popup_PvPHelp, Popup_TournamentNotStarted,
     Popup_PvPUnlocked, Cloud_Save_Popup, PopupFreeStamina, VehicleSignPostPopup, Store, PrestigePopupNew,
     HighwayUnlockPopup, HighwayContinuePopup, HighwayHelpPopup, SetCompletion_Popup, HighwayRewardPopup,
     ConfirmPurchasePopup, HighwayRequestRetryPopup, SpecialOffer_Popup, TutorialTiltPopup, LevelUnlockPopUp,
     ConfirmBuyPopup, PopupHtWUnlockCriteria, DailyQuestsPopup, Annuity_Popup, TimedOfferPopup,
     Facebook_Popup_AppleSignin, CampaignPopup, CampaignInterstitial, TermsOfServicePopup, AccountDeletionCodePopup,
     AccountDeletionConfirmPopup, AgeGatePopup, ParentalVerificationPopup, HighwayParentalUnlockPopup)

ENUM(OverlayNames, None, TopBar, BottomBar, FTUE, OutOfFuel, QuickStart, LoadingOverlay, BackOverlay, OptionsOverlay,
     HUD_Overlay, HudFtueOverlay, TooltipOverlay, TooltipStoreOverlay, TooltipOverlayHorizontal,
     HUD_FTUE_Overlay_ABTest, FTUE_TryUpgrading, PVPTutorialPopup, PVPHelpTutorialPopup, FTUE_TryUpgradeSpeed, TopBar3,
     Vx2HomeBottomBar_1, TopBar_HUD2, TopBarBack, TopBarHTW, TopBarBackAR, FTUE_HTW, FTUE_HTW_Bomb, FTUE_Customisation,
     FTUE_Customisation_1, UICampaignOverlay)

// Between the game's own screens and panels; the screen manager doesn't care.
ENUM(UIEventCode, None = -1, Screen_RefreshContent, Screen_WillTransitionIn, Screen_WillTransitionOut,
     Screen_HasTransitionedIn, Screen_HasTransitionedOut, Popup_Closed, TopBar_Show, TopBar_ShowTabButtons,
     TopBar_ShowBackButton, TopBar_EnableBackButton, TopBar_ShowStuntButton, TopBar_EnableStuntButton,
     TopBar_ShowAdvertButton, TopBar_EnableAdvertButton, TopBar_ShowGiftButton, TopBar_EnableGiftButton,
     TopBar_ChangeGiftButtonState, TopBar_AllowEnableGiftButton, TopBar_ShowStoreButton, TopBar_EnableStoreButton,
     TopBar_ShowCurrencyHolder, TopBar_DisableAll, TopBar_EnableAll, TopBar_UpdateStarCount, TopBar_SwitchTabClicked,
     ToggleRecordButton, ToggleBroadcastButton, SwitchVehicleCoinColour, ItemPurchased, ShowPGSButton, SelectMapPanel,
     PickupCollected, ShowHudMessage, SelectVehicle, StuntStart, StuntEnd, StuntAirStart, StuntAirEnd,
     TopBar_DisableAllButBack, TopBar_AnimateStuntButton, SelectSetPanel, Social_FacebookLoggedIn, Offer_Trigger,
     Offer_Claim, NewMessageAvailable, NoNewMessages, MessageConsumed)

// --- What templates say of their screens and buttons

ENUM(BackActionType, None, Default, PreviousScreen, Close, GoToScreen, OpenPopup, RaycastSendBack)
ENUM(ButtonActionType, None, GoToScreen, OpenPopup, OnBackButton, Close, Confirm, Cancel, Prev, Next, ToggleExpanded,
     ToggleSelected, QuitApp, Custom)
ENUM(RapidActionType, None, Primary, Secondary, Gas, Brake, Turbo, Handbrake, GearUp, GearDown, Left, Right, Up, Down,
     Jump, Defend, GoToScreen, OpenPopup, Custom)
ENUM(UITagNames, None, Default, Button1, Button2, Button3, Custom)
ENUM(ScreenAnimationNames, None, Default, TopBar, BottomBar, Custom)
ENUM(ButtonAnimationNames, None, Default, PressureSensitive, Custom)

using ScreenNamesClass = SerializableEnum<ScreenNames>;
using PopupNamesClass = SerializableEnum<PopupNames>;
using OverlayNamesClass = SerializableEnum<OverlayNames>;
using BackActionTypeClass = SerializableEnum<BackActionType>;
using ButtonActionTypeClass = SerializableEnum<ButtonActionType>;
using RapidActionTypeClass = SerializableEnum<RapidActionType>;
using UITagNamesClass = SerializableEnum<UITagNames>;
using ScreenAnimationNamesClass = SerializableEnum<ScreenAnimationNames>;
using ButtonAnimationNamesClass = SerializableEnum<ButtonAnimationNames>;
using SoundClipNamesClass = SerializableEnum<SoundClipNames>;
using AmbientClipNamesClass = SerializableEnum<AmbientClipNames>;

// An overlay that a screen opens or keeps away as long as the state says so.
struct OptionalOverlayNamesClass {
    // The one-shot states act once and fall back to None.
    MEMBER_ENUM(StateName, None, Active, Disabled, ActiveOneShot, DisabledOneShot)
    OverlayNamesClass m_overlay;
    StateName m_state = StateName::None;
    FIELDS(m_overlay, m_state)
};

struct VorlaLayerName {
    std::string m_layerName = "UI";
    int LayerIndex() const;  // 0 for a name that no layer has
    FIELDS(m_layerName)
};

// --- Payloads. Records of a screen's or popup's own derive from these, are
// made with std::make_shared and sent with Payload(record).

struct VorlaScreenData {
    virtual ~VorlaScreenData() = default;
    FIELDS()
};

// Title and body are text keys, or literal words that aren't to be localised.
// The key None leaves the words out; without any, the popup has its file's.
struct VorlaPopupData : VorlaScreenData {
    VorlaPopupData() = default;
    VorlaPopupData(LocalisationKeys title, LocalisationKeys body);
    VorlaPopupData(LocalisationKeys title, std::string body);
    VorlaPopupData(std::string title, LocalisationKeys body);
    VorlaPopupData(std::string title, std::string body);

    void SetTitle(LocalisationKeys key);
    void SetBody(LocalisationKeys key);
    bool HasWords() const {
        const auto isGiven = [](const std::string& words) { return !words.empty() && words != "None"; };
        return isGiven(m_title) || isGiven(m_body);
    }

    std::string m_title, m_body;
    bool m_localiseTitle = true, m_localiseBody = true;
    FIELDS_AFTER(VorlaScreenData, m_title, m_body, m_localiseTitle, m_localiseBody)
};

// GoToScreen with all that it can say. Going back leaves the target's own way back as it was.
struct EventPayloadGoToScreen {
    ScreenNames m_target = ScreenNames::None;
    Value m_payload;
    bool m_isForward = true;
    FIELDS(m_target, m_payload, m_isForward)
};

template <class T>
Value Payload(std::shared_ptr<T> record) {
    return record ? RecordAsValue(std::move(record)) : Value();
}
template <class T>
requires std::is_class_v<T> && HasFields<T> Value Payload(T record) {
    return RecordAsValue(std::make_shared<T>(std::move(record)));
}

// The record in a payload, if it is a T or derives from one; else null.
template <class T>
std::shared_ptr<T> PayloadAs(const Value& payload) {
    const RecordValue* value = payload.Record();
    if (!value || !value->type || !value->type->record) return nullptr;
    for (const RecordType* record = &value->type->record(); record; record = record->base) {
        if (record == &RecordTypeOf<T>()) return std::static_pointer_cast<T>(value->record);
    }
    return nullptr;
}
