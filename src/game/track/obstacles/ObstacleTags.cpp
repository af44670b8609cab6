// What the templates of obstacles and props write only once:
//
//   <lanes name="Arm*" at="24.99 0 0"> … </lanes>
//       an object for each lane, at the lane's depth and on its layer. In all that
//       it holds, * stands for Player and then for Opponent: connected="#Arm*".
//   <debris file="CrateDebris" mass="0.03"/>
//       the pieces of a model (its nodes Debris1, 2 …), each with its body and box.
//   <arc file="LoopSegment" radius="7.5" from="-90" to="115" friction="0.15"/>
//       a stretch of a loop about its origin, in driving order: degrees from +x. What is
//       seen of it, a piece each `step` degrees, stands beside the object that holds it,
//       for a loop switches its lines off. `foot` and `top`: metres towards the other lane.
#include <cmath>

#include "engine/base/TextForms.h"
#include "engine/physics/Collider.h"
#include "engine/render/Model.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Template.h"
#include "game/track/Level.h"

namespace {

void PutLaneWord(XmlElement& element, const std::string& lane) {
    for (auto& [attribute, value] : element.attributes) {
        for (size_t at = value.find('*'); at != value.npos; at = value.find('*', at)) value.replace(at, 1, lane);
    }
    for (XmlElement& child : element.children) PutLaneWord(child, lane);
}

Object& BuildLane(TemplateBuilder& builder, XmlElement element, Object* parent, const std::string& lane, float depth) {
    PutLaneWord(element, lane);
    element.name = "object";
    Object& object = builder.Build(builder.Keep(std::move(element)), parent);
    object.SetLocalPosition(object.LocalPosition() + Vec3(0, 0, depth));
    object.EachInTree(Inactive::Include, [&](Object& part) {
        if (part.Layer() == 0) part.SetLayer(LayerNumber(lane + " Only"));
        return true;
    });
    return object;
}

Object& BuildLanes(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    if (element.Get("name").find('*') == std::string::npos) builder.Fail(element, "<lanes> needs a name with a *");
    BuildLane(builder, element, parent, "Player", Level::m_playerOffset.z);
    return BuildLane(builder, element, parent, "Opponent", -Level::m_playerOffset.z);
}

std::string Text(std::initializer_list<float> numbers) {
    std::string text;
    for (const float number : numbers) text += (text.empty() ? "" : " ") + FormatFloat(number);
    return text;
}

Object& BuildDebris(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    const std::string file = element.Get("file"), mass = element.Get("mass", "0.05");
    const auto model = LoadResource<Model>(file);
    if (!model) builder.Fail(element, "there is no model '" + file + "'");
    XmlElement group{
        "object", {{"name", element.Get("name", "Debris")}, {"at", element.Get("at", "0 0 0")}}, {}, {}, element.line};
    for (const Model::Node& node : model->Nodes()) {
        if (!node.name.starts_with("Debris") || !node.mesh) continue;
        const Bounds bounds = node.mesh->GetBounds();
        const Vec3 at = node.position, size = 2.0f * bounds.extent;
        XmlElement piece{"model",
                         {{"file", file}, {"node", node.name}, {"at", Text({at.x, at.y, at.z})}, {"layer", "Debris"}},
                         {},
                         {},
                         element.line};
        piece.children.push_back({"Body", {{"mass", mass}}, {}, {}, element.line});
        piece.children.push_back(
            {"BoxCollider",
             {{"size", Text({size.x, size.y})}, {"offset", Text({bounds.centre.x, bounds.centre.y})}},
             {},
             {},
             element.line});
        group.children.push_back(std::move(piece));
    }
    if (group.children.empty()) builder.Fail(element, "'" + file + "' has no pieces called Debris1, 2 …");
    return builder.Build(builder.Keep(std::move(group)), parent);
}

Object& BuildArc(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    const auto number = [&](const char* attribute, float fallback) {
        const std::string* text = element.Find(attribute);
        const std::optional<double> value = text ? ParseDouble(*text) : fallback;
        if (!value) builder.Fail(element, std::string(attribute) + " is no number");
        return static_cast<float>(*value);
    };
    const float radius = number("radius", 7.5f), from = number("from", -90), to = number("to", 90);
    const float step = number("step", 15), foot = number("foot", 0), top = number("top", 0);
    if (step < 1) builder.Fail(element, "step must be a degree or more");
    const float towardsMiddle = element.Get("lane", "Player") == "Player" ? 1.0f : -1.0f;

    if (!parent || !parent->Parent()) builder.Fail(element, "<arc> stands in an object within another");
    Object& line = Object::CreateInTemplate("Line", parent);
    Object& looks = Object::CreateInTemplate("Looks", parent->Parent());
    if (const std::string* at = element.Find("at")) {
        builder.SetObjectAttribute(line, element, "at", *at);
        builder.SetObjectAttribute(looks, element, "at", *at);
    }
    constexpr int k_pieces = 40;  // fewer, and wheels feel the corners
    std::string points;
    for (int i = 0; i <= k_pieces; ++i) {
        const float angle = std::lerp(from, to, static_cast<float>(i) / k_pieces) * k_radians;
        points += FormatFloat(radius * std::cos(angle)) + "," + FormatFloat(radius * std::sin(angle)) + " ";
    }
    builder.BuildComponent(
        builder.Keep(
            {"EdgeCollider", {{"points", points}, {"friction", element.Get("friction", "1")}}, {}, {}, element.line}),
        line);

    const std::string file = element.Get("file");
    const float scale = number("scale", 1), width = number("width", 1);
    for (float angle = from + step / 2; !file.empty() && angle < to; angle += step) {
        const float height = 0.5f - 0.5f * std::cos((angle + 90) * k_radians);  // 0 at the foot, 1 at the top
        const float depth = towardsMiddle * std::lerp(foot, top, height);
        builder.Build(builder.Keep({"model",
                                    {{"file", file},
                                     {"name", "Segment"},
                                     {"at", Text({0, 0, depth})},
                                     {"angles", Text({0, 0, angle + 90})},
                                     {"scale", Text({scale, scale, width})}},
                                    {},
                                    {},
                                    element.line}),
                      &looks);
    }
    return line;
}

[[maybe_unused]] const bool g_areTagsKnown = [] {
    RegisterTag("lanes", BuildLanes);
    RegisterTag("debris", BuildDebris);
    RegisterTag("arc", BuildArc);
    return true;
}();

}  // namespace
