// Events, attribution, crashes and remote values: four panels of one screen.
#include <algorithm>
#include <csignal>
#include <stdexcept>
#include <thread>

#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "engine/ui/UIControls.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/core/VorlaCore.h"

namespace VorlaPlatform::Testing {

// Runs the panels of a test screen for analytics: one component switches between four panels,
// while the others start a session, show attribution data, raise errors on purpose, send events
// and user properties, and read remote values. The components hold no references to each other;
// what they share is the VorlaAnalytics service. Attribution data is taken from the provider if it
// is already there and otherwise awaited through an event. Events and user properties go to the
// providers chosen by button, a list that is kept here and passed along with each call.
class AnalyticScreenHeader : public Component {
public:
    void OnStart() override {
        // Hides the other three whatever the scene had active, so that exactly one panel is open.
        // Show relies on this, as it hides only m_active.
        for (const auto& panel : {m_attributionButton, m_crashReportingButton, m_remoteConfigButton})
            panel->SetActive(false);
        m_active = m_analyticButton;
        m_active->SetActive(true);
    }
    void OnAnalyticsClicked() { Show(m_analyticButton); }
    void OnAttributionClicked() { Show(m_attributionButton); }
    void OnCrashReportingClicked() { Show(m_crashReportingButton); }
    void OnRemoteConfigClicked() { Show(m_remoteConfigButton); }

    Ref<Object> m_analyticButton, m_attributionButton, m_crashReportingButton, m_remoteConfigButton;  // the panels
    FIELDS_AFTER(Component, m_analyticButton, m_attributionButton, m_crashReportingButton, m_remoteConfigButton)
    METHODS(OnAnalyticsClicked, OnAttributionClicked, OnCrashReportingClicked, OnRemoteConfigClicked)

private:
    void Show(const Ref<Object>& panel) {
        // Hiding comes first so that a click on the panel already open leaves it open. The other
        // way round, it would be shown and then hidden.
        m_active->SetActive(false);
        panel->SetActive(true);
        m_active = panel;
    }
    // Set in OnStart. Show uses it without a test, so no click may be handled before then.
    Ref<Object> m_active;
};

class Analytics : public Component {
public:
    void OnWake() override {
        LogInfo("Analytics scene awake");
        StartAnalytics();
    }
    void StartAnalytics() {
        VorlaAnalytics::SetUserID("QNTestUser");
        VorlaAnalytics::StartSession();
    }
    FIELDS_AFTER(Component)
    METHODS(StartAnalytics)
};

// --- Where the player came from

class Attribution : public Component {
public:
    void OnWake() override {
        VorlaAnalytics* analytics = VorlaAnalytics::Get();
        const IAttributionProvider* provider = analytics ? analytics->Attribution() : nullptr;
        // Without the service or a provider nothing is subscribed, and both texts stay as the
        // scene has them.
        if (!provider) return;
        // The data may have come before this component woke, and then the event is already past.
        // So what the provider holds is shown at once, as a success, and only missing data is
        // waited for.
        if (provider->ConversionReceived)
            ShowConversion(true, provider->GetConversionData());
        else
            analytics->OnConversionDataReceived.Add(
                this, [this](bool succeeded, const ValueMap& data) { ShowConversion(succeeded, data); });
        // Tested apart from the conversion: one of the two may be shown at once while the other is
        // still awaited.
        if (provider->AttributionReceived)
            ShowAttribution(true, provider->GetAttributionData());
        else
            analytics->OnAppOpenAttribution.Add(
                this, [this](bool succeeded, const ValueMap& data) { ShowAttribution(succeeded, data); });
    }

    Ref<UIText> m_conversionData, m_attributionData;
    FIELDS_AFTER(Component, m_conversionData, m_attributionData)

private:
    void ShowConversion(bool succeeded, const ValueMap& data) {
        Show(*m_conversionData, "Appsflyer Conversion response successful: ", succeeded, data);
    }
    void ShowAttribution(bool succeeded, const ValueMap& data) {
        Show(*m_attributionData, "Appsflyer attribution response successful: ", succeeded, data);
    }
    // The opening words are taken by value because the rest is appended to them. Each pair gets a
    // line of its own, so a key "source" with the value "mail" gives "source: mail"; an empty map
    // leaves only the first line.
    static void Show(UIText& place, std::string text, bool succeeded, const ValueMap& data) {
        text += Value(succeeded).AsText() + ". Data: \n";
        for (const auto& [key, value] : data) text += key + ": " + value.AsText() + "\n";
        LogInfo(text);
        place.SetText(text);
    }
};

// --- What goes wrong, and whether the makers hear of it

class Crashlytics : public Component {
public:
    void InvalidOperationException() {
        // Reported before the throw, as nothing after it would run. The other methods here keep
        // the same order.
        Report("Invalid Operation triggered from test App");
        throw std::logic_error("Uncaught exception created from UI.");
    }
    void ThreadException() {
        Report("Thread Exception triggered from test App");
        // The temporary jthread joins at the end of this statement, so the method returns only
        // when the thread is done. The throw sits inside Guarded because an exception that leaves
        // a thread's function ends the program through std::terminate.
        std::jthread(
            [] { Guarded("a thread", nullptr, [] { throw std::runtime_error("Exception on a thread :/"); }); });
    }
    void ThrowNonFatalException() {
        Report("Non-fatal triggered from test App");
        // Nothing in this class catches it; whether the program goes on is up to the caller.
        throw std::runtime_error("Test Exception");
    }
    void NullReferenceException() {
        Report("Null Reference triggered from test App");
        // With m_nothing unset, this throw takes the place of using an empty reference, and the
        // line below isn't reached.
        if (!m_nothing) throw std::logic_error("The reference is none");
        m_nothing->SetPosition(Vec3(0));
    }
    void AccessViolation() {
        Report("AccessViolation triggered from test App");
        // Raises the signal itself instead of touching a bad address. Without a handler for
        // SIGSEGV the process ends here, which is why the report goes out first.
        std::raise(SIGSEGV);
    }

    Ref<Object> m_nothing;  // stays so
    FIELDS_AFTER(Component, m_nothing)
    METHODS(InvalidOperationException, ThreadException, ThrowNonFatalException, NullReferenceException, AccessViolation)

private:
    static void Report(const std::string& event) { VorlaAnalytics::Log(event, VorlaAnalytics::Mask{"Crashlytics"}); }
};

// --- Events and user properties, for the services whose keys are green

class LogUserProperty : public Component {
public:
    void OnStart() override {
        for (const std::string& name : VorlaAnalytics::GetActiveProviderNames()) {
            Object& button = Clone(m_providerButton->GetObject(), {.parent = m_providerHolder.Get()});
            button.SetName("provider" + name);
            // Makes the copy visible even if the template it was cloned from is inactive.
            button.SetActive(true);
            UIText* label = button.FindInChildren<UIText>();
            label->SetText(name);
            // Every provider starts switched on, and so green.
            Choose(*label, name, true);
            // The count is taken at the time of the press, which makes the button a toggle: a name
            // missing from the list is switched on, one found there is switched off. The name is
            // captured as a copy, so it outlives the loop.
            button.Find<UIButton>()->m_onClick.Add(
                [this, label, name] { Choose(*label, name, std::ranges::count(m_activeProviders, name) == 0); });
        }
    }

    // Properties alternate between key and value: {"level", 3, "mode", "hard"} gives level = 3 and
    // mode = hard. The test i + 1 < size drops a last key that has no value, so of three entries
    // only the first two are sent.
    void SendAnalyticEvent(const std::string& event, const std::vector<Value>& properties = {}) {
        if (properties.empty()) return VorlaAnalytics::Log(event, m_activeProviders);
        VorlaAnalytics::Parameters parameters;
        for (size_t i = 0; i + 1 < properties.size(); i += 2)
            parameters[properties[i].AsText()] = properties[i + 1].AsText();
        VorlaAnalytics::Log(event, parameters, m_activeProviders);
    }
    void SendTestAnalyticsEvent() { SendAnalyticEvent("TestEvent", {"EventPropertyTest"}); }
    void OnLogEvent() {
        const std::string &event = m_eventName->GetText(), &key = m_eventPropertyKey->GetText(),
                          &value = m_eventPropertyValue->GetText();
        // An event needs a name, but its property is optional: if key or value is empty, the event
        // goes out without it. With both filled in, the toggle decides whether the pair travels as
        // a ValueMap or as Parameters.
        if (event.empty())
            VorlaCore::LogError("Empty event name!");
        else if (key.empty() || value.empty())
            VorlaAnalytics::Log(event, m_activeProviders);
        else if (m_isValueObject->IsOn())
            VorlaAnalytics::Log(event, ValueMap{{key, value}}, m_activeProviders);
        else
            VorlaAnalytics::Log(event, VorlaAnalytics::Parameters{{key, value}}, m_activeProviders);
    }
    // Reaches only the providers that are green at the time of the press, as the events do.
    void LogUserProperties() {
        VorlaAnalytics::LogUserUpdate(
            VorlaAnalytics::Parameters{{m_userPropertyKey->GetText(), m_userPropertyValue->GetText()}},
            m_activeProviders);
    }
    // Unlike the events, the user's ID is set on the service as a whole and takes no account of
    // the chosen providers.
    void SetUserId() { VorlaAnalytics::SetUserID(m_userId->GetText()); }

    Ref<UIInputField> m_eventName, m_eventPropertyKey, m_eventPropertyValue, m_userId, m_userPropertyKey,
        m_userPropertyValue;
    Ref<UIToggle> m_isValueObject;
    Ref<UIButton> m_providerButton;
    Ref<Object> m_providerHolder;
    FIELDS_AFTER(Component, m_eventName, m_eventPropertyKey, m_eventPropertyValue, m_userId, m_userPropertyKey,
                 m_userPropertyValue, m_isValueObject, m_providerButton, m_providerHolder)
    METHODS(SendTestAnalyticsEvent, OnLogEvent, LogUserProperties, SetUserId)

private:
    void Choose(UIText& label, const std::string& name, bool isOn) {
        // Erased in either case, so that a name is never listed twice, even if it is switched on
        // again while already on.
        std::erase(m_activeProviders, name);
        if (isOn) m_activeProviders.push_back(name);
        label.SetColour(isOn ? Colour{0, 1, 0, 1} : Colour{1, 0, 0, 1});
    }
    std::vector<std::string> m_activeProviders;
};

// --- Values from afar

class RemoteConfig : public Component {
public:
    void GetAndLogAttribute() {
        const std::string &name = m_parameterName->GetText(), &fallback = m_defaultValue->GetText();
        if (name.empty()) return LogError("Invalid parameter name.");
        // These are the indexes of the dropdown's options, so its entries must stand in this
        // order: 0 for Integer up to 3 for Bool.
        enum Kind { Integer, Float, Text, Bool };
        switch (m_parameterType->GetValue()) {
            case Integer: {
                const auto number = ParseInt64(fallback);
                // The cast there and back finds numbers that don't fit 32 bits: 3000000000 would
                // turn into -1294967296, which differs, so nothing is asked for. As with any
                // default that can't be parsed, the output then keeps its former text.
                if (number && *number == static_cast<int32_t>(*number))
                    Show(VorlaAnalytics::GetABTestAttributeInt(name, static_cast<int32_t>(*number)));
                break;
            }
            case Float:
                if (const auto number = ParseDouble(fallback))
                    Show(VorlaAnalytics::GetABTestAttributeFloat(name, static_cast<float>(*number)));
                break;
            // Text needs no parsing, so any default is passed on, an empty one too.
            case Text: Show(VorlaAnalytics::GetABTestAttributeString(name, fallback)); break;
            case Bool:
                if (const auto flag = ParseBool(fallback)) Show(VorlaAnalytics::GetABTestAttributeBool(name, *flag));
                break;
            default: break;
        }
    }

    Ref<UIInputField> m_parameterName, m_defaultValue;
    Ref<UIDropdown> m_parameterType;
    Ref<UIText> m_output;
    FIELDS_AFTER(Component, m_parameterName, m_defaultValue, m_parameterType, m_output)
    METHODS(GetAndLogAttribute)

private:
    void Show(const Value& value) { m_output->SetText(value.AsText()); }
};

COMPONENT(AnalyticScreenHeader)
COMPONENT(Analytics)
COMPONENT(Attribution)
COMPONENT(Crashlytics)
COMPONENT(LogUserProperty)
COMPONENT(RemoteConfig)

}  // namespace VorlaPlatform::Testing
