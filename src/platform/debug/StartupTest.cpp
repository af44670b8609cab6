#include "engine/scene/Component.h"

// Wakes and does nothing more: a place to halt the debugger while a scene begins.
class StartupTest : public Component {
public:
    void OnWake() override {}
};
COMPONENT(StartupTest)
