#pragma once

#include <functional>
#include <string>

#include "engine/base/Enum.h"
#include "engine/base/Maths.h"

// The service that fetches adverts from many networks and shows them over the
// game. What it is told stands in its log.
//
// Each load ends in `loaded` or `loadFailed`, each show in `hidden` or
// `displayFailed`, also when a network never answers: it gets ten seconds.
// Interstitials and revenue are told on a thread of the service's own.
class AdvertMediation {
public:
    MEMBER_ENUM(Kind, Rewarded, Interstitial, Banner)
    // 0 to 8 from the upper left to the lower right, row by row.
    using Position = int;

    struct Advert {
        std::string unit, placement;
        std::string network, networkPlacement, creative;
        double revenue = 0;  // US dollars
    };
    struct Error {
        int code = 0;
        std::string name, message;
    };
    struct Callbacks {  // each may be none
        std::function<void()> loaded;
        std::function<void(const Error&)> loadFailed;
        std::function<void(const Error&, const Advert&)> displayFailed;
        std::function<void()> hidden;
        std::function<void(const Advert&, int amount)> rewarded;  // before `hidden`
        std::function<void(const Advert&)> revenuePaid;
    };

    virtual ~AdvertMediation() = default;
    virtual void SetKey(const std::string& key) = 0;
    virtual void Start(std::function<void()> onStarted) = 0;
    virtual void Listen(Kind kind, Callbacks callbacks) = 0;

    virtual void Load(Kind kind, const std::string& unit) = 0;
    virtual bool IsReady(const std::string& unit) const = 0;
    virtual void Show(Kind kind, const std::string& unit, const std::string& placement) = 0;

    // A strip of 320 x 50 dp, in which one advert follows the other. May be made
    // before the service has started.
    virtual void CreateBanner(const std::string& unit, Position position) = 0;
    virtual void CreateBanner(const std::string& unit, Vec2 dpFromUpperLeft) = 0;
    virtual void SetBannerColour(const std::string& unit, Colour colour) = 0;
    virtual void HideBanner(const std::string& unit) = 0;
    virtual void DestroyBanner(const std::string& unit) = 0;

    virtual void SetParameter(const std::string& name, const std::string& value) = 0;  // of the service or a banner
    virtual void SetUserId(const std::string& id) = 0;
    virtual void SetUserConsent(bool isGiven) = 0;  // to adverts picked for the player
    virtual bool HasUserConsent() const = 0;
    virtual void SetDoNotSell(bool isOn) = 0;

    virtual float ScreenDensity() const = 0;  // pixels of a dp
    virtual bool IsTablet() const = 0;
    virtual std::string CountryCode() const = 0;
};

// The advert library of the social network, which has a switch of its own.
class SocialAdverts {
public:
    virtual ~SocialAdverts() = default;
    virtual void SetDataProcessingOptions(const std::vector<std::string>& options) = 0;
};
