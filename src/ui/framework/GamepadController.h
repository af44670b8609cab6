/*
 * Keeps a polled gamepad flag beside two settings, the control type and the UI mode, which other
 * code sets and reads.
 */
#pragma once

#include "engine/base/Enum.h"
#include "engine/scene/Component.h"

class UISelectable;

// Whether a gamepad is there, and whether it moves the selection on screens.
class GamepadController : public Component {
public:
    MEMBER_ENUM(ControlType, DPAD, SWIPE, ACCELEROMETER, TWO_BUTTONS)
    MEMBER_ENUM(UIMode, None, Enabled, Disabled)

    bool IsConnected() const { return m_connected; }
    ControlType Control() const { return m_controlType; }
    void SetControl(ControlType type) { m_controlType = type; }
    UIMode Mode() const { return m_uiMode; }
    // After the first call the mode is Enabled or Disabled and never None again, so None means
    // that nobody has chosen yet.
    void EnableUIControl(bool enable) { m_uiMode = enable ? UIMode::Enabled : UIMode::Disabled; }
    static UISelectable* CurrentSelectable();

    void OnStart() override;

private:
    Routine WatchGamepads();

    // Stays false until the routine that OnStart launches has asked for the first time.
    bool m_connected = false;
    ControlType m_controlType = ControlType::TWO_BUTTONS;
    UIMode m_uiMode = UIMode::None;
};
