/*
 * Covers objects that are looked up or created on demand: singletons, lists of live instances,
 * cached resources, instantiated templates and pools. Tests that read assets first build an Assets
 * object, which writes small XML files to a temporary folder and points the asset folder at it
 * until the test ends. Loads that run as routines make progress through World::Frame, so their
 * results are checked after a few frames.
 */
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "foundation/ResourceManager.h"
#include "foundation/VorlaSingleton.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The XML templates below fill m_gifts through the attribute "gifts", which lets a test tell which
// file was used.
struct GiftClerk : VorlaSingleton<GiftClerk> {
    int m_gifts = 0;
    FIELDS_AFTER(Component, m_gifts)
};
COMPONENT(GiftClerk)

struct Coin : EnumeratedBehaviour<Coin> {};
COMPONENT(Coin)

// An asset folder for one test.
class Assets {
public:
    Assets(std::initializer_list<std::pair<std::string, std::string>> files) {
        std::filesystem::create_directories(m_folder);
        for (const auto& [name, text] : files) std::ofstream(m_folder / name) << text;
        SetAssetFolder(m_folder.string());
    }
    ~Assets() {
        // The usual folder is restored before the files go, so the asset folder doesn't point at a
        // deleted directory.
        SetAssetFolder(m_usualAssets);
        std::filesystem::remove_all(m_folder);
    }

private:
    // Read before the constructor's body runs, and so before the asset folder is changed.
    const std::string m_usualAssets = AssetFolder();
    // The process number keeps test programs running side by side apart. Within one process the
    // path is the same each time, so two Assets must not be alive together.
    std::filesystem::path m_folder = std::filesystem::path(testing::TempDir()) / ("assets" + std::to_string(getpid()));
};

TEST(VorlaSingletonTest, IsMadeFromThePlatformsTemplateAndSurvivesTheScene) {
    const Assets assets{{"GiftClerkAndroid.xml", "<object name='clerk'><GiftClerk gifts='3'/></object>"},
                        {"GiftClerk.xml", "<object name='clerk'><GiftClerk gifts='1'/></object>"}};
    World world;
    // Exists just looks; the first Get is what creates the clerk.
    EXPECT_FALSE(GiftClerk::Exists());
    GiftClerk* clerk = GiftClerk::Get();
    ASSERT_TRUE(clerk);
    // Both templates would fit, and 3 shows that the one with the platform's name went first.
    EXPECT_EQ(clerk->m_gifts, 3);
    // The object is named after the type, not after the name in its template.
    EXPECT_EQ(clerk->GetObject().Name(), "GiftClerk");
    world.LoadScene("next", false, [] { return std::unique_ptr<Object>(&Object::CreateInTemplate("next", nullptr)); });
    // The frame gives the requested scene change a chance to happen. The same pointer afterwards
    // means the clerk wasn't destroyed along with the old scene.
    world.Frame(0.02);
    EXPECT_EQ(GiftClerk::Get(), clerk);
}

TEST(VorlaSingletonTest, TheOneInTheSceneIsTakenAndAfterItsEndOnlyCreateMakesANewOne) {
    World world;
    GiftClerk& placed = Object::Create("somewhere").Add<GiftClerk>();
    EXPECT_EQ(GiftClerk::Get(), &placed);
    EXPECT_EQ(placed.GetObject().Name(), "GiftClerk");
    // SetInstance doesn't displace an instance that is already there.
    Object::Create("second").Add<GiftClerk>().SetInstance();
    EXPECT_EQ(GiftClerk::Get(), &placed);
    for (GiftClerk* clerk : world.FindAll<GiftClerk>()) DestroyNow(&clerk->GetObject());

    EXPECT_FALSE(GiftClerk::Exists());
    // Once the instance has ended, Get returns null instead of making another, which keeps late
    // callers from bringing it back. Create is the explicit way to start again, and Destroy leads
    // to the same state.
    EXPECT_EQ(GiftClerk::Get(), nullptr);
    EXPECT_TRUE(GiftClerk::Create());
    GiftClerk::Destroy();
    EXPECT_EQ(GiftClerk::Get(), nullptr);
}

TEST(VorlaSingletonTest, LiveInstancesAreListed) {
    World world;
    EXPECT_THROW(Coin::First(), std::out_of_range);
    Coin& first = Object::Create("a").Add<Coin>();
    Coin& second = Object::Create("b").Add<Coin>();
    EXPECT_THAT(Coin::AllInstances(), ElementsAre(&first, &second));
    // The list is up to date straight away, without a frame in between.
    DestroyNow(&first);
    EXPECT_THAT(Coin::AllInstances(), ElementsAre(&second));
}

TEST(ResourceManagerTest, FallsBackAndCachesWhatWorked) {
    const Assets assets{{"MicroTruck.xml", "<object name='Micro'><GiftClerk gifts='2'/></object>"}};
    World world;
    // There is no file for the first name, so the fallback supplies the object.
    const Object* micro = ResourceManager::LoadResource<Object>("HaulerTruck", true, "MicroTruck");
    ASSERT_TRUE(micro);
    EXPECT_EQ(micro->Name(), "Micro");
    SetAssetFolder("/nowhere");  // only the cache can answer now
    EXPECT_EQ(ResourceManager::LoadResource<Object>("HaulerTruck", false, "MicroTruck"), micro);
    EXPECT_EQ(ResourceManager::LoadResource<GiftClerk>("MicroTruck"), nullptr);  // cached as another kind
    ResourceManager::ClearCache(false);
    // With the cache cleared and an empty path there is nothing to find, and the result is null.
    EXPECT_EQ(ResourceManager::LoadResource<Object>("", false), nullptr);
}

TEST(ResourceManagerTest, AnAsynchronousLoadCallsBackOnceWithWhatItFound) {
    const Assets assets{{"MicroTruck.xml", "<object name='Micro'><GiftClerk gifts='2'/></object>"}};
    World world;
    Coin& owner = Object::Create("owner").Add<Coin>();
    std::vector<std::string> calls;
    const auto load = [&](const std::string& path) {
        // Holds its own copy of the path, because the callback runs in a later frame, after load
        // has returned.
        const auto note = [&calls, path](GiftClerk* found) {
            calls.push_back(path + (found ? "=" + std::to_string(found->m_gifts) : ""));
        };
        owner.StartRoutine(ResourceManager::LoadResourceAsync<GiftClerk>(path, true, note));
        owner.StartRoutine(ResourceManager::LoadResourceDLCAsync<GiftClerk>(path, true, note));
    };
    load("MicroTruck");
    load("");
    EXPECT_THAT(calls, IsEmpty());
    for (int i = 0; i < 4; ++i) world.Frame(0.02);
    // Four routines were started but three calls arrive: both loads of the existing file report
    // it, while of the two with an empty path one calls back with null and the other not at all.
    EXPECT_THAT(calls, testing::UnorderedElementsAre("MicroTruck=2", "MicroTruck=2", ""));
}

TEST(TemplateInstantiatorTest, ClonesOnceAndRemovesItsTwin) {
    const Assets assets{{"Managers.xml", "<object name='Managers'/>"}};
    World world;
    const auto place = [] {
        // A Ref turns false when its object is destroyed, which is how the missing twin is noticed
        // below.
        return Ref<TemplateInstantiator>(
            &Object::Create("Boot").Add<TemplateInstantiator>([](TemplateInstantiator& made) {
                made.m_templates = {"Managers", ""};
            }));
    };
    const auto first = place(), second = place();
    first->Instantiate();
    // The empty template name is skipped, so just one child appears.
    EXPECT_EQ(first->GetObject().Children().size(), 1u);
    EXPECT_FALSE(second);
}

TEST(PoolUtilsTest, MakesNumberedSleepingClones) {
    const Assets assets{{"Spark.xml", "<object name='Spark'/>"}};
    World world;
    Object& parent = Object::Create("pool");
    std::vector<std::string> names;
    for (const Object* spark : PoolUtils::CreatePool("Spark", 3, &parent)) {
        // Clones start inactive under the given parent, and their numbers begin at 0.
        EXPECT_FALSE(spark->IsActive());
        EXPECT_EQ(spark->Parent(), &parent);
        names.push_back(spark->Name());
    }
    EXPECT_THAT(names, ElementsAre("Spark0", "Spark1", "Spark2"));
    SetLogConsole(false);
    // A missing asset gives an empty list, not a list of null pointers.
    EXPECT_THAT(PoolUtils::CreatePool("Glitter", 3, &parent), IsEmpty());
    SetLogConsole(true);
}

}  // namespace
