#pragma once

#include <string>

#include "engine/base/Enum.h"

class Campaign;

// What players do with messages.
class CampaignAnalytics {
public:
    static void CampaignOpened(const Campaign* campaign);
    static void CallToActionPressed(const Campaign* campaign);
    static void CampaignRewarded(const Campaign* campaign, const std::string& reward, int amount);
};

// The log of the campaigns. Only warnings and errors are written, and of these
// what VorlaCampaigns::m_logLevel lets through.
class VorlaCampaignsLogging {
public:
    MEMBER_ENUM(LogLevel, Debug, Info, Warning, Error)
    static constexpr const char* kLogPrefix = "[VorlaCampaigns] ";

    static void Log(LogLevel logLevel, const std::string& message);
    static void DebugLog(const std::string& message) { Log(LogLevel::Debug, message); }
    static void InfoLog(const std::string& message) { Log(LogLevel::Info, message); }
    static void WarningLog(const std::string& message) { Log(LogLevel::Warning, message); }
    static void ErrorLog(const std::string& message) { Log(LogLevel::Error, message); }
};

namespace Campaigns {
using CampaignLogging = VorlaCampaignsLogging;
}
