#include "game/progression/GameManagers.h"

COMPONENT(CustomisationManager)
COMPONENT(QuestManager)
COMPONENT(GiftManager)
COMPONENT(PlayerOffers)
COMPONENT(RecordingManager)
COMPONENT(HighwayManager)
COMPONENT(IAPManager)
COMPONENT(AdsManager)
COMPONENT(AchievementManager)
COMPONENT(AnnuityManager)
