#pragma once

#include <functional>
#include <optional>
#include <unordered_map>

#include "engine/base/Value.h"
#include "foundation/PerRun.h"
#include "foundation/VorlaSingleton.h"
#include "platform/localisation/Language.h"

ENUM(ConnectionType, Unknown = -1, None, Wifi, Mobile2G, Mobile3G, Mobile4G, Mobile5G)

// The device and the platform: who and what this device is, the one way back
// to the main thread, the platform's log, the choice of language and the
// system's own dialogs. Made first of all services; its template (VorlaCore)
// lists devices, graphics chips, log channels and languages.
class VorlaCore : public VorlaSingleton<VorlaCore> {
public:
    using Channels = std::vector<std::string>;

    // --- Content. A category's place in its list is the power index that it gives.
    struct DeviceList {
        std::vector<std::string> m_devices;  // exact model names
        FIELDS(m_devices)
    };
    struct GPUList {
        std::vector<std::string> m_gpus;  // what the chip's name begins with
        FIELDS(m_gpus)
    };
    struct LogChannel {
        std::string m_sName = "Default";
        bool m_bActive = true;
        FIELDS(m_sName, m_bActive)
    };
    struct LanguageGrouping {  // languages that may stand in for one another, the best first
        std::string m_sName;
        std::vector<std::string> m_sLanguages;
        FIELDS(m_sName, m_sLanguages)
    };
    std::vector<DeviceList> m_deviceQualityCategories;
    std::vector<GPUList> m_gpuQualityCategories;
    std::vector<LogChannel> m_logChannels;
    std::vector<LanguageCode> m_disabledLanguages;  // never chosen for the player
    std::vector<LanguageGrouping> m_languageGroupings;
    FIELDS_AFTER(Component, m_deviceQualityCategories, m_gpuQualityCategories, m_logChannels, m_disabledLanguages,
                 m_languageGroupings)

    // --- Who this device is. The device id is the vendor id of the first start
    // and stays as long as its file; preference files are bound to it.
    static std::string DeviceIdentifier();
    static std::string VendorIdentifier();
    static std::string AdvertisingIdentifier();  // all zeros when the player limits tracking
    static std::string AdvertisingIdentifierWithFallback();
    const std::string& AppSetId() const { return m_appSetId; }
    bool IsAppSetIdAvailable() const { return m_isAppSetIdAvailable; }
    static std::string GetBundleVersion();
    static std::string GetBundleIdentifier();
    static std::string GetProductName();
    static std::vector<std::string> GetCommandLineArgs();

    // --- What kind of device it is
    static constexpr bool IsDevelopmentBuild = false;
    static constexpr bool IsIOSAndOverMinAppleSigninVersion = false;
    static int GetDevicePowerIndex();  // 0 slow to 2 fast; more categories give more
    static bool IsDeviceTablet();
    static bool IsDeviceAndroidTV();
    static bool IsDeviceTV() { return IsDeviceAndroidTV(); }
    static bool IsDeviceAmazon();
    static bool IsDeviceAmazonTV() { return IsDeviceTV() && IsDeviceAmazon(); }
    static constexpr bool IsDeviceAndroid() { return true; }
    static constexpr bool IsDeviceIOS() { return false; }
    static constexpr bool IsDeviceEditor() { return false; }
    static constexpr bool IsDeviceTVOS() { return false; }
    static bool IsSimulator();
    static bool IsAndroidMOrHigher();
    static float ParseOSVersion(std::string_view operatingSystem);  // "Android OS 8.1.0 / API-27" -> 8.1

    // --- Bytes
    static uint64_t GetTotalMemAvailable();
    static uint64_t GetTotalMemFree();
    static uint64_t GetProcessMemUsed();
    static uint64_t GetFreeStorageBytes();
    static uint64_t GetTotalStorageBytes();

    static std::string GetGameStorageDirectory();     // with a slash at the end
    static std::string GetPictureStorageDirectory();  // without

    // --- Main thread. Any thread may queue; the actions run in order at the end
    // of the next frame, and what they queue themselves one frame later.
    static void ExecuteOnMainThread(std::function<void()> action);

    // --- The platform's log. Of these only errors and exceptions come out: the
    // threshold that the core sets drops the rest. Channels are ignored.
    static void Log(const std::string& sOutput, const Channels& channels = {});
    static void LogWarning(const std::string& sOutput, const Channels& channels = {});
    static void LogError(const std::string& sOutput, const Channels& channels = {});
    static void LogException(const std::exception& exception, const Channels& channels = {});
    static void DebugLog(const std::string&, const Channels& = {}) {}
    static void SystemLog(const std::string& sOutput) { VorlaSystemLog(sOutput); }
    static void VorlaSystemLog(const std::string& sOutput) { Log(sOutput); }
    static void SetLogLineSpacing(int) {}
    static void SetLogChannelStatus(const std::string& sName, bool bActive);
    static bool IsAnyLogChannelActive(const Channels& channels = {});
    static std::string GetStackTrace(const std::string& sTitle, bool bNewLines);
    static void LogStackTrace(const std::string& sTitle, const Channels& channels = {});
    static void Assert(bool bCondition, const std::string& sMessage);
    static void MemLog(const std::string& msg, bool verbose);
    void LogSystemSpecs();

    // --- Language: the device's, or the nearest that the game has
    static std::string GetSystemCountry();
    static LanguageCode GetSystemLanguageCode();
    static std::string GetSystemLanguageString();
    static LanguageCode GetBestAvailableLanguageCode(const std::string& sLanguage, const std::string& sCountry,
                                                     const std::string& sScript);
    static std::string LanguageScriptToCountry(const std::string& sLanguage, const std::string& sScript);
    static bool LanguageStringCompare(const std::string& firstLang, const std::string& secondLang);
    static bool HasLanguageOverride() { return false; }
    static LanguageCode GetLanguageOverride() { return LanguageCode::EN; }
    static void SetLanguageOverride(LanguageCode) {}
    static void ClearLanguageOverride() {}

    // --- Texts of the current language, from the first sheet when none is named
    static std::string Localise(const std::string& sKey, const std::string& sSheetTitle = {});
    static bool LocaliseKeyExists(const std::string& sKey, const std::string& sSheetTitle = {});
    static std::string LocaliseFormat(const std::string& key, const std::vector<Value>& parameters);
    static std::string LocaliseFormatFromSheet(const std::string& key, const std::string& sheet,
                                               const std::vector<Value>& parameters);
    static std::vector<std::string> LocaliseSheetNames();
    static std::unordered_map<std::string, std::string> LocaliseSheetEntries(const std::string& sheetTitle);
    template <class T>
    static std::shared_ptr<T> LocaliseAsset(const std::string& sName) {  // the English one where there is no own
        auto own = Language::GetAsset<T>(sName);
        return own ? own : Language::AssetOf<T>(LanguageCode::EN, sName);
    }
    static std::string LocaliseFontName(const std::string& sFontKey);
    template <class Font>
    static std::shared_ptr<Font> LocaliseFont(const std::string& sFontKey, const std::shared_ptr<Font>& defaultFont) {
        const std::string name = LocaliseFontName(sFontKey);
        if (name.empty()) return defaultFont;
        if (auto font = LoadResource<Font>(name)) return font;
        LogError("Font: " + name + " doesn't exist", {"System"});
        return defaultFont;
    }

    // --- The system's own dialogs, one at a time: another asked for meanwhile is
    // dropped and never answered. `sFalseButton` may be empty.
    static void ShowSystemDialog(const std::string& sTitle, const std::string& sMessage, const std::string& sTrueButton,
                                 const std::string& sFalseButton,
                                 std::function<void(bool isTrueButton)> completionHandler);

    // --- The network
    static bool IsInternetAvailable();
    static ConnectionType GetConnectionType();
    static ConnectionType ConnectionTypeOf(int networkType, int networkSubtype);  // by the phone's numbers

    // --- What else a phone does for an app
    static void ShowWebPage(std::string sUrl, const std::string& sOfflineUrl = {});
    static void ShareFile(const std::string& filePath, const std::string& subject);
    static void Share(const std::string&, const std::string&) {}
    static void ShareImage(const std::string&, const std::string&) {}
    static bool HasCameraPermissions() { return false; }
    static void RequestCameraPermissions(const std::string&, const std::string&) {}
    static bool IsAppInstalledOnDevice(const std::string& id);
    static void SetKeychainObject(const std::string&, const std::string&) {}
    static std::string GetKeychainObject(const std::string&) { return {}; }
    static bool VorlaStartAirplay(int, float, const std::string&) { return false; }
    static void VorlaStopAirplay() {}
    static void SetLibGCFreeSpaceDivisor(int) {}
    static void GlobalBroadcastMessage(const std::string& sMethodName, const Value& parameter = {});

    void OnWake() override;
    void OnDestroy() override;

private:
    static void ShowPhonePage(const std::string& name);
    struct State {  // of this run
        std::string g_sManufacturer, g_sModel, g_sGPU;
        float g_fOSVersion = 0;
        std::string g_sDeviceId;
        int g_nPower = -1;  // not computed yet
        std::optional<bool> g_bIsModelAmazon, g_bIsDeviceAndroidTV;
        std::string g_sStackTrace;
        std::function<void(bool)> g_dialogCompletionHandler;  // while a dialog is shown
        std::optional<ValueMap> g_fontMap;
    };
    static constexpr PerRun<State, VorlaCore> g_state{};

    void FixDeviceId();
    Routine MainThreadExecutor();
    Routine FetchAppSetId();

    std::unordered_map<std::string, bool> m_dictLogChannels;
    std::string m_appSetId;
    bool m_isAppSetIdAvailable = false;
};
