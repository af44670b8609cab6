/*
 * Serves the running game's managers, stage objects and tuning through static accessors that look
 * up the one Game object and read a field of it. Managers are searched for below the main object
 * on first request and then remembered, while the level, camera, shadow and selected stage are
 * handed in by setters. Waking registers the instance before anything else, because the accessors
 * depend on it, and then hooks up start-up events, login answers and tuning. Pausing and unpausing
 * change time and the sound mix together.
 */
#include "game/shell/Game.h"

#include "engine/audio/Audio.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Material.h"
#include "engine/render/Model.h"
#include "engine/render/Sprite.h"
#include "engine/scene/Template.h"
#include "foundation/EventCodes.h"
#include "foundation/EventSubscriptions.h"
#include "foundation/PoolManager.h"
#include "game/ghosts/ReplayManager.h"
#include "game/multiplayer/MultiplayerManager.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/GameSounds.h"
#include "game/presentation/ProjectedShadow.h"
#include "game/presentation/RenderTextureArea.h"
#include "game/progression/SetLibrary.h"
#include "game/progression/achievements/AchievementManager.h"
#include "game/progression/adverts/AdsManager.h"
#include "game/progression/highway/HighwayManager.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/progression/money/Currency.h"
#include "game/progression/purchases/AnnuityManager.h"
#include "game/progression/purchases/IAPManager.h"
#include "game/progression/quests/QuestManager.h"
#include "game/shell/GameInterface.h"
#include "game/shell/GameSettings.h"
#include "game/shell/Player.h"
#include "game/shell/Tuning.h"
#include "game/track/Level.h"
#include "game/vehicle/SpriteManager.h"
#include "game/vehicle/TruckLibrary.h"
#include "platform/analytics/VorlaAnalytics.h"
#include "platform/backend/LoginManager.h"
#include "platform/core/VorlaCore.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(Game)

Game::Game() = default;
Game::~Game() = default;

// The world is asked first, and the short circuit keeps the singleton from being consulted when
// there is none. The other accessors get their game here, so they can be called while the world is
// being torn down.
Game* Game::Get() { return World::Exists() && Exists() ? VorlaSingleton::Get() : nullptr; }

// SetInstance has to come first: LoginManager() below goes through Get(), and without an instance
// it would give null and the login handlers would be skipped silently.
void Game::OnWake() {
    SetInstance();
    SetGameHost(std::make_shared<GameInterface>());
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { OnGameInitialized(); });
    // SetUpSystems also runs after each successful server login, so it must bear being called more
    // than once in a run.
    SubscribeTo(*this, BootCodes::BOOT_GameInitialized, [this] { SetUpSystems(); });
    if (Brakkon2LoginManager* login = LoginManager()) {
        login->m_serverTime = &Game::ServerTime;
        // The user id is read after the response has been parsed, so analytics gets the id as it
        // stands once the answer has been dealt with.
        login->AssociateSuccess.Add(this, [this](ESocialProvider, const Value& response) {
            ParseResponseForUserAndServerTime(response);
            VorlaAnalytics::SetUserID(VorlaBackend::UserId());
        });
        login->ServerLoginSuccess.Add(this, [this](const Value& response) {
            ParseResponseForUserAndServerTime(response);
            SetUpSystems();
        });
    }
    // The flag is part of the main object's stored content, so a value left on there is dropped
    // everywhere but in the editor.
    if (TheHost().kind != HostKind::Editor) m_trailerCaptureMode = false;
    ReadTuning(GetObject());  // the managers beside it wake after it
}

// --- Managers

template <class T>
T* Game::Manager(Ref<T> Game::*manager) {
    // `found` is a reference to the game's own field, so assigning it stores the result and later
    // calls skip the search. A failed search stores nothing useful and is repeated on the next
    // call. Inactive children count too, so a manager can be found before its object is switched
    // on.
    Game* game = Get();
    if (!game) return nullptr;
    Ref<T>& found = game->*manager;
    if (!found) found = game->GetObject().FindInChildren<T>(Inactive::Include);
    return found.Get();
}

// The field passed in also picks the type to search for: &Game::m_currency makes T Currency. A new
// manager needs a field and a line like this one.
Currency* Game::Currency() { return Manager(&Game::m_currency); }
IAPManager* Game::IAPManager() { return Manager(&Game::m_iapManager); }
Player* Game::Player() { return Manager(&Game::m_player); }
SetLibrary* Game::SetLibrary() { return Manager(&Game::m_setLibrary); }
TruckLibrary* Game::TruckLibrary() { return Manager(&Game::m_truckLibrary); }
GameSettings* Game::Settings() { return Manager(&Game::m_settings); }
ReplayManager* Game::ReplayManager() { return Manager(&Game::m_replayManager); }
AdsManager* Game::AdsManager() { return Manager(&Game::m_adsManager); }
AchievementManager* Game::AchievementManager() { return Manager(&Game::m_achievementManager); }
HighwayManager* Game::HighwayManager() { return Manager(&Game::m_highwayManager); }
CustomisationManager* Game::CustomisationManager() { return Manager(&Game::m_customisationManager); }
QuestManager* Game::QuestManager() { return Manager(&Game::m_questManager); }
AnnuityManager* Game::AnnuityManager() { return Manager(&Game::m_annuityManager); }
MultiplayerManager* Game::MultiplayerManager() { return Manager(&Game::m_multiplayerManager); }
PoolManager* Game::PoolManager() { return Manager(&Game::m_poolManager); }
SpriteManager* Game::SpriteManager() { return Manager(&Game::m_spriteManagerClass); }
Brakkon2LoginManager* Game::LoginManager() { return Manager(&Game::m_loginManager); }
FrontEndAudio* Game::FrontEndAudio() { return Manager(&Game::m_frontEndAudio); }

// --- What is kept for others. Without a game there is nothing, and setting does nothing.

template <class T>
T Game::Kept(T Game::*field) {
    // Gives a copy, or T() without a game: 0, false, null or an empty string. Where that is the
    // wrong answer, as in State(), the accessor does its own check.
    Game* game = Get();
    return game ? game->*field : T();
}

// Like Kept, but returns a reference and so spares copying a list. The fallback is one static per
// type, shared by accessors such as CoinValues and RespawnCosts, and it is emptied on each use so
// that nothing written to it earlier shows up again.
template <class T>
T& Game::KeptList(T Game::*field) {
    static T g_none;
    if (Game* game = Get()) return game->*field;
    return g_none = T();
}

// V is deduced apart from T, so a temporary can be moved into the field and a value of a
// convertible type is accepted.
template <class T, class V>
void Game::Keep(T Game::*field, V&& value) {
    if (Game* game = Get()) game->*field = std::forward<V>(value);
}

// This one and GameController use Kept, not Manager: no search is made, and the answer is null
// until the field has been set.
VorlaScreenManager* Game::ScreenManager() { return Kept(&Game::m_screenManager).Get(); }
GamepadController* Game::GameController() { return Kept(&Game::m_gameController).Get(); }
Level* Game::Level() { return Kept(&Game::m_level).Get(); }
// A plain pointer is kept, so the game does not own the stage, and whoever selects it must see
// that it outlives the selection.
StageInfo* Game::SelectedStage() { return Kept(&Game::m_selectedStageInfo); }
void Game::SetSelectedStage(StageInfo* stage) { Keep(&Game::m_selectedStageInfo, stage); }
GameCamera* Game::GameCamera() { return Kept(&Game::m_gameCamera).Get(); }
ProjectedShadow* Game::ProjectedShadow() { return Kept(&Game::m_projectedShadow).Get(); }
RenderTextureArea* Game::RenderTextureArea() {
    Game* game = Get();
    if (!game) return nullptr;
    if (!game->m_renderTextureArea) {
        const Object* stored = FindTemplate("RenderTextureArea");
        if (!stored) return nullptr;
        // Parenting the clone to the main object ties its life to the game. `class` is needed
        // because the method of the same name hides the type here. If the template is missing, the
        // field stays empty and the next call tries again.
        game->m_renderTextureArea = Clone(*stored, {.parent = &game->GetObject()}).Find<class RenderTextureArea>();
    }
    return game->m_renderTextureArea.Get();
}
void Game::SetLevel(Ref<class Level> level) { Keep(&Game::m_level, level); }
void Game::SetGameCamera(Ref<class GameCamera> camera) { Keep(&Game::m_gameCamera, camera); }
void Game::SetProjectedShadow(Ref<class ProjectedShadow> shadow) { Keep(&Game::m_projectedShadow, shadow); }

// The lists are returned by reference into the game, so copy one that has to outlast it.
const std::vector<int32_t>& Game::CoinValues() { return KeptList(&Game::m_coinValues); }
const std::vector<int32_t>& Game::RespawnCosts() { return KeptList(&Game::m_respawnCosts); }
const std::vector<std::string>& Game::GhostNames() { return KeptList(&Game::m_vorlaGhostNames); }
const std::vector<std::shared_ptr<Sprite>>& Game::GhostAvatars() { return KeptList(&Game::m_vorlaGhostAvatars); }
const std::vector<int32_t>& Game::OvertakeVorlaReward() { return KeptList(&Game::m_overtakeVorlaGhostRewards); }
int32_t Game::OvertakeFriendReward() { return Kept(&Game::m_overtakeFriendReward); }
float Game::MinimumIAPUSDPrice() { return Kept(&Game::m_minimumIAPUSDPrice); }
int32_t Game::FbLoginIncentive() { return Kept(&Game::m_fbLoginIncentive); }
int32_t Game::AppleLoginIncentive() { return Kept(&Game::m_appleLoginIncentive); }
const std::vector<std::shared_ptr<Sprite>>& Game::AvatarSprites() { return KeptList(&Game::m_avatarSprites); }
std::shared_ptr<Sprite> Game::DefaultAvatarSprite() { return Kept(&Game::m_defaultAvatarSprite); }
std::shared_ptr<Texture> Game::DefaultAvatar() {
    const auto sprite = DefaultAvatarSprite();
    return sprite ? sprite->m_texture : nullptr;
}
std::shared_ptr<Mesh> Game::OpponentMesh() { return Kept(&Game::m_opponentMesh); }
std::shared_ptr<Material> Game::OpponentMaterial() { return Kept(&Game::m_opponentMaterial); }
bool Game::TrailerCaptureMode() { return Kept(&Game::m_trailerCaptureMode); }
// Callers may change this list. Without a game they change the shared fallback, and the next call
// empties that.
std::vector<Ref<ParticleAttractorTag>>& Game::ParticleAttractorTags() {
    return KeptList(&Game::m_particleAttractorTags);
}

// Kept would answer None here, since T() is 0; without a game the state is Beta, the same as the
// field's default.
Game::GameState Game::State() {
    const Game* game = Get();
    return game ? game->m_gameState : GameState::Beta;
}
std::string Game::FriendCode() { return Kept(&Game::m_friendCode); }
void Game::SetFriendCode(const std::string& code) { Keep(&Game::m_friendCode, code); }
bool Game::FriendCodesEnabled() { return Kept(&Game::m_friendCodesEnabled); }
void Game::SetFriendCodesEnabled(bool areEnabled) { Keep(&Game::m_friendCodesEnabled, areEnabled); }
// True without a game, matching the field's default, where Kept would give false.
bool Game::MultitouchGasAndBrake() {
    const Game* game = Get();
    return !game || game->m_multitouchGasAndBrake;
}
float Game::UpgradeCostMultiplyer() { return Kept(&Game::m_upgradeCostMultipler); }
bool Game::PredictedToChurn() { return Kept(&Game::m_predictedToChurn); }
int Game::NumRacesThisSession() { return Kept(&Game::m_numRacesThisSession); }
// Without a game the count reads 0 and the resulting 1 is dropped, so it stays at 0.
void Game::IncNumRacesThisSession() { Keep(&Game::m_numRacesThisSession, NumRacesThisSession() + 1); }
std::string Game::DataPath() { return TheHost().dataFolder + "/"; }

// Finds a sprite among those InitSpriteManager has indexed, so before that has run the answer is
// null for every name. Looking up with find keeps unknown names from adding empty entries.
std::shared_ptr<Sprite> Game::TruckSprite(const std::string& name) {
    const auto& sprites = KeptList(&Game::m_spriteManager);
    const auto found = sprites.find(name);
    return found == sprites.end() ? nullptr : found->second;
}

// Indexes the truck sprites by name and skips empty slots. Running it again adds new names but
// does not replace sprites already indexed.
void Game::InitSpriteManager() {
    for (const auto& sprite : m_allTruckSprites) {
        if (sprite) m_spriteManager.emplace(sprite->m_name, sprite);  // the first of a name stays
    }
}

// --- Time and sound

void Game::Pause() {
    World& world = World::Current();
    world.Service<Audio>().Mixer().TransitionTo(AudioSnapshot::Menu, 0);
    world.SetTimeScale(0);
}

void Game::Unpause() {
    World& world = World::Current();
    // Sets 1, not the scale from before the pause, so slow motion is not restored. Pauses are not
    // counted either: after two calls of Pause, one Unpause sets time running.
    world.SetTimeScale(1);
    world.Service<Audio>().Mixer().TransitionTo(AudioSnapshot::InGame, 0.1);
}

std::string Game::Localise(const std::string& key) { return VorlaCore::Localise(key); }
bool Game::LocaliseKeyExists(const std::string& key) { return VorlaCore::LocaliseKeyExists(key); }
