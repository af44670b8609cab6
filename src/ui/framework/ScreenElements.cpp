// What the framework adds to the files of screens (engine/ui/ScreenFile.h):
// its own components for the usual tags, and attributes that are no plain fields.
//
//   <screen class="UIRaceScreen" back="None" overlays="TopBar_HUD2">    full screens set their overlays
//   <text text="@BUTTON_OK"/>                    a key of the language tables, through parts as well
//   <use part="lime" do="OpenPopup(PausePopup)" off="…" call="…" sound="…" haptic="…"/>
//   <use part="pedal" rapid="Gas" keys="Right, D" pad="RightShoulder"/>
//   <list item="stage" spacing="11" type="Vertical"/>    the part that it shows; cut off at its ends
//   <use part="lime" sticky="b1a1fe97-…"/>       known by this GUID to programs that play: Sticky.h
//
// A toggle has its panel as panel="#friends", and needs a UIToggleGroup if only one may be on.

#include "engine/scene/Template.h"
#include "engine/ui/ScreenFile.h"
#include "ui/framework/LocalisationKeys.h"
#include "ui/framework/Sticky.h"
#include "ui/framework/VorlaAnimatedUI.h"
#include "ui/framework/VorlaButton.h"
#include "ui/framework/VorlaRapidActionButton.h"
#include "ui/framework/VorlaScreenBase.h"
#include "ui/framework/VorlaScrollRect.h"
#include "ui/framework/VorlaText.h"
#include "ui/framework/VorlaToggle.h"

namespace {

template <class E>
E Name(const std::string& text) {
    const auto name = EnumFromName<E>(text);
    if (!name) throw TypeError("'" + text + "' is no " + EnumTypeOf(E{}).Name());
    return *name;
}

// "GoToScreen(LevelSelect)"
void SetAction(const std::string& text, ButtonActionTypeClass& action, ScreenNamesClass& screen,
               PopupNamesClass& popup) {
    const size_t open = text.find('(');
    const std::string target = open == text.npos ? "" : text.substr(open + 1, text.rfind(')') - open - 1);
    action = Name<ButtonActionType>(text.substr(0, open));
    if (action.Value() == ButtonActionType::GoToScreen)
        screen = Name<ScreenNames>(target);
    else if (action.Value() == ButtonActionType::OpenPopup)
        popup = Name<PopupNames>(target);
    else if (!target.empty())
        throw TypeError(EnumName(action.Value()) + " leads nowhere");
}

// A part as the template of what a list clones. Without a class of its own it is a plain item.
template <class T>
T* FindCell(const std::string& part) {
    Object* root = FindPart(part);
    if (!root) throw TypeError("there is no part '" + part + "'");
    if constexpr (std::is_same_v<T, VorlaScrollerItem>) {
        if (!root->Find<T>()) root->Add<T>();
        if (!root->Find<ItemEventCollector>()) root->Add<ItemEventCollector>();
    }
    if (!root->Find<T>()) throw TypeError("'" + part + "' has no class of a cell");
    return root->Find<T>();
}

// What a class of the game asks for by name, its file must have, unless the field is marked
// Optional. `framework` is the class that the game's own derive from.
void RequireReferences(const Component& component, std::string_view framework) {
    const RecordType& whole = *component.GetType().record;
    std::string missing;
    for (const RecordType* record = &whole; record && record->name != framework; record = record->base) {
        for (size_t i = record->ownFrom; i < record->fields.size(); ++i) {
            const Field& field = record->fields[i];
            const Type& type = field.type();
            const void* at = whole.fields[i].In(&component);
            const bool isMissing = type.kind == Type::Kind::Ref ? !type.target(at)
                                   : type.kind == Type::Kind::List && type.element().kind == Type::Kind::Ref
                                       ? type.count(at) == 0
                                       : false;
            if (isMissing && !(field.flags & FieldMark::Optional)) missing += " '" + field.name.substr(2) + "'";
        }
    }
    if (!missing.empty()) throw TypeError(component.GetType().name + " needs elements with the ids" + missing);
}

// What a key answers with, unless its file says so itself: sound="None" keeps it silent.
void GiveFeedback(VorlaButton& button) {
    if (button.m_onClickSound.Name() == "None") return;
    const ButtonActionType action = button.m_actionType;
    const bool isWayBack = action == ButtonActionType::OnBackButton || action == ButtonActionType::Cancel;
    // One of a list, which the same finger scrolls: felt when it is chosen (FeedbackEventCode), not when it is touched.
    const bool isChoice =
        action == ButtonActionType::ToggleSelected || button.m_onClickSound.Value() == SoundClipNames::DefaultTabPress;
    if (button.m_onClickSound.Name().empty()) {
        button.m_onClickSound = isWayBack  ? SoundClipNames::BackButton
                                : isChoice ? SoundClipNames::DefaultTabPress
                                           : SoundClipNames::DefaultButtonPress;
    }
    if (button.m_disabledSound.Name().empty()) button.m_disabledSound = SoundClipNames::LockedButton;
    if (!isChoice && button.m_hapticFeedback == HapticFeedbackType::None)
        button.m_hapticFeedback = HapticFeedbackType::ImpactLight;
}

template <class T>
void On(const char* component, const char* name, void (*set)(T& component, const std::string& value)) {
    RegisterElementAttribute(component, name, [set](const ElementAttribute& attribute) {
        set(static_cast<T&>(attribute.component), attribute.value);
    });
}

[[maybe_unused]] const bool g_registered = [] {
    SetElementKind("screen", {"Canvas", "CanvasGroup", "ScreenEventCollector", "VorlaAnimatedUI"});
    SetElementKind("text", {"VorlaText"});
    SetElementKind("button", {"VorlaButton"});
    SetElementKind("trigger", {"VorlaRapidActionButton"});
    SetElementKind("toggle", {"VorlaTab"});
    SetElementKind("slider", {"VorlaSlider"});
    SetElementKind("dropdown", {"VorlaDropdown"});
    SetElementKind("field", {"VorlaInputField"});
    SetElementKind("list", {"VorlaScrollRect"});

    RegisterElementAttribute("RectTransform", "sticky", [](const ElementAttribute& attribute) {
        attribute.object.Add<RXW::Sticky>().m_sUniqueGuid = attribute.value;
    });

    On<VorlaScreenBase>("VorlaScreenBase", "back", [](VorlaScreenBase& screen, const std::string& value) {
        const size_t open = value.find('(');
        const std::string target = open == value.npos ? "" : value.substr(open + 1, value.rfind(')') - open - 1);
        screen.m_backActionType = Name<BackActionType>(value.substr(0, open));
        if (screen.m_backActionType.Value() == BackActionType::GoToScreen)
            screen.m_backButtonScreen = Name<ScreenNames>(target);
        if (screen.m_backActionType.Value() == BackActionType::OpenPopup)
            screen.m_backButtonPopup = Name<PopupNames>(target);
    });
    On<VorlaScreenBase>("VorlaScreenBase", "overlays", [](VorlaScreenBase& screen, const std::string& value) {
        screen.m_setOverlays = true;
        std::vector<OverlayNames> names;
        ParseValue(TypeOf<std::vector<OverlayNames>>(), &names, value);
        screen.m_overlays.assign(names.begin(), names.end());
    });

    for (const char* framework :
         {"VorlaScreenBase", "ScreenTransitionListener", "VorlaScrollerItem", "VorlaButton", "VorlaToggle"}) {
        RegisterElementFinish(framework,
                              [framework](Component& component) { RequireReferences(component, framework); });
    }

    On<VorlaText>("VorlaText", "text", [](VorlaText& text, const std::string& value) {
        if (!value.starts_with('@')) {
            text.SetText(value);
            return;
        }
        text.m_isLocalised = true;
        text.m_customKey = value.substr(1);  // read when it is none of the known ones
        text.m_localisationKey = EnumFromName<LocalisationKeys>(text.m_customKey).value_or(LocalisationKeys::Custom);
    });

    On<VorlaButton>("VorlaButton", "do", [](VorlaButton& button, const std::string& value) {
        SetAction(value, button.m_actionType, button.m_targetScreen, button.m_targetPopup);
    });
    On<VorlaButton>("VorlaButton", "off", [](VorlaButton& button, const std::string& value) {
        SetAction(value, button.m_disabledActionType, button.m_disabledTargetScreen, button.m_disabledTargetPopup);
    });
    On<VorlaButton>("VorlaButton", "sound", [](VorlaButton& button, const std::string& value) {
        button.m_onClickSound = Name<SoundClipNames>(value);
    });
    On<VorlaButton>("VorlaButton", "haptic", [](VorlaButton& button, const std::string& value) {
        button.m_hapticFeedback = Name<HapticFeedbackType>(value);
    });
    RegisterElementAttribute("VorlaButton", "call", [](const ElementAttribute& attribute) {
        auto& button = static_cast<VorlaButton&>(attribute.component);
        if (attribute.value.empty()) return;
        button.m_actionType = ButtonActionType::Custom;
        BindCalls(attribute, button.m_customEvents);
    });
    RegisterElementFinish("VorlaButton", [](Component& component) {
        auto& button = static_cast<VorlaButton&>(component);
        const std::string& name = button.GetObject().Name();
        const bool saysNothing = button.m_actionType.Value() == ButtonActionType::None;
        if (saysNothing && (name == "closeButton" || name == "backButton"))
            button.m_actionType = ButtonActionType::OnBackButton;
        GiveFeedback(button);
    });

    On<VorlaRapidActionButton>("VorlaRapidActionButton", "rapid",
                               [](VorlaRapidActionButton& button, const std::string& value) {
                                   button.m_actionType = Name<RapidActionType>(value);
                               });
    On<VorlaRapidActionButton>("VorlaRapidActionButton", "keys",
                               [](VorlaRapidActionButton& button, const std::string& value) {
                                   ParseValue(TypeOf<std::vector<Key>>(), &button.m_keyMappings, value);
                               });
    On<VorlaRapidActionButton>("VorlaRapidActionButton", "pad",
                               [](VorlaRapidActionButton& button, const std::string& value) {
                                   ParseValue(TypeOf<std::vector<PadButton>>(), &button.m_padMappings, value);
                               });

    // One that stands alone must go off again; in a group another one does that.
    RegisterElementFinish("VorlaToggle", [](Component& component) {
        auto& toggle = static_cast<VorlaToggle&>(component);
        if (!toggle.Group()) toggle.m_allowSwitchOff = true;
        if (!toggle.m_onClickSound.Name().empty()) return;
        toggle.m_onClickSound = SoundClipNames::DefaultTabPress;
        toggle.m_disabledSound = toggle.Group() ? SoundClipNames::LockedButton : SoundClipNames::DefaultButtonPress;
    });

    On<VorlaScrollRect>("VorlaScrollRect", "item", [](VorlaScrollRect& list, const std::string& value) {
        list.m_itemTemplate = FindCell<VorlaScrollerItem>(value);
        list.SetIsMasked(true);
        list.m_padding = 0;
        list.m_advanced.m_itemBuffer = 2;  // with one, items come into sight too late where there is much spacing
    });
    On<VorlaScrollRectRow>("VorlaScrollRectRow", "cell", [](VorlaScrollRectRow& row, const std::string& value) {
        row.m_buttonTemplate = FindCell<VorlaScrollRectRow::RowItem>(value);
    });
    return true;
}();

}  // namespace
