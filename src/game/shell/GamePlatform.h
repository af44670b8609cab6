#pragma once

#include <functional>
#include <string>
#include <vector>

// The part of the start-up that makes the platform's services, in an order
// that they rely on.
class GamePlatform {
public:
    using Action = std::function<void()>;
    std::vector<Action> CreateInitializationTasks(bool doesRequireCoppaCompliance, bool allowPersonalizedAds);

    // -skiptutorial, -language CODE and -unlockAll, in the order given. By now -reset has done its work.
    static void ProcessCommandLineArgs(const std::vector<std::string>& arguments);

    // Whether it may remind the player; the phone asks once. Newcomers have nothing to be reminded of
    // and much to look at, so the first time comes after their first gift.
    static void AskForNotifications();

private:
    void CreateVorlaAds() const;

    bool m_doesRequireCoppaCompliance = false, m_enablePersonalizedAds = false;
};
