/*
 * Hands log calls to the registered providers and implements the three ways of writing them. A
 * call enters through VorlaLog, where Tell picks either the given provider or the registered ones,
 * and the provider then decides whether to write. The engine and console providers compare the
 * kind of line with their threshold, while the remote one asks for an open connection and holds
 * back repeats. A provider has to be enabled before lines reach it, and SetAdditionalData passes
 * on only what is stored at the moment it is called.
 */
#include "platform/logging/VorlaLog.h"

#include <cstdio>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/StackTrace.h"
#include "platform/core/AppSettings.h"
#include "platform/logging/StringHash.h"

COMPONENT(VorlaLog)

void LoggingProvider::SetAdditionalData(const OptionalText& platform, const OptionalText& appVersion,
                                        const OptionalText& dataVersion, const OptionalText& userId,
                                        const OptionalText& serverEnvironment) {
    // The five values are replaced together, so one that is unset in this call also clears what an
    // earlier call left.
    m_platform = platform;
    m_appVersion = appVersion;
    m_dataVersion = dataVersion;
    m_userId = userId;
    m_serverEnvironment = serverEnvironment;
}

// --- EngineLogsStrategy

void EngineLogsStrategy::Log(const std::string& logSection, const std::string& logMessage,
                             const Tracked* referenceObject) {
    if (WritesInfo()) LogInfo(FormatColour(logSection, logMessage), referenceObject);
}

void EngineLogsStrategy::LogWarning(const std::string& logSection, const std::string& logMessage,
                                    const Tracked* referenceObject) {
    // The leading :: is needed because the member of the same name hides the engine's free
    // function inside this class.
    if (WritesWarnings()) ::LogWarning(FormatColour(logSection, logMessage), referenceObject);
}

void EngineLogsStrategy::LogError(const std::string& logSection, const std::string& logMessage,
                                  const Tracked* referenceObject) {
    if (WritesErrors()) ::LogError(FormatColour(logSection, logMessage), referenceObject);
}

void EngineLogsStrategy::LogException(const std::exception& e) {
    if (WritesErrors()) ::Log(LogKind::Exception, e.what());
}

// The section is dropped, so both overloads write the same entry.
void EngineLogsStrategy::LogException(const std::string&, const std::exception& e) { LogException(e); }

// --- ConsoleStrategy

namespace {

// Adds the name of the object concerned to the end of the line. A component "Health" on the object
// "Player" gives "ERROR: [Game] message Player (Health)". A null reference fails both casts, as
// does a type that is neither, and then nothing is added.
void Print(const char* kind, const std::string& section, const std::string& message, const Tracked* referenceObject) {
    std::string about;
    if (const auto* object = dynamic_cast<const Object*>(referenceObject)) {
        about = " " + object->Name();
    } else if (const auto* component = dynamic_cast<const Component*>(referenceObject)) {
        about = " " + component->GetObject().Name() + " (" + component->GetType().name + ")";
    }
    std::printf("%s: [%s] %s%s\n", kind, section.c_str(), message.c_str(), about.c_str());
}

}  // namespace

void ConsoleStrategy::Log(const std::string& logSection, const std::string& logMessage,
                          const Tracked* referenceObject) {
    if (WritesInfo()) Print("DEBUG", logSection, logMessage, referenceObject);
}

void ConsoleStrategy::LogWarning(const std::string& logSection, const std::string& logMessage,
                                 const Tracked* referenceObject) {
    if (WritesWarnings()) Print("WARNING", logSection, logMessage, referenceObject);
}

void ConsoleStrategy::LogError(const std::string& logSection, const std::string& logMessage,
                               const Tracked* referenceObject) {
    if (WritesErrors()) Print("ERROR", logSection, logMessage, referenceObject);
}

void ConsoleStrategy::LogException(const std::exception& e) {
    if (WritesErrors()) std::printf("EXCEPTION: %s\nSTACK: %s\n", e.what(), StackTraceText().c_str());
}

void ConsoleStrategy::LogException(const std::string& logSection, const std::exception& e) {
    // Leaving first avoids building the stack text for an exception that won't be written.
    if (!WritesErrors()) return;
    std::printf("EXCEPTION: [%s] %s\nSTACK: [%s] %s\n", logSection.c_str(), e.what(), logSection.c_str(),
                StackTraceText().c_str());
}

// --- RapidSevenStrategy

RapidSevenStrategy::RapidSevenStrategy() : RapidSevenStrategy(AppSettings::Get().m_logHost) {}
RapidSevenStrategy::RapidSevenStrategy(std::string host, int port) : m_connection(std::move(host), port) {}

// The result is ignored because the call is made for its side effect: it gets the connection under
// way before the first line, and lines that come before it is open are dropped in Send.
void RapidSevenStrategy::Initialise() { m_connection.CheckConnection(); }

void RapidSevenStrategy::SetAdditionalData(const OptionalText& platform, const OptionalText& appVersion,
                                           const OptionalText& dataVersion, const OptionalText& userId,
                                           const OptionalText& serverEnvironment) {
    // The base keeps all five values. The payload built below takes four of them, so the data
    // version isn't sent with the lines.
    LoggingProvider::SetAdditionalData(platform, appVersion, dataVersion, userId, serverEnvironment);
    // An unset text becomes an empty Value instead of being skipped, so the key stays in the
    // payload and no older value survives under it.
    const auto orNone = [](const OptionalText& text) { return text ? Value(*text) : Value(); };
    m_cachedDefaultLogPayload["uid"] = orNone(userId);
    m_cachedDefaultLogPayload["appVersion"] = orNone(appVersion);
    m_cachedDefaultLogPayload["platform"] = orNone(platform);
    m_cachedDefaultLogPayload["env"] = orNone(serverEnvironment);
}

void RapidSevenStrategy::Log(const std::string& logSection, const std::string& logMessage, const Tracked*) {
    Send(logSection, "Debug", logMessage, {});
}

void RapidSevenStrategy::LogWarning(const std::string& logSection, const std::string& logMessage, const Tracked*) {
    Send(logSection, "Warning", logMessage, {});
}

void RapidSevenStrategy::LogError(const std::string& logSection, const std::string& logMessage, const Tracked*) {
    Send(logSection, "Error", logMessage, {});
}

void RapidSevenStrategy::LogException(const std::string& logSection, const std::exception& e) {
    // Only exceptions carry a stack. It isn't part of the key in Send, so the same message thrown
    // from two places counts as a repeat.
    Send(logSection, "Exception", e.what(), StackTraceText());
}

void RapidSevenStrategy::Send(const std::string& section, const std::string& type, const std::string& message,
                              const OptionalText& stack) {
    // This comes before the repeat filter on purpose of order: a line lost for want of a
    // connection is neither counted nor starts a ten-second wait.
    if (!m_connection.CheckConnection()) return;
    // Section, type and message have different weights, so the same text as an error and as a
    // warning gets different keys. The sum is done unsigned because it may wrap around, which
    // would be undefined for signed numbers.
    const uint32_t key = static_cast<uint32_t>(StringHash(section)) * 289u +
                         static_cast<uint32_t>(StringHash(type)) * 17u + static_cast<uint32_t>(StringHash(message)) +
                         179172197u;
    // An unknown key gets a fresh tracker here, with its count already at 1.
    LogSpamTracker& tracker = m_spamTracker[static_cast<int32_t>(key)];
    if (tracker.NextSend > UtcNow()) {
        ++tracker.TimesLogged;
        return;
    }

    // Works on a copy, so that the fields of this line, above all an exception's stack, don't turn
    // up in the next one.
    ValueMap payload = m_cachedDefaultLogPayload;
    payload["section"] = section;
    payload["type"] = type;
    payload["log"] = message;
    // The count includes this line. After a first send with 1, three repeats within ten seconds
    // raise the tracker to 4, and the next line let through reports 4. Repeats that no later line
    // follows are never reported.
    payload["num"] = std::to_string(tracker.TimesLogged);
    if (stack) payload["stack"] = *stack;
    // The key stands directly before the JSON with nothing added between them, and the newline
    // ends the entry.
    m_connection.Send(m_apiKey + ToJson(payload) + "\n");
    // Starts the next wait from the time of sending. Held repeats don't move it, so a message that
    // keeps coming still gets through about every ten seconds.
    tracker = {1, UtcNow() + TimeSpan::FromSeconds(10)};
}

// --- VorlaLog

void VorlaLog::EnableProvider(const Provider& logProvider, LoggingThreshold loggingThreshold,
                              const std::string& apiKey) {
    const std::string key(logProvider->GetProviderType());
    // A second provider of the same class is ignored as a whole: its threshold and key are not
    // applied to the first one either.
    if (m_providerStrategiesDict.Has(key)) return;
    m_providerStrategiesDict[key] = logProvider;
    // Recommended is resolved now, once. Changing the global threshold later doesn't reach this
    // provider by itself.
    logProvider->SetLoggingThreshold(loggingThreshold == LoggingThreshold::Recommended ? m_globalLoggingThreshold
                                                                                       : loggingThreshold);
    if (!apiKey.empty()) logProvider->SetApiKey(apiKey);
    // Runs last, so a provider already has its threshold and key when it starts up.
    logProvider->Initialise();
}

// Calls the given provider if its class is registered, and otherwise drops the line rather than
// passing it to the others. The check goes by class name, but the call goes to the given object
// itself. Only without a given provider do the registered ones get it.
template <class F>
void VorlaLog::Tell(const Provider& logProvider, const F& call) {
    if (logProvider) {
        if (m_providerStrategiesDict.Has(logProvider->GetProviderType())) call(*logProvider);
        return;
    }
    for (const auto& [name, provider] : m_providerStrategiesDict) call(*provider);
}

void VorlaLog::Log(const std::string& section, const std::string& logMessage, const Provider& logProvider,
                   const Tracked* referenceObject) {
    // Capturing by reference is enough, as Tell runs the call before it returns and doesn't keep
    // it.
    Tell(logProvider, [&](ILoggingProvider& to) { to.Log(section, logMessage, referenceObject); });
}

void VorlaLog::LogWarning(const std::string& section, const std::string& logMessage, const Provider& logProvider,
                          const Tracked* referenceObject) {
    Tell(logProvider, [&](ILoggingProvider& to) { to.LogWarning(section, logMessage, referenceObject); });
}

void VorlaLog::LogError(const std::string& section, const std::string& logMessage, const Provider& logProvider,
                        const Tracked* referenceObject) {
    Tell(logProvider, [&](ILoggingProvider& to) { to.LogError(section, logMessage, referenceObject); });
}

void VorlaLog::LogException(const std::exception& e, const Provider& logProvider) {
    Tell(logProvider, [&](ILoggingProvider& to) { to.LogException(e); });
}

void VorlaLog::UpdateProviderLoggingThreshold(const Provider& logProvider, LoggingThreshold loggingThreshold) {
    // Changes the registered provider of this class, even if the one passed in is another
    // instance. It must not be null, since its class name is read first.
    Provider* registered = m_providerStrategiesDict.Find(logProvider->GetProviderType());
    if (!registered || loggingThreshold == (*registered)->GetLoggingThreshold()) return;
    (*registered)
        ->SetLoggingThreshold(loggingThreshold == LoggingThreshold::Recommended ? m_globalLoggingThreshold
                                                                                : loggingThreshold);
}

void VorlaLog::UpdateAllProviderLoggingThresholds(LoggingThreshold loggingThreshold) {
    for (const auto& [name, provider] : m_providerStrategiesDict) provider->SetLoggingThreshold(loggingThreshold);
}

// Reaches only the providers registered by now. One enabled later has none of these values until
// this is called again.
void VorlaLog::SetAdditionalData() {
    for (const auto& [name, provider] : m_providerStrategiesDict) {
        provider->SetAdditionalData(m_platform, m_appVersion, m_dataVersion, m_userId, m_serverEnvironment);
    }
}

void VorlaLog::OnDestroy() {
    for (const auto& [name, provider] : m_providerStrategiesDict) provider->Shutdown();
}
