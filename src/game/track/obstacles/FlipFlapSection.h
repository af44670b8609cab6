#pragma once

#include <vector>

#include "engine/scene/Component.h"
#include "game/track/obstacles/Obstacles.h"

class AudioSource;

// Ramps that fold under a truck and clack shut behind it.
class FlipFlapSection : public Component {
public:
    static constexpr float m_audioAngleThreshold = 2, m_audioResetThreshold = 6;  // degrees

    void OnWake() override;
    void OnEnable() override;
    void OnStep() override;

private:
    PoseCache m_flipFlaps;
    std::vector<Ref<AudioSource>> m_audioSources;
    std::vector<bool> m_canPlayAudio;
};
