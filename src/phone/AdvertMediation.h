#pragma once

// The service that fetches adverts from all networks. What changes by what it
// is told stands in its log.
class AdvertMediation {
public:
    virtual ~AdvertMediation() = default;
    virtual void Start() = 0;
    virtual void SetUserConsent(bool isGiven) = 0;  // to adverts picked for the player
    virtual void SetDoNotSell(bool isOn) = 0;
};
