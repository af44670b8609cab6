/*
 * Copies the pose, size, scale and colour of its own element onto a target elsewhere in the tree.
 * SetTarget takes over the colour of the target's graphic and syncs once; after that OnFrame syncs
 * when the element has moved or its rect has changed. The target is also switched on and off with
 * this component and destroyed along with it.
 */
#include "ui/framework/RectTransformDummy.h"

COMPONENT(RectTransformDummy)

void RectTransformDummy::SetTarget(RectTransform* target) {
    m_target = target;
    if (!target) return;
    m_graphic = target->GetObject().Find<UIGraphic>();
    // Read before Sync, which would otherwise paint the graphic with the colour held here before.
    if (m_graphic) m_color = m_graphic->GetColour();
    Sync();
}

void RectTransformDummy::Sync() {
    RectTransform* target = m_target.Get();
    if (!target) return;
    const RectTransform& own = GetRectTransform();
    Object& object = target->GetObject();
    const Vec3 scale = GetObject().Scale(), parentScale = object.Parent() ? object.Parent()->Scale() : Vec3(1);
    // With both anchors at one point the size delta is the size itself, however large the target's
    // parent is.
    target->SetAnchors(Vec2(0.5f), Vec2(0.5f));
    target->SetPivot(own.Pivot());
    target->SetSizeDelta(own.Size());
    // Divides the parent's scale out: 2 here under a parent of 0.5 gives a local 4. A parent scale
    // of 0 gives 0 instead of a division by zero.
    object.SetLocalScale({parentScale.x != 0 ? scale.x / parentScale.x : 0,
                          parentScale.y != 0 ? scale.y / parentScale.y : 0,
                          parentScale.z != 0 ? scale.z / parentScale.z : 0});
    object.SetPose(GetObject().Position(), GetObject().Rotation());
    if (m_graphic) m_graphic->SetColour(m_color);
    // OnFrame tests against this rect and the moved mark, so both are renewed last; otherwise it
    // would sync again every frame.
    m_syncedRect = own.GetRect();
    GetObject().ResetMoved();
}

void RectTransformDummy::OnFrame() {
    if (GetObject().HasMoved() || !(GetRectTransform().GetRect() == m_syncedRect))
        Sync();
    else if (m_syncColorOnFrame && m_graphic)
        m_graphic->SetColour(m_color);
}

void RectTransformDummy::OnEnable() {
    if (m_target) m_target->GetObject().SetActive(true);
}
void RectTransformDummy::OnDisable() {
    if (m_target) m_target->GetObject().SetActive(false);
}
void RectTransformDummy::OnDestroy() {
    if (m_target) Destroy(&m_target->GetObject());
}
