#include "phone/CrashReports.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>

#include "engine/base/Files.h"
#include "engine/base/Text.h"
#include "engine/device/HostInfo.h"
#include "phone/Phone.h"

namespace {

// While the program crashes, no memory can be asked for: all that a report needs lies ready here.
template <size_t N>
struct Plain {
    char bytes[N];
    size_t size = 0;
    void Set(std::string_view text) {
        size = std::min(text.size(), N);
        std::memcpy(bytes, text.data(), size);
    }
    // What no longer fits pushes out the older half.
    void Add(std::string_view text) {
        text = text.substr(0, N / 4);
        if (size + text.size() > N) {
            const char* half = std::find(bytes + size / 2, bytes + size, '\n');
            const char* from = half == bytes + size ? half : half + 1;
            size = static_cast<size_t>(bytes + size - from);
            std::memmove(bytes, from, size);
        }
        std::memcpy(bytes + size, text.data(), text.size());
        size += text.size();
    }
};

constexpr int k_signals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

Plain<4096> g_file;
Plain<16384> g_facts;  // the player and the keys
Plain<65536> g_lines;
struct sigaction g_before[std::size(k_signals)];

void LeaveReport(int signal, siginfo_t* info, void*) {
    const int file = open(g_file.bytes, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    char head[] = "signal 00\n";
    head[7] = static_cast<char>('0' + signal / 10);
    head[8] = static_cast<char>('0' + signal % 10);
    bool isWritten = file >= 0 && write(file, head, sizeof head - 1) > 0;
    isWritten = isWritten && write(file, g_facts.bytes, g_facts.size) >= 0;
    isWritten = isWritten && write(file, g_lines.bytes, g_lines.size) >= 0;
    if (isWritten) close(file);
    // Whoever would have handled it does so now: a fault comes again by itself, what was sent must be sent again.
    for (size_t i = 0; i < std::size(k_signals); ++i) sigaction(k_signals[i], &g_before[i], nullptr);
    if (info->si_code <= 0) raise(signal);
}

class SimulatedCrashReports final : public CrashReports {
public:
    explicit SimulatedCrashReports(Phone& phone) : m_phone(phone) {
        g_lines.size = g_facts.size = 0;  // of an earlier phone in this program
    }
    ~SimulatedCrashReports() override {
        if (!m_isWatching) return;
        for (size_t i = 0; i < std::size(k_signals); ++i) sigaction(k_signals[i], &g_before[i], nullptr);
    }

    void Log(const std::string& line) override {
        Watch();
        const std::lock_guard lock(m_mutex);
        g_lines.Add(line + "\n");
    }
    void RecordException(const std::string& message) override {
        Log("Exception: " + message);
        m_phone.Log("CrashReports", {{"exception", message}});
    }
    void SetCustomKey(const std::string& key, const std::string& value) override {
        Watch();
        const std::lock_guard lock(m_mutex);
        m_keys[key] = value;
        ShowFacts();
    }
    void SetUserId(const std::string& id) override {
        Watch();
        const std::lock_guard lock(m_mutex);
        m_user = id;
        ShowFacts();
    }

private:
    void ShowFacts() {
        std::string text = "user " + m_user + "\n";
        for (const auto& [key, value] : m_keys) text += key + " = " + value + "\n";
        g_facts.Set(text);
    }

    // From the first word on. An earlier run's report is handed over then. What goes wrong with the files is
    // logged, and those lines come back here: nobody may hold the lock meanwhile.
    void Watch() {
        if (m_isWatching.exchange(true)) return;
        const std::string file = TheHost().phoneFolder + "/crash-report.txt";
        std::error_code ignored;
        std::filesystem::create_directories(TheHost().phoneFolder, ignored);
        if (const auto report = ReadFile(file)) m_phone.Log("CrashReports", {{"crash", *report}});
        std::filesystem::remove(file, ignored);  // also one that can't be read, or no other could be left
        const std::lock_guard lock(m_mutex);
        g_file.Set(file + '\0');
        struct sigaction action {};
        action.sa_sigaction = &LeaveReport;
        action.sa_flags = SA_SIGINFO;
        for (size_t i = 0; i < std::size(k_signals); ++i) sigaction(k_signals[i], &action, &g_before[i]);
    }

    Phone& m_phone;
    std::mutex m_mutex;
    std::atomic<bool> m_isWatching = false;
    std::string m_user;
    std::map<std::string, std::string> m_keys;
};

PHONE_SERVICE(CrashReports, SimulatedCrashReports)

}  // namespace
