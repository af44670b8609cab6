/*
 * Tests the animator by parsing small state graphs from text, stepping a world frame by frame and
 * checking states, positions and scales. Events and behaviours write words into one global list,
 * which shows what ran and in what order. Frames last 0.1 s unless a test says otherwise, and the
 * expected numbers count on a state's first frame standing at its time 0.
 */
#include <gmock/gmock.h>

#include "engine/animation/Animator.h"
#include "engine/scene/World.h"

using testing::ElementsAre;

namespace {

// Shared by the tests, so Machine() empties it before each graph.
std::vector<std::string> g_heard;

struct Listener : Component {
    void OnCardsFinishMove(std::string text) { g_heard.push_back("finish " + text); }
    FIELDS_AFTER(Component, m_speed)
    METHODS(OnCardsFinishMove)
    float m_speed = 0;
};
COMPONENT(Listener)

// Acts once each time its state is entered.
struct OnceAtEnd : StateBehaviour {
    void OnStateEnter(Animator&) override { m_isArmed = true; }
    void OnStateUpdate(Animator&, float normalizedTime) override {
        // In a loop normalizedTime goes on past 1, so without m_isArmed the word would be added
        // again on every later frame.
        if (normalizedTime >= 1 && m_isArmed) g_heard.push_back(m_word);
        if (normalizedTime >= 1) m_isArmed = false;
    }
    void OnStateExit(Animator&) override { g_heard.push_back("left"); }
    FIELDS_AFTER(StateBehaviour, m_word)
    std::string m_word;
    bool m_isArmed = false;
};
STATE_BEHAVIOUR(OnceAtEnd)

std::shared_ptr<AnimationController> Parse(const std::string& inside) {
    return AnimationController::Parse(ParseXml("<anim>" + inside + "</anim>", "test.anim"), "test.anim");
}

struct AnimatorTest : testing::Test {
    World world;
    // Sets the limit for one frame above the 5 s that a test below steps at once.
    AnimatorTest() { world.SetLargestFrame(10); }
    Object& object = Object::Create("Thing");
    Animator& Machine(const std::string& inside) {
        g_heard.clear();
        // Gives events a method to call and the key "Listener.speed" a field to write.
        object.Add<Listener>();
        return object.Add<Animator>([&](Animator& animator) { animator.SetController(Parse(inside)); });
    }
    void Frames(int count, double seconds = 0.1) {
        for (int i = 0; i < count; ++i) world.Frame(seconds);
    }
    float X() const { return object.LocalPosition().x; }
};

TEST_F(AnimatorTest, ATriggerLeadsToTheStateOfItsNameAndASlowFrameDoesNotSkipIt) {
    Animator& machine = Machine(R"(<state name="Idle"/>
        <state name="Open" t="0.5"><k p="position" v="0 10" ease="linear"/></state>)");
    machine.m_isRealTime = true;
    // With game time stopped, progress below can come from real time alone.
    world.SetTimeScale(0);
    Frames(1);
    EXPECT_TRUE(machine.IsFinished());
    object.SetLocalPosition({3, 0, 0});
    Frames(1);
    EXPECT_EQ(X(), 3) << "what its state has no keys for belongs to others";

    machine.SetTrigger("Open");
    EXPECT_FALSE(machine.IsFinished()) << "a waiting trigger is still to be played";
    // The long frame enters Open but must not use up its 0.5 s, so x is still 0 afterwards.
    Frames(1, 5);  // the frame that loads the screen
    EXPECT_EQ(machine.StateName(), "Open");
    EXPECT_EQ(X(), 0);
    // 0.2 s of 0.5 s is 0.4 of the way from 0 to 10, so x is 4. The four frames after that pass
    // the end, where the last key holds.
    Frames(2);
    EXPECT_FLOAT_EQ(X(), 4);
    Frames(4);
    EXPECT_FLOAT_EQ(X(), 10);
    EXPECT_TRUE(machine.IsFinished());

    machine.SetEnabled(false);
    machine.SetTrigger("Open");
    object.SetLocalPosition({7, 0, 0});
    Frames(3);
    EXPECT_EQ(X(), 7) << "asleep, it writes nothing";
    machine.SetEnabled(true);
    Frames(1);
    EXPECT_EQ(X(), 0) << "but the trigger has waited";
}

TEST_F(AnimatorTest, TriggersSetInOneFrameArePlayedInTheOrderOfTheGraph) {
    Animator& machine = Machine(R"(<state name="Shown"/>
        <state name="Outro" t="0.2"><event t="0.2" call="OnCardsFinishMove" text="out"/></state>
        <state name="Intro" t="0.2"/>
        <go from="Shown" to="Outro" on="Outro"/> <go from="Outro" to="Intro" on="Intro" end="true"/>
        <go from="Intro" to="Shown" end="true"/>)");
    // Set first, but Shown has no way to Intro: the trigger has to wait until Outro has ended.
    machine.SetTrigger("Intro");
    machine.SetTrigger("Outro");
    Frames(1);
    EXPECT_EQ(machine.StateName(), "Outro");
    // Two frames reach the event at 0.2 s. Intro is entered by the next one.
    Frames(2);
    EXPECT_THAT(g_heard, ElementsAre("finish out"));
    Frames(1);
    EXPECT_EQ(machine.StateName(), "Intro");
    Frames(3);
    EXPECT_EQ(machine.StateName(), "Shown");
    // The event has not been sent a second time on the way out of Outro or later.
    EXPECT_THAT(g_heard, ElementsAre("finish out"));
}

TEST_F(AnimatorTest, BehavioursActOncePerEntryAlsoInLoops) {
    Animator& machine = Machine(R"(<state name="Turn" t="0.1" loop="true"><OnceAtEnd word="round"/></state>)");
    Frames(5);
    // After the entering frame, four frames of 0.1 s make about four rounds.
    EXPECT_GT(machine.NormalizedTime(), 3);
    EXPECT_THAT(g_heard, ElementsAre("round"));
    // Playing the current state leaves it and enters it again, which arms the behaviour once more.
    machine.Play("Turn");
    Frames(3);
    EXPECT_THAT(g_heard, ElementsAre("round", "left", "round"));
}

TEST_F(AnimatorTest, FollowsParametersAndConditions) {
    // Held takes its place between the keys from Pressure and not from time. The way there needs
    // both conditions.
    Animator& machine = Machine(R"(<state name="Up"><k p="Listener.speed" v="5"/></state>
        <state name="Held" by="Pressure"><k p="position" v="0,0 10,4" ease="linear"/></state>
        <go from="Up" to="Held" if="IsDown Boosts>1"/> <go from="Held" to="Up" if="!IsDown"/>)");
    machine.SetBool("IsDown", true);
    // One boost is not more than 1, so IsDown alone must not lead to Held.
    machine.SetInt("Boosts", 1);
    Frames(2);
    EXPECT_EQ(machine.StateName(), "Up");
    EXPECT_EQ(object.Find<Listener>()->m_speed, 5);
    machine.SetInt("Boosts", 2);
    // Halfway between 0,0 and 10,4 is 5,2.
    machine.SetFloat("Pressure", 0.5f);
    Frames(2);
    EXPECT_EQ(object.LocalPosition(), Vec3(5, 2, 0));
    machine.SetBool("IsDown", false);
    Frames(1);
    EXPECT_EQ(machine.StateName(), "Up");
}

TEST_F(AnimatorTest, FastForwardReachesTheEndInOneUpdateAndABlendStartsFromWhatItFinds) {
    Animator& machine = Machine(R"(<state name="Normal" t="0.2" blend="0.2"><k p="scale" v="1"/></state>
        <state name="Pressed" t="3"><k p="scale" v="1 0.5"/></state>)");
    Frames(1);
    // Pressed lasts 3 s, yet a single frame must bring its last key, 0.5.
    machine.FastForward("Pressed");
    Frames(1);
    EXPECT_EQ(object.LocalScale(), Vec3(0.5f));
    machine.SetTrigger("Normal");
    // The first frame enters Normal and the second is 0.1 s into a blend of 0.2 s: halfway from
    // 0.5 to 1 is 0.75.
    Frames(2);
    EXPECT_FLOAT_EQ(object.LocalScale().x, 0.75f);
    EXPECT_FALSE(machine.IsFinished());
}

TEST(AnimationFile, RefusesWhatItDoesNotKnowWithItsLine) {
    struct Case {
        const char* inside;
        const char* message;
    };
    for (const Case& c : {Case{"\n<state name='A' tt='1'/>", "test.anim:2: <state> has no 'tt'"},
                          Case{"<state name='A'><k p='wings' v='1'/></state>", "there is no property 'wings'"},
                          Case{"<state name='A'/><go from='A' to='B' on='x'/>", "there is no state 'B'"},
                          Case{"<state name='A'><Nonsense/></state>", "no state behaviour 'Nonsense'"},
                          Case{"<state name='A'><k p='scale' v='1 big'/></state>", "'big' is no number"}}) {
        try {
            Parse(c.inside);
            // Reached when Parse() accepts the text, which is a failure here.
            ADD_FAILURE() << c.inside;
        } catch (const ContentError& error) {
            EXPECT_THAT(error.what(), testing::HasSubstr(c.message));
        }
    }
}

}  // namespace
