// Loads every file under assets/. It stands on the top floor, so that every
// component and every kind of object is known. Each kind of resource gets a
// test of its own: TEST(Assets, EveryPicture) { LoadEvery<Texture>(); }
#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "engine/animation/AnimationController.h"
#include "engine/audio/AudioClip.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/physics/Collider.h"
#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Texture.h"
#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "game/ghosts/ReplayDescription.h"
#include "game/track/LevelChunk.h"
#include "game/track/StageFile.h"
#include "game/track/TrackRace.h"

namespace {

template <Resource T>
void LoadEvery() {
    World world;
    for (const std::string& file : AllAssetFiles(ResourceKind<T>::k_extensions)) {
        try {
            EXPECT_TRUE(ResourceKind<T>::Load(file)) << file;
        } catch (const std::exception& error) {
            ADD_FAILURE() << file << ": " << error.what();
        }
    }
}

TEST(Assets, EveryTemplateAndScene) {
    World world;
    for (const std::string& file : AllAssetFiles(".xml")) {
        if (file.find("/languages/") != file.npos) continue;  // texts; they have a test of their own
        EXPECT_NO_THROW(ParseTemplate(ReadText(file), file));
    }
}

TEST(Assets, EveryRecord) {
    for (const std::string& file : AllAssetFiles(".json")) {
        EXPECT_NO_THROW(ParseContentJson(ReadText(file), file));
    }
}

TEST(Assets, EverySound) { LoadEvery<AudioClip>(); }
TEST(Assets, EveryPicture) { LoadEvery<Texture>(); }
TEST(Assets, EveryModel) { LoadEvery<Model>(); }
TEST(Assets, EveryMaterial) { LoadEvery<Material>(); }
TEST(Assets, EveryAnimation) { LoadEvery<AnimationController>(); }
TEST(Assets, EveryPhysicsMaterial) { LoadEvery<PhysicsMaterial>(); }
TEST(Assets, EveryGhost) { LoadEvery<ReplayDescription>(); }

TEST(Assets, EveryStage) {
    std::vector<std::string> wholeStages;
    {
        World world;
        for (const std::string& file : AllAssetFiles(".json", "stages")) {
            const Object* stage = FindStage(AssetName(file));
            ASSERT_TRUE(stage) << file;
            const Level& level = *stage->Find<Level>();
            if (stage->Find<LevelChunk>() || level.m_levelType != Level::LevelType::Standard) continue;
            EXPECT_EQ(level.m_levelSections.back().m_type, LevelSection::LevelSectionType::FinishLine) << file;
            wholeStages.push_back(file);
        }
    }
    // The track of a stage with an obstacle that has no template stays unbuilt, with a warning.
    for (const std::string& file : wholeStages) {
        const LogListener listener([&](const LogLine& line) {
            if (line.text.find(" found with name ") != line.text.npos) ADD_FAILURE() << file << ": " << line.text;
        });
        TrackRace race(ReadText(file), "Micro");
    }
}

// A resource is found by its name alone, so a second file of that name would hide one of them.
TEST(Assets, NamesAreUnique) {
    std::map<std::string, std::string> fileOf;
    for (const std::string& file : AllAssetFiles(".xml .json .glb .png .jpg .ogg .anim .material .shader .ghost")) {
        if (file.find("/languages/Assets/") != file.npos) continue;  // one for each language, found by its folder
        const auto [known, isNew] = fileOf.emplace(std::filesystem::path(file).filename(), file);
        EXPECT_TRUE(isNew) << file << " has the name of " << known->second;
    }
    EXPECT_FALSE(fileOf.empty()) << "no assets in " << AssetFolder();
}

}  // namespace
