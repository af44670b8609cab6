#pragma once

#include <vector>

#include "engine/scene/Component.h"

// Parked cars to drive over, in several arrangements. The stage picks one.
class CarCrushingSection : public Component {
public:
    struct Configuration {
        Ref<Object> m_configurationObject;
        float m_length = 30;  // metres of track that it needs
        FIELDS(m_configurationObject, m_length)
    };
    std::vector<Configuration> m_configurations;
    FIELDS_AFTER(Component, m_configurations)

    void SetConfiguration(int configID);  // the last one when there are fewer
};
