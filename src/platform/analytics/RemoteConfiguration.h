#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/Multicast.h"
#include "foundation/PerRun.h"
#include "phone/RemoteValues.h"

// Fetches the remote values once a run, or as soon as there is a network. What
// counts are always the active ones: those of the last run, at first those that
// the game brings along, until the fetched ones are activated.
//
// A key "Object.Component.Field" is meant for a living object; with two parts
// the first names both.
//
// A number from afar may be mistyped, and then it must not take what players own
// or hand out all there is. So `remoteLimits` in assets/data/economy.json says how
// far each that pays, costs or waits may go. Beyond that, what the game ships with
// counts in place of the whole value.
class RemoteConfiguration {
public:
    static RemoteConfiguration& Get();

    // `callback` runs whenever new values have become active. After a failed fetch it doesn't.
    void Initialize(std::function<void()> callback);
    void Fetch();
    void Refresh() { Fetch(); }
    bool IsFetching() const { return m_calledRemoteConfig; }
    bool HasReceivedABTestData() const { return m_latestABTestData.has_value(); }
    const std::optional<RemoteValues::Texts>& ABTestData() const { return m_latestABTestData; }
    // After each fetch, failed or not, with what was active before it.
    Multicast<const std::optional<RemoteValues::Texts>&> OnFirebaseRemoteConfigReceived;

    // --- Single values
    std::optional<std::string> GetGameConfigValue(std::string_view key) const;  // none before there are any
    static std::string ShippedValue(std::string_view key);  // as the game brings it along; empty when it doesn't
    std::string GetABTestAttributeString(std::string_view key, std::string_view fallback) const;
    std::string GetABTestItemAttributeString(std::string_view item, std::string_view attribute,
                                             std::string_view fallback) const;

    // --- Values for living objects: all, or those whose key begins so
    void ApplyABTestAttributes(std::string_view prefix = {}) const;  // as the message "SetAttribute" with "Field.30"
    void AutoApplyABTestAttributes(std::string_view prefix = {}) const;  // straight into the field
    static void ApplyAttributeUsingMessage(const std::string& key, const std::string& value);
    static void ApplyAttributeUsingReflection(const std::string& key, const std::string& value);
    struct AttributeName {
        std::string object, component, field;
        bool operator==(const AttributeName&) const = default;
    };
    static AttributeName SplitAttributeName(std::string_view key);

private:
    void FirebaseProcessLatestData();
    std::string WithinLimits(std::string_view key, const std::string& value) const;

    std::optional<RemoteValues::Texts> m_latestABTestData;
    std::function<void()> m_onProcessDataComplete;
    bool m_calledRemoteConfig = false;  // a fetch is on its way
    mutable Value m_limits;             // read when first needed
};
