#pragma once

#include "engine/scene/Component.h"

// The gate that tells the player that a respawn starts here from now on. Which
// checkpoint counts is the level's own business.
class CheckpointSection : public Component {
public:
    Ref<Object> m_activatedArt, m_notActivatedArt;
    Ref<Object> m_tarmacStartCap, m_tarmacEndCap;  // where the ground ends beside it
    Ref<Object> m_tarmacTile, m_sandTile, m_iceTile, m_snowTile, m_mudTile;
    FIELDS_AFTER(Component, m_activatedArt, m_notActivatedArt, m_tarmacStartCap, m_tarmacEndCap, m_tarmacTile,
                 m_sandTile, m_iceTile, m_snowTile, m_mudTile)

    void SetSurfaceType(int surface, bool startCap, bool endCap);
    bool IsActivated() const { return m_activated; }

    void OnEnable() override;
    void OnFrame() override;

private:
    void ShowArt() const;
    bool m_activated = false;
};
