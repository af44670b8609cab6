#pragma once

#include <functional>
#include <map>
#include <string>

struct PushMessage {
    std::string From;
    std::map<std::string, std::string> Data;
};

// Messages that servers push to this phone, addressed with a token that it has
// had since it was new.
class PushMessages {
public:
    virtual ~PushMessages() = default;

    struct Listener {
        std::function<void(const std::string& sender, const std::string& token)> OnToken;
        std::function<void(const std::string& sender, const PushMessage& message)> OnMessage;
        std::function<void(const PushMessage& message)> OnPressed = {};  // by the player, who wants to see more
    };
    // Registers the phone, which answers with the token. Messages that came before are told in the next frame.
    // Gives what StopListening wants.
    virtual int Listen(Listener listener) = 0;
    virtual void StopListening(int listener) = 0;
};
