/*
 * Checks what the engine leaves on disk and how it reports trouble there: files replaced as a
 * whole, device ids, launch arguments and stored credentials. Each test works in a folder of its
 * own that the fixture points the host at, and collects the error lines of the log. Expected
 * failures are then checked by the number and the wording of those lines.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/CredentialStore.h"
#include "engine/device/Device.h"
#include "engine/scene/World.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class DeviceTest : public testing::Test {
protected:
    DeviceTest() {
        // The process id keeps test processes that run side by side out of each other's folders.
        m_folder = testing::TempDir() + "device" + std::to_string(getpid());
        std::filesystem::remove_all(m_folder);
        TheHost().dataFolder = m_folder;
        TheHost().phoneFolder = m_folder + "/phone";
        SetLogConsole(false);
    }
    ~DeviceTest() override {
        std::filesystem::remove_all(m_folder);
        SetLogConsole(true);
    }

    std::string m_folder;
    std::vector<std::string> m_errors;
    // Declared after m_errors, so it is destroyed first and can't write to a list that is gone.
    LogListener m_listener{[this](const LogLine& line) {
        if (line.kind == LogKind::Error) m_errors.push_back(line.text);
    }};
};

// A disk with room for that many bytes, for as long as this lives.
class SmallDisk {
public:
    explicit SmallDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &m_old);
        // Writing past the limit raises SIGXFSZ, which ends the process by default. Once ignored,
        // the write fails with EFBIG instead, the "File too large" expected in the log.
        m_oldHandler = std::signal(SIGXFSZ, SIG_IGN);
        // Only the soft limit goes down. Keeping the hard one lets the destructor raise it again
        // without special rights.
        const rlimit limit{bytes, m_old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~SmallDisk() {
        setrlimit(RLIMIT_FSIZE, &m_old);
        std::signal(SIGXFSZ, m_oldHandler);
    }

private:
    rlimit m_old{};
    void (*m_oldHandler)(int);
};

TEST_F(DeviceTest, AFullDiskLeavesTheOldFileAndAnErrorInTheLog) {
    const std::string file = m_folder + "/save.dat";
    EXPECT_TRUE(WriteFile(file, "old"));
    {
        // 4096 bytes hold less than half of the 10,000 to be written, so the write breaks off
        // midway. The limit covers the whole process, hence the narrow scope.
        const SmallDisk disk(4096);
        EXPECT_FALSE(WriteFile(file, std::string(10'000, 'x')));
    }
    EXPECT_EQ(ReadFile(file), "old");
    // No half-written file may stay beside the old one.
    EXPECT_FALSE(std::filesystem::exists(file + ".new"));
    EXPECT_THAT(m_errors, ElementsAre(HasSubstr("save.dat' can't be written: File too large")));
}

TEST_F(DeviceTest, AVanishedFolderIsMadeAgainAndAnImpossibleOneIsAnError) {
    WriteFile(m_folder + "/a/save.dat", "1");
    std::filesystem::remove_all(m_folder);
    EXPECT_TRUE(WriteFile(m_folder + "/a/save.dat", "2"));
    std::filesystem::remove_all(m_folder);
    // With a plain file at this path, no folder can be made there. Only that case logs an error;
    // making the vanished folder again counts as success.
    WriteFile(m_folder, "somebody put a file where the folder was");
    EXPECT_FALSE(WriteFile(m_folder + "/a/save.dat", "3"));
    EXPECT_EQ(m_errors.size(), 1u);
}

TEST_F(DeviceTest, TheHostHasIdsMadeOnceAndHiddenFromTrackers) {
    World world;
    auto& device = world.Service<Device>();
    const std::string id = device.AdvertisingId();
    // 32 hex digits and 4 hyphens, the usual form of a UUID.
    EXPECT_EQ(id.size(), 36u);
    EXPECT_EQ(device.AdvertisingId(), id);
    EXPECT_NE(device.AppSetId(), id);
    device.m_isTrackingLimited = true;
    EXPECT_EQ(device.AdvertisingId(), "00000000-0000-0000-0000-000000000000");
    EXPECT_EQ(TheHost().androidId.size(), 16u);

    SetLaunchArguments({"-reset", "--host=editor"});
    EXPECT_EQ(TheHost().kind, HostKind::Editor);
    // An empty list takes the editor setting back, so nothing is left over for later tests.
    SetLaunchArguments({});
    EXPECT_EQ(TheHost().kind, HostKind::Device);
}

TEST_F(DeviceTest, CredentialsAreForTheirOwnerOnly) {
    EXPECT_TRUE(CredentialStore::Set("AppleAuthToken", "secret"));
    EXPECT_EQ(CredentialStore::Get("AppleAuthToken"), "secret");
    struct stat file {};
    stat((TheHost().phoneFolder + "/credentials.json").c_str(), &file);
    // Reading and writing for the owner, nothing for group and others.
    EXPECT_EQ(file.st_mode & 0777, 0600u);
    CredentialStore::Set("AppleAuthToken", "");
    EXPECT_EQ(CredentialStore::Get("AppleAuthToken"), "");
    // The file is no valid JSON. The one error about it must not quote the contents, as they could
    // end up in a log that others read.
    WriteFile(TheHost().phoneFolder + "/credentials.json", "{\"a\": secret");
    EXPECT_EQ(CredentialStore::Get("a"), "");
    EXPECT_THAT(m_errors, ElementsAre(testing::Not(HasSubstr("secret"))));
}

}  // namespace
