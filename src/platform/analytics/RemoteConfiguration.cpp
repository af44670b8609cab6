/*
 * Serves tuning values from the phone's RemoteValues, checks them against limits and hands them to
 * living objects. Initialize leads through FirebaseCommon to Fetch and on to activation, and only
 * then does the caller's callback run. Single reads and both ways of applying values to objects
 * pass through WithinLimits, which puts the shipped value in place of a faulty one. One flag keeps
 * fetches from overlapping, and the limits are kept between checks.
 */
#include "platform/analytics/RemoteConfiguration.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/scene/Resources.h"
#include "engine/scene/World.h"
#include "phone/Phone.h"
#include "platform/analytics/FirebaseCommon.h"

namespace {

constexpr PerRun<RemoteConfiguration, struct RemoteConfigurationTag> g_configuration{};

RemoteValues& PhoneValues() { return World::Current().Service<Phone>().Get<RemoteValues>(); }

Component* FindTarget(const RemoteConfiguration::AttributeName& name) {
    const Object* object = World::Current().FindObject(name.object);
    if (!object) return nullptr;
    for (Component* component : object->Components()) {
        if (component->GetType().name == name.component) return component;
    }
    return nullptr;
}

Value Economy(std::string_view section) {
    const std::string file = FindAssetFile("data/economy", ".json");
    return ParseContentJson(ReadText(file), file)[section];
}

// The first number that lies outside its limits, by the name of its key or member. Empty when there is none.
std::string FaultIn(const Value& value, std::string_view name, const Value& limits) {
    std::string fault;
    if (const ValueMap* members = value.Map()) {
        for (const auto& [member, each] : *members) {
            if (fault.empty()) fault = FaultIn(each, member, limits);
        }
        return fault;
    }
    if (const ValueList* items = value.List()) {
        for (const Value& each : *items) {
            if (fault.empty()) fault = FaultIn(each, name, limits);
        }
        return fault;
    }
    const Value& ends = limits[name];
    // A name without limits passes with whatever it holds, text included.
    if (ends.IsNone()) return {};
    const auto number = ParseGroupedDouble(value.AsText());
    // Both ends are allowed values. Text that isn't a number is a fault too, once its name has
    // limits.
    if (number && *number >= ends[0].AsDouble() && *number <= ends[1].AsDouble()) return {};
    return std::string(name) + " can't be " + value.AsText();
}

}  // namespace

RemoteConfiguration& RemoteConfiguration::Get() { return *g_configuration; }

void RemoteConfiguration::Initialize(std::function<void()> callback) {
    m_onProcessDataComplete = std::move(callback);
    // The flag is ignored, so a fetch is tried however the initialization went.
    FirebaseCommon::Initialize([this](bool) { Fetch(); });
}

void RemoteConfiguration::Fetch() {
    // A call during a running fetch does nothing. The flag stays set while the listeners below
    // run, so a Fetch from one of them is dropped as well.
    if (std::exchange(m_calledRemoteConfig, true)) return;
    PhoneValues().Fetch([this](bool isDone) {
        if (isDone) FirebaseProcessLatestData();
        OnFirebaseRemoteConfigReceived(m_latestABTestData);
        // Must come before the wait for a network, or the repeated Fetch would stop at its own
        // guard.
        m_calledRemoteConfig = false;
        Device& device = World::Current().Service<Device>();
        // Only a failure without a network is tried again; one that happens online waits for the
        // next call of Fetch.
        if (!isDone && !device.IsOnline()) device.OnceOnline([this] { Fetch(); });
    });
}

void RemoteConfiguration::FirebaseProcessLatestData() {
    PhoneValues().Activate([this] {
        m_latestABTestData = PhoneValues().Active();
        if (m_onProcessDataComplete) m_onProcessDataComplete();
    });
}

std::optional<std::string> RemoteConfiguration::GetGameConfigValue(std::string_view key) const {
    Phone* phone = World::Current().ServiceIfMade<Phone>();
    if (!phone) return std::nullopt;
    const std::string* value = phone->Get<RemoteValues>().Active().Find(key);
    // An unknown key gives an empty text, not nullopt, which is kept for a missing Phone.
    // GetABTestAttributeString turns both into its fallback.
    return value ? WithinLimits(key, *value) : std::string();
}

std::string RemoteConfiguration::ShippedValue(std::string_view key) {
    const Value value = Economy("remoteConfiguration")[key];
    return value.IsMap() || value.IsList() ? ToJson(value) : value.AsText();
}

std::string RemoteConfiguration::WithinLimits(std::string_view key, const std::string& value) const {
    if (m_limits.IsNone()) m_limits = Economy("remoteLimits");
    // Only text that begins with a bracket is parsed, so a plain number or word can't fail as bad
    // JSON.
    const bool isJson = value.starts_with('{') || value.starts_with('[');
    std::string fault;
    try {
        // Limits go by the last part of the key: "Shop.Price" is looked up as "Price". Without a
        // dot, rfind gives npos, and adding 1 wraps to 0, which keeps the whole key.
        fault = FaultIn(isJson ? ParseJson(value) : Value(value), key.substr(key.rfind('.') + 1), m_limits);
    } catch (const std::exception& error) {
        // JSON that can't be parsed counts as a fault and ends at the shipped value too.
        fault = error.what();
    }
    if (fault.empty()) return value;
    LogWarning("The remote value " + std::string(key) + " isn't used: " + fault);
    return ShippedValue(key);
}

std::string RemoteConfiguration::GetABTestAttributeString(std::string_view key, std::string_view fallback) const {
    std::string value = GetGameConfigValue(key).value_or("");
    return value.empty() ? std::string(fallback) : value;
}

std::string RemoteConfiguration::GetABTestItemAttributeString(std::string_view item, std::string_view attribute,
                                                              std::string_view fallback) const {
    return GetABTestAttributeString(std::string(item) + "." + std::string(attribute), fallback);
}

// --- Living objects

RemoteConfiguration::AttributeName RemoteConfiguration::SplitAttributeName(std::string_view key) {
    std::vector<std::string> parts(1);
    for (const char c : key) {
        if (c == '.')
            parts.emplace_back();
        else
            parts.back() += c;
    }
    if (parts.size() == 1) return {parts[0], parts[0], parts[0]};
    if (parts.size() == 2) return {parts[0], parts[0], parts[1]};
    // Parts after the third are dropped: "A.B.C.D" gives object A, component B and field C.
    return {parts[0], parts[1], parts[2]};
}

void RemoteConfiguration::ApplyAttributeUsingMessage(const std::string& key, const std::string& value) {
    const AttributeName name = SplitAttributeName(key);
    // The message goes to the object, not straight to the component, but without that component
    // nothing is sent.
    if (const Component* target = FindTarget(name)) target->GetObject().Send("SetAttribute", name.field + "." + value);
}

void RemoteConfiguration::ApplyAttributeUsingReflection(const std::string& key, const std::string& value) {
    const AttributeName name = SplitAttributeName(key);
    Component* target = FindTarget(name);
    const Field* field = target ? target->GetType().record->FindField(name.field) : nullptr;
    if (!field) return;
    const Type& type = field->type();
    // Numbers, switches and dates. A text could be anything, so it is left alone.
    const bool isFitting = type.kind == Type::Kind::Plain && !type.enumeration && type.read && type.parse &&
                           !type.read(field->In(target)).IsText();
    if (!isFitting) return;
    try {
        // Writes into the component's own memory, with no message to tell it of the change.
        type.parse(field->In(target), value);
    } catch (const TypeError&) {
        // the field keeps its value
    }
}

void RemoteConfiguration::ApplyABTestAttributes(std::string_view prefix) const {
    const RemoteValues::Texts values = PhoneValues().Active();  // handlers may do anything
    for (const auto& [key, value] : values) {
        // The target is looked up first, so values for absent objects are neither checked nor
        // warned about.
        if (key.starts_with(prefix) && FindTarget(SplitAttributeName(key)))
            ApplyAttributeUsingMessage(key, WithinLimits(key, value));
    }
}

void RemoteConfiguration::AutoApplyABTestAttributes(std::string_view prefix) const {
    const RemoteValues::Texts values = PhoneValues().Active();
    for (const auto& [key, value] : values) {
        // The prefix is compared as plain text: "Shop" also matches "Shopkeeper.Price".
        if (key.starts_with(prefix) && FindTarget(SplitAttributeName(key)))
            ApplyAttributeUsingReflection(key, WithinLimits(key, value));
    }
}
