/*
 * Declares a log that spreads lines over interchangeable outputs. ILoggingProvider is the contract
 * the log relies on, LoggingProvider supplies the threshold and neutral defaults, and the three
 * classes derived from it write to the engine, the standard output or a remote service. VorlaLog
 * owns a share in each registered provider and finds it by its class name. Thresholds and the
 * descriptive values live in both places: the log holds the source, and a provider holds the copy
 * it was last given.
 */
#pragma once

#include <memory>
#include <string_view>
#include <unordered_map>

#include "engine/base/OrderedMap.h"
#include "foundation/VorlaSingleton.h"
#include "platform/logging/LogHandler.h"
#include "platform/logging/RemoteLog.h"

// The log of the platform's services, apart from the game's own. It hands each
// line to its providers; what a provider writes is decided by its threshold.
// The core registers the engine's console for errors and exceptions only.

ENUM(LoggingThreshold, Info, Notice, Warning, ErrorException, None,
     Recommended)  // stands for the global one when a provider is registered or updated

class ILoggingProvider {
public:
    virtual ~ILoggingProvider() = default;

    // VorlaLog uses this as the key when registering and looking up, so two classes that return
    // the same text would shut each other out.
    virtual std::string_view GetProviderType() const = 0;  // the class's name: one of a kind is registered
    virtual LoggingThreshold GetLoggingThreshold() const = 0;
    virtual void SetLoggingThreshold(LoggingThreshold loggingThreshold) = 0;
    virtual OptionalText GetAPIToken() const = 0;
    // Called before Initialise, and only if the key given at registration isn't empty.
    virtual void SetApiKey(const std::string& apikey) = 0;
    // Called once by EnableProvider, when the provider has been accepted and set up.
    virtual void Initialise() = 0;
    // An unset text is a valid value here and replaces an earlier one.
    virtual void SetAdditionalData(const OptionalText& platform, const OptionalText& appVersion,
                                   const OptionalText& dataVersion, const OptionalText& userId,
                                   const OptionalText& serverEnvironment) = 0;
    // The reference object may be null; VorlaLog passes null by default.
    virtual void Log(const std::string& logSection, const std::string& logMessage, const Tracked* referenceObject) = 0;
    virtual void LogWarning(const std::string& logSection, const std::string& logMessage,
                            const Tracked* referenceObject) = 0;
    virtual void LogError(const std::string& logSection, const std::string& logMessage,
                          const Tracked* referenceObject) = 0;
    // VorlaLog calls this overload. The one with a section is for callers that hold the provider
    // themselves.
    virtual void LogException(const std::exception& e) = 0;
    virtual void LogException(const std::string& logSection, const std::exception& e) = 0;
    virtual void Shutdown() = 0;
};

// What the providers share.
class LoggingProvider : public ILoggingProvider {
public:
    LoggingThreshold GetLoggingThreshold() const override { return m_localLoggingThreshold; }
    void SetLoggingThreshold(LoggingThreshold loggingThreshold) override { m_localLoggingThreshold = loggingThreshold; }
    // Empty for providers that need no key. SetApiKey ignores its argument for the same reason, so
    // the log can treat them alike.
    OptionalText GetAPIToken() const override { return {}; }
    void SetApiKey(const std::string&) override {}
    void Initialise() override {}
    void SetAdditionalData(const OptionalText& platform, const OptionalText& appVersion,
                           const OptionalText& dataVersion, const OptionalText& userId,
                           const OptionalText& serverEnvironment) override;
    void Shutdown() override {}

protected:
    // These tests rely on the order of the thresholds, from Info up to None, so a new value has to
    // go in at its proper place. Info and Notice act alike here: with either, plain lines are
    // written.
    bool WritesInfo() const { return m_localLoggingThreshold <= LoggingThreshold::Notice; }
    // At Warning this still holds while WritesInfo no longer does; from ErrorException on it fails
    // too.
    bool WritesWarnings() const { return m_localLoggingThreshold <= LoggingThreshold::Warning; }
    // Errors and exceptions share this test and stop only at None.
    bool WritesErrors() const { return m_localLoggingThreshold != LoggingThreshold::None; }

    // Applies until the provider is registered, when EnableProvider overwrites it.
    LoggingThreshold m_localLoggingThreshold = LoggingThreshold::Info;
    // Copies from the last SetAdditionalData, unset before that. Later changes in VorlaLog don't
    // show here until it hands them over again.
    OptionalText m_serverEnvironment, m_platform, m_appVersion, m_dataVersion, m_userId;
};

// The engine's console.
class EngineLogsStrategy : public LoggingProvider {
public:
    std::string_view GetProviderType() const override { return "EngineLogsStrategy"; }
    void Log(const std::string& logSection, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogWarning(const std::string& logSection, const std::string& logMessage,
                    const Tracked* referenceObject) override;
    void LogError(const std::string& logSection, const std::string& logMessage,
                  const Tracked* referenceObject) override;
    void LogException(const std::exception& e) override;
    void LogException(const std::string& logSection, const std::exception& e) override;
};

// The standard output.
class ConsoleStrategy : public LoggingProvider {
public:
    std::string_view GetProviderType() const override { return "ConsoleStrategy"; }
    void Log(const std::string& logSection, const std::string& logMessage, const Tracked* referenceObject) override;
    void LogWarning(const std::string& logSection, const std::string& logMessage,
                    const Tracked* referenceObject) override;
    void LogError(const std::string& logSection, const std::string& logMessage,
                  const Tracked* referenceObject) override;
    void LogException(const std::exception& e) override;
    void LogException(const std::string& logSection, const std::exception& e) override;
};

// The remote log service. Sends every line, whatever its threshold; repeats
// within ten seconds are held back and counted.
class RapidSevenStrategy : public LoggingProvider {
public:
    RapidSevenStrategy();  // the host from the settings
    // Building the provider with a host of one's own bypasses the settings. The port falls back to
    // 10000.
    explicit RapidSevenStrategy(std::string host, int port = RemoteLogConnection::k_port);

    std::string_view GetProviderType() const override { return "RapidSevenStrategy"; }
    OptionalText GetAPIToken() const override { return m_apiKey; }
    // Takes effect with the next line sent, since the key is put in front of each line as it goes
    // out.
    void SetApiKey(const std::string& apikey) override { m_apiKey = apikey; }
    void Initialise() override;
    void SetAdditionalData(const OptionalText& platform, const OptionalText& appVersion,
                           const OptionalText& dataVersion, const OptionalText& userId,
                           const OptionalText& serverEnvironment) override;
    void Log(const std::string& logSection, const std::string& logMessage, const Tracked*) override;
    void LogWarning(const std::string& logSection, const std::string& logMessage, const Tracked*) override;
    void LogError(const std::string& logSection, const std::string& logMessage, const Tracked*) override;
    // Goes through the overload with a section, so exceptions without one pass the same filter and
    // carry a stack as well.
    void LogException(const std::exception& e) override { LogException("", e); }
    void LogException(const std::string& logSection, const std::exception& e) override;
    // Closes the connection but keeps the key, the payload and the repeat counts.
    void Shutdown() override { m_connection.Close(); }

private:
    // What is remembered for one combination of section, type and message.
    struct LogSpamTracker {
        // Starts at 1 to count the line about to be sent; each repeat held back adds one, and
        // sending sets it to 1 again.
        int32_t TimesLogged = 1;
        // Until this time, in UTC, repeats are counted instead of sent.
        DateTime NextSend;
    };
    // The one way out for the four kinds of line, so the connection check and the repeat filter
    // apply to them alike.
    void Send(const std::string& section, const std::string& type, const std::string& message,
              const OptionalText& stack);

    std::string m_apiKey;
    RemoteLogConnection m_connection;
    // Keyed by a hash of section, type and message, not by the texts. Entries stay for the
    // provider's lifetime.
    std::unordered_map<int32_t, LogSpamTracker> m_spamTracker;
    // The fields common to the lines, refilled by SetAdditionalData and copied for each one sent.
    ValueMap m_cachedDefaultLogPayload;
};

// The single entry point to the providers. Register them with EnableProvider, fill in the
// descriptive values, then call SetAdditionalData; lines logged before a provider is registered
// don't reach it.
class VorlaLog : public VorlaSingleton<VorlaLog> {
public:
    using Provider = std::shared_ptr<ILoggingProvider>;

    // The first provider of a class stays.
    void EnableProvider(const Provider& logProvider, LoggingThreshold loggingThreshold, const std::string& apiKey = {});

    // To every provider, or only to the given one, if one of its class is registered.
    void Log(const std::string& section, const std::string& logMessage, const Provider& logProvider = nullptr,
             const Tracked* referenceObject = nullptr);
    void LogWarning(const std::string& section, const std::string& logMessage, const Provider& logProvider = nullptr,
                    const Tracked* referenceObject = nullptr);
    void LogError(const std::string& section, const std::string& logMessage, const Provider& logProvider = nullptr,
                  const Tracked* referenceObject = nullptr);
    // Takes no section, so providers receive the exception without one.
    void LogException(const std::exception& e, const Provider& logProvider = nullptr);

    LoggingThreshold GetGlobalLoggingThreshold() const { return m_globalLoggingThreshold; }
    // Only sets what Recommended will mean from now on; registered providers keep the threshold
    // they have.
    void SetGlobalLoggingThreshold(LoggingThreshold threshold) { m_globalLoggingThreshold = threshold; }
    // Does nothing if no provider of this class is registered. The provider passed in must not be
    // null.
    void UpdateProviderLoggingThreshold(const Provider& logProvider, LoggingThreshold loggingThreshold);
    void UpdateAllProviderLoggingThresholds(LoggingThreshold loggingThreshold);
    // Refers to the live map, so enabling a provider while going through it would change it
    // underfoot.
    const OrderedMap<std::string, Provider>& Providers() const { return m_providerStrategiesDict; }

    // Kept here until SetAdditionalData hands all of them to the providers.
    void SetPlatform(const OptionalText& platform) { m_platform = platform; }
    void SetAppVersion(const OptionalText& appVersion) { m_appVersion = appVersion; }
    void SetDataVersion(const OptionalText& dataVersion) { m_dataVersion = dataVersion; }
    void SetUserId(const OptionalText& userId) { m_userId = userId; }
    void SetServerEnvironment(const OptionalText& serverEnvironment) { m_serverEnvironment = serverEnvironment; }
    // The setters above only store, so call this after the last of them and after the providers
    // are enabled.
    void SetAdditionalData();

    // Shuts the providers down but leaves them in the map.
    void OnDestroy() override;

private:
    // Defined in the .cpp file, which works because only the members there use it.
    template <class F>
    void Tell(const Provider& logProvider, const F& call);

    LoggingThreshold m_globalLoggingThreshold = LoggingThreshold::Info;
    OptionalText m_serverEnvironment, m_platform, m_appVersion, m_dataVersion, m_userId;
    // Keyed by class name, which is what limits it to one provider of a kind.
    OrderedMap<std::string, Provider> m_providerStrategiesDict;
};
