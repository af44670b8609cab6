#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Enum.h"

ENUM(Haptic, SelectionChange, ImpactLight, ImpactMedium, ImpactHeavy, Success, Warning, Failure)

struct Mail {
    std::string to, subject, body;
    std::string attachment = {};  // a file
};

// Whether OpenLink takes it. Links come from servers too: what isn't a page, a mail or a shop could start any program.
bool IsLink(std::string_view url);

// What an app asks the system to do for it. Nothing here waits for the player.
class DeviceBridge {
public:
    virtual ~DeviceBridge() = default;
    virtual void OpenLink(const std::string& url) = 0;
    virtual void OpenWebView(const std::string& url) = 0;
    virtual void Share(const std::string& text, const std::string& file) = 0;
    virtual void ComposeMail(const Mail& mail) = 0;
    virtual void Vibrate(Haptic kind) = 0;
};

// Opens pages and mails in the desktop's own programs.
class DesktopBridge final : public DeviceBridge {
public:
    void OpenLink(const std::string& url) override;
    void OpenWebView(const std::string& url) override;
    void Share(const std::string& text, const std::string& file) override;
    void ComposeMail(const Mail& mail) override;
    void Vibrate(Haptic) override {}
};

// Only notes down what was asked, for tests and the automation server. Refuses the same links.
class HeadlessBridge final : public DeviceBridge {
public:
    void OpenLink(const std::string& url) override;
    void OpenWebView(const std::string& url) override { m_asked.push_back("view " + url); }
    void Share(const std::string& text, const std::string& file) override { m_asked.push_back("share " + text + file); }
    void ComposeMail(const Mail& mail) override { m_asked.push_back("mail " + mail.to + " " + mail.subject); }
    void Vibrate(Haptic kind) override { m_asked.push_back("vibrate " + EnumName(kind)); }

    std::vector<std::string> m_asked;
};
