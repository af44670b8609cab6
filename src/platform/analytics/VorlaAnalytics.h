#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/TextForms.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"

// Events to the analytics services, and values that they tune the game with.
// Without a service, events go nowhere and every value is the caller's default.
class VorlaAnalytics : public VorlaSingleton<VorlaAnalytics> {
public:
    using Parameters = std::map<std::string, std::string>;

    Multicast<> ABTestDataReceived;

    static bool HasReceivedABTestData() { return false; }
    static std::string GetABTestAttributeString(std::string_view /*key*/, std::string_view fallback) {
        return std::string(fallback);
    }
    // Defaults make the trip through text as remote values do, so that both round alike.
    static int32_t GetABTestAttributeInt(std::string_view, int32_t fallback) { return fallback; }
    static bool GetABTestAttributeBool(std::string_view, bool fallback) { return fallback; }
    static float GetABTestAttributeFloat(std::string_view key, float fallback) {
        return static_cast<float>(ParseDouble(GetABTestAttributeString(key, FormatFloat(fallback))).value_or(fallback));
    }

    static void SetUserID(std::string_view) {}
    static void StartSession() {}
    static void Log(std::string_view /*event*/, const Parameters& = {}, const std::vector<std::string>& /*providers*/ = {}) {}
    static void LogUserUpdate(const Parameters&, const std::vector<std::string>& /*providers*/ = {}) {}
    static void LogCurrencyGiven(std::string_view /*currency*/, int /*amount*/, std::string_view /*rewardType*/,
                                 float /*bonus*/) {}
    static void LogCurrencySpent(std::string_view /*currency*/, int /*amount*/, std::string_view /*itemType*/,
                                 std::string_view /*item*/, float /*discount*/) {}
    static void LogCurrencyBalance(std::string_view /*currency*/, int /*balance*/) {}
};
