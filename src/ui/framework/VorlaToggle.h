#pragma once

#include <functional>

#include "engine/animation/AnimationController.h"
#include "engine/ui/UIControls.h"
#include "ui/framework/ScreenNames.h"

class VorlaAnimatedUI;
class VorlaText;

// The other controls of the toolkit as the game has them: with sounds, with
// states in their animations, and past the gate where a press opens something.

// Its animation has each state twice: "Normal" and, while it is on, "NormalOn".
class VorlaToggle : public UIToggle {
public:
    std::function<void(bool isOn)> OnToggled;

    virtual void OnToggle(bool state);
    void SetGroup(UIToggleGroup* group);

    void OnPointerClick(PointerEvent& event) override;
    void OnWake() override;
    void OnStart() override;

    FIELDS_AFTER(UIToggle, m_onClickSound, m_disabledSound, m_animationType, m_customController, m_allowSwitchOff)

    SoundClipNamesClass m_onClickSound, m_disabledSound;
    ButtonAnimationNamesClass m_animationType = ButtonAnimationNames::Default;
    std::shared_ptr<AnimationController> m_customController;
    bool m_allowSwitchOff = false;  // by a second click

protected:
    void OnStateChange(SelectableState state, bool isInstant) override;

private:
    void FindSiblings();
    Ref<VorlaAnimatedUI> m_animManager;
    std::vector<Ref<VorlaToggle>> m_siblings;
};

// A toggle with a panel that is there while it is on. All toggles of screens
// are tabs; those without a panel are plain ones.
class VorlaTab : public VorlaToggle {
public:
    void Toggle(bool enable) { OnToggle(enable); }
    void OnToggle(bool state) override;

    Ref<Object> m_signPost;  // a mark that screens show on it
    Ref<Object> m_panel;     // in a file: panel="#friends"
    FIELDS_AFTER(VorlaToggle, m_signPost, m_panel)
    MARKS({"m_signPost", FieldMark::Optional}, {"m_panel", FieldMark::Optional})
};

// Writes its value beside it while it is dragged.
class VorlaSlider : public UISlider {
public:
    void SetPrecision(int digits);
    void SetText(VorlaText* text);  // and puts it right of the slider
    void OnDrag(PointerEvent& event) override;
    void OnWake() override;

    Ref<VorlaText> m_text;
    std::string m_precision = "#0.00";
    FIELDS_AFTER(UISlider, m_text, m_precision)
};

class VorlaDropdown : public UIDropdown {
public:
    void OnPointerClick(PointerEvent& event) override;
    FIELDS_AFTER(UIDropdown)
};

class VorlaInputField : public UIInputField {
public:
    void OnPointerClick(PointerEvent& event) override;
    FIELDS_AFTER(UIInputField)
};

// A sliced picture of which some of the nine cells are left out.
class VorlaImageAdvanced : public UIImage, public MeshModifier {
public:
    // Column by column from the lower left: 0 bL, 1 mL, 2 tL, 3 bC … 8 tR.
    bool GetPolyMaskBit(int index) const;
    void SetPolyMaskBit(int index, bool state);
    void ModifyMesh(UIMesh& mesh) override;

    bool m_bL = true, m_bC = true, m_bR = true, m_mL = true, m_mC = true, m_mR = true, m_tL = true, m_tC = true,
         m_tR = true;
    FIELDS_AFTER(UIImage, m_bL, m_bC, m_bR, m_mL, m_mC, m_mR, m_tL, m_tC, m_tR)
};

// Takes hits and shows nothing, unless all such zones are made visible.
class InvisibleHitZone : public UIGraphic {
public:
    static bool Debug();
    static void SetDebug(bool isOn);
    void Stretch();  // over its parent and m_padding beyond each edge
    void SetPadding(float padding);
    void SetAutoPadding(bool autoPadding) { m_autoPadding = autoPadding && !m_neverAutoPad; }
    void SetNeverAutoPad(bool never);

    bool m_autoPadding = true;
    float m_padding = 5;
    bool m_neverAutoPad = false;
    FIELDS_AFTER(UIGraphic, m_autoPadding, m_padding, m_neverAutoPad)

protected:
    void BuildMesh(UIMesh& mesh) override;
};
