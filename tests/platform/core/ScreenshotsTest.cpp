/*
 * Takes screenshots of a small offscreen window and checks the size, number and names of the
 * pictures that result. Requests end some frames later, so the tests pass time with Wait and then
 * look at callbacks and files. Tests that need a real picture open the window first and close it
 * at the end.
 */
#include <gmock/gmock.h>

#include "engine/input/Input.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "engine/render/Window.h"
#include "phone/Phone.h"
#include "platform/TestPhone.h"
#include "platform/core/Screenshots.h"
#include "platform/core/VorlaCore.h"

namespace {

class ScreenshotsTest : public testing::Test {
protected:
    ScreenshotsTest() { VorlaCore::Create(); }
    // Wait(3) makes twelve frames. FinishWriting follows each of them, so the checks do not depend
    // on how fast files are written.
    void Wait(double seconds) {
        for (double time = 0; time < seconds; time += 0.25) {
            m_world.Frame(0.25);
            FinishWriting();
        }
    }
    Vec2 SizeOf(const std::string& file) const {
        const auto picture = Texture::FromFile(m_phone.File(file));
        return {picture->Width(), picture->Height()};
    }

    TestPhone m_phone;
    World m_world;
};

TEST_F(ScreenshotsTest, ArriveInSizeWithinTheirLimitAndInTheAlbum) {
    Window::OpenOffscreen(320, 180);
    m_world.Service<Graphics>().m_isOn = false;
    int done = 0;
    // The last argument enlarges 320 by 180 to 640 by 360. A limit of 0 means none, and with a
    // limit of 1 the picture is halved.
    Screenshots::TakeScreenshot(
        "large.png", 0, [&] { ++done; }, 2);
    Screenshots::TakeScreenshot(
        "small.png", 1, [&] { ++done; }, 2);
    Screenshots::SaveScreenshotToPhotoAlbum("shot.png", 0, [&] { ++done; });
    size_t bytes = 0;
    Screenshots::TakeScreenshotBytes([&](const std::vector<std::byte>& png) { bytes = png.size(); }, 0);
    // The callback fills this texture later, so it has to live until after Wait.
    Texture small(1, 1);
    Screenshots::TakeScreenshotBytes([&](const std::vector<std::byte>& png) { small.LoadImage(png); }, 1);
    Wait(3);
    // Not enlarged, but halved once for its limit: 320 becomes 160.
    EXPECT_EQ(small.Width(), 160);
    EXPECT_GT(small.ReadPixels().front().a, 0) << "an empty picture";
    EXPECT_EQ(done, 3);
    EXPECT_GT(bytes, 0u);
    EXPECT_EQ(SizeOf("large.png"), Vec2(640, 360));
    EXPECT_EQ(SizeOf("small.png"), Vec2(320, 180));  // halved once, though still too big
    EXPECT_EQ(SizeOf("phone/photos/shot0001.png"), Vec2(640, 360));
    Window::Close();
}

TEST_F(ScreenshotsTest, WithoutTheirFolderTheyEndWithoutAFile) {
    Window::OpenOffscreen(320, 180);
    m_world.Service<Graphics>().m_isOn = false;
    bool isDone = false;
    Screenshots::TakeScreenshot(
        "gone/none.png", 0, [&] { isDone = true; }, 1);
    Wait(1);
    EXPECT_TRUE(isDone);
    // Looks at the top folder alone, not at those inside it.
    for (const auto& file : std::filesystem::directory_iterator(m_phone.File("")))
        EXPECT_NE(file.path().extension(), ".png");
    Window::Close();
}

TEST_F(ScreenshotsTest, WithoutAWindowTheyEndWithoutAFile) {
    bool isDone = false;
    Screenshots::TakeScreenshot(
        "none.png", 0, [&] { isDone = true; }, 1);
    // 24 seconds are still within the 25 that the attempts take, and three more go beyond them.
    Wait(24);
    EXPECT_FALSE(isDone);  // five attempts of five seconds
    Wait(3);
    EXPECT_TRUE(isDone);
    EXPECT_FALSE(m_phone.Has("none.png"));
}

TEST_F(ScreenshotsTest, NumbersGoOnBehindTheHighest) {
    const auto next = [] { return Screenshots::CreateNumberedFilenameInPhotoStorage("shot.png"); };
    EXPECT_EQ(next(), "shot0001.png");
    m_phone.Write("shot0001.png", "");
    m_phone.Write("shot0007.png", "");
    // The gap from 2 to 6 is not filled. Numbers are compared as numbers and may outgrow four
    // digits: sorted as text, 10000 would come before 9999.
    EXPECT_EQ(next(), "shot0008.png");
    m_phone.Write("shot9999.png", "");
    EXPECT_EQ(next(), "shot10000.png");
    m_phone.Write("shot10000.png", "");
    EXPECT_EQ(next(), "shot10001.png");
}

TEST_F(ScreenshotsTest, AMissingPictureIsAnError) {
    // Empties the log, as exactly one line is expected afterwards.
    m_phone.Logged();
    EXPECT_EQ(Screenshots::RestrictImageFileSize(m_phone.File("gone.png"), 10), 0);
    EXPECT_THAT(m_phone.Logged(), testing::ElementsAre(testing::HasSubstr("Image file not found at ")));
}

}  // namespace
