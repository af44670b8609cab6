// Nothing in the game uses this yet: for players who film themselves while they race.
#pragma once

#include "engine/ui/UIComponent.h"

class UIImage;

// Icons of what is being recorded of the player, each as a pair for on and off.
// During a race, those of what is off are hidden unless he talks along.
class UIRecordInterface : public UIComponent {
public:
    void SetRecording(bool isRecording);
    void SetMicrophoneEnabled(bool isEnabled);
    void SetBroadcasting(bool isBroadcasting);

    Ref<UIImage> m_recordImageOn, m_recordImageOff, m_microphoneImageOn, m_microphoneImageOff, m_broadcastImageOn,
        m_broadcastImageOff;
    FIELDS_AFTER(UIComponent, m_recordImageOn, m_recordImageOff, m_microphoneImageOn, m_microphoneImageOff,
                 m_broadcastImageOn, m_broadcastImageOff)
};
