// SDL's "disk" sound card writes what it plays into a file. When the disk is
// full, it behaves like a card that was pulled out.

#include <SDL.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/scene/World.h"

namespace {

class SoundCardTest : public testing::Test {
protected:
    ~SoundCardTest() override { Plug("dummy", ""); }

    static void Plug(const char* card, const std::string& file) {
        while (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
        setenv("SDL_AUDIODRIVER", card, 1);
        setenv("SDL_DISKAUDIOFILE", file.c_str(), 1);
    }

    // Plays a second of a loop for as long as the world goes, frame by frame in real time.
    static bool PlayUntil(World& world, const std::function<bool()>& isEnough) {
        Object& object = Object::Create("loud");
        object.Add<AudioListener>();
        object.Add<AudioSource>([](AudioSource& source) {
            source.m_clip = std::make_shared<AudioClip>("full", std::vector<int16_t>(48000, 16000), 1, 48000);
            source.m_loop = source.m_playOnActivate = true;
        });
        for (int frame = 0; frame < 3000; ++frame) {  // a busy machine wakes the sound's thread late
            world.Frame(0.01);
            if (isEnough()) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }
};

TEST_F(SoundCardTest, ASoundCardFetchesWhatPlays) {
    const std::string file = testing::TempDir() + "card" + std::to_string(getpid()) + ".raw";
    Plug("disk", file);
    {
        World world;
        const Audio& audio = world.Service<Audio>();
        EXPECT_TRUE(PlayUntil(world, [&] { return std::filesystem::file_size(file) > 200'000; }));
        EXPECT_TRUE(audio.Heard().empty());
    }
    FILE* played = std::fopen(file.c_str(), "rb");
    std::vector<float> samples(50'000);
    EXPECT_EQ(std::fread(samples.data(), sizeof(float), samples.size(), played), samples.size());
    std::fclose(played);
    EXPECT_GT(samples.back(), 0.1f);
    std::filesystem::remove(file);
}

TEST_F(SoundCardTest, AnUnpluggedCardIsAnErrorInTheLogAndTheGameGoesOn) {
    Plug("disk", "/dev/full");
    SetLogConsole(false);
    std::string errors;
    const LogListener listener([&](const LogLine& line) {
        if (line.kind == LogKind::Error) errors += line.text;
    });
    World world;
    Audio& audio = world.Service<Audio>();
    audio.ListenIn();
    EXPECT_TRUE(PlayUntil(world, [&] { return !audio.Heard().empty() && audio.Heard().back() > 0.1f; }));
    EXPECT_EQ(errors, "The sound card is gone; the game goes on without");
    SetLogConsole(true);
}

}  // namespace
