/*
 * Passes links, pages, mails and shared texts to the desktop through SDL. A URL reaches
 * SDL_OpenURL only if it begins with a scheme from the list its caller names. Both bridges put
 * links through CleanLink and k_links, so the headless one notes down just what the desktop would
 * try to open.
 */
#include "engine/device/DeviceBridge.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <span>
#include <sstream>
#include <string_view>
#include <utility>

#include "engine/base/Codes.h"
#include "engine/base/Log.h"
#include "engine/base/Text.h"

namespace {

using Schemes = std::span<const std::string_view>;

constexpr std::array<std::string_view, 4> k_links = {"https://", "http://", "mailto:", "market://"};
// The web view may show local files, which k_links leaves out because links come from servers too.
constexpr std::array<std::string_view, 3> k_pages = {"https://", "http://", "file://"};
constexpr std::array<std::string_view, 1> k_mails = {"mailto:"};

bool Has(std::string_view url, Schemes schemes) {
    const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == b; };
    return std::ranges::any_of(schemes, [&](std::string_view scheme) {
        return std::ranges::equal(url.substr(0, scheme.size()), scheme, isSame);
    });
}

bool MayOpen(const std::string& url, Schemes schemes) {
    const bool isKnown = Has(url, schemes);
    if (!isKnown) LogWarning("Not opened, it is no page: " + url);
    return isKnown;
}

void Open(const std::string& url, Schemes schemes) {
    if (MayOpen(url, schemes) && SDL_OpenURL(url.c_str()) != 0)
        LogError("Nothing on this machine opens " + url + ": " + SDL_GetError());
}

// A mail from afar may name address, subject and words. Mail programs know more, such as files to send along.
std::string CleanLink(const std::string& link) {
    const std::string_view url = Trim(link);
    const size_t question = url.find('?');
    // Only a mail with fields is rebuilt; anything else just loses the blanks around it.
    if (!Has(url, k_mails) || question == url.npos) return std::string(url);
    std::string clean(url.substr(0, question));
    char separator = '?';
    std::istringstream fields{std::string(url.substr(question + 1))};
    for (std::string field; std::getline(fields, field, '&');) {
        constexpr std::array<std::string_view, 2> k_harmless = {"subject=", "body="};
        // The first field kept gets '?', later ones '&': "mailto:x?attach=f&subject=Hi&body=Yo"
        // becomes "mailto:x?subject=Hi&body=Yo".
        if (Has(field, k_harmless)) clean += std::exchange(separator, '&') + field;
    }
    return clean;
}

}  // namespace

// Trims as CleanLink does, so that both judge a link with blanks around it alike.
bool IsLink(std::string_view url) { return Has(Trim(url), k_links); }

void HeadlessBridge::OpenLink(const std::string& link) {
    const std::string url = CleanLink(link);
    if (MayOpen(url, k_links)) m_asked.push_back("open " + url);
}

void DesktopBridge::OpenLink(const std::string& url) { Open(CleanLink(url), k_links); }

void DesktopBridge::OpenWebView(const std::string& url) { Open(url, k_pages); }

void DesktopBridge::Share(const std::string& text, const std::string& file) {
    // The line break stands only between two parts; with one of them empty, the sum is just the
    // other.
    SDL_SetClipboardText((text.empty() || file.empty() ? text + file : text + "\n" + file).c_str());
    LogInfo("Copied, to be shared: " + text + file);
}

void DesktopBridge::ComposeMail(const Mail& mail) {
    std::string url = "mailto:" + ToUrl(mail.to) + "?subject=" + ToUrl(mail.subject) + "&body=" + ToUrl(mail.body);
    if (!mail.attachment.empty()) url += "&attach=" + ToUrl(mail.attachment);
    // Goes past CleanLink, which would drop the attach field.
    Open(url, k_mails);
}
