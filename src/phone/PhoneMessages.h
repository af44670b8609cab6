#pragma once

#include <functional>
#include <map>
#include <string>

#include "phone/Phone.h"

// Messages to try the game with: "Push.Arrive": "succeed support" in the phone's
// script sends the one of that id from assets/phone/notifications/notifications.json.
// Without an id, the outcome's data holds title, body, picture and data itself.
struct PhoneMessage {
    std::string title, body, picture;
    std::map<std::string, std::string> data;
};
PhoneMessage ReadPhoneMessage(const std::string& list, const Outcome& outcome);  // throws when there is none

// Slides in over whatever is shown, and goes by itself. Who presses it wants to see what it speaks of.
void ShowToast(Phone& phone, const PhoneOperation& operation, const std::string& title, const std::string& body,
               const std::string& picture, std::function<void()> onPressed = {});
