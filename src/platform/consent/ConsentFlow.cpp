/*
 * Puts the consent questions before the game. Waking prepares text lookup and the consent manager,
 * starting chooses the gate and the age storage and launches the manager's routine, and the
 * routine's callback switches the game on and destroys the questions.
 */
#include "platform/consent/ConsentFlow.h"

#include "engine/base/Log.h"
#include "platform/consent/ConsentManager.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/VorlaText.h"

COMPONENT(ConsentFlow)

void ConsentFlow::OnWake() {
    // The questions have words, though no service is awake.
    VorlaText::SetLocalisationSystem([](const std::string& key) { return VorlaCore::Localise(key); },
                                     [](const std::string& key) { return VorlaCore::LocaliseKeyExists(key); });
    // Has to happen before OnStart, which uses the result of Get() without a check.
    ConsentManager::Create();
    GetWorld().KeepAcrossScenes(GetObject());
}

void ConsentFlow::OnStart() {
    // Static because the manager keeps the bare pointer and still reads it after OnStart has
    // returned.
    static AgeGateNoneStrategy g_noGate;
    IAgeGate* gate = &g_noGate;
    if (m_mustHaveAgeGate) gate = m_ageGateObject.Get();
    std::unique_ptr<IAge> age = std::make_unique<AgeLocalStorageStrategy>();
    if (m_alwaysDisplayAgeGate) age = std::make_unique<AgeGateAlwaysStrategy>();

    ConsentManager& manager = *ConsentManager::Get();
    manager.Initialize({.AgeGate = gate, .Age = std::move(age), .IsCmpRequired = m_mustHaveCmp});
    StartRoutine(manager.StartConsentFlow([this] { GoOn(); }));
}

void ConsentFlow::GoOn() {
    LogInfo("Consent Flow Done. Continuing on to the game.");
    m_main->SetParent(nullptr);  // it outlives the scene, which only top-level objects can
    m_main->SetActive(true);
    Destroy(m_questions.Get());
}

void ConsentFlow::Reset() { ConsentManager::Get()->Reset(); }
