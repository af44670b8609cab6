#pragma once

#include <functional>
#include <string>
#include <vector>

// Asks the player which partners may use his data, and remembers the answer.
// In the phone's script "ConsentPlatform.Ask" ends with "succeed" (all may),
// "succeed none", "succeed {"HyprMX": false}" (all but that one) or "cancel"
// (left as it was).
class ConsentPlatform {
public:
    struct Consent {
        std::string templateId;  // by which the platform knows the partner
        std::string name;
        bool isGranted = false;
    };
    using Consents = std::vector<Consent>;
    struct Status {
        std::string error;  // empty: it is ready
        bool mustAsk = false;
        Consents consents = {};
    };
    struct Answer {
        Consents consents;
        bool wasTouched = false;  // else he left without a choice
        std::string error = {};   // not empty: he couldn't be asked
    };

    virtual ~ConsentPlatform() = default;
    virtual void Start(std::function<void(const Status&)> onReady) = 0;
    virtual void Ask(bool mayBeLeft, std::function<void(const Answer&)> onAnswer) = 0;
    virtual bool IsAsking() const = 0;  // the dialog is on the screen
    virtual void Forget() = 0;
};
