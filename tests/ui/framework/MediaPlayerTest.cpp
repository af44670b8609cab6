#include <gmock/gmock.h>

#include "engine/render/Texture.h"
#include "engine/ui/ScreenDriver.h"
#include "engine/ui/UIImage.h"
#include "ui/framework/VorlaMediaPlayer.h"

using testing::ElementsAre;

namespace {

// Only Play changes isPlaying. Stop and Pause just note the call, so the view still reports
// playing after Stop in the test below.
struct TestPlayer : IMediaPlayer {
    std::vector<std::string> asked;
    bool isPlaying = false;

    bool IsPlaying() const override { return isPlaying; }
    int64_t LengthInSeconds() const override { return 12; }
    void Play(const std::string& path, bool loop, bool muteAudio) override {
        asked.push_back("play " + path + (loop ? " again and again" : "") + (muteAudio ? " without sound" : ""));
        isPlaying = true;
    }
    void Resume() override { asked.push_back("resume"); }
    void Stop() override { asked.push_back("stop"); }
    void Pause() override { asked.push_back("pause"); }
    // std::to_string writes six decimals, so 0.5 gives "0.500000", and its first three characters
    // are "0.5".
    void SetVolume(float volume) override { asked.push_back("volume " + std::to_string(volume).substr(0, 3)); }
};

TEST(MediaPlayer, ShowsTheFilmInItsImageAndHearsClicks) {
    World world;
    ScreenDriver user(world);
    Object& canvas = Object::Create("Canvas");
    canvas.Add<Canvas>();
    Object& film = Object::Create("film", {.parent = &canvas});
    film.Add<RectTransform>().SetSize({400, 300});
    film.Add<UIRawImage>();
    auto& view = film.Add<VorlaMediaPlayer>();
    user.Frames(2);
    const auto player = std::make_shared<TestPlayer>();

    view.Pause();  // nobody plays yet
    EXPECT_FALSE(view.IsPlaying());
    view.mediaPlayer = player;
    view.bufferImage = std::make_shared<Texture>(4, 4);
    view.Play("crash.mp4", false, false);  // nowhere
    EXPECT_EQ(film.Find<UIRawImage>()->GetTexture(), nullptr);
    EXPECT_TRUE(player->asked.empty());

    // From here Play has a target. The image must then show bufferImage, and the player must be
    // given the same object.
    view.renderTarget = &film;
    view.Play("jump.mp4", true, true);
    view.SetVolume(0.5f);
    view.Pause();
    view.Resume();
    view.Stop();
    EXPECT_EQ(film.Find<UIRawImage>()->GetTexture(), view.bufferImage);
    EXPECT_EQ(player->RenderTarget.Get(), &film);
    EXPECT_TRUE(view.IsPlaying());
    EXPECT_EQ(view.LengthInSeconds(), 12);
    EXPECT_THAT(player->asked,
                ElementsAre("play jump.mp4 again and again without sound", "volume 0.5", "pause", "resume", "stop"));

    // The first press comes before anyone listens, so two presses count as one click.
    int clicks = 0;
    user.Press("film");
    view.OnPlaybackRegionClicked.Add([&] { ++clicks; });
    user.Press("film");
    EXPECT_EQ(clicks, 1);
}

}  // namespace
