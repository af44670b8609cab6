/*
 * Turns game events into vibrations. Subscribe ties some event codes to a fixed feeling each, and
 * one event of the interface to whatever feeling its parameter holds. Both ways end in Feedback,
 * which passes the feeling to the phone's bridge.
 */
#include "platform/core/FeedbackManager.h"

#include "engine/device/Device.h"
#include "engine/scene/World.h"

COMPONENT(FeedbackManager)

void FeedbackManager::Subscribe() {
    static constexpr std::pair<FeedbackEventCode, HapticFeedbackType> k_feelings[] = {
        {FeedbackEventCode::CurrencySpend, HapticFeedbackType::Success},
        {FeedbackEventCode::LevelSelect, HapticFeedbackType::SelectionChange},
        {FeedbackEventCode::VehicleSelect, HapticFeedbackType::SelectionChange},
        {FeedbackEventCode::MascotTrigger, HapticFeedbackType::Warning},
        {FeedbackEventCode::VehicleExplode, HapticFeedbackType::Failure},
        {FeedbackEventCode::CoinPickup, HapticFeedbackType::ImpactLight},
        {FeedbackEventCode::PipeExplode, HapticFeedbackType::ImpactHeavy},
    };
    for (const auto& [event, feeling] : k_feelings) SubscribeTo(event, [this, type = feeling] { Feedback(type); });
    SubscribeTo(VorlaUIEventCode::HapticFeedback, [this](const EnumValue&, const Value& parameter) {
        // The fallback None ends in Feedback without a vibration.
        Feedback(parameter.AsEnum<HapticFeedbackType>(HapticFeedbackType::None));
    });
}

void FeedbackManager::Feedback(HapticFeedbackType type) {
    if (type == HapticFeedbackType::None) return;
    // The cast relies on equal numbers: a value added to one enum needs its twin in the other.
    GetWorld().Service<Device>().Bridge().Vibrate(static_cast<Haptic>(type));  // numbered alike
}
