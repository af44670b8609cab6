#pragma once

#include "engine/base/Enum.h"

// The events on the bus that more than one floor sends or hears. Numbers are
// reported to analytics and stored in templates: append, never renumber.

// Persistent: who subscribes late still hears them.
ENUM(BootCodes, BOOT_DebugPanelInitialized, BOOT_PlatformInitialized, BOOT_GameInitialized, BOOT_GameStarted)

ENUM(GameEventCode, None = -1,
     PlayerLevel_XPChanged,     // the new XP
     PlayerLevel_LevelChanged,  // the new level
     Checkpoint_Reached, Level_Reset, Level_Quit, Level_UnPaused, Level_Finished, Network_RequestSucceeded,
     Network_RequestFailed, Network_RequestRetried, Network_BootSyncComplete, Network_BootSyncFailed,
     Network_ReceivedUserProfile, Network_ReceivedOffers, Network_ReceivedOfferReceipts,
     Products_StorePurchaseConfirmed, Products_StorePurchaseRefused, PlayerOffers_OfferTriggered,
     PlayerOffers_OfferClaimed, PlayerOffers_OfferClaimFailed, PlayerOffers_OfferExpired,
     Truck_Unlocked = 24,               // the truck
     Campaign_Seen,                     // the campaign
     CampaignOverlay_CampaignSelected)  // the campaign

// Commands that only the screen manager handles, but for the last two.
ENUM(VorlaUIEventCode, None = -1, GoToScreen, OpenPopup, ClosePopup, Back, RaycastAndBack, ScreenOpened,
     CloseUnusedOverlays, OpenOverlay, CloseOverlay, Prewarm, FindUITag, RefreshContent,
     HapticFeedback)  // a HapticFeedbackType

// --- Sound. Clips are found by the member's name.

ENUM(VorlaAudioEventCode, None = -1, PlayOneShotSound, PlayMusic, StopMusic, SetSFXVolume, SetMusicVolume, PlayAmbient,
     StopAmbient)

ENUM(SoundClipNames, None, DefaultButtonPress, DefaultTabPress, CoinPickup, OutOfFuel, FuelPickup, MascotTriggered,
     ResultsFanfare, ResultsWhoosh, ResultsLand, PopupOpening1, PopupClosing1, BackButton, Checkpoint, LockedButton,
     StoreOpen, Purchase, EquipCustomisation, Prestige, NewRecord, CrateDestruction1, CrateDestruction2,
     CrateDestruction3, CrateDestruction4, PalletCollision1, PalletCollision2, PalletCollision3, PalletCollision4,
     BodyCollision1, BodyCollision2, BodyCollision3, LandContainer, HtwDrawCard, HtwShowCards, HtwAbandon, HtwRoadblock,
     HtwNotRoadblock, HtwGetReward, HtwRev)

// What PlayMusic and PlayAmbient take; one-shots are SoundClipNames.
ENUM(MusicClipNames, None, FrontendMusic)
ENUM(AmbientClipNames, None, AtmosphereBeach, AtmosphereCity, AtmosphereMountain)

// --- Touch

ENUM(FeedbackEventCode, CurrencySpend, LevelSelect, VehicleSelect, MascotTrigger, VehicleExplode, CoinPickup,
     PipeExplode)

// As the device numbers them.
ENUM(HapticFeedbackType, SelectionChange, ImpactLight, ImpactMedium, ImpactHeavy, Success, Warning, Failure, None)
