#include "engine/device/DeviceBridge.h"

#include <SDL.h>

#include <algorithm>
#include <array>

#include "engine/base/Log.h"

namespace {

// Links come from servers too. What isn't a page, a mail or a shop could start any program.
void Open(const std::string& url, std::initializer_list<std::string_view> schemes) {
    const bool isKnown = std::ranges::any_of(schemes, [&](std::string_view scheme) { return url.starts_with(scheme); });
    if (!isKnown)
        LogWarning("Not opened, it is no page: " + url);
    else if (SDL_OpenURL(url.c_str()) != 0)
        LogError("Nothing on this machine opens " + url + ": " + SDL_GetError());
}

std::string Escape(const std::string& text) {  // for a URL
    std::string escaped;
    for (const char c : text) {
        if (std::isalnum(static_cast<unsigned char>(c)) ||
            std::string_view("-_.~@").find(c) != std::string_view::npos) {
            escaped += c;
        } else {
            constexpr std::string_view k_hex = "0123456789ABCDEF";
            escaped += {'%', k_hex[static_cast<unsigned char>(c) >> 4], k_hex[static_cast<unsigned char>(c) & 15]};
        }
    }
    return escaped;
}

}  // namespace

void DesktopBridge::OpenLink(const std::string& url) {
    Open(url, {"https://", "http://", "mailto:", "market://"});
}

void DesktopBridge::OpenWebView(const std::string& url) {
    Open(url, {"https://", "http://", "file://"});
}

void DesktopBridge::Share(const std::string& text, const std::string& file) {
    SDL_SetClipboardText((text.empty() || file.empty() ? text + file : text + "\n" + file).c_str());
    LogInfo("Copied, to be shared: " + text + file);
}

void DesktopBridge::ComposeMail(const Mail& mail) {
    std::string url = "mailto:" + Escape(mail.to) + "?subject=" + Escape(mail.subject) + "&body=" + Escape(mail.body);
    if (!mail.attachment.empty()) url += "&attach=" + Escape(mail.attachment);
    Open(url, {"mailto:"});
}

std::optional<std::string> DesktopBridge::ShowAlert(const Alert& alert) {
    constexpr int k_positive = 1, k_negative = 2;
    const std::array<SDL_MessageBoxButtonData, 2> buttons{{
        {SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, k_positive, alert.positive.c_str()},
        {0, k_negative, alert.negative.c_str()},
    }};
    const SDL_MessageBoxData box{SDL_MESSAGEBOX_INFORMATION,
                                 SDL_GetKeyboardFocus(),
                                 alert.title.c_str(),
                                 alert.message.c_str(),
                                 alert.negative.empty() ? 1 : 2,
                                 buttons.data(),
                                 nullptr};
    int pressed = 0;
    if (SDL_ShowMessageBox(&box, &pressed) != 0) {
        LogError("The alert '" + alert.title + "' can't be shown: " + SDL_GetError());
        return std::nullopt;
    }
    return pressed == k_positive ? alert.positive : pressed == k_negative ? alert.negative : "";
}
