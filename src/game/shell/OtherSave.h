#pragma once

#include "foundation/EventSubscriptions.h"

// What a running game does when another save has come, from the cloud or a server: it starts anew, and
// comes up in the list of stages with a word about it. So nobody goes on by what he has read from the old one.
//
// Both that and the question which of two saves counts wait for a menu. And so that there is little to lose,
// the cloud is looked into before anything is played or bought. Whose disk is full hears of it here, too.
class OtherSave : public EventSubscriber {
public:
    static void StartAnew();
    static bool StartsAnew();   // this world ends, and the program makes the next one
    static bool HasJustCome();  // this game started because of one

    void OnFrame() override;
    void OnPause(bool isPaused) override;

protected:
    void Subscribe() override;

private:
    void OnGameStarted();
    static void OnNews();
    Routine TellOfFailedSave();

    bool m_wasOnline = true;
};
