/*
 * Reads and replaces whole files, and runs slow writes on a background thread. Work from
 * WriteLater goes through one queue in order, and ReadFile first waits until no job for its path
 * is left there. WriteFile writes a neighbour file in full, flushes it and renames it over the
 * target. WriteTogether builds on that: it writes all new contents, then a mark that lists them,
 * then renames them into place, and FinishTogether repeats the renames from a mark that was left
 * behind.
 */
#include "engine/base/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <condition_variable>
#include <cstring>
#include <deque>
#include <filesystem>
#include <mutex>
#include <sstream>
#include <thread>

#include "engine/base/Guard.h"

namespace {

// The queue also tells whether a thread is at work: it is non-empty as long as one has jobs to
// run, so Add and Run change it only under m_mutex.
class Writer {
public:
    void Add(const std::string& path, std::function<void()> work) {
        const std::lock_guard lock(m_mutex);
        m_queue.push_back({path, std::move(work)});
        // Size 1 after the push means the queue was empty and nobody is working on it. With 2 or
        // more, the running thread gets to the new job by itself.
        if (m_queue.size() == 1) std::thread([this] { Run(); }).detach();
    }
    void Finish() {
        std::unique_lock lock(m_mutex);
        m_isDone.wait(lock, [this] { return m_queue.empty(); });
    }
    // Compares paths as text, so "a/b" and "./a/b" count as different. A job must not wait for its
    // own path, since it stays queued until it returns.
    void FinishPath(const std::string& path) {
        std::unique_lock lock(m_mutex);
        m_isDone.wait(lock, [&] { return std::ranges::find(m_queue, path, &Job::path) == m_queue.end(); });
    }

private:
    struct Job {
        std::string path;
        std::function<void()> work;
    };

    // Lives as long as there is work. A job stays in the queue until it is done.
    void Run() {
        std::unique_lock lock(m_mutex);
        while (!m_queue.empty()) {
            // The reference stays good without the lock: push_back on a deque moves no elements,
            // and only this thread pops.
            const Job& job = m_queue.front();
            lock.unlock();
            Guarded([&] { return "writing '" + job.path + "'"; }, nullptr, job.work);
            lock.lock();
            m_queue.pop_front();
            m_isDone.notify_all();
        }
    }

    std::mutex m_mutex;
    std::condition_variable m_isDone;
    std::deque<Job> m_queue;
};

Writer& TheWriter() {
    static auto& writer = *new Writer;  // never freed: its thread may outlive all statics
    return writer;
}

// 0, or the error's number.
int WriteAll(const std::string& path, std::string_view content, mode_t mode) {
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, mode);
    if (file < 0) return errno;
    // The mode given to open counts only for a file it creates, and the umask trims it, so it is
    // set again before any content goes in.
    int error = fchmod(file, mode) == 0 ? 0 : errno;  // one left over from a crash may be readable by everybody
    // One write may take only a part; the rest goes round again, as does a call that a signal
    // interrupted.
    while (!content.empty() && !error) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written >= 0)
            content.remove_prefix(static_cast<size_t>(written));
        else if (errno != EINTR)
            error = errno;
    }
    // Without this a power cut may leave the new name on an empty file.
    if (!error && fsync(file) != 0) error = errno;
    // Some disks notice only now that they are full.
    if (close(file) != 0 && !error) error = errno;
    return error;
}

struct Replacement {
    std::string path, beside, old;
};

// Does nothing for those that are in place already.
bool PutInPlace(const std::vector<Replacement>& files) {
    bool isDone = true;
    for (const Replacement& file : files) {
        std::error_code ignored;
        // A missing `beside` means that this file was renamed before, so the same list can be run
        // again after a crash half way.
        if (!std::filesystem::exists(file.beside, ignored)) continue;
        // After a crash between the two renames there is no file at `path`. The next run fails
        // here without harm, `old` keeps its copy, and the second rename completes the work.
        if (!file.old.empty()) std::rename(file.path.c_str(), file.old.c_str());  // there may be none yet
        if (std::rename(file.beside.c_str(), file.path.c_str()) == 0) continue;
        LogError("'" + file.path + "' can't be replaced: " + std::strerror(errno));
        isDone = false;
    }
    return isDone;
}

}  // namespace

void WriteLater(const std::string& path, std::function<void()> work) { TheWriter().Add(path, std::move(work)); }
void FinishWriting() { TheWriter().Finish(); }

std::optional<std::string> ReadFile(const std::string& path) {
    TheWriter().FinishPath(path);
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) {
        if (errno != ENOENT) LogError("'" + path + "' can't be read: " + std::strerror(errno));
        return std::nullopt;
    }
    std::string content;
    char block[65536];
    ssize_t count = 0;
    while ((count = read(file, block, sizeof block)) > 0 || (count < 0 && errno == EINTR)) {
        if (count > 0) content.append(block, static_cast<size_t>(count));
    }
    const int error = count < 0 ? errno : 0;
    close(file);
    if (!error) return content;
    LogError("'" + path + "' can't be read: " + std::strerror(error));
    return std::nullopt;
}

bool WriteFile(const std::string& path, std::string_view content, FileAccess access) {
    std::error_code noFolder, ignored;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), noFolder);
    const std::string beside = path + ".new";
    int error = WriteAll(beside, content, access == FileAccess::OwnerOnly ? 0600 : 0644);
    // A folder that couldn't be made is reported only if opening the file then fails for lack of
    // it, as the cause behind that error.
    if (error == ENOENT && noFolder) error = noFolder.value();
    if (!error && std::rename(beside.c_str(), path.c_str()) != 0) error = errno;
    if (!error) return true;
    std::filesystem::remove(beside, ignored);
    LogError("'" + path + "' can't be written: " + std::strerror(error));
    return false;
}

bool WriteTogether(const std::string& mark, const std::vector<NewFile>& files) {
    std::string lines;
    std::vector<Replacement> replacements;
    for (const NewFile& file : files) {
        // The default ending differs from the ".new" of WriteFile: "a" is written as "a.next.new",
        // becomes "a.next", and only PutInPlace makes it "a".
        const Replacement& made =
            replacements.emplace_back(file.path, file.beside.empty() ? file.path + ".next" : file.beside, file.old);
        if (!WriteFile(made.beside, file.content, file.access)) return false;
        // Three lines for each file, the third empty without an `old`. FinishTogether reads them
        // back in threes, so paths can't contain line breaks.
        lines += made.path + "\n" + made.beside + "\n" + made.old + "\n";
    }
    // The mark is the turning point. Until it is in place the old files are untouched; from then
    // on the renames can be completed from it, so it stays if one of them fails.
    if (!WriteFile(mark, lines) || !PutInPlace(replacements)) return false;
    std::error_code ignored;
    std::filesystem::remove(mark, ignored);
    return true;
}

void FinishTogether(const std::string& mark) {
    FinishWriting();
    std::error_code ignored;
    if (!std::filesystem::exists(mark, ignored)) return;
    std::istringstream lines(ReadFile(mark).value_or(""));
    std::vector<Replacement> files;
    Replacement file;
    while (std::getline(lines, file.path) && std::getline(lines, file.beside) && std::getline(lines, file.old)) {
        files.push_back(file);
    }
    if (PutInPlace(files)) std::filesystem::remove(mark, ignored);
}
