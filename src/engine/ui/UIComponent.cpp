/*
 * Gathers what drawing and hitting ask of an object in one walk over its components, each
 * UIComponent entering itself, instead of one search per type.
 */
#include "engine/ui/UIComponent.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"

ElementParts ElementParts::Of(const Object& object) {
    ElementParts parts;
    for (Component* component : object.Components()) {
        if (auto* element = dynamic_cast<UIComponent*>(component)) element->JoinParts(parts);
    }
    return parts;
}

RectTransform& UIComponent::GetRectTransform() const { return RectOf(GetObject()); }

Canvas* UIComponent::FindCanvas() const { return GetObject().FindInParents<Canvas>(); }
