/*
 * Keeps a set of on/off switches in the engine's stored preferences and finds animations of the
 * house style by name. Get and Set reach the store through one table indexed by the flag; the flag
 * for hit zones is also tied to whether the zones are visible right now.
 */
#include "ui/framework/VorlaUIDefaults.h"

#include <algorithm>
#include <array>

#include "engine/base/Text.h"
#include "engine/render/Material.h"
#include "platform/prefs/EnginePrefs.h"
#include "ui/framework/VorlaToggle.h"

COMPONENT(VorlaUIDefaults)

namespace {

struct FlagEntry {
    const char* key;
    bool isOn;  // until it is stored
};
// Indexed by the value of Flag, so the rows must stay in the order of its enumerators.
constexpr std::array<FlagEntry, 7> k_flags = {{{"UIDEF_CHARACTER", true},
                                               {"UIDEF_PARAGRAPH", true},
                                               {"UIDEF_AUDIO", false},
                                               {"UIDEF_FEEDBACK", false},
                                               {"UIDEF_ADVANCED", false},
                                               {"UIDEF_EXTRAS", false},
                                               {"UIDEF_SHOW_HITZONES", false}}};

bool Stored(VorlaUIDefaults::Flag flag) {
    const FlagEntry& entry = k_flags[static_cast<size_t>(flag)];
    return EnginePrefs::Get().GetInt(entry.key, entry.isOn) > 0;
}

std::shared_ptr<AnimationController> FindByName(const std::vector<VorlaUIDefaults::StandardAnimation>& animations,
                                                const std::string& name, bool ignoresBlanks) {
    for (const auto& animation : animations) {
        std::string known = LowerCase(animation.m_animationName);
        if (ignoresBlanks) std::erase(known, ' ');
        // Case doesn't count, and the first match in the list wins over later ones of the same
        // name.
        if (known == LowerCase(name)) return animation.m_controller;
    }
    return nullptr;
}

}  // namespace

bool VorlaUIDefaults::Get(Flag flag) {
    return Stored(flag) || (flag == Flag::ShowHitZones && InvisibleHitZone::Debug());
}

void VorlaUIDefaults::Set(Flag flag, bool isOn) {
    // Nothing is written when the value stays the same, so a flag left at its default remains
    // unstored.
    if (Stored(flag) != isOn) {
        EnginePrefs::Get().SetInt(k_flags[static_cast<size_t>(flag)].key, isOn);
        EnginePrefs::Get().Save();
    }
    // Switching on only stores the flag here. Switching off hides the zones as well, because Get
    // would otherwise still report true.
    if (flag == Flag::ShowHitZones && !isOn && InvisibleHitZone::Debug()) InvisibleHitZone::SetDebug(false);
}

std::shared_ptr<AnimationController> VorlaUIDefaults::FindButtonAnimByName(const std::string& name) const {
    return FindByName(m_animations.m_buttons, name, true);
}
std::shared_ptr<AnimationController> VorlaUIDefaults::FindScreenAnimByName(const std::string& name) const {
    return FindByName(m_animations.m_screens, name, false);
}
