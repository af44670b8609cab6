/*
 * Tests how the cloud store keeps entries between runs and how it settles with a file that others
 * write too. Entries are set in memory, and Synchronise carries them to and from cloud.json; its
 * answer comes in a later frame, first to the caller and then as an event. Each World stands for
 * one run of the game, so a test that needs a second run ends the first world before making the
 * next. Failures are brought about from outside: a full disk, a missing account, a held lock, a
 * broken file or a change made by another phone.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "engine/scene/World.h"
#include "phone/CloudStore.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class CloudTest : public testing::Test {
protected:
    TestPhone m_phone;

    // Asks twice and tells what came back.
    std::vector<std::string> Synchronise(World& world) {
        std::vector<std::string> answers;
        // Makes a callback that notes who was answered and how. It holds a reference to the local
        // list, which is why the event is cleared before this method returns.
        const auto tell = [&](std::string who) {
            return [&answers, who](bool isDone) { answers.push_back(who + (isDone ? " done" : " failed")); };
        };
        auto& cloud = world.Service<Phone>().Get<CloudStore>();
        cloud.m_onSynchronised = tell("event");
        cloud.Synchronise(tell("a"));
        cloud.Synchronise(tell("b"));
        // No answer may come inside the call; the frames below bring them.
        EXPECT_TRUE(answers.empty());
        for (int i = 0; i < 10; ++i) world.Frame(0.02);
        cloud.m_onSynchronised = {};
        return answers;
    }
};

TEST_F(CloudTest, EntriesKeepTheirKindsFromRunToRun) {
    {
        // This world ends with its block, so what the next one finds must come from the file.
        World world;
        auto& cloud = world.Service<Phone>().Get<CloudStore>();
        cloud.SetInt("version", 7);
        cloud.SetInt("Premium", 250);
        cloud.SetFloat("volume", 3);
        cloud.SetBool("seen", true);
        cloud.SetString("dat", "{\"a\": 1}");
        EXPECT_THAT(Synchronise(world), ElementsAre("a done", "event done", "b done", "event done"));
    }
    World world;
    Synchronise(world);
    const ValueMap entries = world.Service<Phone>().Get<CloudStore>().Snapshot();
    EXPECT_EQ(entries.At("version"), Value(int64_t{7}));
    EXPECT_EQ(entries.At("Premium"), Value(250));
    // Set as a whole number, which is where a float could easily come back as an integer.
    EXPECT_EQ(entries.At("volume"), Value(3.0f));
    EXPECT_EQ(entries.At("seen"), Value(true));
    EXPECT_EQ(entries.At("dat"), Value("{\"a\": 1}"));
    EXPECT_EQ(world.Service<Phone>().Get<CloudStore>().GetInt("nothing"), 0);
}

TEST_F(CloudTest, EveryFailureIsAnsweredToo) {
    World world;
    auto& cloud = world.Service<Phone>().Get<CloudStore>();
    cloud.SetInt("Premium", 250);
    {
        // The disk is small until the end of this block, and the entry set before must outlast the
        // failure.
        const SmallDisk disk(10);
        EXPECT_THAT(Synchronise(world), ElementsAre("a failed", "event failed", "b failed", "event failed"));
    }
    cloud.SetAccount(CloudAccount::None);
    EXPECT_EQ(Synchronise(world).front(), "a failed");
    cloud.SetAccount(CloudAccount::Available);
    EXPECT_EQ(Synchronise(world).front(), "a done");  // and nothing was lost meanwhile
    EXPECT_THAT(*ReadFile(TheHost().phoneFolder + "/cloud.json"), HasSubstr("250"));
}

TEST_F(CloudTest, APhoneThatHangsInItsTurnHoldsUpNobodysFrames) {
    World world;
    auto& cloud = world.Service<Phone>().Get<CloudStore>();
    // The first round creates the lock file. The open below does not ask for it to be created and
    // would fail without it.
    Synchronise(world);
    // A lock of flock belongs to the opened file, not to the process, so this second opening shuts
    // out the store just as another phone would.
    const int other = open((TheHost().phoneFolder + "/cloud.json.lock").c_str(), O_RDWR);
    ASSERT_EQ(flock(other, LOCK_EX), 0);
    cloud.SetInt("Premium", 250);
    std::optional<bool> answer;
    cloud.Synchronise([&](bool isDone) { answer = isDone; });
    rusage before{}, after{};
    long waits = 0;
    // Ends with the answer, or after 500 turns of at least 20 ms, which is 10 s or more.
    for (int i = 0; i < 500 && !answer; ++i) {
        getrusage(RUSAGE_THREAD, &before);
        world.Frame(0.02);
        getrusage(RUSAGE_THREAD, &after);
        // Counts how often this thread gave up the processor of its own accord, as it does when it
        // blocks on a lock. The sleep below comes after the second reading and is not counted.
        waits += after.ru_nvcsw - before.ru_nvcsw;
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(answer, false);
    EXPECT_LE(waits, 2);  // of a hundred frames; for the queue's own lock
    // Closing the only descriptor lets go of the lock, and the entry that could not be written
    // goes out with the next round.
    close(other);
    EXPECT_EQ(Synchronise(world).front(), "a done");
    EXPECT_THAT(*ReadFile(TheHost().phoneFolder + "/cloud.json"), HasSubstr("250"));
}

TEST_F(CloudTest, ADamagedFileIsPutAsideNotOverwritten) {
    const std::string file = TheHost().phoneFolder + "/cloud.json";
    // JSON that breaks off in the middle. The store begins empty, keeps the broken text under
    // another name and logs one message.
    WriteFile(file, "{\"Premium\": {\"in");
    World world;
    Synchronise(world);
    EXPECT_EQ(world.Service<Phone>().Get<CloudStore>().GetInt("Premium"), 0);
    EXPECT_THAT(*ReadFile(file + ".damaged"), HasSubstr("Premium"));
    EXPECT_EQ(m_phone.Logged().size(), 1u);
}

TEST_F(CloudTest, OfTwoPhonesThatChangeTheSameTheLaterIsToldAndLosesNothingOfTheOther) {
    TheHost().cloudFolder = m_phone.File("cloud");
    // One whole run of a phone: it first takes in what is there, then changes two entries and
    // sends them.
    const auto write = [&](int premium, const char* own) {
        World world;
        auto& cloud = world.Service<Phone>().Get<CloudStore>();
        Synchronise(world);
        cloud.SetInt("Premium", premium);
        cloud.SetBool(own, true);
        Synchronise(world);
    };
    write(1, "first");
    World world;  // has seen that
    auto& cloud = world.Service<Phone>().Get<CloudStore>();
    Synchronise(world);
    std::vector<std::string> news;
    cloud.m_onDataChanged = [&](CloudChange, const std::vector<std::string>& keys) { news = keys; };
    cloud.SetInt("Premium", 3);
    {
        // The other phone is quicker; it is played by hand, for there is one world at a time.
        auto text = *ReadFile(m_phone.File("cloud/cloud.json"));
        // Finds the value by the brace that follows it and turns 1 into 2 in the shared file,
        // behind the back of the open world.
        text.replace(text.find("1}"), 1, "2");
        WriteFile(m_phone.File("cloud/cloud.json"), text);
    }
    // The store last saw 1, so its own 3 is refused and the other's 2 takes its place. Only the
    // key that differs is reported. Having seen the 2, it may write 4 in the next round.
    EXPECT_EQ(Synchronise(world).front(), "a failed");
    EXPECT_THAT(news, ElementsAre("Premium"));
    EXPECT_EQ(cloud.GetInt("Premium"), 2);
    cloud.SetInt("Premium", 4);
    EXPECT_EQ(Synchronise(world).front(), "a done") << "now it knows the other's";

    auto text = *ReadFile(m_phone.File("cloud/cloud.json"));
    text.replace(text.find("4}"), 1, "5");
    WriteFile(m_phone.File("cloud/cloud.json"), text);
    cloud.Synchronise();
    world.Frame(0.02);
    // Set while a round is under way that will bring in the other's data. The store takes that as
    // a whole, so this entry is dropped with the rest of its own state.
    cloud.SetBool("meanwhile", true);
    for (int i = 0; i < 10; ++i) world.Frame(0.02);
    EXPECT_EQ(cloud.GetInt("Premium"), 5);
    EXPECT_FALSE(cloud.GetBool("meanwhile")) << "else half of it would go among the other's";
}

}  // namespace
