/*
 * Checks how XML becomes objects with components, and what is said when it cannot. Wheel and Rig
 * exist to give the parser fields of many kinds: numbers, text, points, references, and lists of
 * each sort. One test reads a correct template and clones it. The others run through a table of
 * broken ones, where ErrorOf turns the exception into text that must contain the expected message.
 */
#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Template.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Wheel : public Component {
public:
    // Written as radius in the XML: the attribute goes without the m_, while error messages about
    // its value give the member's full name.
    float m_radius = 0.5f;
    FIELDS_AFTER(Component, m_radius)
};
COMPONENT(Wheel)

class Rig : public Component {
public:
    // Has its own list of fields, so each axles element in the XML fills one of these. What is not
    // written keeps its default.
    struct Axle {
        Ref<Wheel> m_left;
        float m_torque = 1;
        FIELDS(m_left, m_torque)
    };
    std::vector<Axle> m_axles;
    std::vector<Ref<Object>> m_parts;
    std::vector<Vec2> m_hull;
    Ref<Object> m_body;
    std::string m_title;
    FIELDS_AFTER(Component, m_axles, m_parts, m_hull, m_body, m_title)
    MARKS({"m_body", FieldMark::Required})
};
COMPONENT(Rig)

class TemplateTest : public testing::Test {
protected:
    // Catches ContentError alone, so an exception of another type fails the test. If nothing is
    // thrown, the text returned matches none of the expected messages.
    std::string ErrorOf(const std::string& xml) {
        try {
            ParseTemplate(xml, "Truck.xml");
        } catch (const ContentError& error) {
            return error.what();
        }
        return "no error";
    }
    World m_world;
};

TEST_F(TemplateTest, ReadsObjectsFieldsListsAndReferences) {
    // The Rig names #Shell and #FL before either has been read, so references can only be resolved
    // once the whole tree is there. The two objects called Light show that a name may occur twice
    // as long as nothing refers to it.
    const auto truck = ParseTemplate(R"(
        <object name="Truck" tag="Player">
          <Rig body="#Shell" title="Big one" parts="#Shell #FL" hull="-1,0 1,0.5">
            <axles left="#FL" torque="3"/>
            <axles torque="4"/>
          </Rig>
          <object name="Shell" at="0 1 -0.5" active="false"/>
          <object name="FL"><Wheel radius="0.75" enabled="false"/></object>
          <object name="Light"/> <object name="Light"/>
        </object>)",
                                     "Truck.xml");
    EXPECT_EQ(truck->Children().size(), 4u);
    const Rig& rig = *truck->Find<Rig>();
    EXPECT_EQ(rig.m_axles.size(), 2u);
    // The XML names an object, but the field wants a Wheel, so the reference leads to that
    // component on the object.
    EXPECT_FLOAT_EQ(rig.m_axles[0].m_left->m_radius, 0.75f);
    EXPECT_FALSE(rig.m_axles[0].m_left->IsEnabled());
    EXPECT_FLOAT_EQ(rig.m_axles[1].m_torque, 4);
    EXPECT_EQ(rig.m_parts[0], rig.m_body);
    // Blanks part the points and commas part their numbers: "-1,0 1,0.5" is two points, and this
    // is the second.
    EXPECT_EQ(rig.m_hull[1], Vec2(1, 0.5f));
    EXPECT_FLOAT_EQ(rig.m_body->LocalPosition().y, 1);

    Object& live = Clone(*truck);
    // References inside the tree must lead to the clone's own wheel and not back to the
    // template's.
    EXPECT_EQ(live.Find<Rig>()->m_axles[0].m_left, live.FindChild("FL")->Find<Wheel>());
}

// The name becomes part of the test's name, so it has to be unique and made of letters, digits or
// underscores.
struct Refusal {
    const char* name;
    const char* xml;
    const char* error;
};
class TemplateRefuses : public TemplateTest, public testing::WithParamInterface<Refusal> {};

// Looks for a part of the message, so a row can leave out the file and line where they are not its
// point.
TEST_P(TemplateRefuses, WithFileAndLine) { EXPECT_THAT(ErrorOf(GetParam().xml), HasSubstr(GetParam().error)); }

INSTANTIATE_TEST_SUITE_P(
    Template, TemplateRefuses,
    testing::Values(
        Refusal{"UnknownClass", "<object>\n<Wheal/></object>", "Truck.xml:2: there is no component class 'Wheal'"},
        Refusal{"UnknownField", "<object>\n<Wheel\nradios=\"1\"/></object>",
                "Truck.xml:2: Wheel has no field 'radios'"},
        Refusal{"BrokenNumber", "<object>\n\n<Wheel radius=\"1o\"/></object>",
                "Truck.xml:3: Wheel.m_radius: expected a number, found \"1o\""},
        Refusal{"BrokenSwitch", "<object>\n<Wheel enabled=\"of\"/></object>",
                "Truck.xml:2: Wheel.enabled: expected true or false"},
        Refusal{"MissingReference", "<object><Rig body=\"#Shell\"/></object>",
                "Truck.xml:1: Rig.m_body: there is no object '#Shell'"},
        Refusal{"WrongReference", "<object name=\"a\"><Rig body=\"#a\"><axles left=\"#a\"/></Rig></object>",
                "has nothing that fits"},
        Refusal{"EmptyRequiredField", "<object><Rig/></object>", "Truck.xml:1: Rig: m_body: must not be empty"},
        Refusal{"ListWrittenTwice",
                "<object name=\"a\"><Rig body=\"#a\" parts=\"#a\">\n<parts value=\"#a\"/></Rig></object>",
                "Truck.xml:2: Rig has 'parts' twice"},
        Refusal{"UnknownLayer", "<object layer=\"Moon\"/>", "there is no layer 'Moon'"},
        Refusal{"BrokenXml", "<object>\n<a></object>", "Truck.xml:2"}),
    [](const auto& row) { return std::string(row.param.name); });

}  // namespace
