#pragma once

#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "game/progression/money/Currency.h"
#include "game/shell/Game.h"
#include "game/shell/OtherSave.h"
#include "game/shell/Save.h"
#include "platform/TestPhone.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/core/DeletedAccount.h"
#include "ui/framework/PopupData.h"

// One run of the whole game on one of a player's phones, from its start to its end. The phones' folders lie
// side by side, and the cloud beside them.
class PhoneRun {
public:
    PhoneRun(const std::string& folder, const std::string& name, bool isOnline = true) {
        const std::string own = folder + "/" + name;
        TheHost().cloudFolder = folder + "/cloud";
        TheHost().dataFolder = own;
        TheHost().phoneFolder = own + "/phone";
        WriteFile(own + "/phone/outcomes.json", isOnline ? "{}" : R"({"Network.Connect": "fail"})");
        Start();
    }
    ~PhoneRun() { End(); }

    // A game that asks for it starts anew, as the program does.
    bool Waits(double seconds, const std::function<bool()>& isOver) {
        for (double time = 0; time < seconds && !isOver(); time += k_frame) {
            m_world->Frame(k_frame);
            if (!OtherSave::StartsAnew()) continue;
            End();
            ++m_restarts;
            Start();
        }
        return isOver();
    }
    void Wait(double seconds) {
        Waits(seconds, [] { return false; });
    }
    // There are no screens here, but in a menu the game settles what another phone has left. What it tells
    // the player he takes note of.
    void OpenMenu() {
        {
            const RouterSubscription player(EventRouter::Global(),
                                            [](const EnumValue&, const Value& popup) {
                                                const auto message = popup[1].AsRecord<UIConfirmPopupData>();
                                                if (message && message->ConfirmAction) message->ConfirmAction();
                                            },
                                            {VorlaUIEventCode::OpenPopup});
            ICloudProfileManager::Get()->Settle();
        }
        Wait(1);
    }

    // Drives so far, and finds as many gems.
    void Play(int metres) {
        const SavedAsOne together;
        SaveManager::Current()->m_metresTravelled += metres;
        SaveManager::Current()->m_onboardingStep = OnBoardingStep::Complete;
        Game::Currency()->SetBalance(Currency::k_premium, Gems() + metres);
    }
    static int Metres() { return SaveManager::Current()->m_metresTravelled; }
    static int Gems() { return Game::Currency()->GetBalance(Currency::k_premium); }
    World& GetWorld() { return *m_world; }
    int Restarts() const { return m_restarts; }

private:
    static constexpr double k_frame = 1 / 30.0;

    void Start() {
        DeletedAccount::Finish();  // as main does
        const std::string answers = TheHost().dataFolder + "/engine.json";
        if (!std::filesystem::exists(answers)) WriteFile(answers, R"({"PlayerAgeGroup": 3})");
        m_world = std::make_unique<World>();
        bool isUp = false;
        const RouterSubscription onStart(EventRouter::Global(), [&](const EnumValue&, const Value&) { isUp = true; },
                                         {BootCodes::BOOT_GameStarted});
        LoadSceneFile("Boot");
        for (double time = 0; time < 20 && !isUp; time += k_frame) m_world->Frame(k_frame);
        EXPECT_TRUE(isUp);
        Wait(1);
    }
    void End() {
        m_world->Quit();
        m_world.reset();
        FinishWriting();
    }

    std::unique_ptr<World> m_world;
    int m_restarts = 0;
};
