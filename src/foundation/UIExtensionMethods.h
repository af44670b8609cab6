#pragma once

#include <string_view>

#include "engine/ui/RectTransform.h"
#include "engine/ui/UISelectable.h"

class Canvas;

// Helpers over the rectangles and components of the interface.
struct UIExtensionMethods {
    // Makes the child cover its parent and reach `padding` beyond each edge
    // (inside it when negative). Without a parent it keeps the one that it has.
    static void SetParentAndStretch(RectTransform& child, RectTransform* parent, float padding = 0);
    // The same for what stands on the rectangles. Controls fill or are filled exactly, whatever the padding.
    template <class Child, class Parent>
    static void SetParentAndStretch(Child& child, Parent* parent, float padding = 0) {
        constexpr bool k_isControl = std::is_base_of_v<UISelectable, Child> || std::is_base_of_v<UISelectable, Parent>;
        SetParentAndStretch(RectOf(child.GetObject()), parent ? &RectOf(parent->GetObject()) : nullptr,
                            k_isControl ? 0 : padding);
    }

    static void CloneOther(RectTransform& rect, const RectTransform& other);  // parent and place

    // Where on a canvas, from its middle, the camera sees a point; without a camera the main one.
    static Vec2 WorldToCanvas(const Canvas& canvas, Vec3 worldPos, const Camera* cam = nullptr);

    // Letters, digits and underscores, not beginning with a digit. A line break at the end is let through.
    static bool IsValidIndentifier(std::string_view str);

    // The first other T on the same object.
    template <class T>
    static T* GetAnotherComponent(const Component& a) {
        for (Component* component : a.GetObject().Components()) {
            if (component == &a) continue;
            if (T* found = dynamic_cast<T*>(component)) return found;
        }
        return nullptr;
    }
};
