/*
 * Learning an age group goes through one interface, with a gate that never appears and one that is
 * a screen of buttons. The caller asks ShouldShowAgeGate first; if that is true and no age is
 * stored, it calls Show, polls HasSelectedAge and only then reads GetAgeGroup. The four button
 * handlers each pass their own group to one private method, and the getters read back the two
 * private fields.
 */
#pragma once

#include <optional>

#include "engine/ui/UIComponent.h"
#include "platform/consent/AgeGateTheme.h"
#include "platform/consent/AgeGroup.h"

class UIButton;

// Asks how old the player is.
class IAgeGate {
public:
    virtual ~IAgeGate() = default;
    virtual bool ShouldShowAgeGate() const = 0;
    virtual bool HasSelectedAge() const = 0;
    virtual AgeGroup GetAgeGroup() const = 0;
    virtual void Dismiss() = 0;
    virtual void Show() = 0;
    virtual const char* Name() const = 0;
};

// For regions that want none: everybody counts as grown up.
class AgeGateNoneStrategy final : public IAgeGate {
public:
    bool ShouldShowAgeGate() const override { return false; }
    bool HasSelectedAge() const override { return false; }
    // Taken at once by the flow, which neither waits for a selection here nor stores this group.
    AgeGroup GetAgeGroup() const override { return AgeGroup::AgeGroup3; }
    void Dismiss() override {}
    void Show() override {}
    const char* Name() const override { return "AgeGateNoneStrategy"; }
};

// A screen with a button for each age group, for the time before there is a
// game. It answers once a run.
class BasicAgeGateStrategy : public UIComponent, public IAgeGate {
public:
    bool ShouldShowAgeGate() const override { return true; }
    // Ends the flow's wait. It must not turn true before m_ageGroup holds the answer, because the
    // group is read and stored right after.
    bool HasSelectedAge() const override { return m_hasSelectedAge; }
    AgeGroup GetAgeGroup() const override { return m_ageGroup; }
    void Dismiss() override { GetObject().SetActive(false); }
    void Show() override { GetObject().SetActive(true); }
    const char* Name() const override { return "BasicAgeGateStrategy"; }

    void AgeGroup0Selected() { AgeGroupSelected(AgeGroup::AgeGroup0); }
    void AgeGroup1Selected() { AgeGroupSelected(AgeGroup::AgeGroup1); }
    void AgeGroup2Selected() { AgeGroupSelected(AgeGroup::AgeGroup2); }
    void AgeGroup3Selected() { AgeGroupSelected(AgeGroup::AgeGroup3); }

    void OnStart() override;

    std::optional<AgeGateTheme> m_theme;
    Ref<UIImage> m_logo, m_background;
    Ref<UIText> m_titleText;
    std::vector<Ref<UIButton>> m_buttons;
    FIELDS_AFTER(UIComponent, m_theme, m_logo, m_background, m_titleText, m_buttons)
    METHODS(AgeGroup0Selected, AgeGroup1Selected, AgeGroup2Selected, AgeGroup3Selected)

private:
    void AgeGroupSelected(AgeGroup group);

    bool m_hasSelectedAge = false;
    // None is -1, outside the selectable 0 to 3, so an unanswered gate can't be taken for the
    // youngest group.
    AgeGroup m_ageGroup = AgeGroup::None;
};
