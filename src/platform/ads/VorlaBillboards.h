#pragma once

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

class VorlaBillboards : public VorlaSingleton<VorlaBillboards> {
public:
    Multicast<> ImpressionReceived, PlaybackComplete;
    void Initialize(bool /*hasConsent*/) {}
};
