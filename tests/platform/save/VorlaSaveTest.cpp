/*
 * Tests the player's saved progress, mostly after something has gone wrong. The manager holds one
 * current record; LoadSave puts a new one in its place, chosen between save.dat and the cloud's
 * copy, and SaveLocal raises the version by one, by which the tests tell the copies apart. Coins
 * and paid purchases are kept in user.dat by the settings service, and the two files must belong
 * to the same moment. So some tests damage or remove one file, or kill the program, and then look
 * into both.
 */
#include <gmock/gmock.h>

#include "engine/base/Json.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "platform/save/PaidPurchases.h"
#include "platform/save/VorlaSaveManager.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// As a field the truck is written by number, Tank as 1; as a key of a map it is written by name.
ENUM(TruckType, Micro, Tank, None = 2147483647)

struct Garage : VorlaSave {
    int32_t m_lifts = 1;
    std::map<TruckType, int32_t> m_levels;
    FIELDS_AFTER(VorlaSave, m_lifts, m_levels)
};

struct Progress : VorlaSaveRoot {
    std::map<int32_t, std::string> m_stages;
    TruckType m_truck = TruckType::Micro;
    std::optional<std::string> m_offer;
    DateTime m_expiry = DateTime::From({.year = 2030});
    std::vector<int32_t> m_medals{1};
    Garage m_garage;
    int32_t m_oldScore = 0;
    int32_t m_filler = 0;
    int m_preSaves = 0, m_postLoads = 0;
    // The order here is the order in the file, after the fields of the base. The marks don't keep
    // m_oldScore and m_filler out of save.dat; they act on the dictionary form, where m_truck can
    // also be read under its old name m_vehicle.
    FIELDS_AFTER(VorlaSaveRoot, m_stages, m_truck, m_offer, m_expiry, m_medals, m_garage, m_oldScore, m_filler)
    MARKS({"m_filler", FieldMark::NonSerialized}, {"m_oldScore", FieldMark::Deleted},
          {"m_truck", FieldMark::None, "m_vehicle"})

    void PreSave() override { ++m_preSaves; }
    void PostLoad() override { ++m_postLoads; }
    bool HasProgress() const { return !m_stages.empty(); }
    static bool ConflictCheck(Progress& local, const Progress& server) { return local._version != server._version; }
};

class ProgressManager : public VorlaSaveManagerOf<Progress> {};
COMPONENT(ProgressManager)

class CloudSave : public Component, public VorlaPlayerPrefs::ICloudPrefsProvider {
public:
    std::string m_text;
    int m_syncs = 0;
    bool IsAvailable() const override { return true; }
    bool IsSignedIn() const override { return true; }
    bool IsValidKey(const std::string&) const override { return true; }
    bool HasKey(const std::string&) const override { return false; }
    void SetInt(const std::string&, int32_t) override {}
    void SetBool(const std::string&, bool) override {}
    void SetFloat(const std::string&, float) override {}
    // Only the entry dat is kept, so that other strings sent to the cloud can't replace the save.
    // GetString hands it out whatever key is asked for.
    void SetString(const std::string& key, const std::string& value) override {
        if (key == "dat") m_text = value;
    }
    int32_t GetInt(const std::string&, int32_t def) override { return def; }
    bool GetBool(const std::string&, bool def) override { return def; }
    float GetFloat(const std::string&, float def) override { return def; }
    std::string GetString(const std::string&, const std::string&) override { return m_text; }
    void Delete(const std::string&) override {}
    void DeleteAll() override {}
    void Sync() override { ++m_syncs; }
    void ResolveConflictTakeCloudPrefs() override {}
    void ResolveConflictTakeLocalPrefs() override {}
};
COMPONENT(CloudSave)

constexpr const char* k_save =
    R"({"_version":5,"_force":false,"_resolved":false,"_deviceId":"4032af8d61035123906e58e067140cc5","_paid":"",)"
    R"("m_stages":{"1":"gold","12":"silver"},"m_truck":1,"m_offer":null,"m_expiry":"2030-01-01T00:00:00",)"
    R"("m_medals":[1],"m_garage":{"m_lifts":2,"m_levels":{"Micro":3,"Tank":1}},"m_oldScore":0,"m_filler":0})";

class SaveTest : public testing::Test {
protected:
    SaveTest() : m_manager(VorlaSaveManager::Create<ProgressManager>()) {}
    // The reference is to the manager's current record. Another load puts a new record there, so
    // fetch it again after each load.
    static Progress& Load() {
        VorlaSaveManager::LoadSave("save");
        return *ProgressManager::Current();
    }
    CloudSave& AddCloud(const std::string& text = {}) {
        CloudSave& cloud = Object::Create("cloud").Add<CloudSave>();
        cloud.m_text = text;
        VorlaPlayerPrefs::SetCloudPrefsInstance(&cloud);
        return cloud;
    }
    static uint32_t VersionIn(const std::string& json) {
        return static_cast<uint32_t>(ParseJson(json)["_version"].AsInt64());
    }

    TestPhone m_phone;
    World m_world;
    ProgressManager& m_manager;
};

TEST_F(SaveTest, WritesAndReadsExactlyTheBytesOfTheFormat) {
    Progress& fresh = Load();
    EXPECT_EQ(fresh._version, 0u);
    EXPECT_FALSE(m_phone.Has("save.dat"));
    fresh._version = 4;
    fresh.m_stages = {{1, "gold"}, {12, "silver"}};
    fresh.m_truck = TruckType::Tank;
    fresh.m_garage.m_lifts = 2;
    fresh.m_garage.m_levels = {{TruckType::Micro, 3}, {TruckType::Tank, 1}};
    VorlaSaveManager::SaveLocal();
    EXPECT_EQ(fresh.m_preSaves, 1);
    EXPECT_EQ(m_phone.Read("save.dat"), k_save);
    EXPECT_FALSE(m_phone.Has("save_temp.dat"));

    const Progress& read = Load();
    EXPECT_NE(&read, &fresh);
    EXPECT_EQ(read.m_stages.at(12), "silver");
    EXPECT_EQ(read.m_truck, TruckType::Tank);
    EXPECT_EQ(read.m_garage.m_levels.at(TruckType::Micro), 3);
    EXPECT_EQ(read.m_expiry, DateTime::From({.year = 2030}));
    // This load doesn't call PostLoad; the one in the background, tested below, does.
    EXPECT_EQ(read.m_postLoads, 0);
}

// The version shows that the text was read at all. The null fields and the unnamed m_truck keep
// what the constructor gave them, and the unknown m_newerThing doesn't stop the load.
TEST_F(SaveTest, WhatTheTextLacksOrNullsKeepsItsConstructedValue) {
    m_phone.Write("save.dat",
                  R"({"_version":3,"m_garage":null,"m_stages":null,"m_medals":null,"m_newerThing":{"a":[1]}})");
    const Progress& save = Load();
    EXPECT_EQ(save._version, 3u);
    EXPECT_EQ(save.m_garage.m_lifts, 1);
    EXPECT_THAT(save.m_medals, ElementsAre(1));
    EXPECT_EQ(save.m_truck, TruckType::Micro);
}

// Without the marks of a whole profile, the versions tell.
TEST_F(SaveTest, TheHigherVersionWinsAndWhatCantBeReadIsAbsent) {
    const auto text = [](uint32_t version, const char* medal) {
        return R"({"_version":)" + std::to_string(version) + R"(,"m_stages":{"1":")" + medal + R"("}})";
    };
    struct Case {
        std::string local, cloud, expected;
    };
    CloudSave& cloud = AddCloud();
    // With equal versions the cloud's copy is taken. 4'000'000'000 would turn negative in a signed
    // 32-bit number and lose to 5, so versions must be compared unsigned. A text that can't be
    // read counts as no copy, so even version 1 wins against it.
    for (const Case& c :
         {Case{text(5, "local"), text(7, "cloud"), "cloud"}, Case{text(7, "local"), text(5, "cloud"), "local"},
          Case{text(5, "local"), text(5, "cloud"), "cloud"},
          Case{text(4'000'000'000, "local"), text(5, "cloud"), "local"}, Case{"[1, 2", text(1, "cloud"), "cloud"},
          Case{text(1, "local"), "not a save", "local"}}) {
        m_phone.Write("save.dat", c.local);
        cloud.m_text = c.cloud;
        EXPECT_EQ(Load().m_stages.at(1), c.expected) << c.local << " or " << c.cloud;
    }
    VorlaPlayerPrefs::MarkUnresolved();  // until the player has chosen, this phone's save goes with its preferences
    m_phone.Write("save.dat", text(5, "local"));
    cloud.m_text = text(7, "cloud");
    EXPECT_EQ(Load().m_stages.at(1), "local");
}

// A copy is a version, its own mark and the marks it has come through. The copy whose history
// holds the other's mark is the later one: the cloud's m1 m2 m3 contain m2, so it wins with
// version 5 against 9. If neither knows the other's mark, as with a and b, the choice can't be
// made here and the answer is Ask. With equal marks the version decides, 6 over 5.
TEST(WhichSave, ACopyCountsThatHasHadAllOfTheOther) {
    struct Case {
        const char* name;
        SaveCopy here, cloud;
        SaveChoice expected;
    };
    for (const Case& c :
         {Case{"an old backup, saved often since", {9, "m2", "m1"}, {5, "m4", "m1 m2 m3"}, SaveChoice::Cloud},
          Case{"played on here", {5, "m3", "m1 m2"}, {9, "m2", "m1"}, SaveChoice::Here},
          Case{"played on both", {9, "a", "m1"}, {5, "b", "m1"}, SaveChoice::Ask},
          Case{"only looked at there", {5, "m1", ""}, {6, "m1", ""}, SaveChoice::Cloud},
          Case{"nothing new", {6, "m1", ""}, {6, "m1", ""}, SaveChoice::Same}}) {
        EXPECT_EQ(WhichSave(c.here, c.cloud), c.expected) << c.name;
    }
    EXPECT_EQ(WhichSave(std::nullopt, SaveCopy{}), SaveChoice::Cloud);
    EXPECT_EQ(WhichSave(SaveCopy{}, std::nullopt), SaveChoice::Here);
}

// An entry reads goods|transaction, with an account as an optional third part. What the other copy
// lists and this one was never given becomes owed, whatever the order: T1 T2 T3 against T3 T1
// leaves T2. An entry marked for ben is owed only when the account passed to Hear is ben.
TEST_F(SaveTest, ACopyIsOwedWhatItsAccountHasPaidForAndItWasNeverGiven) {
    struct Case {
        const char *name, *given, *other, *account, *owed;
    };
    for (const Case& c :
         {Case{"bought there", "gems|T1", "gems|T1 gems|T2", "anna", "T2"},
          Case{"bought here", "gems|T1 gems|T2", "gems|T1", "anna", ""},
          Case{"on both, and heard of in another order", "gems|T3 gems|T1", "gems|T1 gems|T2 gems|T3", "anna", "T2"},
          Case{"a friend's", "gems|T1", "gems|T2|ben", "anna", ""},
          Case{"by whom it belongs to now", "gems|T1", "gems|T2|ben", "ben", "T2"},
          Case{"nothing that can be read", "gems|T1", "gems T2 |", "anna", ""}}) {
        Prefs& copy = *VorlaPlayerPrefs::LocalPrefs();
        copy.Clear();
        copy.SetString(PaidPurchases::k_given, c.given);
        copy.SetString(PaidPurchases::k_account, "anna");
        for (int meeting = 0; meeting < 2; ++meeting) PaidPurchases::Hear(copy, c.other, c.account);
        std::string owed;
        for (const PaidPurchases::Purchase& each : PaidPurchases::Owed()) {
            owed += each.transaction;
            // Adding a purchase marks it as given, so hearing of it again below brings no new
            // debt.
            PaidPurchases::Add(each);
        }
        EXPECT_EQ(owed, c.owed) << c.name;
        PaidPurchases::Hear(copy, c.other, c.account);
        EXPECT_TRUE(PaidPurchases::Owed().empty()) << c.name;
    }
}

// The store's list is no proof either way: a purchase missing from it isn't taken back, and one
// that turns up again isn't given anew.
TEST_F(SaveTest, AStoreThatForgetsWhatWasUsedUpTakesAndGivesNothing) {
    VorlaPlayerPrefs::Create();
    PaidPurchases::Add({"T1", "gems"});
    const std::vector<PaidPurchases::Purchase> all{{"T1", "gems"}}, none;
    for (const auto& list : {none, all, none, all}) {
        PaidPurchases::HearOfStore(list);
        EXPECT_TRUE(PaidPurchases::Has("T1"));
        EXPECT_TRUE(PaidPurchases::Owed().empty());
    }
}

TEST_F(SaveTest, AnOrderIsOnTheDiskWithItsGoodsNotWithItsName) {
    VorlaPlayerPrefs::Create();
    PaidPurchases::Add({"T10", "gems"});
    PaidPurchases::Hear(*VorlaPlayerPrefs::LocalPrefs(), "gems|T2", "");
    VorlaPlayerPrefs::LocalPrefs()->Save();
    EXPECT_TRUE(PaidPurchases::IsOnDisk("T10"));
    // T10 begins with T1, so the name must be compared whole, not searched for in the text.
    EXPECT_FALSE(PaidPurchases::IsOnDisk("T1"));
    EXPECT_FALSE(PaidPurchases::IsOnDisk("T2")) << "it is only owed";
}

// What this program can't read has to survive its saves. An unknown word leaves the field as
// constructed, but is written back as long as the field isn't changed; unknown fields and map
// entries are kept beside the known ones, inside the garage too. Tank's 3000000000 is beyond a
// signed 32-bit number and is read as 0.
TEST_F(SaveTest, WordsOfANewerVersionAreSkippedAndCarriedAlong) {
    m_phone.Write("save.dat",
                  R"({"_version":3,"m_stages":{"1":"gold"},"m_truck":"Submarine","m_newerThing":{"a":[1]},)"
                  R"("m_garage":{"m_lifts":4,"m_levels":{"Micro":3,"Submarine":2,"Tank":3000000000},"m_doors":2}})");
    Progress& save = Load();
    EXPECT_EQ(save.m_stages.at(1), "gold");
    EXPECT_EQ(save.m_truck, TruckType::Micro);
    EXPECT_EQ(save.m_garage.m_levels.at(TruckType::Micro), 3);
    EXPECT_EQ(save.m_garage.m_levels.at(TruckType::Tank), 0);
    save.m_garage.m_levels[TruckType::Micro] = 5;
    VorlaSaveManager::SaveLocal();
    const Value written = ParseJson(m_phone.Read("save.dat"));
    EXPECT_EQ(written["m_truck"].AsText(), "Submarine");
    EXPECT_EQ(written["m_newerThing"]["a"][0].AsInt(), 1);
    EXPECT_EQ(written["m_garage"]["m_doors"].AsInt(), 2);
    EXPECT_EQ(written["m_garage"]["m_levels"]["Submarine"].AsInt(), 2);
    EXPECT_EQ(written["m_garage"]["m_levels"]["Micro"].AsInt(), 5);

    save.m_truck = TruckType::Tank;  // chosen since
    VorlaSaveManager::SaveLocal();
    EXPECT_EQ(ParseJson(m_phone.Read("save.dat"))["m_truck"].AsInt(), 1);
}

// LoadSave leaves the twin aside, which would bring progress without the settings that go with it.
// LoadLocal is concerned with the save file alone, so it takes the twin and leaves none behind.
TEST_F(SaveTest, OnlyTheFileAloneIsTakenFromItsTwin) {
    m_phone.Write("save_temp.dat", R"({"_version":9})");
    EXPECT_EQ(Load()._version, 0u) << "its preferences never got ready";
    EXPECT_TRUE(VorlaSaveManager::LoadLocal("save"));
    EXPECT_EQ(ProgressManager::Current()->_version, 9u);
    EXPECT_FALSE(m_phone.Has("save_temp.dat"));
}

// Money stands in one file, and what it buys in the other.
TEST_F(SaveTest, ADamagedFileTakesTheOtherBackWithIt) {
    // One number goes into both files: as coins and a purchase into user.dat, as lifts into
    // save.dat. FinishWriting comes last, so that the files are complete before one is damaged.
    const auto save = [](int count) {
        VorlaPlayerPrefs::SetInt("Coins", count);
        PaidPurchases::Add({"T" + std::to_string(count), "gems"});
        ProgressManager::Current()->m_garage.m_lifts = count;
        VorlaSaveManager::SaveLocal();
        FinishWriting();
    };
    const auto cut = [](const std::string& file) { std::filesystem::resize_file(file, 20); };
    const auto remove = [](const std::string& file) { std::filesystem::remove(file); };
    const auto close = [&](const std::string& file) {  // as good as another user's: it is there, and can't be read
        remove(file);
        std::filesystem::create_directory(file);
    };
    using Damage = std::function<void(const std::string&)>;
    for (const auto& [damaged, damage] : {std::pair<const char*, Damage>("save.dat", cut),
                                          {"user.dat", cut},
                                          {"save.dat", remove},
                                          {"user.dat", remove},
                                          {"user.dat", close}}) {
        for (const char* file : {"save.dat", "user.dat"}) std::filesystem::remove(m_phone.File(file));
        VorlaPlayerPrefs::Create();
        VorlaPlayerPrefs::DeleteAll();
        Load();
        // Three saves leave the third as the current pair of files and the second as the pair to
        // fall back on.
        for (const int count : {1, 2, 3}) save(count);
        damage(m_phone.File(damaged));
        VorlaPlayerPrefs::Destroy();
        m_world.Frame(0.02);
        VorlaPlayerPrefs::Create();
        // Both files go back to 2, also the one that was whole. Its 3 beside the other's 2 would
        // mean coins that don't match the goods bought with them.
        EXPECT_EQ(Load().m_garage.m_lifts, 2) << damaged;
        EXPECT_EQ(VorlaPlayerPrefs::GetInt("Coins"), 2) << damaged;
        // The purchase from the lost third save was paid for, so it isn't forgotten but becomes
        // owed.
        ASSERT_EQ(PaidPurchases::Owed().size(), 1u) << damaged;
        EXPECT_EQ(PaidPurchases::Owed().front().transaction, "T3") << damaged << " was paid for all the same";
        VorlaPlayerPrefs::Destroy();
        m_world.Frame(0.02);
    }
}

TEST_F(SaveTest, KilledInItsVeryFirstSaveAProgramHasBothFilesOrNeither) {
    int saved = 0;
    for (int i = 0; i < 60 || (saved == 0 && i < 600); ++i) {  // a busy machine needs longer for its first save
        // The earlier pair must go as well, or the round would have something to fall back on and
        // wouldn't be a first save.
        for (const char* file : {"save.dat", "user.dat", "save_temp.dat", "user.dat.next", "replacing",
                                 "save_previous.dat", "user_previous.dat"})
            std::filesystem::remove(m_phone.File(file));
        const pid_t child = fork();
        // The child makes one save and then waits to be killed. It must not return, or it would go
        // on running the tests beside its parent.
        if (child == 0) {
            VorlaPlayerPrefs::Create();
            Load().m_garage.m_lifts = 7;
            VorlaPlayerPrefs::SetInt("Coins", 7);
            VorlaSaveManager::SaveLocal();
            FinishWriting();
            while (true) pause();
        }
        usleep(static_cast<useconds_t>(i * 800));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        VorlaPlayerPrefs::Create();
        const bool isSaved = Load().m_garage.m_lifts == 7;
        EXPECT_EQ(VorlaPlayerPrefs::GetInt("Coins"), isSaved ? 7 : 0) << "killed after " << i * 800 << " us";
        VorlaPlayerPrefs::Destroy();
        m_world.Frame(0.02);
        saved += isSaved;
    }
    // Without one completed save the loop would have seen only the case of neither file.
    EXPECT_GT(saved, 0);
}

TEST_F(SaveTest, ADamagedSaveGivesWayToTheOneBefore) {
    Load();
    VorlaSaveManager::SaveLocal();
    VorlaSaveManager::SaveLocal();
    // The first 40 characters are no whole JSON text. The load goes back to the save before,
    // version 1, and the next save counts on from there to 2.
    m_phone.Write("save.dat", m_phone.Read("save.dat").substr(0, 40));
    EXPECT_EQ(Load()._version, 1u);
    VorlaSaveManager::SaveLocal();
    EXPECT_EQ(Load()._version, 2u);
}

TEST_F(SaveTest, AFullDiskLeavesTheLastGoodSave) {
    Progress& save = Load();
    VorlaSaveManager::SaveLocal();
    const std::string before = m_phone.Read("save.dat");
    int complaints = 0;
    VorlaSaveManager::SaveFailed().Add([&] { ++complaints; });
    {
        const SmallDisk disk(200);
        save.m_stages[1] = std::string(5000, 'x');
        for (int i = 0; i < 2; ++i) {
            VorlaSaveManager::SaveLocal();
            FinishWriting();
            m_world.Frame(0.02);
        }
    }
    EXPECT_EQ(complaints, 1) << "the player hears of it at once, and once";
    EXPECT_EQ(m_phone.Read("save.dat"), before);
    // The failed saves left no trace: loading brings back version 1, from which the next save
    // makes 2.
    EXPECT_EQ(Load()._version, 1u);
    m_phone.Logged();
    VorlaSaveManager::SaveLocal();
    EXPECT_EQ(Load()._version, 2u);
}

TEST_F(SaveTest, AKilledProgramLoadsItsLastSaveOrTheOneBefore) {
    Load();
    VorlaSaveManager::SaveLocal();
    uint32_t last = 1;
    for (int i = 0; i < 120; ++i) {
        KillDuring(i * 37, [] {
            ProgressManager::Current()->m_stages[1] = std::string(20000, 'x');
            VorlaSaveManager::SaveLocal();
        });
        const Progress& save = Load();
        // Strictly higher, so a round in which no save came through fails as well. The load above
        // also gives the next round the record it goes on from.
        ASSERT_GT(save._version, last) << "progress was lost after " << i;
        last = save._version;
    }
}

TEST_F(SaveTest, TheCloudGetsACopyOfEverySave) {
    CloudSave& cloud = AddCloud();
    Load();
    VorlaSaveManager::SaveLocal();
    EXPECT_EQ(cloud.m_text, m_phone.Read("save.dat"));
    EXPECT_EQ(cloud.m_syncs, 1);

    ProgressManager::Current()->m_truck = TruckType::Tank;
    const std::string file = m_phone.Read("save.dat");
    // SaveServer goes to the cloud only: the file stays as it was, and the version isn't raised,
    // although the new truck is in the text.
    VorlaSaveManager::SaveServer();
    EXPECT_EQ(m_phone.Read("save.dat"), file);
    EXPECT_EQ(VersionIn(cloud.m_text), 1u);
    EXPECT_THAT(cloud.m_text, HasSubstr(R"("m_truck":1)"));
}

TEST_F(SaveTest, PausingAndTheEndOfTheGameSave) {
    Load();
    // The block holds back the settings' own saves. Pausing must write the progress all the same,
    // and destroying the manager writes it once more, as version 2.
    Prefs::m_blockAutoSave = true;
    m_world.Pause(true);
    EXPECT_EQ(VersionIn(m_phone.Read("save.dat")), 1u);
    DestroyNow(&m_manager.GetObject());
    EXPECT_EQ(VersionIn(m_phone.Read("save.dat")), 2u);
}

TEST_F(SaveTest, AResetTakesTheCloudsCopyOrStartsAnew) {
    Load().m_truck = TruckType::Tank;
    VorlaSaveManager::ResetLocal("save", true);  // no copy: the record stays
    EXPECT_EQ(ProgressManager::Current()->m_truck, TruckType::Tank);
    AddCloud(R"({"_version":4})");
    VorlaSaveManager::ResetLocal("save", true);
    EXPECT_EQ(ProgressManager::Current()->_version, 4u);
    VorlaSaveManager::ResetLocal("save", false);
    EXPECT_EQ(ProgressManager::Current()->_version, 0u);
}

TEST_F(SaveTest, TheLocalFileAloneIsReadInTheBackgroundToo) {
    m_phone.Write("save.dat", k_save);
    std::vector<bool> told;
    VorlaSaveManager::AsyncLoadComplete().Add([&](bool succeeded) { told.push_back(succeeded); });
    EXPECT_TRUE(VorlaSaveManager::LoadLocalAsync("save"));
    EXPECT_FALSE(VorlaSaveManager::LoadLocalAsync("save"));  // one at a time
    // Frames run while the reading goes on. The wait ends with the first answer or after 1000
    // rounds, so a missing answer fails the test and doesn't hang it.
    for (int i = 0; i < 1000 && told.empty(); ++i) {
        usleep(1000);
        m_world.Frame(0.02);
    }
    EXPECT_THAT(told, ElementsAre(true));
    EXPECT_EQ(ProgressManager::Current()->_version, 5u);
    EXPECT_EQ(ProgressManager::Current()->m_postLoads, 1);
    EXPECT_FALSE(VorlaSaveManager::LoadLocal("nobody"));
}

// The second line of an old file, and what servers keep.
TEST_F(SaveTest, TheDictionaryFormKnowsOldNamesAndLeavesOutWhatIsMarked) {
    // The JSON stands on the second line, below one that isn't JSON. The old name m_vehicle fills
    // m_truck, and the marked m_oldScore and m_filler are still read.
    m_phone.Write("save.dat",
                  "old\n"
                  R"({"m_vehicle":1,"m_oldScore":7,"m_filler":8,"m_garage":{"m_lifts":4}})"
                  "\n");
    ASSERT_TRUE(VorlaSaveManager::LoadLocal("save"));
    const Progress& save = *ProgressManager::Current();
    EXPECT_EQ(save.m_truck, TruckType::Tank);
    EXPECT_EQ(save.m_oldScore, 7);
    EXPECT_EQ(save.m_filler, 8);
    EXPECT_EQ(save.m_garage.m_lifts, 4);

    ValueMap map;
    // On the way out the marked fields are missing and m_truck has its present name. The fields of
    // VorlaSaveRoot are missing too, while an m_offer without a value is written as null.
    SerializeToDictionary(map, save, *CacheTypeData(RecordTypeOf<Progress>()));
    EXPECT_EQ(ToJson(map), R"({"m_stages":{},"m_truck":1,"m_offer":null,"m_expiry":"2030-01-01T00:00:00",)"
                           R"("m_medals":[1],"m_garage":{"m_lifts":4,"m_levels":{}}})");
}

}  // namespace
