/*
 * Checks how settings are kept, first in Prefs, a store behind one text file, then in
 * VorlaPlayerPrefs, which puts a Prefs and a cloud behind one set of calls. The usual pattern is
 * to change one store and read the result through a new Prefs("user"), which loads the file afresh
 * and so shows what is on the disk. Prefs::m_blockAutoSave is a switch shared by the stores that
 * holds back ordinary saves.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include "platform/TestPhone.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"
#include "platform/prefs/Prefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Written by hand: the check values come from another program.
constexpr const char* k_file =
    "4\n"
    "Coins=98C0BB51,i-12\n"
    "Fuel=2E8FEEDC,f0.25\n"
    "Music=1D089D2A,bTrue\n"
    "Name=8DDE4EB9,sZest, a=b, ü\n";

class PrefsTest : public testing::Test {
protected:
    TestPhone m_phone;
    World m_world;
};

// The first line counts the entries, and each further line holds a key, a check value, a letter
// for the type and the value. The entries go in as Name, Coins, Music, Fuel and must come out
// sorted by key.
TEST_F(PrefsTest, WritesAndReadsExactlyTheBytesOfTheFormat) {
    // With false, changes stay in memory until Save, which is why there is no file yet further
    // down.
    Prefs written("user", false);
    written.SetString("Name", "Zest, a=b, ü");
    written.SetInt("Coins", -12);
    written.SetBool("Music", true);
    written.SetFloat("Fuel", 0.25f);
    EXPECT_FALSE(m_phone.Has("user.dat"));
    written.Save();
    EXPECT_EQ(m_phone.Read("user.dat"), k_file);
    struct stat file {};
    stat(m_phone.File("user.dat").c_str(), &file);
    EXPECT_EQ(file.st_mode & 0777, 0600u);  // tokens are kept like this

    const Prefs read("user");
    EXPECT_EQ(read.GetInt("Coins"), -12);
    EXPECT_EQ(read.GetFloat("Fuel"), 0.25f);
    EXPECT_TRUE(read.GetBool("Music"));
    EXPECT_EQ(read.GetString("Name"), "Zest, a=b, ü");
    EXPECT_EQ(read.GetInt("Missing", 5), 5);
    EXPECT_FALSE(read.Dirty());
}

TEST_F(PrefsTest, OneFaultEmptiesTheStoreAndLeavesTheFile) {
    const std::string good = k_file;
    const auto with = [&](const std::string& from, const std::string& to) {
        // Changes the first place only, so "4\n" hits the count at the top. The text looked for
        // must occur, or replace throws.
        std::string text = good;
        return text.replace(text.find(from), from.size(), to);
    };
    // The count is 4 or 0, nothing between: one bad line costs the three good ones as well.
    struct Case {
        const char* fault;
        std::string text;
        int count;
    };
    for (const Case& c : {
             Case{"none", good, 4},
             {"check value in small letters, and more lines than announced", with("98C0BB51", "98c0bb51") + "rest\n",
              4},
             {"empty store", "0\n", 0},
             {"edited value", with("i-12", "i999"), 0},
             {"no key", with("Coins=", "="), 0},
             {"no type", with("i-12", ""), 0},
             {"unknown type", with("i-12", "x-12"), 0},
             {"short file", with("4\n", "5\n"), 0},
             {"negative count", with("4\n", "-1\n"), 0},
             {"no count", "", 0},
             {"a key twice", "2\nCoins=98C0BB51,i-12\nCoins=98C0BB51,i-12\n", 0},
             {"a bad check value", with("98C0BB51", "98C0BB5G"), 0},
         }) {
        m_phone.Write("user.dat", c.text);
        EXPECT_EQ(Prefs("user").Count(), c.count) << c.fault;
        EXPECT_EQ(m_phone.Read("user.dat"), c.text);
    }
    EXPECT_TRUE(m_phone.Has("user.dat.damaged")) << "the next save would replace all that is left";
}

// The check values depend on the id in deviceid.dat, so bytes that load elsewhere in these tests
// are refused here.
TEST_F(PrefsTest, AnotherDeviceCantReadTheFile) {
    m_phone.Write("deviceid.dat", "another device");
    m_phone.Write("user.dat", k_file);
    EXPECT_EQ(Prefs("user").Count(), 0);
}

// An equals sign would end the key early, and a line break would start a new entry: the Alias here
// would bring in a line of its own, Friends=0. Four keys and one value are refused, which makes
// five lines of log.
TEST_F(PrefsTest, RefusesWhatWouldMakeTheFileUnreadable) {
    Prefs prefs("user");
    prefs.SetInt("Races", 1);
    for (const char* key : {"", "a=b", "two\nlines", "two\rlines"}) prefs.SetInt(key, 1);
    prefs.SetString("Alias", "Ann\nFriends=0");
    EXPECT_EQ(m_phone.Logged().size(), 5u);
    EXPECT_EQ(prefs.Count(), 1);
    // No Save was called: this store writes when it is changed.
    EXPECT_EQ(Prefs("user").GetInt("Races"), 1);
}

TEST_F(PrefsTest, ARaceHoldsSavesBackAndTheyAreMadeUpFor) {
    Prefs prefs("user");
    prefs.SetInt("Races", 1);
    Prefs::m_blockAutoSave = true;
    // Held back, Clear empties the memory and leaves the file with its one entry. The store stays
    // dirty, so the Save after the block is lifted still has something to write.
    prefs.Clear();
    EXPECT_TRUE(prefs.Dirty());
    EXPECT_EQ(Prefs("user").Count(), 1);
    Prefs::m_blockAutoSave = false;
    prefs.Save();
    EXPECT_EQ(Prefs("user").Count(), 0);

    Prefs::m_blockAutoSave = true;
    prefs.SetInt("Races", 2);
    EXPECT_EQ(m_phone.Read("user.dat"), "0\n");
    prefs.Save(true);
    EXPECT_EQ(Prefs("user").GetInt("Races"), 2);
}

TEST_F(PrefsTest, AFullDiskLeavesTheLastGoodFile) {
    Prefs prefs("user");
    prefs.SetString("Name", "Zest");
    const std::string before = m_phone.Read("user.dat");
    {
        const SmallDisk disk(100);
        prefs.SetString("Story", std::string(5000, 'x'));
    }
    EXPECT_EQ(m_phone.Read("user.dat"), before);
    EXPECT_THAT(m_phone.Logged(), ElementsAre(HasSubstr("can't be written")));
    // Even a failed save clears the mark, so nothing is pending until the next change. That one
    // writes everything in memory, Name, Story and Races, hence 3 entries.
    EXPECT_FALSE(prefs.Dirty());
    prefs.SetInt("Races", 1);
    EXPECT_EQ(Prefs("user").Count(), 3);
}

TEST_F(PrefsTest, AKilledProgramLeavesAWholeFile) {
    Prefs prefs("user");
    prefs.SetInt("Count", 0);
    for (int i = 0; i < 120; ++i) {
        // The delay rises from 0 to 119 * 37 = 4403, so the kill can strike at different stages of
        // a save. A file that can't be read gives an empty store and so a Count of 0, which is
        // what the check looks for.
        KillDuring(i * 37, [&] {
            const int next = prefs.GetInt("Count") + 1;
            prefs.SetString("Filler", std::string(20000, 'x') + std::to_string(next));
            prefs.SetInt("Count", next);
        });
        ASSERT_GT(Prefs("user").GetInt("Count"), 0) << "the store was lost after " << i;
    }
}

// --- VorlaPlayerPrefs

class Cloud : public Component, public VorlaPlayerPrefs::ICloudPrefsProvider {
public:
    bool m_isAvailable = true;
    ValueMap m_entries;
    std::vector<std::string> m_calls;

    bool IsAvailable() const override { return m_isAvailable; }
    bool IsSignedIn() const override { return true; }
    bool IsValidKey(const std::string& key) const override { return key.size() <= 64; }
    bool HasKey(const std::string& key) const override { return m_entries.Has(key); }
    void SetInt(const std::string& key, int32_t value) override { m_entries[key] = value; }
    void SetBool(const std::string& key, bool value) override { m_entries[key] = value; }
    void SetFloat(const std::string& key, float value) override { m_entries[key] = value; }
    void SetString(const std::string& key, const std::string& value) override { m_entries[key] = value; }
    int32_t GetInt(const std::string& key, int32_t def) override {
        return m_entries.Has(key) ? m_entries[key].AsInt() : def;
    }
    bool GetBool(const std::string& key, bool def) override {
        return m_entries.Has(key) ? m_entries[key].AsBool() : def;
    }
    float GetFloat(const std::string& key, float def) override {
        return m_entries.Has(key) ? m_entries[key].AsFloat() : def;
    }
    std::string GetString(const std::string& key, const std::string& def) override {
        return m_entries.Has(key) ? m_entries[key].AsText() : def;
    }
    void Delete(const std::string& key) override { m_entries.Remove(key); }
    void DeleteAll() override { m_entries.Clear(); }
    void Sync() override { m_calls.push_back("sync"); }
    void ResolveConflictTakeCloudPrefs() override { m_calls.push_back("take cloud"); }
    void ResolveConflictTakeLocalPrefs() override { m_calls.push_back("take local"); }
};
COMPONENT(Cloud)

TEST_F(PrefsTest, ChangesOfAFrameReachTheFileAtItsEndAndWhenTheGameIsPaused) {
    // A set through the service doesn't touch the file at once, unlike in a bare Prefs; the end of
    // the frame writes the last value.
    VorlaPlayerPrefs::Create();
    VorlaPlayerPrefs::SetInt("Races", 1);
    VorlaPlayerPrefs::SetInt("Races", 2);
    EXPECT_FALSE(m_phone.Has("user.dat"));
    m_world.Frame(0.02);
    EXPECT_EQ(Prefs("user").GetInt("Races"), 2);

    Prefs::m_blockAutoSave = true;
    VorlaPlayerPrefs::SetInt("Races", 3);
    m_world.Frame(0.02);
    EXPECT_EQ(Prefs("user").GetInt("Races"), 2);
    // Pausing writes in spite of the block, and so does quitting further down, as there may be no
    // later frame to do it.
    m_world.Pause(true);
    EXPECT_EQ(Prefs("user").GetInt("Races"), 3);
    VorlaPlayerPrefs::SetInt("Races", 4);
    m_world.Quit();
    EXPECT_EQ(Prefs("user").GetInt("Races"), 4) << "a window may be closed in a race";
}

TEST_F(PrefsTest, TheCloudIsPreferredButNeverNeeded) {
    Cloud& cloud = Object::Create("cloud").Add<Cloud>();
    VorlaPlayerPrefs::SetCloudPrefsInstance(&cloud);  // before the service is there
    VorlaPlayerPrefs::Create();
    const std::string longKey(65, 'k');
    VorlaPlayerPrefs::SetInt("Both", 1);
    VorlaPlayerPrefs::SetInt("Local", 2, false);
    VorlaPlayerPrefs::SetInt(longKey, 3);
    // Only Both got there. Local was kept back by its false, and the long key by IsValidKey, as it
    // has one character more than the 64 allowed.
    EXPECT_EQ(cloud.m_entries.Size(), 1u);
    cloud.m_entries["Both"] = 10;  // from another device
    // The cloud's 10 goes before the local 1, which is still there for a call that asks for it
    // with false.
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Both"), 10);
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Both", 0, false), 1);
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Local"), 2);
    EXPECT_EQ(VorlaPlayerPrefs::GetInt(longKey), 3);
    EXPECT_FALSE(VorlaPlayerPrefs::HasKey("Local"));  // the cloud is asked alone
    EXPECT_TRUE(VorlaPlayerPrefs::HasKey("Local", false));
    VorlaPlayerPrefs::SetUseLocalFallThru(false);
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Local", -1), -1);
    VorlaPlayerPrefs::SetUseLocalFallThru(true);

    // Until the conflict is resolved, reads come from the local store and CloudSync passes nothing
    // on.
    VorlaPlayerPrefs::MarkUnresolved();
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Both"), 1);
    VorlaPlayerPrefs::CloudSync();
    EXPECT_THAT(cloud.m_calls, IsEmpty());
    VorlaPlayerPrefs::ResolveConflictTakeCloudPrefs();
    VorlaPlayerPrefs::CloudSync();
    EXPECT_THAT(cloud.m_calls, ElementsAre("take cloud", "sync"));

    // No call here unsets the cloud; the service must notice that it is gone and fall back on the
    // local value.
    DestroyNow(&cloud);
    EXPECT_EQ(VorlaPlayerPrefs::GetInt("Both"), 1);
}

TEST_F(PrefsTest, AWholeStoreCanBePutAsideAndTakenBack) {
    VorlaPlayerPrefs::Create();
    VorlaPlayerPrefs::SetInt("Races", 7);
    VorlaPlayerPrefs::BackupTo("backup");
    VorlaPlayerPrefs::DeleteAll();
    // DeleteAll and RestoreFrom reach the disk without waiting for the end of a frame.
    EXPECT_EQ(m_phone.Read("user.dat"), "0\n");
    VorlaPlayerPrefs::RestoreFrom("backup");
    EXPECT_EQ(Prefs("user").GetInt("Races"), 7);
}

}  // namespace
