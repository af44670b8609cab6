#pragma once

#include <string>

#include "engine/ui/PointerEvents.h"

class RectTransform;

struct UIUtils {
    static std::string GetComponentPath(const Component& component);  // "/MainScreen/Title"
    static bool IsPointerDoubleClick(const PointerEvent& event);      // fingers only
    // In pixels. Without an object: over anything at all.
    static bool IsPointerOverUIObject(float x, float y, const Object* object = nullptr);
    // Where `to` must be anchored to stand on `from`, which may have another parent and other anchors.
    static Vec2 SwitchToRectTransform(const RectTransform& from, const RectTransform& to);
};

// Switches a whole object on or off. What a screen's file left out stays none.
void SetShown(Object* object, bool isShown);
void SetShown(const Component* part, bool isShown);  // with all that lies on its object
template <class T>
void SetShown(const Ref<T>& part, bool isShown) {
    SetShown(part.Get(), isShown);
}

void Route(EnumValue event, const Value& parameter = {});  // to everybody, over EventRouter::Global()
void ShowLoadingOverlay(bool isShown);                     // which covers everything and takes no press
