#pragma once

#include "engine/device/Device.h"
#include "foundation/EventSubscriptions.h"

// What a running game does when another save has come, from the cloud or a server: it starts anew, and
// comes up in the list of stages with a word about it. So nobody goes on by what he has read from the old one.
//
// Nothing but a menu is interrupted, neither for that nor for the question which of two saves counts. And so
// that there is little to lose, the cloud is looked into before anything is played or bought.
class OtherSave : public EventSubscriber {
public:
    static void StartAnew();
    static bool HasJustCome();  // this game started because of one

    void OnFrame() override;
    void OnPause(bool isPaused) override;

protected:
    void Subscribe() override;

private:
    void OnGameStarted();

    bool m_hasStarted = false, m_wasOnline = true;
};
