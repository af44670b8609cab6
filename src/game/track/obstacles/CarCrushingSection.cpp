/*
 * Shows one arrangement of parked cars and hides the others.
 */
#include "game/track/obstacles/CarCrushingSection.h"

#include <algorithm>

#include "engine/scene/Object.h"
#include "platform/logging/VorlaLoggingController.h"

COMPONENT(CarCrushingSection)

void CarCrushingSection::SetConfiguration(int configID) {
    if (m_configurations.empty()) {
        VorlaLoggingController::LogWarning("No car crushing configurations found on " + GetObject().Name());
        return;
    }
    // Clamping needs at least one entry, hence the check above. With three arrangements, 5 picks
    // index 2 and -1 picks 0.
    const int last = static_cast<int>(m_configurations.size()) - 1;
    const size_t chosen = static_cast<size_t>(std::clamp(configID, 0, last));
    // All go off before the chosen one goes on, so an earlier choice does not linger.
    for (const Configuration& configuration : m_configurations) {
        if (configuration.m_configurationObject) configuration.m_configurationObject->SetActive(false);
    }
    if (Object* object = m_configurations[chosen].m_configurationObject.Get()) object->SetActive(true);
}
