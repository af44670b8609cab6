/*
 * Sets up a phone with an asset folder of its own, where links to the game's files lie beside the
 * XML that a test writes. The constructor makes the links, Add writes screens, and Start switches
 * to that folder, clones the table of screens and forgets what was heard so far. A test therefore
 * calls Add before Start, and Route and Heard after it. Screens of the HeardScreen class report to
 * one global record, which Heard hands over and empties.
 */
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "engine/scene/Resources.h"
#include "engine/scene/Template.h"
#include "engine/ui/ScreenDriver.h"
#include "foundation/EventRouter.h"
#include "platform/TestPhone.h"
#include "ui/framework/GameHost.h"
#include "ui/framework/VorlaScreenManager.h"

// What screens did, in order: "PausePopup WillIn".
inline std::vector<std::string> g_heard;

// Says what happens to it.
class HeardScreen : public VorlaPopupBase<> {
public:
    void RefreshContent(const Value& payload) override {
        VorlaPopupBase::RefreshContent(payload);
        Say("Refresh" + (payload.IsText() ? " " + payload.AsText() : ""));
    }
    void OnWillTransitionIn() override {
        VorlaPopupBase::OnWillTransitionIn();
        Say("WillIn");
    }
    void OnHasTransitionedIn() override {
        VorlaPopupBase::OnHasTransitionedIn();
        Say("HasIn");
    }
    void OnWillTransitionOut() override {
        VorlaPopupBase::OnWillTransitionOut();
        Say("WillOut");
    }
    void OnHasTransitionedOut() override {
        VorlaPopupBase::OnHasTransitionedOut();
        Say("HasOut");
    }
    void Confirm(Object* source) override {
        // Said before the base acts, unlike in the transitions above, so whatever the base sets
        // off is heard after it.
        Say("Confirm");
        VorlaPopupBase::Confirm(source);
    }
    bool RapidActionStart(RapidActionType action, const std::string&, Object*) override {
        Say(EnumName(action) + " start");
        return true;
    }
    void RapidActionEnd(RapidActionType action, const std::string&, Object*) override {
        Say(EnumName(action) + " end");
    }
    void RapidAction(RapidActionType action, const std::string&, Object*) override { Say(EnumName(action)); }
    using VorlaPopupBase::SubscribeToEvent;
    void Say(const std::string& what) const { g_heard.push_back(GetObject().Name() + " " + what); }

    FIELDS_AFTER(VorlaPopupBase)
};

// The game's parts, styles and table of screens, with screens of the test's own,
// a manager that shows them, and a player who uses them.
class TestScreens {
public:
    TestScreens() {
        for (const char* folder : {"animations", "data", "shaders"}) Link(folder);
        // The files of the screens folder are linked one by one, which leaves the others out.
        // Names passed to Add should differ from the linked ones.
        for (const char* file :
             {"screens/parts.xml", "screens/styles.xml", "screens/screens.xml", "pictures/Interface.png",
              "pictures/Interface.json", "pictures/Menus.png", "pictures/Menus.json"})
            Link(file);
        g_heard.clear();
    }
    // The asset folder is a global setting; left as it is, it would point the next test at this
    // test's phone.
    ~TestScreens() { SetAssetFolder(m_usualAssets); }

    void Add(const std::string& name, const std::string& xml) { m_phone.Write("assets/screens/" + name + ".xml", xml); }
    void Start() {
        SetAssetFolder(m_phone.File("assets"));
        manager = Clone(*FindTemplate("screens")).Find<VorlaScreenManager>();
        player.Wait(1);  // the gate opens, what is made ahead of time is closed
        // Takes away what was logged during the start, so that a test can later expect an empty
        // log.
        m_phone.Logged();
        g_heard.clear();
    }

    void Route(VorlaUIEventCode command, const Value& parameter = {}) {
        EventRouter::Global().RouteEvent(command, parameter);
    }
    // What was heard since the last call, after so many seconds.
    std::vector<std::string> Heard(double seconds = 0) {
        player.Wait(seconds);
        return std::exchange(g_heard, {});
    }
    TestPhone& Phone() { return m_phone; }

private:
    // Folders are made anew and only files are linked, so a new file written beside them doesn't
    // land in the game's own assets.
    void Link(const std::string& name) {
        namespace fs = std::filesystem;
        const fs::path from = fs::path(m_usualAssets) / name, to = m_phone.File("assets/" + name);
        if (fs::is_directory(from)) {
            for (const auto& entry : fs::directory_iterator(from)) Link(name + "/" + entry.path().filename().string());
        } else {
            fs::create_directories(to.parent_path());
            fs::create_symlink(from, to);
        }
    }
    // Read before the constructor's body runs and before Start changes the setting, as both Link
    // and the destructor need the old folder.
    const std::string m_usualAssets = AssetFolder();
    TestPhone m_phone;

public:
    // Members are built in the order they are declared, so the phone is there before the world and
    // the world before the player that refers to it. They go in the reverse order.
    World world;
    ScreenDriver player{world};
    VorlaScreenManager* manager = nullptr;
};
