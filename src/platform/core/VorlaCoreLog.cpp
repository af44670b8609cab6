#include "engine/base/Log.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"

// --- Entry points

void VorlaCore::Log(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->Log("Log: ", sOutput);
}

void VorlaCore::LogWarning(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogWarning("LogWarning: ", sOutput);
}

void VorlaCore::LogError(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogError("LogError: ", sOutput);
}

void VorlaCore::LogException(const std::exception& exception, const Channels&) {
    VorlaLog* log = VorlaLog::Get();
    if (log && !log->Providers().IsEmpty())
        log->LogException(exception);
    else
        ::Log(LogKind::Exception, exception.what());  // before the core has set the log up
}
