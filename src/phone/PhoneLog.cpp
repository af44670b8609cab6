/*
 * Gathers log lines in memory and has a thread append them to files in batches. Add fills m_lines
 * under the mutex; Write takes them out and hands them to m_writer, waiting for the thread before,
 * so the lines of a service stay in order. m_isHeld, m_nextWrite and m_writer have no lock: apart
 * from Add, the methods belong on one thread.
 */
#include "phone/PhoneLog.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"

namespace {

constexpr double k_pause = 2;                  // s between two writes
constexpr std::uintmax_t k_longest = 4 << 20;  // bytes; a longer one is put aside before the next line

std::string FileOf(const std::string& service) { return TheHost().phoneFolder + "/log/" + service + ".log"; }

void Append(const std::string& file, const std::string& lines) {
    std::error_code ignored;  // opening the file tells
    std::filesystem::create_directories(std::filesystem::path(file).parent_path(), ignored);
    // The size is looked at before a whole batch, and a rename replaces the older ".old".
    if (std::filesystem::exists(file, ignored) && std::filesystem::file_size(file, ignored) > k_longest)
        std::filesystem::rename(file, file + ".old", ignored);
    std::ofstream out(file, std::ios::app | std::ios::binary);
    // Flushed before the check, so that a failed write shows as well as a failed opening.
    out << lines << std::flush;
    if (!out) LogWarning("The phone can't write '" + file + "'");
}

}  // namespace

void PhoneLog::Add(const std::string& service, ValueMap record) {
    ValueMap line{{"time", FormatServerDate(UtcNow())}};
    for (auto& [key, value] : record) line[key] = std::move(value);
    const std::lock_guard lock(m_mutex);
    m_lines[service] += ToJson(line) + "\n";
}

void PhoneLog::Update(double now) {
    if (m_isHeld || now < m_nextWrite) return;
    m_nextWrite = now + k_pause;
    Write();
}

void PhoneLog::Write() {
    if (m_writer.joinable()) m_writer.join();  // that one has been ready for long
    std::map<std::string, std::string> files;
    {
        const std::lock_guard lock(m_mutex);
        for (auto& [service, lines] : std::exchange(m_lines, {})) files[FileOf(service)] = std::move(lines);
    }
    if (files.empty()) return;
    // The thread gets paths and lines of its own, so it touches neither m_lines nor the mutex.
    m_writer = std::jthread([files = std::move(files)] {
        for (const auto& [file, lines] : files) Append(file, lines);
    });
}

std::vector<Value> PhoneLog::Read(const std::string& service) {
    // All that was added must be in the file before it is read; lines put aside in ".old" are not
    // returned.
    Write();
    if (m_writer.joinable()) m_writer.join();
    std::vector<Value> records;
    std::istringstream lines(ReadFile(FileOf(service)).value_or(""));
    for (std::string line; std::getline(lines, line);) records.push_back(ParseJson(line));
    return records;
}
