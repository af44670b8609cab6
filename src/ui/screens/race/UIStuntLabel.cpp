/*
 * Turns stunt events into a short shouted text and plays the animator state that suits it. Flips,
 * wheelies and air time all go through Show, and a level reset hides the label.
 */
#include "ui/screens/race/UIStuntLabel.h"

#include "engine/animation/Animator.h"
#include "engine/base/Text.h"
#include "foundation/EventSubscriptions.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/ScreenNames.h"

COMPONENT(UIStuntLabel)

void UIStuntLabel::OnWake() {
    m_animator = Find<Animator>();
    // "StuntBackFlip" is called by the text STUNT_BACKFLIP.
    SubscribeTo(*this, UIEventCode::StuntStart, [this](EnumValue, const Value& stunt) {
        constexpr std::string_view k_prefix = "Stunt";
        const std::string name = stunt.AsText();
        // Names without the prefix are ignored, since no text key could be built from them.
        if (!name.starts_with(k_prefix)) return;
        // Wheelies and endos share one animation; other named stunts play "Flip".
        Show(VorlaCore::Localise("STUNT_" + UpperCase(name.substr(k_prefix.size()))),
             name == "StuntWheelie" || name == "StuntEndo" ? "Wheelie" : "Flip");
    });
    SubscribeTo(*this, UIEventCode::StuntAirStart, [this] { Show(VorlaCore::Localise("STUNT_AIR_TIME"), "Air"); });
    SubscribeTo(*this, GameEventCode::Level_Reset, [this] {
        if (m_animator) m_animator->Play("Hidden");  // a new run has nothing to show yet
    });
}

void UIStuntLabel::Show(const std::string& words, const char* state) {
    m_stuntText->SetText(UpperCase(words) + "!");
    if (m_animator) m_animator->Play(state);
}
