/*
 * Gives experience and levels to a player component, checks the events it sends out, and then
 * loads the same preferences into a second component, which shows that level and experience are
 * stored and not just held in memory.
 */
#include <gmock/gmock.h>

#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/shell/PlayerLevel.h"
#include "platform/TestPhone.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

using testing::ElementsAre;

namespace {

TEST(PlayerLevel, ExperienceBecomesLevelsAndBothAreKept) {
    TestPhone phone;
    World world;
    VorlaPlayerPrefs::Create();
    PlayerLevel& player = Object::Create("player").Add<PlayerLevel>();
    player.LoadFromPrefs();
    std::vector<std::string> heard;
    const auto hear = Subscribe(
        EventRouter::Global(),
        [&](const EnumValue& event, const Value& number) {
            heard.push_back(event.type->TextOf(event.number) + " " + number.AsText());
        },
        std::vector<EnumValue>{GameEventCode::PlayerLevel_LevelChanged, GameEventCode::PlayerLevel_XPChanged});

    player.SetXP(2500);
    player.SetXP(500);
    player.SetLevel(7);
    player.SetLevel(4);
    // Four calls make three notices: no event carries level 4 and the level stays 7, so SetLevel
    // doesn't take a player down.
    EXPECT_THAT(heard,
                ElementsAre("PlayerLevel_LevelChanged 6", "PlayerLevel_LevelChanged 7", "PlayerLevel_XPChanged 500"));
    PlayerLevel& later = Object::Create("later").Add<PlayerLevel>();
    later.LoadFromPrefs();
    EXPECT_EQ(later.Level(), 7);
    EXPECT_EQ(later.XP(), 500);
    player.ClearFromPrefs();
    EXPECT_EQ(player.Level(), 5);
    EXPECT_EQ(player.XP(), 0);
}

}  // namespace
