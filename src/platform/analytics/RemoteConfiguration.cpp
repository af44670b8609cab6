#include "platform/analytics/RemoteConfiguration.h"

#include "engine/device/Device.h"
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

}  // namespace

RemoteConfiguration& RemoteConfiguration::Get() { return *g_configuration; }

void RemoteConfiguration::Initialize(std::function<void()> callback) {
    m_onProcessDataComplete = std::move(callback);
    FirebaseCommon::Initialize([this](bool) { Fetch(); });
}

void RemoteConfiguration::Fetch() {
    if (std::exchange(m_calledRemoteConfig, true)) return;
    PhoneValues().Fetch([this](bool isDone) {
        if (isDone) FirebaseProcessLatestData();
        OnFirebaseRemoteConfigReceived(m_latestABTestData);
        m_calledRemoteConfig = false;
        Device& device = World::Current().Service<Device>();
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
    return value ? *value : std::string();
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
    return {parts[0], parts[1], parts[2]};
}

void RemoteConfiguration::ApplyAttributeUsingMessage(const std::string& key, const std::string& value) {
    const AttributeName name = SplitAttributeName(key);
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
        type.parse(field->In(target), value);
    } catch (const TypeError&) {
        // the field keeps its value
    }
}

void RemoteConfiguration::ApplyABTestAttributes(std::string_view prefix) const {
    const RemoteValues::Texts values = PhoneValues().Active();  // handlers may do anything
    for (const auto& [key, value] : values) {
        if (key.starts_with(prefix)) ApplyAttributeUsingMessage(key, value);
    }
}

void RemoteConfiguration::AutoApplyABTestAttributes(std::string_view prefix) const {
    const RemoteValues::Texts values = PhoneValues().Active();
    for (const auto& [key, value] : values) {
        if (key.starts_with(prefix)) ApplyAttributeUsingReflection(key, value);
    }
}
