#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/Template.h"

// Screens, popups, overlays and what they are made of, in XML; one tag makes
// one object with a rectangle. They are templates: FindTemplate("MainScreen").
//
//   <screen class="UIRaceScreen" order="10" anim="fade">
//     <image id="fuelBar" at="t 0 -64 420 28" sprite="round" fill="row"/>
//     <text id="distanceText" at="tl 40 -24 260 48" style="white40"/>
//     <use part="lime" id="continueButton" at="br -23 22 440 97" text="PLAY" icon="flag" call="OnContinue"/>
//     <canvas order="+2"> … </canvas>
//   </screen>
//
// `at` is an anchor (tl t tr l c r bl b br), an offset and a size; `fill` with
// insets l b r t; or `top`, `bottom`, `left`, `right` with the distance from
// that edge and the thickness. A size alone is centred. `anchors` (min x y, max
// x y), `pivot` and `size` serve the rest.
//
// `id="x"` puts the element, or the component of it that fits, into the field
// m_x of the nearest class above that has one; equal ids fill a list in order.
// A key with a price has two: id="buyButton costText". The first is its name.
// `class` adds a component, `style` takes attributes from styles.xml. All other
// attributes are fields of the element's components, by name, deep ones with
// dots; lists stand in an element of the class's name. Whatever is unknown is
// refused with file and line.
//
// Parts stand in parts.xml, or in a file of their own:
//
//   <part name="pill" as="image" size="160 52" sprite="round" color="navy">
//     <image if="icon" at="l 0 0 52 52" sprite="icon-{icon}"/>   only when <use> gives an icon
//     <text name="value" at="fill 56 0 16 0" text="{text}"/>     without a text, the attribute is left out
//   </part>
//
// What <use> gives besides goes to the part's outermost element. Its id finds
// what is called "value" inside first: the words of a pill, the filling of a bar.

// A part as a template, for what is cloned while the game runs: cells of lists.
Object* FindPart(std::string_view name);

// --- For the floors above

// The components that a tag gets. "button" makes a UIButton until somebody knows better.
void SetElementKind(std::string tag, std::vector<std::string> components);

// An attribute that is no plain field, for elements with that component or one derived from it.
struct ElementAttribute {
    TemplateBuilder& builder;
    const XmlElement& element;
    Object& object;
    Component& component;
    const std::string& value;
};
void RegisterElementAttribute(std::string component, std::string name,
                              std::function<void(const ElementAttribute&)> set);

// Runs for each such component when the whole file stands and references are set.
// May throw a TypeError, which refuses the file.
void RegisterElementFinish(std::string component, std::function<void(Component& component)> finish);

// "OnContinue", "OnTab(2)", "#fan.OnCard(1) OnCard(1)": registered methods of
// the named object, else of the nearest component above that has one. Throws
// ContentError through the builder when there is none.
class EventList;
void BindCalls(const ElementAttribute& attribute, EventList& list);
