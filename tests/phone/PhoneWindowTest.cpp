/*
 * Lays windows of the phone (a review, a page, an advert) over a small game and checks what the
 * game still hears and what the asker is told. The fixture scripts the next answer, asks, and then
 * runs frames through the ScreenDriver, because windows come, go and answer over time. Presses
 * that reach the game are counted in m_gamePresses, and the errors that end a review are collected
 * in m_answers. Tests compare both after a wait, so the length of a wait is part of what is
 * tested.
 */
#include <gmock/gmock.h>

#include "engine/audio/Audio.h"
#include "engine/ui/ScreenDriver.h"
#include "engine/ui/ScreenFile.h"
#include "phone/PhoneAdvert.h"
#include "phone/PhoneWindow.h"
#include "phone/StoreReview.h"
#include "platform/TestPhone.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The keys of texts, which only a higher floor can look up, are taken as they are.
[[maybe_unused]] const bool g_registered = [] {
    // Runs while statics are set up, before a test builds a window. The cast is unchecked and
    // relies on the registration under UIText.
    RegisterElementAttribute("UIText", "text", [](const ElementAttribute& attribute) {
        static_cast<UIText&>(attribute.component).SetText(attribute.value);
    });
    // The empty handler takes the attribute and drops it.
    RegisterElementAttribute("UIText", "localistatonParameter", [](const ElementAttribute&) {});
    return true;
}();

// A game with one key that fills the screen, and what it hears.
class PhoneWindowTest : public testing::Test {
protected:
    PhoneWindowTest() {
        Object& game = Object::Create("Game");
        game.Add<Canvas>();
        Object& key = Object::Create("gameButton", {.parent = &game});
        // Stretched over the whole canvas, so a tap anywhere is a game press unless a window takes
        // it.
        RectOf(key).SetAnchors({0, 0}, {1, 1});
        key.Add<UIImage>();
        key.Add<UIButton>().m_onClick.Add([this] { ++m_gamePresses; });
        // Game time stands still, so windows have to move and answer without it.
        m_world.SetTimeScale(0);
    }
    // The answer must be set before Request and Launch, which run into it. Launch needs the ticket
    // that Request hands back, hence the nesting; an empty error in m_answers means that it went
    // well. The last check also empties the log, so a later look at it finds newer lines only.
    void Ask(const std::string& answer = "ask") {
        auto& phone = m_world.Service<Phone>();
        phone.SetNext("StoreReview.Launch", answer);
        auto& review = phone.Get<StoreReview>();
        review.Request([&](const StoreReview::Answer& request) {
            review.Launch(request.ticket, [this](const StoreReview::Answer& end) { m_answers.push_back(end.error); });
        });
        m_player.Wait(0.8);
        EXPECT_THAT(m_phone.Logged(), IsEmpty());
    }

    // The order matters: the phone sets up the data folder before the world starts, and removes it
    // after the world is gone.
    TestPhone m_phone;
    World m_world;
    ScreenDriver m_player{m_world};
    int m_gamePresses = 0;
    std::vector<std::string> m_answers;
};

TEST_F(PhoneWindowTest, LiesOverTheGameUntilItIsAnswered) {
    m_player.Press("gameButton");
    EXPECT_EQ(m_gamePresses, 1);
    const int finger = m_player.Hold("gameButton");
    Ask();
    m_player.Release(finger);  // it was taken from the game when the window came
    // Pressed and not let go. The game must not see it while the window is up, yet finds it down
    // once the window has left.
    m_player.Hands().Press(Key::Right);
    m_player.Frames(2);
    EXPECT_FALSE(m_world.Service<Input>().IsDown(Key::Right));
    m_player.Tap({5, 5});
    EXPECT_EQ(m_gamePresses, 1);

    // Index 3 is the fourth star, which has to arrive in the phone's log as 4. Choosing it answers
    // nothing yet; that takes the send button.
    const Object& fourthStar = *m_player.Find("PhoneReview/sheet/group").Children()[3];
    m_player.Tap(RectOf(fourthStar).ScreenRect().Centre());
    EXPECT_THAT(m_answers, IsEmpty());
    m_player.Press("sheet/sendButton");
    m_player.Wait(0.5);
    EXPECT_THAT(m_answers, ElementsAre(""));
    EXPECT_EQ(m_world.Service<Phone>().Logged("StoreReview").at(0)["stars"].AsInt(), 4);
    EXPECT_TRUE(m_world.Service<Input>().IsDown(Key::Right));
    m_player.Press("gameButton");
    EXPECT_EQ(m_gamePresses, 2);
    EXPECT_THAT(m_phone.Logged(), IsEmpty());
}

TEST_F(PhoneWindowTest, GoesWithTheBackKeyWhichTheGameDoesNotHear) {
    Ask();
    m_player.Hands().Press(Key::Escape);
    m_player.Frames();
    EXPECT_FALSE(m_world.Service<Input>().WasBackPressed());
    m_player.Wait(0.5);
    EXPECT_THAT(m_answers, ElementsAre(""));
    EXPECT_FALSE(m_player.IsSeen("PhoneReview"));
    Ask();
    m_player.Hands().Press(PadButton::B);
    m_player.Wait(0.5);
    EXPECT_FALSE(m_player.IsSeen("PhoneReview"));
}

TEST_F(PhoneWindowTest, IsNotAnsweredByWhoeverHasPressedAKeyOfTheGameTwice) {
    const auto tap = [&] { m_player.Press("PhonePage/sheet/doneButton"); };
    const auto strike = [&] { m_player.Strike(Key::Return); };
    // The two lambdas have different types, so std::function makes one list of them. A press 0.1 s
    // after opening must leave the page up; the same press 0.7 s later closes it.
    for (const auto& press : {std::function<void()>(tap), std::function<void()>(strike)}) {
        PhoneWindow::Open({.window = "PhonePage"}, {});
        m_player.Wait(0.1);
        press();
        m_player.Wait(0.7);
        EXPECT_TRUE(m_player.IsSeen("PhonePage"));
        press();
        m_player.Wait(0.7);
        EXPECT_FALSE(m_player.IsSeen("PhonePage"));
    }
}

TEST_F(PhoneWindowTest, AnAdvertSilencesTheGame) {
    auto& audio = m_world.Service<Audio>();
    audio.ListenIn();
    m_player.Frames(3);
    EXPECT_FALSE(audio.Heard().empty());
    PhoneWindow* advert = PhoneWindow::Open({.window = "PhoneAdvert"}, {});
    m_player.Frames(3);
    EXPECT_TRUE(audio.Heard().empty());
    // Coming back from a pause would be an easy place to switch the sound on again, so silence is
    // checked once more afterwards.
    m_world.Pause(true);
    m_world.Pause(false);
    m_player.Frames(3);
    EXPECT_TRUE(audio.Heard().empty()) << "back from another app, the advert still plays";
    advert->Close("cancel");
    m_player.Wait(0.5);
    EXPECT_FALSE(audio.Heard().empty());
}

TEST_F(PhoneWindowTest, AFilmThatPaysIsWatchedOrGivenUp) {
    const auto play = [&] {
        m_answers.clear();
        // The window is filled in by prepare, whose cast holds because the name PhoneAdvert opens
        // that class.
        PhoneWindow::Open({.window = "PhoneAdvert",
                           .prepare =
                               [](PhoneWindow& window) {
                                   static_cast<PhoneAdvert&>(window).Play({"SuperSour", "", 0}, true);
                               }},
                          [this](const Outcome& outcome) {
                              m_answers.emplace_back(outcome.result == PhoneResult::Succeed ? "watched" : "given up");
                          });
        m_player.Wait(1);
        m_player.Press("PhoneAdvert/closeButton");  // asks whether that is meant
        m_player.Wait(0.5);
    };
    play();
    m_player.Press("stopButton");
    m_player.Wait(1);
    EXPECT_THAT(m_answers, ElementsAre("given up"));

    play();
    m_player.Press("goOnButton");
    // Long enough for the film to reach its end card. Even then no answer is given until the key
    // is struck.
    m_player.Wait(20);
    EXPECT_THAT(m_answers, IsEmpty()) << "the end card stays";
    m_player.Strike(Key::Return);  // its key leads back to the game
    m_player.Wait(1);
    EXPECT_THAT(m_answers, ElementsAre("watched"));
    EXPECT_FALSE(m_player.IsSeen("PhoneAdvert"));
}

// The word after "fail" comes back as the error, and the check inside Ask shows that nothing is
// logged about it.
TEST_F(PhoneWindowTest, IsLeftOutWhereTheScriptHasTheAnswer) {
    Ask("fail NoPlayStore");
    EXPECT_THAT(m_answers, ElementsAre("NoPlayStore"));
}

}  // namespace
