// Who the player seems to be: language, test group, consent, social account, progress.

#include <algorithm>

#include "engine/base/TextForms.h"
#include "game/shell/AnalyticsCollector.h"
#include "game/shell/Game.h"
#include "game/shell/Save.h"
#include "platform/ads/VorlaAds.h"
#include "platform/analytics/RemoteConfiguration.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/backend/LoginManager.h"
#include "platform/consent/ConsentManager.h"
#include "platform/consent/DataProcessors.h"
#include "platform/consent/PrivacyConsent.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/debug/DebugPanel.h"
#include "platform/localisation/Language.h"
#include "platform/prefs/EnginePrefs.h"
#include "platform/prefs/VorlaPlayerPrefs.h"
#include "ui/framework/VorlaScreenManager.h"

namespace {

constexpr float k_indent = 20;

void BeginBlock(DebugGui& gui, const char* title) {  // until gui.End()
    gui.Label(std::string("<b>") + title + "</b>");
    gui.Space(2);
    gui.BeginGroup(k_indent);
}

// The name becomes part of the format text, so it must hold no braces; only the value goes in
// through {0}.
std::string Told(const char* what, bool value) { return FormatText(std::string(what) + ": {0}", {value}); }

}  // namespace

// The first two blocks only report. The third also lets a tester choose another group, which is
// held in m_abGroup until it is saved or cancelled.
class DebugABTests : public Component {
public:
    using ABGroup = ScreenResource::ABGroup;

    void RenderDebugPanel() {
        auto& gui = GetWorld().Service<DebugGui>();
        BeginBlock(gui, "Firebase Remote Config A/B Testing");
        // The table is dereferenced only after data is known to have come; until then the block
        // says so.
        if (VorlaAnalytics::Exists() && VorlaAnalytics::HasReceivedABTestData()) {
            for (const auto& [key, value] : *RemoteConfiguration::Get().ABTestData()) {
                gui.BeginRow();
                gui.Label(key, 200);
                gui.Label(": " + value);
                gui.EndRow();
            }
        } else {
            gui.Label("No remote config received yet.");
        }
        gui.End();

        BeginBlock(gui, "IronSource A/B Testing");
        // The manager is asked for first, since there may be none yet. Without a save, or with a
        // save that has no group, the label ends after the colon.
        const Save* save = SaveManager::Instance() ? SaveManager::Current() : nullptr;
        gui.Label("Current A/B Group: " + (save ? save->m_ironsourceABGroup.value_or("") : ""));
        gui.End();

        BeginBlock(gui, "Vorla UI A/B Testing");
        RenderGroups(gui);
        gui.End();
        gui.Space(25);
    }

private:
    // Two groups are in play: current is the one the screens use now, pending the one chosen here.
    // They are the same until a button is pressed, and the arrow shows up only while they differ.
    void RenderGroups(DebugGui& gui) {
        const ABGroup current = VorlaScreenManager::ABTestingGroup();
        const ABGroup pending = m_abGroup.value_or(current);
        gui.Label("Current A/B Group: " + EnumName(current) +
                  (pending == current ? "" : "<b> → " + EnumName(pending) + "</b>"));
        gui.BeginRow();
        for (const auto& [name, number] : EnumTypeOf(ABGroup{}).Members()) {
            const auto group = static_cast<ABGroup>(number);
            // The button of the pending group is off, so a press is always a change. Pressing the
            // current group's button takes the choice back, just as Cancel does.
            if (gui.Button(name, {.width = 75, .isEnabled = group != pending})) m_abGroup = group;
        }
        gui.EndRow();
        gui.Space(10);
        // Save and Cancel work only while there is a choice that differs from the current group.
        const DebugButton wide{.width = 125, .isEnabled = pending != current};
        gui.BeginRow();
        if (gui.Button("Save & Quit", wide)) {
            // Stored as the enum's number, so renumbering the groups would change what a stored
            // choice means. It has to be saved before the game is asked to quit, as it only counts
            // from the next start on.
            EnginePrefs::Get().SetInt("UIABTestGroup", static_cast<int32_t>(pending));
            EnginePrefs::Get().Save();
            GetWorld().AskToQuit();
        }
        if (gui.Button("Cancel", wide)) m_abGroup = current;
        gui.EndRow();
    }

    std::optional<ABGroup> m_abGroup;  // from the next start on
};
COMPONENT(DebugABTests)
DEBUG_SECTION(DebugABTests, "A/B Testing", 90, &DebugABTests::RenderDebugPanel)

class ConsentDebugMenu : public Component {
public:
    // Two groups side by side in one row: age and its restrictions on the left, the data
    // processors indented on the right. Each group needs its own End before the row is ended.
    void RenderDebugPanel() {
        if (!ConsentManager::Exists()) return;
        auto& gui = GetWorld().Service<DebugGui>();
        gui.BeginRow();
        gui.BeginGroup();
        RenderAge(gui, *ConsentManager::Get());
        gui.End();
        gui.BeginGroup(k_indent);
        RenderProcessors(gui);
        gui.End();
        gui.EndRow();
    }

private:
    static void RenderAge(DebugGui& gui, ConsentManager& consent) {
        const DebugButton wide{.width = 250};
        gui.Label("<b>Strategies:</b>");
        gui.Label("AgeGate impl: " + consent.AgeGateImpl());
        gui.Label("Age storage impl: " + consent.AgeStorageImpl());
        gui.Label("Age Restriction Strategy: " + consent.AgeRestrictionImpl());
        gui.Label("<b>Age Restrictions:</b>");
        // Read before the buttons below, so the effect of a reset on these lines shows at the next
        // drawing at the earliest.
        const IAgeRestrictions& may = consent.AgeRestrictions();
        gui.Label(Told("Can Consent To Att", may.canConsentToAtt));
        gui.Label(Told("Can Consent To Cmp", may.canConsentToCmp));
        gui.Label(Told("Can Consent To Personalized Ads", may.canConsentToPersonalizedAds));
        gui.Label(Told("Is Age Restricted", may.isAgeRestricted));
        if (gui.Button("Reset Consent settings", wide)) consent.Reset();
        if (gui.Button("Max Ads Debugger", wide)) VorlaAds::ShowMediationDebugger();
    }

    // Writes each processor's name and template ID, then a line for each status found under that
    // name. One without statuses shows its heading alone.
    static void RenderProcessors(DebugGui& gui) {
        gui.Label("<b>Data Processors:</b>");
        for (const DataProcessor& one : k_dataProcessors) {
            gui.Label(FormatText("{0} ({1})", {one.name, one.templateId}));
            for (const auto& state : PrivacyConsent::GetStatusesForDps(one.name)) {
                gui.Label(FormatText("      *{0} -- Enabled {1}", {EnumName(state.Consent), state.Allow}));
            }
        }
    }
};
COMPONENT(ConsentDebugMenu)
DEBUG_SECTION(ConsentDebugMenu, "ConsentManager", 99, &ConsentDebugMenu::RenderDebugPanel)

class DebugSaveGame : public Component {
public:
    // The deleting is left to the cloud profile manager. The function handed over opens the popup
    // about the missing network, and does so only if the manager calls it.
    void RenderDebugPanel() {
        if (!GetWorld().Service<DebugGui>().Button("Reset")) return;
        // Until the very end somebody might write the old data again.
        ICloudProfileManager::Get()->DeleteCloudAndLocalData(
            [] { VorlaScreenManager::OpenPopup(PopupNames::Popup_NoNetwork); });
    }
};
COMPONENT(DebugSaveGame)
DEBUG_SECTION(DebugSaveGame, "Save Game", 90, &DebugSaveGame::RenderDebugPanel)

class DebugSwitchLanguage : public Component {
public:
    void RenderDebugPanel() {
        auto& gui = GetWorld().Service<DebugGui>();
        gui.Label("System language: " + VorlaCore::GetSystemLanguageString());
        gui.Label("Switch language to:");
        gui.BeginScroll("languages", 125);
        gui.BeginGroup(k_indent);
        // Taken by value, because the next line alters it and the list of languages has to stay as
        // it is.
        for (std::string code : Language::GetLanguages()) {
            // Turns "pt-BR" into "pt_BR"; both the caption and the call to SwitchLanguage use this
            // form.
            std::ranges::replace(code, '-', '_');
            if (gui.Button(code, {.width = 75})) Language::SwitchLanguage(code);
        }
        // Closes the indented group, and the next one the scroll area: what was begun last ends
        // first.
        gui.End();
        gui.End();
    }
};
COMPONENT(DebugSwitchLanguage)
DEBUG_SECTION(DebugSwitchLanguage, "Language", 90, &DebugSwitchLanguage::RenderDebugPanel)

// The access code goes to the link alone and is kept nowhere.
class DebugSwitchUser : public Component {
public:
    void RenderDebugPanel() {
        constexpr const char *k_name = "FbTestUserName", *k_code = "FbTestUserCode";
        const DebugButton wide{.width = 150};
        auto& gui = GetWorld().Service<DebugGui>();
        gui.Label("Current User: " + VorlaPlayerPrefs::GetString(k_name));
        // Empties the stored texts only; an account that is already associated isn't touched.
        if (gui.Button("Clear", wide)) {
            VorlaPlayerPrefs::SetString(k_name, "");
            VorlaPlayerPrefs::SetString(k_code, "");
        }
        gui.Label("Switch user to:");
        gui.BeginGroup(k_indent);
        for (const auto& user : AppSettings::Get().m_testUsers) {
            if (!gui.Button(user.userName, wide)) continue;
            // Stored whether or not there is a login manager, so the label above tells who was
            // chosen last, not whether the association worked.
            VorlaPlayerPrefs::SetString(k_name, user.userName);
            if (Game::LoginManager()) Game::LoginManager()->Associate(ESocialProvider::k_eFacebook, user.accessCode);
        }
        gui.End();
    }
};
COMPONENT(DebugSwitchUser)
DEBUG_SECTION(DebugSwitchUser, "FB Test User", 90, &DebugSwitchUser::RenderDebugPanel)
