#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "engine/audio/AudioMixer.h"
#include "engine/base/DateTime.h"
#include "engine/net/Http.h"
#include "foundation/DelayableScheduler.h"
#include "foundation/Multicast.h"
#include "foundation/VorlaSingleton.h"
#include "game/shell/GamePlatform.h"
#include "platform/ads/AdTypes.h"
#include "platform/social/SocialTypes.h"

class AchievementManager;
class AdsManager;
class AnnuityManager;
class Brakkon2LoginManager;
class Currency;
class CustomisationManager;
class FrontEndAudio;
class GameCamera;
class GameSettings;
class GamepadController;
class HighwayManager;
class IAPManager;
class Level;
class Material;
class Mesh;
class MultiplayerManager;
class ParticleAttractorTag;
class Player;
class PoolManager;
class ProjectedShadow;
class QuestManager;
class RenderTextureArea;
class ReplayManager;
class SetLibrary;
class SpriteManager;
class StageInfo;
class Texture;
class TruckLibrary;
class VorlaScreenManager;
struct Sprite;

// The game itself, on the main object of the scene "Main": holds its managers
// and its tuning, starts it up, loads stages and keeps the server's clock.
//
//   if (Level* level = Game::Level()) level->Reset(false);
//
// The accessors answer none where there is no game, as in the tests of a single
// part, and never make one. Game::Level is none between two stages, so whoever
// asks each frame must bear that.
//
// Game.cpp has the accessors, GameStart.cpp the start-up list, GameStage.cpp loads stages,
// GameSession.cpp keeps clock, remote tuning, terms and the marker of a crash,
// GamePlatform.cpp makes the platform's services.
class Game : public VorlaSingleton<Game> {
public:
    MEMBER_ENUM(GameState, None = 0, Beta = 1, Soft = 2, Global = 4, PL1 = 8, PL2 = 16, PL3 = 32, PL4 = 64)
    MEMBER_ENUM(LoginMethod, None, DeviceID, Facebook, GameCenter, Google, Credentials)
    MEMBER_ENUM(InboxMessageType, Campaign, SupportMessage)

    static constexpr const char* k_saveName = "save";

    static Game* Get();  // none where there is no game

    // --- The managers
    static class Currency* Currency();
    static class IAPManager* IAPManager();
    static class Player* Player();
    static class SetLibrary* SetLibrary();
    static class TruckLibrary* TruckLibrary();
    static class GameSettings* Settings();
    static class ReplayManager* ReplayManager();
    static class AdsManager* AdsManager();
    static class AchievementManager* AchievementManager();
    static class HighwayManager* HighwayManager();
    static class CustomisationManager* CustomisationManager();
    static class QuestManager* QuestManager();
    static class AnnuityManager* AnnuityManager();
    static class MultiplayerManager* MultiplayerManager();
    static class PoolManager* PoolManager();
    static class SpriteManager* SpriteManager();
    static Brakkon2LoginManager* LoginManager();
    static class FrontEndAudio* FrontEndAudio();
    static VorlaScreenManager* ScreenManager();
    static GamepadController* GameController();

    // --- The stage
    static class Level* Level();
    static void SetLevel(Ref<class Level> level);
    static StageInfo* SelectedStage();
    static void SetSelectedStage(StageInfo* stage);
    static class GameCamera* GameCamera();
    static void SetGameCamera(Ref<class GameCamera> camera);
    static class ProjectedShadow* ProjectedShadow();
    static class RenderTextureArea* RenderTextureArea();  // made when it is first asked for
    static void SetProjectedShadow(Ref<class ProjectedShadow> shadow);

    // --- Tuning and pictures of the main object
    static const std::vector<int32_t>& CoinValues();  // by coin tier
    static const std::vector<int32_t>& RespawnCosts();
    static const std::vector<std::string>& GhostNames();  // text keys
    static const std::vector<std::shared_ptr<Sprite>>& GhostAvatars();
    static const std::vector<int32_t>& OvertakeVorlaReward();
    static int32_t OvertakeFriendReward();
    static int32_t FbLoginIncentive();
    static int32_t AppleLoginIncentive();
    static const std::vector<std::shared_ptr<Sprite>>& AvatarSprites();
    static std::shared_ptr<Sprite> DefaultAvatarSprite();
    static std::shared_ptr<Texture> DefaultAvatar();
    static std::shared_ptr<Sprite> TruckSprite(const std::string& name);
    static std::shared_ptr<Mesh> OpponentMesh();
    static std::shared_ptr<Material> OpponentMaterial();
    static bool TrailerCaptureMode();
    static std::vector<Ref<ParticleAttractorTag>>& ParticleAttractorTags();

    // --- State of this build and run
    static GameState State();  // what trucks and stages are offered
    static float MinimumIAPUSDPrice();
    static bool ValidClientVersion() { return true; }
    static std::string FriendCode();
    static void SetFriendCode(const std::string& code);
    static bool FriendCodesEnabled();
    static void SetFriendCodesEnabled(bool areEnabled);
    static bool MultitouchGasAndBrake();  // whether both pedals may be held at once
    static float UpgradeCostMultiplyer();
    static bool PredictedToChurn();
    static int NumRacesThisSession();
    static void IncNumRacesThisSession();
    static std::string DataPath();  // with a slash at the end

    // --- Time and sound
    static void Pause();
    static void Unpause();
    static DateTime ServerTime();  // UTC
    // When something opens that is locked until `end`. `latest` is when it would open if its pause began now.
    // An end beyond that was stored by a clock that ran ahead: then the pause begins now, and `store` keeps that.
    static DateTime EndOfPause(DateTime end, DateTime latest, const std::function<void(DateTime)>& store);

    void InitSpriteManager();

    static std::string Localise(const std::string& key);
    static bool LocaliseKeyExists(const std::string& key);
    static void AppleLoginAndAssociate();
    static void FacebookLoginAndAssociate();
    static void OnFacebookLoginCancelled();

    // --- Loading stages. Returns at once; OnLevelLoaded tells when it is done:
    // true after a load, false when that stage was there already.
    static Multicast<bool>& OnLevelLoaded();
    Routine LoadEnvironmentAsync();  // the empty scene around a stage
    void LoadStage(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad);
    DelayableScheduler::TaskQueue CreateLoadStageTasks(StageInfo* stage, bool saveAsLastLoadedStage, bool forceLoad);
    void LoadIntroStage();
    void LoadHighestUnlockedStage();
    void LoadSelectedStage(bool saveAsLastLoadedStage, bool forceLoad);
    static StageInfo* LastLoadedStage();  // in this or an earlier run
    static void SetLastLoadedStage(const StageInfo* stage);
    // Where a night's or sunset's resources are looked for when it has none of
    // its own: "SnowNightTrees" -> "SnowTrees", by default "TropicalTrees".
    static std::string GetFallbackPath(const std::string& path, bool getDefault);

    // --- The session
    void SyncServerTime();
    void ParseResponseForServerTime(const Value& response);
    void ParseResponseForUserAndServerTime(const Value& response);
    void ApplyLatestABTestData();
    void UpdateTermsOfServiceVersion(int remoteTOSVersion);
    bool ShouldShowTermsOfServicePopup() const;
    void ShowTermsOfServicePopups(bool force);
    void AcceptTermsOfService(bool termsOfServiceURLClicked, bool privacyPolicyURLClicked,
                              const std::string& termsOfServiceText);
    static void ShowUpgradeRequiredPopup();
    void RequestAdTracking();
    void SaveGDPRDecision(GDPRConsent decision);
    // Whether the player is online; if not, a popup that offers to retry.
    static bool CheckConnection(bool allowCancel, float timeout, std::function<void()> onSuccess,
                                std::function<void()> onFailure);
    // Asks the game's own server, and goes by what it says of the player and the time. False: none is set up, and
    // neither action is called. Without a payload it only asks. Events tell how it ended, unless it is quiet.
    static bool NetworkRequest(const std::string& endPoint, const Value& payload = {},
                               std::function<void(const Value& answer)> successAction = {},
                               std::function<void(int statusCode, const std::string& message)> failureAction = {},
                               bool isQuietRequest = false, int maxRetries = 10, const HttpHeaders& headers = {});
    int GetUserVIPCategory() const;  // 0 for none
    void OnUpdateSupportMetadata(ValueMap& metadata, std::vector<std::string>& tags) const;
    static std::string GetFacebookPicPath(const std::string& fbid);  // empty for an id that is no file name
    void GetFacebookProfilePic(const std::string& fbid, std::function<void(std::shared_ptr<Texture>)> onPicture);
    bool CheckBonus();

    Game();
    ~Game() override;
    void OnWake() override;
    void OnStart() override;
    void OnPause(bool isPaused) override;
    void OnFocus(bool hasFocus) override;
    void OnDestroy() override;

    // --- Content of the main object
    std::vector<int32_t> m_coinValues, m_respawnCosts;
    std::vector<std::string> m_vorlaGhostNames;
    std::vector<std::shared_ptr<Sprite>> m_vorlaGhostAvatars;
    std::vector<int32_t> m_overtakeVorlaGhostRewards;
    int32_t m_overtakeFriendReward = 0, m_fbLoginIncentive = 0, m_appleLoginIncentive = 0;
    int32_t m_goldBonus = 0;               // gems of the welcome bonus
    std::vector<int32_t> m_vipCategories;  // US dollars spent to reach each VIP level
    float m_minimumIAPUSDPrice = 0;
    std::shared_ptr<Sprite> m_defaultAvatarSprite;
    std::vector<std::shared_ptr<Sprite>> m_avatarSprites, m_allTruckSprites;
    std::shared_ptr<Mesh> m_opponentMesh;
    std::shared_ptr<Material> m_opponentMaterial;
    std::string m_introStage;  // by name
    Ref<Object> m_vorlaUI;     // holds the screen manager; inactive until the first screen
    bool m_trailerCaptureMode = false;
    GameState m_gameState = GameState::Beta;
    FIELDS_AFTER(Component, m_coinValues, m_respawnCosts, m_vorlaGhostNames, m_vorlaGhostAvatars,
                 m_overtakeVorlaGhostRewards, m_overtakeFriendReward, m_fbLoginIncentive, m_appleLoginIncentive,
                 m_goldBonus, m_vipCategories, m_minimumIAPUSDPrice, m_defaultAvatarSprite, m_avatarSprites,
                 m_allTruckSprites, m_opponentMesh, m_opponentMaterial, m_introStage, m_vorlaUI, m_trailerCaptureMode,
                 m_gameState)

private:
    void StartGame();

    // --- Tasks of the start-up list, in their order (GameStart.cpp)
    void SetUpLog();
    DelayableScheduler::TaskQueue FindScreenManager();
    void MakeGamepadController();
    static void AddCurrencies();
    static void AddLeaderboards();
    static void SetUpSave();
    void LoadFirstTruck();
    void LoadFirstStage();
    static void StartCampaigns();
    void SetupAbnormalEndDetection();
    void ShowFirstScreen();
    void StartLogin();

    void OnGameInitialized();
    static void SetUpSystems();
    static void Associate(ESocialProvider provider);

    Routine LoadLevelAsync();
    void OnStageFailed();
    StageInfo* IntroStage() const;

    Routine FetchServerTime();
    Routine WatchServerTime();
    bool IsServerTimeDoubtful() const;
    void ResyncServerTime();  // unless that was tried just now
    void ReportGameExitedSuccessfully(bool exitedSuccessfully) const;

    // Managers are components of the main object or below it, found when first asked for.
    template <class T>
    static T* Manager(Ref<T> Game::*manager);
    template <class T>
    static T Kept(T Game::*field);
    template <class T>
    static T& KeptList(T Game::*field);
    template <class T, class V>
    static void Keep(T Game::*field, V&& value);

    Ref<class Currency> m_currency;
    Ref<class IAPManager> m_iapManager;
    Ref<class Player> m_player;
    Ref<class SetLibrary> m_setLibrary;
    Ref<class TruckLibrary> m_truckLibrary;
    Ref<GameSettings> m_settings;
    Ref<class ReplayManager> m_replayManager;
    Ref<class AdsManager> m_adsManager;
    Ref<class AchievementManager> m_achievementManager;
    Ref<class HighwayManager> m_highwayManager;
    Ref<class CustomisationManager> m_customisationManager;
    Ref<class QuestManager> m_questManager;
    Ref<class AnnuityManager> m_annuityManager;
    Ref<class MultiplayerManager> m_multiplayerManager;
    Ref<class PoolManager> m_poolManager;
    Ref<class SpriteManager> m_spriteManagerClass;
    Ref<Brakkon2LoginManager> m_loginManager;
    Ref<class FrontEndAudio> m_frontEndAudio;
    Ref<VorlaScreenManager> m_screenManager;
    Ref<GamepadController> m_gameController;
    Ref<Brakkon2LoginManager> m_backendLogin;
    GamePlatform m_platform;
    std::unique_ptr<class LogListener> m_logListener;

    Ref<class Level> m_level;
    Ref<class GameCamera> m_gameCamera;
    Ref<class ProjectedShadow> m_projectedShadow;
    Ref<class RenderTextureArea> m_renderTextureArea;
    std::vector<Ref<ParticleAttractorTag>> m_particleAttractorTags;
    StageInfo* m_selectedStageInfo = nullptr;
    StageInfo* m_loadedStageInfo = nullptr;
    StageInfo* m_stageBefore = nullptr;  // comes back when that one fails to load
    bool m_saveAsLastLoadedStage = true;
    std::string m_levelToLoad;

    std::map<std::string, std::shared_ptr<Sprite>> m_spriteManager;
    std::map<std::string, std::shared_ptr<Texture>> m_facebookProfilePics;  // none while one is awaited
    int m_numRacesThisSession = 0;
    std::string m_friendCode;
    bool m_friendCodesEnabled = false;

    bool m_bonusEnabled = true, m_multitouchGasAndBrake = true, m_predictedToChurn = false;
    float m_upgradeCostMultipler = 0;
    int m_termsOfServiceVersion = 1;
    bool m_acceptedBeforeRemoteValues = false;  // in this run: the latest terms, whatever their number
    bool m_abnormalEndDetectionSetup = false;
    DateTime m_latestServerDateTime, m_lastTimeServerTriedSync;
    double m_serverDateTimeReceived = -1;  // real seconds since the start; -1: never
    TimeSpan m_deviceAheadOfServer;        // when that was received
    bool m_hasAskedServerTime = false;     // and it has answered, or won't
};
