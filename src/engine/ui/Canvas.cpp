/*
 * Finds the canvas that rules a nested one, fits the outermost to the window and tells the
 * elements below when their canvas changes. Mode, size and scale follow from the root, which is
 * looked up through the parents on each call, so a moved canvas leaves no stale copy behind.
 * Switching on or off also enters the canvas in UISystem or takes it out, and that comes before
 * the listeners hear of it.
 */
#include "engine/ui/Canvas.h"

#include "engine/base/Guard.h"
#include "engine/render/Camera.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UISelectable.h"
#include "engine/ui/UISystem.h"

COMPONENT(Canvas)
COMPONENT(CanvasGroup)

Canvas* Canvas::FindParent() const {
    // The search starts one object higher, or the canvas would find itself and Root would never
    // end.
    const Object* above = GetObject().Parent();
    return above ? above->FindInParents<Canvas>() : nullptr;
}

Canvas& Canvas::Root() const {
    Canvas* above = FindParent();
    return above ? above->Root() : const_cast<Canvas&>(*this);
}

bool Canvas::IsShown() const {
    if (!IsRunning()) return false;
    const Canvas* above = FindParent();
    return !above || above->IsShown();
}

Camera* Canvas::GetCamera() const { return GetMode() == Mode::World ? ::Camera::Main() : nullptr; }

float Canvas::Scale() const { return GetMode() == Mode::World ? 1.0f : GetWorld().Service<UISystem>().Scale(); }
Vec2 Canvas::Size() const { return Root().GetRectTransform().Size(); }
Vec2 Canvas::PixelSize() const { return Size() * Scale(); }

void Canvas::FitToScreen() {
    if (!IsRoot() || m_mode == Mode::World) return;
    const UISystem& system = GetWorld().Service<UISystem>();
    RectTransform& rect = GetRectTransform();
    const Vec3 centre(system.ScreenSize() / 2.0f, 0);
    const Object* parent = GetObject().Parent();
    // At a scale of 1.5, a window of 1920 x 1080 gives a rect of 1280 x 720 units, which the local
    // scale brings back to 1920 x 1080 pixels.
    GetObject().SetLocalScale(Vec3(system.Scale()));
    rect.m_pivot = Vec2(0.5f);
    rect.m_sizeDelta = system.ScreenSize() / system.Scale();
    // The centre is a world point, while the rect is placed in its parent's space.
    rect.m_anchoredPosition = Vec2(parent ? parent->PointToLocal(centre) : centre);
    rect.Place();
}

void Canvas::OnWake() { FitToScreen(); }

void Canvas::OnEnable() {
    GetWorld().Service<UISystem>().Add(*this);
    TellTree();
}

void Canvas::OnDisable() {
    GetWorld().Service<UISystem>().Remove(*this);
    // If the whole object went inactive, its tree did too, and there is no active element left to
    // tell.
    if (GetObject().IsActiveInHierarchy()) TellTree();
}

void Canvas::OnParentChanged() {
    FitToScreen();
    TellTree();
}

void Canvas::TellTree() {
    std::vector<Ref<UIComponent>> listeners;  // they may change the tree
    GetObject().EachInTree(Inactive::Skip, [&](const Object& object) {
        for (Component* component : object.Components()) {
            auto* listener = dynamic_cast<UIComponent*>(component);
            if (listener && listener->HasWoken()) listeners.push_back(listener);
        }
        return true;
    });
    for (const Ref<UIComponent>& listener : listeners) {
        // A listener destroyed by an earlier one reads as null here and is passed over.
        if (listener) Guarded("OnCanvasChanged", listener.Get(), [&] { listener->OnCanvasChanged(); });
    }
}

void CanvasGroup::SetInteractable(bool interactable) {
    if (m_interactable == interactable) return;
    m_interactable = interactable;
    for (UISelectable* control : GetObject().FindAllInChildren<UISelectable>()) control->RefreshState();
}
