/*
 * Moves an element in from the left and right edges by the insets of the safe area. The authored
 * anchors, offsets and padding are stored on waking; each frame then finds the insets and applies
 * them if they have changed. Results are computed from the stored values, so repeated turns of the
 * phone don't add up.
 */
#include "ui/screens/widgets/UICanvasBounds.h"

#include "engine/ui/RectTransform.h"
#include "engine/ui/UILayout.h"
#include "engine/ui/UISystem.h"
#include "game/shell/Game.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(UICanvasBounds)

namespace {

constexpr float k_testedInset = 77;  // pixels of a notch that is only pretended

}  // namespace

void UICanvasBounds::OnWake() {
    const RectTransform& panel = GetRectTransform();
    m_anchorMin = panel.AnchorMin();
    m_anchorMax = panel.AnchorMax();
    m_offsetMin = panel.OffsetMin().x;
    m_offsetMax = panel.OffsetMax().x;
    m_row = Find<UILayout>();
    if (m_row) m_padding = m_row->m_padding;
    OnFrame();
}

// The phone can be turned round, and then the notch is on the other side.
void UICanvasBounds::OnFrame() {
    const Vec2 insets = FindInsets();
    // On other phones the insets stay at their initial 0, so Apply() isn't reached and the layout
    // stays as authored.
    if (insets == m_insets) return;
    m_insets = insets;
    Apply();
}

Vec2 UICanvasBounds::FindInsets() const {
    if (!VorlaScreenManager::IsIPhoneX()) return Vec2(0);
    const UISystem& screen = GetWorld().Service<UISystem>();
    const float width = screen.ScreenSize().x, scale = screen.Scale();
    const VorlaScreenManager* screens = Game::ScreenManager();
    const bool isTested = screens && screens->IsTestingIPhoneXSafeAreas();
    const Rect safe = screen.SafeArea();
    float left = isTested ? k_testedInset : safe.x, right = isTested ? k_testedInset : width - safe.x - safe.width;
    if (m_useOriginalOffsetMin) left += m_offsetMin * scale;
    // An offset from the right edge is negative when it points inwards, so subtracting it widens
    // the inset.
    if (m_useOriginalOffsetMax) right -= m_offsetMax * scale;
    return Vec2(left, right) / width;
}

void UICanvasBounds::Apply() {
    if (m_row) {
        const UISystem& screen = GetWorld().Service<UISystem>();
        // Turns parts of the screen into layout units: 0.05 of 2000 pixels at scale 2 is 50.
        const Vec2 units = m_insets * (screen.ScreenSize().x / screen.Scale());
        m_row->m_padding[0] = m_padding[0] + static_cast<int>(units.x);
        m_row->m_padding[2] = m_padding[2] + static_cast<int>(units.y);
        return;
    }
    // Squeezes 0 to 1 into the free part: with insets of 0.05 and 0.1, anchor 0 becomes 0.05 and
    // anchor 1 becomes 0.9.
    const auto inside = [this](float anchor) { return m_insets.x + anchor * (1 - m_insets.x - m_insets.y); };
    GetRectTransform().SetAnchors({inside(m_anchorMin.x), m_anchorMin.y}, {inside(m_anchorMax.x), m_anchorMax.y});
}
