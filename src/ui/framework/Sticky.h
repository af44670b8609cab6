#pragma once

#include "engine/scene/Component.h"

namespace RXW {

// Gives its object an id for programs that play, which survives restarts and
// new layouts. In a template the GUID is written down; one made while the game
// runs is called unsafe, for it changes from run to run.
class Sticky : public Component {
public:
    std::string Id() const;    // "RXW-" and the GUID
    std::string Path() const;  // "/Canvas/Play"
    std::string Name() const;
    void OnWake() override;

    FIELDS_AFTER(Component, m_sUniqueGuid, m_bUnsafe)
    PROPERTIES(Id, Path, Name)

    std::string m_sUniqueGuid;
    bool m_bUnsafe = false;
};

}  // namespace RXW
