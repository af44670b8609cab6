#include "engine/device/DeviceBridge.h"

#include <SDL.h>

#include <algorithm>
#include <array>

#include "engine/base/Codes.h"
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

}  // namespace

void DesktopBridge::OpenLink(const std::string& url) { Open(url, {"https://", "http://", "mailto:", "market://"}); }

void DesktopBridge::OpenWebView(const std::string& url) { Open(url, {"https://", "http://", "file://"}); }

void DesktopBridge::Share(const std::string& text, const std::string& file) {
    SDL_SetClipboardText((text.empty() || file.empty() ? text + file : text + "\n" + file).c_str());
    LogInfo("Copied, to be shared: " + text + file);
}

void DesktopBridge::ComposeMail(const Mail& mail) {
    std::string url = "mailto:" + ToUrl(mail.to) + "?subject=" + ToUrl(mail.subject) + "&body=" + ToUrl(mail.body);
    if (!mail.attachment.empty()) url += "&attach=" + ToUrl(mail.attachment);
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
