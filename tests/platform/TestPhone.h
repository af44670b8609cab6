#pragma once

#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <utility>
#include <vector>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"

// A phone fresh from the shop, whose player has said that he is grown up: a data
// folder with that answer, and an id that never changes, so that files have
// known bytes. Hears the log and keeps it quiet.
class TestPhone {
public:
    TestPhone() : m_folder(testing::TempDir() + "phone" + std::to_string(getpid())), m_before(TheHost()) {
        std::filesystem::remove_all(m_folder);
        std::filesystem::create_directories(m_folder);
        TheHost().dataFolder = m_folder;
        TheHost().phoneFolder = m_folder + "/phone";
        TheHost().androidId = "0123456789abcdef";
        Write("engine.json", R"({"PlayerAgeGroup": 3})");
        SetLogConsole(false);
    }
    ~TestPhone() {
        FinishWriting();
        TheHost() = m_before;
        std::filesystem::remove_all(m_folder);
        SetLogConsole(true);
    }

    std::string File(const std::string& name) const { return m_folder + "/" + name; }
    std::string Read(const std::string& name) const {
        FinishWriting();
        return ReadFile(File(name)).value_or("(no file)");
    }
    void Write(const std::string& name, std::string_view content) const { WriteFile(File(name), content); }
    bool Has(const std::string& name) const {
        FinishWriting();
        return std::filesystem::exists(File(name));
    }

    // The player's next phone. Only the store knows him, and what he has bought.
    void Replace() const {
        const std::string bought = Read("phone/Store.json");
        std::filesystem::remove_all(m_folder);
        std::filesystem::create_directories(m_folder + "/phone");
        Write("phone/Store.json", bought);
        Write("engine.json", R"({"PlayerAgeGroup": 3})");
    }

    std::vector<std::string> Logged() { return std::exchange(m_logged, {}); }  // since the last call

private:
    std::string m_folder;
    HostInfo m_before;
    std::vector<std::string> m_logged;
    LogListener m_listener{[this](const LogLine& line) { m_logged.push_back(line.text); }};
};

// A disk with room for files of that many bytes, for as long as this lives.
class SmallDisk {
public:
    explicit SmallDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &m_before);
        m_handler = std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{bytes, m_before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SmallDisk() {
        FinishWriting();
        setrlimit(RLIMIT_FSIZE, &m_before);
        std::signal(SIGXFSZ, m_handler);
    }

private:
    rlimit m_before{};
    void (*m_handler)(int);
};

// Does `round` again and again in a process of its own, and kills that in the
// middle of it, so long after the first round was done.
template <class F>
void KillDuring(int microseconds, const F& round) {
    int done[2];
    ASSERT_EQ(pipe(done), 0);
    FinishWriting();  // the new process has none of this one's threads
    const pid_t child = fork();
    if (child == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test that is stopped leaves nobody behind
        round();
        FinishWriting();
        if (write(done[1], "!", 1) != 1) _exit(1);
        while (true) round();
    }
    char sign;
    ssize_t count;
    while ((count = read(done[0], &sign, 1)) < 0 && errno == EINTR) {
    }
    EXPECT_EQ(count, 1);
    usleep(static_cast<useconds_t>(microseconds));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(done[0]);
    close(done[1]);
}
