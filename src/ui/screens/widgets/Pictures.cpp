#include "ui/screens/widgets/Pictures.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/base/Random.h"
#include "engine/render/Material.h"
#include "engine/scene/World.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/UIText.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/vehicle/Truck.h"
#include "platform/core/VorlaCore.h"

COMPONENT(UIElementUV2)
COMPONENT(UISoftEdges)
COMPONENT(UICoinAnimation)
COMPONENT(UIDrivenTruck)
COMPONENT(ScrollingImageUV)
COMPONENT(UISizeFixer)
COMPONENT(LocaliseTextOnCreate)

void UIElementUV2::ModifyMesh(UIMesh& mesh) {
    if (mesh.vertices.empty()) return;
    Vec2 low = mesh.vertices.front().position, high = low;
    for (const UIVertex& vertex : mesh.vertices) {
        low = glm::min(low, vertex.position);
        high = glm::max(high, vertex.position);
    }
    Vec2 size = glm::max(high - low, Vec2(1e-6f));  // a flat one has no way across
    if (m_forceSquare) size.x = std::max(size.x, size.y);
    const Vec2 from = m_forceSquare ? (low + high - size) * 0.5f : low;
    for (UIVertex& vertex : mesh.vertices) vertex.uv2 = (vertex.position - from) / size;
}

void UISoftEdges::ModifyMesh(UIMesh& mesh) {
    if (mesh.QuadCount() != 1) return;
    const UIVertex low = mesh.vertices[0], high = mesh.vertices[2];
    const Vec2 size = high.position - low.position, edge = glm::min(Vec2(m_width) / size, 0.5f);
    const std::array<Vec2, 4> cuts{Vec2(0), edge, 1.0f - edge, Vec2(1)};  // parts of the picture
    mesh.vertices.clear();
    for (size_t column = 0; column < 3; ++column) {
        for (size_t row = 0; row < 3; ++row) {
            const Vec2 from(cuts[column].x, cuts[row].y), part = Vec2(cuts[column + 1].x, cuts[row + 1].y) - from;
            const Vec2 at = low.position + from * size, uvSize = high.uv - low.uv, uv = low.uv + from * uvSize;
            mesh.AddQuad({at.x, at.y, part.x * size.x, part.y * size.y},
                         {uv.x, uv.y, part.x * uvSize.x, part.y * uvSize.y}, low.colour);
        }
    }
    for (UIVertex& vertex : mesh.vertices) {
        const Vec2 inside = glm::min(vertex.position - low.position, high.position - vertex.position);
        if (std::min(inside.x, inside.y) < 0.01f) vertex.colour.a = 0;
    }
}

void UICoinAnimation::OnEnable() {
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (!truck) return;
    for (UIImage* coin : GetObject().FindAllInChildren<UIImage>(Inactive::Include)) {
        if (!coin->SharedMaterial() || !coin->SharedMaterial()->HasProperty("_Color")) continue;
        coin->GetMaterial()->SetColour("_Color", truck->GetColour());
        coin->GetMaterial()->SetFloat("_FrameOffset", TheRandom().Float());
    }
}

void UICoinAnimation::OnFrame() {
    static const Name k_turns("_Turns");
    constexpr double k_turn = 1.6;  // s of real time
    Globals::Set(k_turns, static_cast<float>(std::fmod(GetWorld().Time().real / k_turn, 1)));
}

void UIDrivenTruck::OnFrame() {
    Truck* driven = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (driven && driven == m_shown.Get()) return;
    m_shown = driven;
    auto& image = *Find<UIImage>();
    image.SetAlpha(driven ? 1 : 0);
    if (driven) image.SetSprite(Sprite::Find(driven->Name() + "_Ride"));
}

void ScrollingImageUV::OnStart() { m_image = Find<UIRawImage>(); }

void ScrollingImageUV::OnFrame() {
    if (!m_image) return;
    const Vec2 way = m_speed * static_cast<float>(GetWorld().Time().realDelta);
    Rect seen = m_image->UvRect();
    seen.x += way.x;
    seen.y += way.y;
    m_image->SetUvRect(seen);
}

void UISizeFixer::OnStart() { GetRectTransform().SetSizeDelta(m_clampSizeDelta); }

void LocaliseTextOnCreate::OnWake() {
    if (m_textToLocalise) m_textToLocalise->SetText(VorlaCore::Localise(m_textToLocalise->GetText()));
}
