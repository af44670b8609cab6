#pragma once

#include <string>

// What led to a crash, for those who must mend it. Each call may come from any thread.
//
// Simulated, a crash leaves crash-report.txt in the phone's folder with the last
// lines, and the next start puts it into log/CrashReports.log, where exceptions
// that the game has survived stand, too.
class CrashReports {
public:
    virtual ~CrashReports() = default;
    virtual void Log(const std::string& line) = 0;
    virtual void RecordException(const std::string& message) = 0;
    virtual void SetCustomKey(const std::string& key, const std::string& value) = 0;
    virtual void SetUserId(const std::string& id) = 0;
};
