/*
 * Adds sounds, animation triggers and a gesture check to the toolkit's controls, and builds two
 * special graphics. A toggle hears its value change through a callback added on waking; OnToggle
 * then triggers the animation, tells OnToggled and, when going on, switches off the siblings
 * gathered from its group. The sliced image drops cells by filtering the quads of its mesh, and
 * the hit zone draws itself only while a flag shared by all zones is on.
 */
#include "ui/framework/VorlaToggle.h"

#include <array>

#include "engine/base/TextForms.h"
#include "engine/ui/RectTransform.h"
#include "foundation/PerRun.h"
#include "ui/framework/GestureController.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaText.h"

COMPONENT(VorlaToggle)
COMPONENT(VorlaTab)
COMPONENT(VorlaSlider)
COMPONENT(VorlaDropdown)
COMPONENT(VorlaInputField)
COMPONENT(VorlaImageAdvanced)
COMPONENT(InvisibleHitZone)

// --- Toggle

void VorlaToggle::OnWake() {
    UIToggle::OnWake();
    m_animManager = Find<VorlaAnimatedUI>();
    if (m_animManager) m_animManager->UseStyle(m_animationType.Value(), m_customController);
    m_onValueChanged.Add([this](const Value& isOn) { OnToggle(isOn.AsBool()); });
    // The callback hears only later changes, so the animation, and a tab's panel, are matched to
    // the initial value here. The siblings aren't gathered before OnStart, so this call switches
    // none off.
    OnToggle(IsOn());
}

void VorlaToggle::OnStart() { FindSiblings(); }

void VorlaToggle::FindSiblings() {
    m_siblings.clear();
    if (!Group()) return;
    // Siblings are found by their place under the group's object, inactive ones included.
    for (auto* toggle : Group()->GetObject().FindAllInChildren<VorlaToggle>(Inactive::Include)) {
        if (toggle != this) m_siblings.emplace_back(toggle);
    }
}

void VorlaToggle::SetGroup(UIToggleGroup* group) {
    UIToggle::SetGroup(group);
    // Before the start there is nothing to do, since OnStart gathers them from the group set by
    // then.
    if (HasStarted()) FindSiblings();
}

void VorlaToggle::OnPointerClick(PointerEvent& event) {
    // A second click switches off only if this toggle allows it and its group, where there is one,
    // does too.
    const bool mayGoOff = m_allowSwitchOff && (!Group() || Group()->m_allowSwitchOff);
    if (IsOn() && !mayGoOff) return;
    PlaySound(!IsInteractable() || IsOn() ? m_disabledSound : m_onClickSound);
    UIToggle::OnPointerClick(event);
}

void VorlaToggle::OnToggle(bool state) {
    OnStateChange(SelectableState::Normal, false);
    if (OnToggled) OnToggled(state);
    // Going off ends here, so the siblings switched off below don't switch others off in turn.
    if (!state) return;
    for (const auto& sibling : m_siblings) {
        if (!sibling) continue;
        sibling->SetIsOn(false);
        sibling->OnStateChange(SelectableState::Normal, false);
    }
}

void VorlaToggle::OnStateChange(SelectableState state, bool) {
    // The suffix comes from IsOn(), not from the argument of OnToggle, so the value must have
    // changed before this is called.
    if (m_animManager) m_animManager->SetTrigger(EnumName(state) + (IsOn() ? "On" : ""));
}

void VorlaTab::OnToggle(bool state) {
    // Comes first, so that listeners of OnToggled find the panel already shown or hidden.
    if (m_panel) m_panel->SetActive(state);
    VorlaToggle::OnToggle(state);
}

// --- Slider, dropdown, field

void VorlaSlider::OnWake() {
    UISlider::OnWake();
    SetPrecision(m_wholeNumbers ? 0 : 2);
}

void VorlaSlider::SetPrecision(int digits) {
    static constexpr std::array k_forms = {"0", "#0.0", "#0.00", "#0.000"};
    // Digits outside 0 to 3 give the form with four decimals.
    m_precision = digits >= 0 && digits < 4 ? k_forms[static_cast<size_t>(digits)] : "#0.0000";
}

void VorlaSlider::SetText(VorlaText* text) {
    m_text = text;
    if (!text) return;
    text->GetObject().SetParent(&GetObject());
    RectTransform& rect = text->GetRectTransform();
    rect.SetAnchors({1, 0}, {1, 1});
    rect.SetPivot({0, 0.5f});
    rect.SetAnchoredPosition({5, 0});
    text->SetAlignment(TextAlignment::MiddleLeft);
}

void VorlaSlider::OnDrag(PointerEvent& event) {
    UISlider::OnDrag(event);
    if (m_text) m_text->SetText(FormatNumber(GetValue(), m_precision));
}

void VorlaDropdown::OnPointerClick(PointerEvent& event) {
    if (GestureController::CanPressButton(0, false)) UIDropdown::OnPointerClick(event);
}
void VorlaInputField::OnPointerClick(PointerEvent& event) {
    if (GestureController::CanPressButton(0, false)) UIInputField::OnPointerClick(event);
}

// --- Pictures

bool VorlaImageAdvanced::GetPolyMaskBit(int index) const {
    const std::array bits = {m_bL, m_mL, m_tL, m_bC, m_mC, m_tC, m_bR, m_mR, m_tR};
    return index >= 0 && index < 9 && bits[static_cast<size_t>(index)];
}

void VorlaImageAdvanced::SetPolyMaskBit(int index, bool state) {
    const std::array bits = {&m_bL, &m_mL, &m_tL, &m_bC, &m_mC, &m_tC, &m_bR, &m_mR, &m_tR};
    if (index < 0 || index >= 9) return;
    *bits[static_cast<size_t>(index)] = state;
    MarkDirty();
}

void VorlaImageAdvanced::ModifyMesh(UIMesh& mesh) {
    if (!IsSliced()) return;
    mesh.KeepQuads([this](size_t quad) {
        // Without the centre, quads 0 to 3 keep their numbers and 4 to 7 become bits 5 to 8, so
        // m_mC has no effect then.
        const bool isPastGap = !m_fillCenter && quad >= 4;  // the centre isn't among the quads
        return GetPolyMaskBit(static_cast<int>(quad) + (isPastGap ? 1 : 0));
    });
}

namespace {
constexpr PerRun<bool, InvisibleHitZone> g_showsHitZones{};
}

bool InvisibleHitZone::Debug() { return *g_showsHitZones; }
void InvisibleHitZone::SetDebug(bool isOn) {
    g_showsHitZones = isOn;
    // A mesh changes only when it is built anew, so the zones already present, inactive ones too,
    // have to be marked.
    for (UIGraphic* graphic : World::Current().FindAll<UIGraphic>(Inactive::Include)) graphic->MarkDirty();
}

void InvisibleHitZone::BuildMesh(UIMesh& mesh) {
    if (Debug()) mesh.AddQuad(GetRectTransform().GetRect(), {0, 0, 1, 1}, {0, 1, 0, 100 / 255.0f});
}

void InvisibleHitZone::Stretch() {
    RectTransform& rect = GetRectTransform();
    rect.SetAnchors({0, 0}, {1, 1});
    rect.SetAnchoredPosition({0, 0});
    // The anchors span the parent, so this is the size beyond it: a padding of 5 adds 10 to each
    // dimension.
    rect.SetSizeDelta(Vec2(2 * m_padding));
}

void InvisibleHitZone::SetPadding(float padding) {
    m_padding = padding;
    if (m_autoPadding) Stretch();
}

void InvisibleHitZone::SetNeverAutoPad(bool never) {
    m_neverAutoPad = never;
    // Setting this back to false later doesn't turn automatic padding on again; SetAutoPadding
    // must do that.
    if (never) m_autoPadding = false;
}
