// The core's face to the phone: dialogs, the network and small services.
#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/TextForms.h"
#include "engine/device/Device.h"
#include "engine/scene/Resources.h"
#include "engine/ui/EventSystem.h"
#include "phone/PhoneWindow.h"
#include "platform/core/VorlaCore.h"

// The stored handler doubles as the sign that a dialog is open: it is set before the window opens
// and taken out when the window answers. It must therefore hold a function, since an empty one
// would neither block a second dialog nor be callable at the end.
void VorlaCore::ShowSystemDialog(const std::string& sTitle, const std::string& sMessage, const std::string& sTrueButton,
                                 const std::string& sFalseButton, std::function<void(bool)> completionHandler) {
    if (g_state->g_dialogCompletionHandler) return;
    g_state->g_dialogCompletionHandler = std::move(completionHandler);
    // Keeps two flags by value rather than references to the strings, so it doesn't depend on this
    // call's arguments when it runs.
    const auto prepare = [hasTitle = !sTitle.empty(), isQuestion = !sFalseButton.empty()](PhoneWindow& window) {
        const Object& alert = window.GetObject();
        alert.FindInTree("titleText")->SetActive(hasTitle);
        alert.FindInTree("noButton")->SetActive(isQuestion);
        if (isQuestion) alert.Find<EventSystem>()->SetMainKey(nullptr);  // Return mustn't choose for the player
    };
    const PhoneQuestion question{.window = "PhoneAlert",
                                 .texts = {{"titleText", sTitle},
                                           {"bodyText", sMessage},
                                           {"yesButton", sTrueButton},
                                           {"noButton", sFalseButton}},
                                 .prepare = prepare};
    // With no text for the true button, every outcome is reported as true. Otherwise only Succeed
    // is, and any other way of closing the window counts as false.
    World::Current().Service<Phone>().Open(question, [isAlwaysYes = sTrueButton.empty()](const Outcome& outcome) {
        // Cleared before the call, which may show the next dialog.
        const auto complete = std::exchange(g_state->g_dialogCompletionHandler, nullptr);
        complete(isAlwaysYes || outcome.result == PhoneResult::Succeed);
    });
}

bool VorlaCore::IsInternetAvailable() { return World::Current().Service<Device>().IsOnline(); }

// Goes through ConnectionTypeOf so that the table there stays the one place that knows the
// generations: subtype 13 finds a 4 and becomes Mobile4G.
ConnectionType VorlaCore::GetConnectionType() {
    constexpr int k_mobile = 0, k_wifi = 1, k_lte = 13;
    switch (World::Current().Service<Device>().GetReachability()) {
        case Reachability::None: return ConnectionType::None;
        case Reachability::Wifi: return ConnectionTypeOf(k_wifi, 0);
        case Reachability::Carrier: return ConnectionTypeOf(k_mobile, k_lte);  // all that a desktop knows of it
    }
    // Reached only by a value outside the three cases.
    return ConnectionType::Unknown;
}

ConnectionType VorlaCore::ConnectionTypeOf(int networkType, int networkSubtype) {
    if (networkType == 1) return ConnectionType::Wifi;
    static constexpr int k_generations[] = {2, 2, 3, 2, 3, 3, 2, 3, 3, 3, 2, 3, 4, 3, 3};  // of subtypes 1 to 15
    // The range is tested before the table is indexed, as subtype 1 is entry 0. Subtype 3 reads
    // entry 2, a 3, which is Mobile3G. No entry is a 5, so Mobile5G never comes from here.
    if (networkType != 0 || networkSubtype < 1 || networkSubtype > 15) return ConnectionType::Unknown;
    return static_cast<ConnectionType>(k_generations[networkSubtype - 1]);  // Mobile2G is 2, and so on
}

// Pages that the simulated phone has itself: assets/phone/pages.json.
void VorlaCore::ShowPhonePage(const std::string& name) {
    const std::string file = AssetFolder() + "/phone/pages.json";
    // A file that can't be read counts as an empty object, so it ends in the same error as an
    // unknown page name.
    const Value page = ParseContentJson(ReadFile(file).value_or("{}"), file)[name];
    if (page.IsNone()) return LogError("The phone has no page '" + name + "'");
    std::string text;
    for (const Value& paragraph : *page["paragraphs"].List()) {
        // Texts may name two folders: the first place is the data folder, the second the phone's.
        const std::vector<Value> folders = {TheHost().dataFolder, TheHost().phoneFolder};
        // A blank line goes between paragraphs, but not before the first.
        text += (text.empty() ? "" : "\n\n") + FormatText(Localise(paragraph.AsText()), folders);
    }
    const PhoneQuestion window{.window = "PhonePage",
                               .texts = {{"titleText", Localise(page["title"].AsText())}, {"bodyText", text}}};
    // The empty callback means that nobody is told when the page closes.
    World::Current().Service<Phone>().Open(window, {});
}

void VorlaCore::ShowWebPage(std::string sUrl, const std::string& sOfflineUrl) {
    constexpr std::string_view k_phone = "http://phone/";
    // The phone's own pages are handled before the network is looked at, so they open offline too.
    // What follows the prefix is the page's name.
    if (sUrl.starts_with(k_phone)) return ShowPhonePage(sUrl.substr(k_phone.size()));
    // The offline page is a path inside the asset folder. It replaces the address only when one is
    // given and there is no connection; otherwise the original address is opened even offline.
    if (!sOfflineUrl.empty() && !IsInternetAvailable()) sUrl = "file://" + AssetFolder() + "/" + sOfflineUrl;
    World::Current().Service<Device>().Bridge().OpenWebView(sUrl);
}

void VorlaCore::ShareFile(const std::string& filePath, const std::string& subject) {
    // The bridge takes the subject first, the reverse of this method's order. Both are strings, so
    // a swap would compile unnoticed.
    World::Current().Service<Device>().Bridge().Share(subject, filePath);
}

bool VorlaCore::IsAppInstalledOnDevice(const std::string&) { return false; }  // a desktop has no phone apps

void VorlaCore::GlobalBroadcastMessage(const std::string& sMethodName, const Value& parameter) {
    World::Current().Send(sMethodName, parameter);
}
