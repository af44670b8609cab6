#pragma once

#include <string>

#include "engine/base/Ref.h"
#include "engine/base/Value.h"

class Object;

// Knows which advert or link led to the installation, and which link has opened
// the app. It calls its receiver by name, each time with one text:
// onConversionDataSuccess and onAppOpenAttribution with JSON,
// onConversionDataFail and onAppOpenAttributionFailure with an error.
//
// Simulated, "InstallAttribution.GetConversion" says what is known of the
// installation, and "InstallAttribution.OpenLink" happens when a link is opened:
// "succeed {"deep_link_value": "Snow14"}". Events go to log/InstallAttribution.log.
class InstallAttribution {
public:
    virtual ~InstallAttribution() = default;
    virtual void Initialize(const std::string& devKey, const std::string& appId, const Ref<Object>& receiver) = 0;
    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual void SendEvent(const std::string& name, const OrderedMap<std::string, std::string>& values) = 0;
    virtual void SetCustomerUserId(const std::string& id) = 0;
    virtual void SetForChild(bool isForChild) = 0;  // the laws for children apply to what it hears
};
