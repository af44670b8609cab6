/*
 * Turns XML elements into template objects. Tag functions registered with the template builder
 * lead to ElementMaker, which makes one object, gives it a rectangle and components, spends the
 * attributes, builds the children and then points fields further up at it. A <use> is first filled
 * in by ScreenParts and then sent back through the builder as an ordinary element. Attributes are
 * taken out of a working copy, so what is left over must be a registered attribute or a field, or
 * the file is refused. Work that needs the finished tree, such as method calls, finishes and
 * animation tracks, waits in the builder's Later queue.
 */
#include "engine/ui/ScreenFile.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <map>
#include <sstream>

#include "engine/animation/Animator.h"
#include "engine/base/TextForms.h"
#include "engine/scene/Resources.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/EventList.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/ScreenParts.h"
#include "engine/ui/UIControls.h"

namespace {

// Asked anew at each call, so colours, styles and parts come from whichever world is current.
ScreenParts& Parts() { return World::Current().Service<ScreenParts>(); }

// Splits at white space. Empty text gives an empty list, so callers can loop over an absent
// attribute without a check.
std::vector<std::string> Words(const std::string& text) {
    std::istringstream in(text);
    return {std::istream_iterator<std::string>(in), {}};
}

// How many classes a component's own lies above that one, without their scopes; -1 when it isn't one.
int StepsAbove(const Component& component, std::string_view name) {
    int steps = 0;
    // Counts while walking down the chain of base classes: a class derived directly from UIButton
    // gives 0 for its own name and 1 for "UIButton".
    for (const RecordType* record = component.GetType().record; record; record = record->base, ++steps) {
        std::string_view own = record->name;
        if (const size_t scope = own.rfind("::"); scope != own.npos) own.remove_prefix(scope + 2);
        if (own == name) return steps;
    }
    return -1;
}

// --- Kinds of elements

struct Kinds {
    // The components are added in this order, after the RectTransform and those of "class".
    // "group" has an empty list because the rectangle is all it needs.
    std::map<std::string, std::vector<std::string>, std::less<>> components = {
        {"screen", {"Canvas", "CanvasGroup"}},
        {"group", {}},
        {"canvas", {"Canvas"}},
        {"image", {"UIImage"}},
        {"picture", {"UIRawImage"}},
        {"text", {"UIText"}},
        {"button", {"UIButton"}},
        {"toggle", {"UIToggle"}},
        {"slider", {"UISlider"}},
        {"scrollbar", {"UIScrollbar"}},
        {"dropdown", {"UIDropdown"}},
        {"field", {"UIInputField"}},
        {"trigger", {"UIEventTrigger"}},
        {"mask", {"RectMask"}},
        {"layout", {"UILayout"}},
    };
    struct Attribute {
        // The class name stands without its scope, as StepsAbove compares it.
        std::string component, name;
        std::function<void(const ElementAttribute&)> set;
    };
    // In order of registration. Several entries may share a name; FillOwn chooses by the
    // component's distance from the class.
    std::vector<Attribute> attributes;
    // Unlike attributes, these don't compete: a component gets the finish of its own class and
    // those of its bases.
    std::vector<std::pair<std::string, std::function<void(Component&)>>> finishes;
};

// Made at the first call, so registrations that run while other source files are initialised find
// the tables ready, whatever the order.
Kinds& AllKinds() {
    static Kinds kinds;
    return kinds;
}

// --- One element

thread_local const XmlElement* g_madeFromPart = nullptr;  // the element that is about to be built

// Serves one element and is gone after Make. The builder and the element are held by reference,
// and callbacks queued here refer to both later, so an element made on the fly must be handed to
// the builder's Keep first.
class ElementMaker {
public:
    // Whether this is the outermost element of a part is settled here, by address, because a <use>
    // among the children sets the pointer anew.
    ElementMaker(TemplateBuilder& builder, const XmlElement& element)
        : m_builder(builder), m_element(element), m_isPart(g_madeFromPart == &element) {}

    // The order of the steps matters: styles before anything is taken, components before the
    // place, the place before the text alignment, and children before the ids, since an id may
    // point at something inside.
    Object& Make(Object* parent) {
        const auto kind = AllKinds().components.find(m_element.name);
        if (kind == AllKinds().components.end())
            m_builder.Fail(m_element, "there is no element <" + m_element.name + ">");
        if (!m_element.text.empty())
            m_builder.Fail(m_element, "words belong into an attribute: text=\"" + m_element.text + "\"");
        // A copy, because the element itself is const and styles add to the list while Take
        // removes from it.
        m_left.attributes = m_element.attributes;
        // A style adds just what is missing, so the element's own attributes win over styles, and
        // an earlier style wins over a later one.
        for (const std::string& style : Words(Take("style"))) {
            if (!Parts().AddStyle(style, m_left)) m_builder.Fail(m_element, "there is no style '" + style + "'");
        }
        const std::vector<std::string> ids = Words(Take("id"));
        std::string name = Take("name");
        if (name.empty() && !ids.empty()) name = ids.front();
        // An <image> without id or name is called "image" under a parent that has a name; a root,
        // or a child of a nameless parent, is called after the file.
        if (name.empty()) name = parent && !parent->Name().empty() ? m_element.name : AssetName(m_builder.File());
        m_object = &Object::CreateInTemplate(name, parent);
        // These belong to the object and not to a component. They must be taken out here, or
        // FillFields would look for fields of these names. An empty value counts as not given.
        for (const char* attribute : {"tag", "layer", "active", "angles", "scale"}) {
            const std::string value = Take(attribute);
            if (!value.empty()) m_builder.SetObjectAttribute(*m_object, m_element, attribute, value);
        }

        // Must be there before Place and AlignText, which work on it, and it gives each element a
        // component for "anim" to hang on.
        m_object->Add<RectTransform>();
        // The class comes first: it is asked first for an attribute that two components know.
        for (const std::string& component : Words(Take("class"))) AddComponent(component);
        // Noted before the tag's own components arrive. MakeChild uses this list to tell a
        // component to fill in place from one to hand to BuildComponent.
        m_classes = m_object->Components();
        for (const std::string& component : kind->second) {
            if (!IsThere(component)) AddComponent(component);
        }
        // Looks at what is left after the styles were added, so a sprite that comes from a style
        // brings its image as well.
        const bool needsImage = m_left.Find("sprite") || m_left.Find("icon");
        if (needsImage && !m_object->Find<UIImage>()) m_object->Add<UIImage>();
        // These three set up defaults and come before FillFields, so a field given in the file has
        // the last word.
        Place();
        AlignText();
        LeaveHitsToControl();
        FillFields();

        for (const XmlElement& child : m_element.children) MakeChild(child);
        for (const std::string& id : ids) FillId(id);
        return *m_object;
    }

private:
    // Removes what it returns, so nothing read here turns up again in FillFields. An absent
    // attribute and an empty one both give an empty string.
    std::string Take(std::string_view name) {
        const auto found = std::ranges::find(m_left.attributes, name, [](const auto& one) { return one.first; });
        if (found == m_left.attributes.end()) return {};
        // Copied before the erase, which would leave a reference into the list dangling.
        const std::string value = found->second;
        m_left.attributes.erase(found);
        return value;
    }

    bool IsThere(const std::string& name) const {  // also as a class derived from it: <button class="RewardButton">
        return std::ranges::any_of(m_object->Components(),
                                   [&](const Component* component) { return StepsAbove(*component, name) >= 0; });
    }

    void AddComponent(const std::string& name) {
        const ComponentType* type = ComponentType::Find(name);
        // A type that is known but has no create function can't be added from a file and is
        // refused like an unknown one.
        if (!type || !type->create) m_builder.Fail(m_element, "there is no component class '" + name + "'");
        Component& component = m_object->Add(*type);
        for (const auto& [wanted, finish] : AllKinds().finishes) {
            // The function is copied into the callback, while the component and the element are
            // referred to and must last until the queue runs. A TypeError knows no place in the
            // file, so Fail adds it.
            if (StepsAbove(component, wanted) >= 0)
                m_builder.Later([&element = m_element, &builder = m_builder, &component, finish = finish](Object&) {
                    try {
                        finish(component);
                    } catch (const TypeError& error) {
                        builder.Fail(element, error.what());
                    }
                });
        }
    }

    // --- Its place

    std::vector<float> Numbers(const std::string& attribute, const std::vector<std::string>& words, size_t from) const {
        // `from` skips a leading word such as "tl". A word that is no number refuses the file; an
        // empty list means the attribute wasn't given, and callers check the count.
        std::vector<float> numbers;
        for (size_t i = from; i < words.size(); ++i) {
            const auto number = ParseDouble(words[i]);
            if (!number) m_builder.Fail(m_element, attribute + ": '" + words[i] + "' is no number");
            numbers.push_back(static_cast<float>(*number));
        }
        return numbers;
    }

    // Reads "size" first, then "at", which may replace that size, and last "anchors" and "pivot",
    // which replace what "at" chose.
    void Place() {
        RectTransform& rect = RectOf(*m_object);
        const std::vector<float> own = Numbers("size", Words(Take("size")), 0);
        if (!own.empty() && own.size() != 2) m_builder.Fail(m_element, "size needs width and height");
        // Without any size given, an element is 100 by 100.
        Vec2 size(100);
        if (own.size() == 2)
            size = {own[0], own[1]};
        else if (const auto* image = m_object->Find<UIImage>(); image && image->GetSprite())
            size = image->GetSprite()->Size();

        const std::string at = Take("at");
        // Screens and canvases cover their parent unless "at" says otherwise; other elements
        // without "at" sit in the middle.
        const bool isWhole = m_element.name == "screen" || m_element.name == "canvas";
        const std::vector<std::string> words = Words(at.empty() && isWhole ? "fill" : at);
        // A first word that doesn't begin with a letter is already a number: at="160 52" has no
        // side and gives a centred size.
        const std::string side =
            words.empty() || !std::isalpha(static_cast<unsigned char>(words[0][0])) ? "" : words[0];
        const std::vector<float> numbers = Numbers("at", words, side.empty() ? 0 : 1);
        const auto fail = [&] {
            m_builder.Fail(m_element, "at=\"" + at +
                                          "\" can't be read; it may be \"tl x y width height\" with any corner or side "
                                          "(t r b l c), \"fill l b r t\", or \"bottom distance thickness\"");
        };
        // Left-out numbers count as zero, so at="tl" sits right in the corner and at="fill" has no
        // insets.
        const auto number = [&](size_t i) { return i < numbers.size() ? numbers[i] : 0.0f; };

        // Fractions of the parent with y growing upwards, which is why the top corners have 1 and
        // offsets down from them are negative.
        static const std::map<std::string, Vec2> corners = {{"tl", {0, 1}},   {"t", {0.5f, 1}},    {"tr", {1, 1}},
                                                            {"l", {0, 0.5f}}, {"c", {0.5f, 0.5f}}, {"r", {1, 0.5f}},
                                                            {"bl", {0, 0}},   {"b", {0.5f, 0}},    {"br", {1, 0}}};
        if (const auto corner = corners.find(side); corner != corners.end() || side.empty()) {
            const bool isCentred = side.empty();
            // A corner or side takes an offset, or an offset and a size; a centred element takes
            // just a size, since its position stays zero.
            if (isCentred ? numbers.size() != 0 && numbers.size() != 2
                          : numbers.size() != 0 && numbers.size() != 2 && numbers.size() != 4)
                fail();
            const Vec2 point = isCentred ? Vec2(0.5f) : corner->second;
            if (isCentred && numbers.size() == 2) size = {numbers[0], numbers[1]};
            if (numbers.size() == 4) size = {numbers[2], numbers[3]};
            // Both anchors in one point keep the size fixed. at="tl 40 -24 260 48" puts anchors
            // and pivot at (0, 1), the size at 260 by 48 and the position at (40, -24): 40 to the
            // right and 24 down from the corner.
            rect.SetAnchors(point, point);
            rect.SetPivot(point);
            rect.SetSizeDelta(size);
            rect.SetAnchoredPosition(isCentred ? Vec2(0) : Vec2(number(0), number(1)));
        } else if (side == "fill") {
            if (numbers.size() != 0 && numbers.size() != 4) fail();
            rect.SetAnchors({0, 0}, {1, 1});
            // Offsets count from the anchors in the lower left and upper right corners, so insets
            // on the far sides are negated: "fill 56 0 16 0" gives a minimum of (56, 0) and a
            // maximum of (-16, 0).
            rect.SetOffsetMin({number(0), number(1)});
            rect.SetOffsetMax({-number(2), -number(3)});
        } else if (side == "top" || side == "bottom" || side == "left" || side == "right") {
            if (numbers.size() != 2) fail();
            const bool isRow = side == "top" || side == "bottom", isFar = side == "top" || side == "right";
            // The distance is positive in the file on all four edges; inwards from the top or the
            // right means a negative position.
            const float edge = isFar ? 1 : 0, away = isFar ? -numbers[0] : numbers[0];
            // The strip stretches along its edge and is fixed across it. "right 10 80" gives
            // anchors (1, 0) to (1, 1), pivot (1, 0.5), size delta (80, 0) and position (-10, 0).
            rect.SetAnchors(isRow ? Vec2(0, edge) : Vec2(edge, 0), isRow ? Vec2(1, edge) : Vec2(edge, 1));
            rect.SetPivot(isRow ? Vec2(0.5f, edge) : Vec2(edge, 0.5f));
            // Zero along the stretched axis means exactly as long as the parent's edge.
            rect.SetSizeDelta(isRow ? Vec2(0, numbers[1]) : Vec2(numbers[1], 0));
            rect.SetAnchoredPosition(isRow ? Vec2(0, away) : Vec2(away, 0));
        } else {
            fail();
        }

        const std::vector<float> anchors = Numbers("anchors", Words(Take("anchors")), 0),
                                 pivot = Numbers("pivot", Words(Take("pivot")), 0);
        // Both lists are checked before either is applied; leaving one out keeps what "at" set.
        if ((!anchors.empty() && anchors.size() != 4) || (!pivot.empty() && pivot.size() != 2)) {
            m_builder.Fail(m_element, "anchors needs four numbers, pivot two");
        }
        if (!anchors.empty()) rect.SetAnchors({anchors[0], anchors[1]}, {anchors[2], anchors[3]});
        if (!pivot.empty()) rect.SetPivot({pivot[0], pivot[1]});
    }

    // Words that hang on the left side of something start there.
    void AlignText() {
        auto* text = m_object->Find<UIText>();
        // An alignment from the element or a style is left for FillFields.
        if (!text || m_left.Find("alignment")) return;
        // Both anchors at the left edge add up to 0, both at the right edge to 2. In the middle it
        // is 0.5 + 0.5, stretched over the width 0 + 1, and both of these are centred.
        const float side = RectOf(*m_object).AnchorMax().x + RectOf(*m_object).AnchorMin().x;
        text->SetAlignment(side == 0   ? TextAlignment::MiddleLeft
                           : side == 2 ? TextAlignment::MiddleRight
                                       : TextAlignment::MiddleCenter);
    }

    // What decorates a control lets presses through, so that the control itself is what is hit.
    void LeaveHitsToControl() {
        const auto isControl = [](const Object& object) {
            return object.Find<UISelectable>() || object.Find<UIEventTrigger>();
        };
        auto* graphic = m_object->Find<UIGraphic>();
        if (!graphic || isControl(*m_object)) return;
        // The nearest control above decides and ends the search. If it has no graphic of its own
        // to be hit, the decoration stays a target, or presses would find nothing there.
        for (const Object* above = m_object->Parent(); above; above = above->Parent()) {
            if (isControl(*above)) {
                if (above->Find<UIGraphic>()) graphic->m_raycastTarget = false;
                return;
            }
        }
    }

    // --- Its fields

    void FillFields() {
        // Attributes are first sorted by component, so that each component is built once with all
        // its fields together.
        std::map<Component*, XmlElement> fields;  // what the template builder fills as it does elsewhere
        for (const auto& [name, value] : m_left.attributes) {
            // Registered attributes are asked first, so they can take over the name of a plain
            // field.
            if (!FillOwn(name, value) && !FindField(name, value, fields)) {
                m_builder.Fail(m_element, "<" + m_element.name + "> has no '" + name + "'");
            }
        }
        // Components without any attributes go through BuildComponent too, with an element that
        // holds just their name and place.
        for (Component* component : m_object->Components()) {
            const auto found = fields.find(component);
            XmlElement element = found == fields.end() ? XmlElement() : std::move(found->second);
            element.name = component->GetType().name;
            // Line and file are those of the tag, so that an error in a field points to where its
            // attribute was written.
            element.line = m_element.line;
            element.file = m_element.file;
            // The element is local to this loop; Keep gives it to the builder before anything can
            // refer to it.
            m_builder.BuildComponent(m_builder.Keep(std::move(element)), *m_object);
        }
    }

    // The first component that knows the attribute gets it, and the others aren't asked. Returns
    // false when it is unknown, so that FindField can try.
    bool FillOwn(const std::string& name, const std::string& value) {
        for (Component* component : m_object->Components()) {
            // The nearest class wins, so that a higher floor can give an attribute another meaning.
            const Kinds::Attribute* nearest = nullptr;
            int fewest = 0;
            for (const Kinds::Attribute& own : AllKinds().attributes) {
                const int steps = own.name == name ? StepsAbove(*component, own.component) : -1;
                // With equal distance the earlier registration stays, as a later one has to be
                // strictly nearer to replace it.
                if (steps < 0 || (nearest && steps >= fewest)) continue;
                nearest = &own;
                fewest = steps;
            }
            if (!nearest) continue;
            try {
                // The setter gets references, the value among them, which don't outlast this
                // element. One that puts off its work has to copy the value.
                nearest->set({m_builder, m_element, *m_object, *component, value});
            } catch (const TypeError& error) {
                m_builder.Fail(m_element, name + ": " + error.what());
            }
            // Leaving at once also matters because a setter may add components, as "anim" does
            // with an Animator, while this loop runs over the list.
            return true;
        }
        return false;
    }

    bool FindField(const std::string& name, const std::string& value, std::map<Component*, XmlElement>& fields) const {
        // For a deep name the component just has to know the first record: "a.b.c" looks for "a".
        const std::string first = name.substr(0, name.find('.'));
        for (Component* component : m_object->Components()) {
            // The rectangle is set by Place alone, so its fields can't be reached by name from
            // here.
            if (component->GetType().name == "RectTransform" || !component->GetType().record->FindField(first))
                continue;
            XmlElement* element = &fields[component];
            std::string rest = name;
            // Turns dots into nested elements: "a.b.c" becomes <a> holding <b> with the attribute
            // c. "a.b" and "a.d" share one <a>, because an element that is there already is used
            // again.
            for (size_t dot = rest.find('.'); dot != rest.npos; dot = rest.find('.')) {
                const std::string record = rest.substr(0, dot);
                rest.erase(0, dot + 1);
                auto inner = std::ranges::find(element->children, record, &XmlElement::name);
                if (inner == element->children.end()) {
                    element->children.emplace_back();
                    // Adding may move the siblings in memory, so the iterator is taken anew.
                    // `element` is their parent and stays where it is.
                    inner = element->children.end() - 1;
                    inner->name = record;
                    inner->line = m_element.line;
                    inner->file = m_element.file;
                }
                element = &*inner;
            }
            element->attributes.emplace_back(rest, value);
            return true;
        }
        return false;
    }

    // The name tells what a child is: "anim" is an animation for this object, a capital letter
    // starts a component class, and anything else is an object of its own below this one.
    void MakeChild(const XmlElement& child) {
        if (child.name == "anim") {
            // Elements without a file of their own come from the one being built; those of parts
            // carry theirs.
            const std::string& file = child.file.empty() ? m_builder.File() : child.file;
            SetAnimation(m_builder, m_element, *m_object, AnimationController::Parse(child, file));
        } else if (std::isupper(static_cast<unsigned char>(child.name[0]))) {
            // A component from the "class" attribute exists already, so its element fills that
            // one, which is how lists get in; other classes go to BuildComponent.
            const auto own =
                std::ranges::find(m_classes, child.name, [](const Component* one) { return one->GetType().name; });
            if (own == m_classes.end())
                m_builder.BuildComponent(child, *m_object);
            else
                m_builder.FillRecord(*(*own)->GetType().record, *own, child);
        } else {
            // For a registered tag this leads back to a new ElementMaker, with this object as the
            // parent.
            m_builder.Build(child, m_object);
        }
    }

    // --- Its id

    // The object or one of its components, as the field wants it. Places are
    // those of the element itself; of a part, what is called "value" comes
    // first: the words of a pill, the filling of a bar.
    bool Point(const Type& type, void* at) const {
        // `point` tells whether the field took what it was offered. Object and rectangle come
        // first, so a field of such a type gets the outermost element even of a part.
        if (type.point(at, m_object) || type.point(at, m_object->Find<RectTransform>())) return true;
        const auto tryObject = [&](Object& object) {
            if (type.point(at, &object)) return true;
            return std::ranges::any_of(object.Components(),
                                       [&](Component* component) { return type.point(at, component); });
        };
        // Null for an element that isn't a part, and for a part without anything called "value";
        // the search then goes on through the tree.
        Object* value = m_isPart ? m_object->FindInTree("value") : nullptr;
        if (value && tryObject(*value)) return true;
        bool isDone = false;
        // Inactive objects count as well. The callback returns false at the first fit, which ends
        // the walk.
        m_object->EachInTree(Inactive::Include, [&](Object& object) { return !(isDone = tryObject(object)); });
        return isDone;
    }

    // Starts at the parent, so an element never fills a field of its own components. When no class
    // above has a fitting field, nothing happens: the id then just serves as a name.
    void FillId(const std::string& id) const {
        for (const Object* above = m_object->Parent(); above; above = above->Parent()) {
            for (Component* component : above->Components()) {
                const Field* field = component->GetType().record->FindField(id);
                if (!field) continue;
                const Type& type = field->type();
                void* at = field->In(component);
                const bool isList = type.kind == Type::Kind::List && type.element().kind == Type::Kind::Ref;
                // A field of that name that holds neither a reference nor a list of references is
                // passed over, and the search goes on.
                if (!isList && type.kind != Type::Kind::Ref) continue;
                // The list grows by one and the new last place is filled: three siblings with the
                // same id take places 0, 1 and 2 in file order.
                if (isList) type.resize(at, type.count(at) + 1);
                void* place = isList ? type.item(at, type.count(at) - 1) : at;
                // The first matching field is final. If nothing here fits its type the file is
                // refused, rather than a class further up being tried.
                if (!Point(isList ? type.element() : type, place)) {
                    m_builder.Fail(m_element, "'" + id + "' has nothing that fits " + component->GetType().name + "." +
                                                  field->name);
                }
                return;
            }
        }
    }

public:
    // Shared by <anim> children and the "anim" attribute. An Animator that is already there is
    // used again and gets the new controller.
    static void SetAnimation(TemplateBuilder& builder, const XmlElement& element, Object& object,
                             std::shared_ptr<AnimationController> controller) {
        for (const AnimationState& state : controller->States()) {
            for (const AnimationEvent& event : state.events) {
                // Events can be checked at once, since the components of class and tag are added
                // before fields and children are read.
                const bool isKnown = std::ranges::any_of(object.Components(), [&](const Component* component) {
                    return component->GetType().record->FindMethod(event.call);
                });
                if (!isKnown) builder.Fail(element, "its animation calls '" + event.call + "', which it doesn't have");
            }
        }
        // Tracks may move children that aren't built yet, so they wait for the whole tree. The
        // callback holds its own share of the controller, because the other one is moved into the
        // Animator below.
        builder.Later([&builder, &element, &object, controller](Object&) {
            PrepareTracks(builder, element, object, *controller);
        });
        Animator* animator = object.Find<Animator>();
        if (!animator) animator = &object.Add<Animator>();
        animator->m_isRealTime = true;
        animator->SetController(std::move(controller));
    }

private:
    static void PrepareTracks(const TemplateBuilder& builder, const XmlElement& element, const Object& object,
                              const AnimationController& controller) {
        for (const AnimationState& state : controller.States()) {
            for (const AnimationTrack& track : state.tracks) {
                // A track without a target moves the object itself. The cast gives this case the
                // same type as what FindInTree returns.
                Object* target = track.target.empty() ? const_cast<Object*>(&object) : object.FindInTree(track.target);
                if (!target) builder.Fail(element, "its animation moves '" + track.target + "', which isn't there");
                // What fades takes along all that is in it.
                const bool isAlone = target->Children().empty() && target->Find<UIGraphic>();
                if (track.property == "alpha" && !isAlone && !target->Find<CanvasGroup>()) target->Add<CanvasGroup>();
            }
        }
    }

    TemplateBuilder& m_builder;
    const XmlElement& m_element;
    XmlElement m_left;  // its attributes and those of its styles, but for what is read already
    Object* m_object = nullptr;
    std::vector<Component*> m_classes;  // of its attribute "class"
    bool m_isPart;
};

Object& BuildUse(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    // Counts the <use> elements being built inside one another on this thread. The outermost
    // enters with 0, so 21 levels are allowed and the next one is refused, before a part that
    // contains itself can use up the stack.
    static thread_local int depth = 0;
    const std::string name = element.Get("part");
    const XmlElement* part = Parts().FindPart(name);
    if (!part) builder.Fail(element, "there is no part '" + name + "'");
    if (depth > 20) builder.Fail(element, "part '" + name + "' holds itself");
    const std::string& file = element.file.empty() ? builder.File() : element.file;
    const size_t end = file.find(": ");  // this <use> stands in a part itself
    const std::string place = end == file.npos ? file + ":" + std::to_string(element.line) : file.substr(0, end);
    XmlElement made = ScreenParts::Fill(*part, element, place);
    for (const XmlElement& child : element.children) {
        made.children.push_back(child);
        // What is written inside the <use> comes after the part's own children and keeps its own
        // file, as the filled part bears another one.
        if (made.children.back().file.empty()) made.children.back().file = builder.File();
    }
    struct Depth {
        // Counted by an object, so that the depth goes down again when building throws.
        Depth() { ++depth; }
        ~Depth() { --depth; }
    } deeper;
    // The pointer has to be that of the kept element, since ElementMaker compares addresses, and
    // it is set right before Build so that no other element comes between.
    const XmlElement& kept = builder.Keep(std::move(made));
    g_madeFromPart = &kept;
    return builder.Build(kept, parent);
}

// Builds a part by itself, without a <use>: placeholders take their defaults, and attributes
// without one are left out.
Object& BuildPart(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    const XmlElement& made = builder.Keep(ScreenParts::Fill(element, {}, ""));
    Object& object = builder.Build(made, parent);
    // Fill drops the part's name from the attributes, and an id of the outermost element would
    // name the object instead; this puts the part's name back.
    if (const std::string* name = element.Find("name")) object.SetName(*name);
    return object;
}

// The lists of parts and styles are no templates, but loading them as such checks each entry.
Object& BuildShelf(TemplateBuilder& builder, const XmlElement& element, Object* parent) {
    Object& shelf = Object::CreateInTemplate(element.name, parent);
    for (const XmlElement& child : element.children) {
        if (child.name == "part") BuildPart(builder, child, &shelf);
        // The result is thrown away; parsing is done for the error that an unreadable value
        // raises.
        if (child.name == "color") TypeOf<Colour>().parse(std::make_unique<Colour>().get(), child.Get("value"));
    }
    return shelf;
}

void SetColour(const ElementAttribute& attribute) {
    // "navy" or "navy/0.84"
    const size_t slash = attribute.value.find('/');
    const std::string name = attribute.value.substr(0, slash);
    const std::string* known = Parts().FindColour(name);
    // A word that isn't known is refused by name; anything that doesn't start with a letter is
    // left to the colour parser.
    if (!known && std::isalpha(static_cast<unsigned char>(name[0])))
        throw TypeError("there is no colour '" + name + "'");
    Colour colour;
    TypeOf<Colour>().parse(&colour, known ? *known : name);
    // "navy/0.84" takes navy and replaces its alpha by 0.84, whatever alpha the colour had.
    if (slash != attribute.value.npos) TypeOf<float>().parse(&colour.a, attribute.value.substr(slash + 1));
    // The cast holds because FillOwn calls this just for components that are a UIGraphic or
    // derived from it.
    static_cast<UIGraphic&>(attribute.component).SetColour(colour);
}

// Runs during static initialisation. The flag itself carries no information; it exists to have the
// registrations run.
[[maybe_unused]] const bool g_hasTags = [] {
    for (const auto& [tag, components] : AllKinds().components) {
        // One function serves all kinds, because Make looks up the components by the element's
        // name.
        RegisterTag(tag, [](TemplateBuilder& builder, const XmlElement& element, Object* parent) -> Object& {
            return ElementMaker(builder, element).Make(parent);
        });
    }
    RegisterTag("use", BuildUse);
    RegisterTag("part", BuildPart);
    RegisterTag("parts", BuildShelf);
    RegisterTag("styles", BuildShelf);

    RegisterElementAttribute("UIGraphic", "color", SetColour);
    // icon="flag" shows the sprite "icon-flag".
    RegisterElementAttribute("UIImage", "icon", [](const ElementAttribute& attribute) {
        static_cast<UIImage&>(attribute.component)
            .SetSprite(TextForm<std::shared_ptr<Sprite>>::Parse("icon-" + attribute.value));
    });
    RegisterElementAttribute("UIImage", "fill", [](const ElementAttribute& attribute) {
        std::string name = attribute.value;
        // Lets files write the value in small letters: "row" is parsed as "Row".
        if (!name.empty()) name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
        TypeOf<ImageFill>().parse(&static_cast<UIImage&>(attribute.component).m_fill, name);
    });
    // "12", or "+2" over the canvas that it stands in.
    RegisterElementAttribute("Canvas", "order", [](const ElementAttribute& attribute) {
        int order = 0;
        // The comparison serves as an index: 1 skips the plus sign, 0 keeps the whole text.
        TypeOf<int>().parse(&order, attribute.value.substr(attribute.value.starts_with('+')));
        const Object* parent = attribute.object.Parent();
        // Searched from the parent, so that the canvas doesn't find itself. The one above has its
        // order already, since an element's fields are filled before its children are made: "+2"
        // below order 10 gives 12, and without a canvas above it gives 2.
        const Canvas* above = parent ? parent->FindInParents<Canvas>() : nullptr;
        if (attribute.value.starts_with('+') && above) order += above->SortingOrder();
        static_cast<Canvas&>(attribute.component).SetSortingOrder(order);
    });
    // "call" means another event for each kind of control; FillOwn picks the entry that belongs to
    // the component.
    RegisterElementAttribute("UIButton", "call", [](const ElementAttribute& attribute) {
        BindCalls(attribute, static_cast<UIButton&>(attribute.component).m_onClick);
    });
    RegisterElementAttribute("UIToggle", "call", [](const ElementAttribute& attribute) {
        BindCalls(attribute, static_cast<UIToggle&>(attribute.component).m_onValueChanged);
    });
    RegisterElementAttribute("UISlider", "call", [](const ElementAttribute& attribute) {
        BindCalls(attribute, static_cast<UISlider&>(attribute.component).m_onValueChanged);
    });
    RegisterElementAttribute("UIDropdown", "call", [](const ElementAttribute& attribute) {
        BindCalls(attribute, static_cast<UIDropdown&>(attribute.component).m_onValueChanged);
    });
    RegisterElementAttribute("UIInputField", "call", [](const ElementAttribute& attribute) {
        BindCalls(attribute, static_cast<UIInputField&>(attribute.component).m_onEndEdit);
    });
    // Registered for the rectangle because each element has one, so any tag can be animated.
    RegisterElementAttribute("RectTransform", "anim", [](const ElementAttribute& attribute) {
        auto controller = TextForm<std::shared_ptr<AnimationController>>::Parse(attribute.value);
        if (!controller) throw TypeError("needs the name of an animation");
        ElementMaker::SetAnimation(attribute.builder, attribute.element, attribute.object, std::move(controller));
    });
    return true;
}();

}  // namespace

// The object belongs to the ScreenParts of the current world; clone it rather than change or
// delete it. Null when there is no such part or it couldn't be built.
Object* FindPart(std::string_view name) { return Parts().FindTemplate(name); }

void SetElementKind(std::string tag, std::vector<std::string> components) {
    // Must come before the tag is moved into the table below. The new list replaces the old one as
    // a whole, so it has to name all the components that the tag needs.
    RegisterTag(tag, [](TemplateBuilder& builder, const XmlElement& element, Object* parent) -> Object& {
        return ElementMaker(builder, element).Make(parent);
    });
    AllKinds().components[std::move(tag)] = std::move(components);
}

void RegisterElementAttribute(std::string component, std::string name,
                              std::function<void(const ElementAttribute&)> set) {
    // Adds without replacing: a second entry for the same class and name has no effect, while one
    // for a more derived class wins there.
    AllKinds().attributes.push_back({std::move(component), std::move(name), std::move(set)});
}

void RegisterElementFinish(std::string component, std::function<void(Component& component)> finish) {
    AllKinds().finishes.emplace_back(std::move(component), std::move(finish));
}

// The words are split and copied now, because the attribute's text is gone when the callback runs.
// The list and the object are referred to and must still be there then. Blanks separate calls, so
// an argument can't contain any.
void BindCalls(const ElementAttribute& attribute, EventList& list) {
    // Named objects may stand further down in the file.
    attribute.builder.Later([&builder = attribute.builder, &element = attribute.element, &object = attribute.object,
                             &list, calls = Words(attribute.value)](Object& root) {
        for (const std::string& call : calls) {
            // A dot separates object and method just after a leading '#'. In "#fan.OnCard(1)" the
            // dot is at 4 and the bracket at 11, which gives the object "fan", the method "OnCard"
            // and the argument "1".
            const size_t dot = call.starts_with('#') ? call.find('.') : call.npos;
            const size_t open = call.find('('), start = dot == call.npos ? 0 : dot + 1;
            const std::string method = call.substr(start, open == call.npos ? open : open - start);
            Value argument;
            // The argument is handed over as text; without brackets the value stays empty.
            if (open != call.npos) argument = call.substr(open + 1, call.rfind(')') - open - 1);
            const Object* from = dot == call.npos ? &object : root.FindInTree(call.substr(1, dot - 1));
            Component* target = nullptr;
            // A named object is asked alone, and a name that isn't found leaves no target. Without
            // a name the search climbs from the element itself through its parents.
            for (const Object* above = from; above && !target; above = dot == call.npos ? above->Parent() : nullptr) {
                for (Component* component : above->Components()) {
                    // On one object the first component with the method is taken, which puts those
                    // from "class" ahead of the tag's own.
                    if (!target && component->GetType().record->FindMethod(method)) target = component;
                }
            }
            if (!target) builder.Fail(element, "there is no method '" + call + "' for it to call");
            list.AddCall(target, method, std::move(argument));
        }
    });
}
