#include "engine/ui/UIComponent.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/RectTransform.h"

RectTransform& UIComponent::GetRectTransform() const { return RectOf(GetObject()); }

Canvas* UIComponent::FindCanvas() const { return GetObject().FindInParents<Canvas>(); }
