/*
 * Draws one screen into a picture file and expects no logged errors, then asks for an unknown
 * screen, which must return false and leave no file behind.
 */
#include <gmock/gmock.h>

#include "engine/render/Window.h"
#include "platform/TestPhone.h"
#include "tools/screens/ScreenPreview.h"

namespace {

TEST(ScreenPreview, DrawsAScreenWithItsSamples) {
    TestPhone phone;
    std::vector<std::string> errors;
    const LogListener listener([&](const LogLine& line) {
        // Takes Error and whatever kinds come after it in LogKind.
        if (line.kind >= LogKind::Error) errors.push_back(line.text);
    });
    EXPECT_TRUE(PreviewScreen("PrestigePopupNew", phone.File("crowns.png")));
    EXPECT_TRUE(phone.Has("crowns.png"));
    EXPECT_THAT(errors, testing::IsEmpty()) << "a sample has no element, or the game around it complains";

    EXPECT_FALSE(PreviewScreen("NoSuchPopup", phone.File("none.png")));
    EXPECT_FALSE(phone.Has("none.png"));
    Window::Close();  // or all tests after this one would be drawn, too
}

}  // namespace
