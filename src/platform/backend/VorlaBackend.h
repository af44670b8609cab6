#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "platform/social/SocialTypes.h"

// The game's server. The backend that the game starts with is an offline one:
// always connected, never logged in, and it never calls back.
class VorlaBackend : public VorlaSingleton<VorlaBackend> {
public:
    using Success = std::function<void(const Value& response)>;
    using BytesSuccess = std::function<void(const std::string& bytes)>;
    using Failure = std::function<void(int code, const std::string& message)>;

    Multicast<bool> ConnectionStateChanged;

    static std::string UserId() { return {}; }
    static std::string DeviceId() { return {}; }
    static bool IsConnected() { return Exists(); }
    static bool IsLoggedIn() { return false; }
    static bool CheckAssociation(ESocialProvider) { return false; }
    static void Execute(std::string_view, const Value&, const Success&, const Failure&, int = 0) {}
    static void Execute(std::string_view, const Value&, const std::string& /*rawBytes*/, const Success&, const Failure&,
                        int = 0) {}
    static void Execute(std::string_view, const BytesSuccess&, const Failure&, int = 0) {}
    static void GetPlayerData(const std::function<void(const std::string&)>&, const Failure&) {}
    static void UpdatePlayerData(const Value&, const std::vector<std::string>&, const std::function<void(bool)>&) {}
};
