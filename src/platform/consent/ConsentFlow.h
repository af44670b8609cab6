#pragma once

#include "engine/scene/Object.h"

// Stands in the scene "Main" around the game's main object and lets it start
// once the player has answered what the law asks. Nothing is asked yet.
class ConsentFlow : public Component {
public:
    Ref<Object> m_main;  // inactive, below this object
    FIELDS_AFTER(Component, m_main)
    MARKS({"m_main", FieldMark::Required})

    void OnStart() override;
};
