/*
 * Asks a web service whether a parent has allowed the player onto the highway, and has it write to
 * that parent. A check reads the permissions and then lets the player in, opens a popup or reports
 * an error. Sending an email registers a player who has no id yet; for one with an id it updates
 * the address and then requests the permission again. All these calls go through Send, which
 * renews the shared token when needed and ends in one of its two callbacks. SetPlayer has to come
 * first, since without a player the entry points do nothing.
 */
#include "platform/backend/VorlaBackend_KWS.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/TextForms.h"
#include "engine/scene/World.h"
#include "foundation/EventCodes.h"
#include "foundation/EventRouter.h"
#include "platform/core/AppSettings.h"
#include "platform/core/VorlaCore.h"
#include "platform/localisation/Language.h"
#include "platform/store/VorlaStore.h"
#include "ui/framework/PopupData.h"
#include "ui/framework/VorlaScreenManager.h"

COMPONENT(VorlaBackend_KWS)

namespace {

// The entry points test this for null, but the code behind them, callbacks included, does not. The
// player must therefore stay set and alive until the last answer is in.
constexpr PerRun<IKwsPlayer*, VorlaBackend_KWS> g_player{};
constexpr double k_tokenLifetime = 86400;  // s
constexpr double k_patience = 10;          // s for one answer, under which the game stands still
// Stands in the list that is sent, and is also the key under which the answer says whether it is
// granted.
constexpr const char* k_permission = "zoderaz2udirod";

// A text and not a list: Send encodes the body once more, so the service gets the list as JSON
// within a string.
std::string PermissionList() { return ToJson(ValueList{k_permission}); }

// "anna@example.com" -> "a***@example.com", wherever it stands.
std::string Mask(std::string text, const std::string& email) {
    const size_t at = email.find('@');
    // An empty address would be found at every place, and the text would grow by three stars as
    // fast as the search moves on: the loop would never end.
    if (email.empty()) return text;
    const std::string masked = email.substr(0, 1) + "***" + (at == email.npos ? "" : email.substr(at));
    // Goes on behind the mask, because the mask can contain the address again: "a" becomes "a***".
    for (size_t place = 0; (place = text.find(email, place)) != text.npos; place += masked.size())
        text.replace(place, email.size(), masked);
    return text;
}

// As one part of a path, whatever it holds.
std::string PathPart(std::string_view text) {
    static constexpr std::string_view k_digits = "0123456789ABCDEF";
    std::string part;
    for (const char letter : text) {
        // A negative char would be undefined for isalnum and would give a wrong index below. "a/b"
        // becomes "a%2Fb": the slash is 0x2F, so the digits are 2 and 15.
        const auto byte = static_cast<unsigned char>(letter);
        if (std::isalnum(byte) || letter == '-' || letter == '_' || letter == '~') {
            part += letter;
        } else {
            part += '%';
            part += k_digits[byte >> 4];
            part += k_digits[byte & 15];
        }
    }
    return part;
}

// Token and addresses may leave this machine only under cover.
bool IsSafe(std::string_view url) {
    const auto isOn = [&](std::string_view host) {
        const std::string start = "http://" + std::string(host);
        return url.starts_with(start) &&
               (url.size() == start.size() || url[start.size()] == '/' || url[start.size()] == ':');
    };
    return url.starts_with("https://") || isOn("phone") || isOn("localhost") || isOn("127.0.0.1");
}

std::string UserBase() { return "/v2/apps/" + AppSettings::Get().m_kwsAppId + "/users"; }
// Needs a player with an id. Check and SendEmail turn off before this when he has none.
std::string UserPath(const std::string& operation) {
    return UserBase() + "/" + PathPart((*g_player)->KwsUserId()) + operation;
}

// Gives none for an empty text and for JSON that is no map. Text that is no JSON throws
// ContentError, which both callers catch.
Value AsMap(const std::string& text) {
    if (text.empty()) return {};  // "204 No Content"
    const Value answer = ParseJson(text);
    return answer.IsMap() ? answer : Value();
}

// Whoever pressed the key of the card road has been waiting under it.
void HideLoading() { EventRouter::Global().RouteEvent(VorlaUIEventCode::CloseOverlay, OverlayNames::LoadingOverlay); }

std::string InUpper(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char letter) { return std::toupper(letter); });
    return text;
}

}  // namespace

void VorlaBackend_KWS::SetPlayer(IKwsPlayer* player) { g_player = player; }
void VorlaBackend_KWS::CheckKwsPermissions(bool isOnBoot) {
    if (auto* client = *g_player ? Get() : nullptr) client->Check(isOnBoot);
}
void VorlaBackend_KWS::SendEmail(const std::string& parentEmail) {
    auto* client = *g_player ? Get() : nullptr;
    if (!client) return;
    if ((*g_player)->KwsUserId().empty())
        client->Register(parentEmail);
    else
        client->UpdateParentEmail(parentEmail);
}

// --- Whether the player may

void VorlaBackend_KWS::Check(bool isOnBoot) {
    IKwsPlayer& player = **g_player;
    if (player.KwsUserId().empty()) {
        LogError("[KWS user ID] User ID is null or empty.");
        return AskParentUnlessFree();
    }
    const auto onAnswer = [this, isOnBoot, &player](const Value& answer) {
        // On boot a missing permission stays silent, as the player hasn't asked for anything.
        // Otherwise he is sent to a parent, even if an earlier permission is still noted.
        if (!answer[k_permission].AsBool()) {
            if (!isOnBoot) AskParentUnlessFree();
        } else if (!player.HasParentalPermission()) {
            // A permission that is new to the game is announced on boot too, so the popup waits
            // until the player is in the menu.
            player.OnPermissionGranted();
            HideLoading();
            VorlaScreenManager::WhenInMenu(
                [] { VorlaScreenManager::OpenPopup(PopupNames::HighwayParentalUnlockPopup); });
        } else if (!isOnBoot) {
            player.GoToHighway();
        }
    };
    const auto onFailure = [this, isOnBoot, &player](int status, const std::string& error) {
        LogError(FormatText("KWS error {0}: {1}", {status, error}));
        if (isOnBoot) return;
        if (status == 404) {  // the service has forgotten him
            // With the id gone, the next SendEmail registers him anew instead of updating a user
            // the service doesn't know.
            player.SetKwsUserId("");
            player.SetKwsParentEmail("");
            AskParentUnlessFree();
        } else if (player.HasParentalPermission()) {
            player.GoToHighway();  // until a parent takes it back
        } else {
            HideLoading();
            ShowMessage({LocalisationKeys::CONNECTION_ERROR_TITLE, LocalisationKeys::CONNECTION_TO_SERVER_FAILED});
        }
    };
    StartRoutine(Send(UserPath("/permissions"), {}, onAnswer, onFailure));
}

void VorlaBackend_KWS::AskParentUnlessFree() {
    IKwsPlayer& player = **g_player;
    if (player.MayPlayWithoutPermission()) return player.GoToHighway();
    player.OnPermissionRequired();
    HideLoading();
    VorlaScreenManager::OpenPopup(PopupNames::ParentalVerificationPopup);
}

// --- Writing to a parent

void VorlaBackend_KWS::ForgetTokenAfter(int status, const std::string& error) {
    LogError(FormatText("[KWS Token not valid: {0}: {1}]", {status, error}));
    // The empty token makes the next Send fetch a new one. This call isn't repeated: it ends as
    // not sent.
    m_token.clear();
    OnKwsProcessFinished(KwsState::NOT_SENT_ERROR);
}

void VorlaBackend_KWS::Register(const std::string& parentEmail) {
    std::string language = EnumName(Language::CurrentLanguage());
    std::ranges::transform(language, language.begin(), [](unsigned char letter) { return std::tolower(letter); });
    const ValueMap body{{"parentEmail", parentEmail},
                        {"country", InUpper(VorlaStore::Get()->CountryCode())},
                        {"language", language},
                        {"permissions", PermissionList()}};
    const auto onAnswer = [this, parentEmail](const Value& answer) {
        const std::string id = answer["id"].AsText();
        // Nothing is stored without an id, so the next attempt registers again.
        if (id.empty()) return OnKwsProcessFinished(KwsState::NOT_SENT_ERROR);
        (*g_player)->SetKwsUserId(id);
        (*g_player)->SetKwsParentEmail(parentEmail);
        VorlaCore::Log("KWS User ID: " + id);
        OnKwsProcessFinished(KwsState::SUCCESS);
        VorlaCore::Log("KWS user created and parental notification email sent");
    };
    const auto onFailure = [this, parentEmail](int status, const std::string& error) {
        if (status == 401) return ForgetTokenAfter(status, error);
        LogError(FormatText("[KWS Create User] Code: {0} Send Email Failed... Message: {1}",
                            {status, Mask(error, parentEmail)}));
        OnKwsProcessFinished(KwsState::NOT_SENT_ERROR);
    };
    StartRoutine(Send(UserBase(), body, onAnswer, onFailure));
}

void VorlaBackend_KWS::UpdateParentEmail(const std::string& parentEmail) {
    VorlaCore::Log("KWS Update Parent Email");
    const auto onAnswer = [this, parentEmail](const Value&) {
        // Changing the address is only the first step: the email goes out with this second
        // request, which also reports the final state.
        RequestPermissions(parentEmail);
        VorlaCore::Log(Mask("Update parent email to " + parentEmail + ", send notification email again.", parentEmail));
    };
    const auto onFailure = [this, parentEmail](int status, const std::string& error) {
        if (status == 401) return ForgetTokenAfter(status, error);
        if (status != 409) {
            LogError(Mask(FormatText("[KWS Update Parent Email] Code: {0} Send Email Failed {1}... Message: {2}",
                                     {status, parentEmail, error}),
                          parentEmail));
            return OnKwsProcessFinished(KwsState::NOT_SENT_ERROR);
        }
        VorlaCore::Log("[KWS Update Parent Email]: parent already verified");
        // A verified parent can't be replaced by another address. If it is the stored one, nothing
        // needs changing and the permission is simply requested again.
        if (parentEmail == (*g_player)->KwsParentEmail())
            RequestPermissions(parentEmail);
        else
            OnKwsProcessFinished(KwsState::PARENT_VERIFIED_ERROR);
    };
    StartRoutine(Send(UserPath("/update-parent-email"), ValueMap{{"parentEmail", parentEmail}}, onAnswer, onFailure));
}

void VorlaBackend_KWS::RequestPermissions(const std::string& parentEmail) {
    // The new address is stored only once the request has gone through, so after a failure the
    // earlier one still stands.
    const auto onAnswer = [this, parentEmail](const Value&) {
        (*g_player)->SetKwsParentEmail(parentEmail);
        VorlaCore::Log(
            Mask("[KWS review permissions] review permission email has been sent to " + parentEmail, parentEmail));
        OnKwsProcessFinished(KwsState::SUCCESS);
    };
    const auto onFailure = [this, parentEmail](int status, const std::string& error) {
        LogError(
            FormatText("[KWS review permissions] status code {0}. Message: {1}", {status, Mask(error, parentEmail)}));
        OnKwsProcessFinished(KwsState::NOT_SENT_ERROR);
    };
    StartRoutine(
        Send(UserPath("/request-permissions"), ValueMap{{"permissions", PermissionList()}}, onAnswer, onFailure));
}

// --- Requests

// Without a new one the request goes out all the same, and its own answer tells.
Routine VorlaBackend_KWS::FetchToken(const std::string& forUrl) {
    // forUrl is a reference that is used after the wait below. It holds because Send owns the text
    // and waits for this routine.
    const AppSettings& settings = AppSettings::Get();
    const HttpBody form = FormBody({{"grant_type", "client_credentials"},
                                    {"scope", "verification"},
                                    {"client_id", settings.m_kwsClientId},
                                    {"client_secret", settings.m_kwsClientSecret}});
    const auto call = GetWorld().Service<Http>().Send({.url = settings.m_kwsUrl + "/oauth/token",
                                                       .headers = {{"Content-Type", form.contentType}},
                                                       .body = form.bytes,
                                                       .timeout = k_patience});
    co_await Until([&] { return call->IsDone(); });
    if (!call->Error().empty()) {
        LogError("[KWS POST] error: " + call->Error());
        co_return;
    }
    std::string token;
    try {
        token = AsMap(call->Body())["access_token"].AsText();
    } catch (const ContentError&) {
    }
    if (token.empty()) {  // what it says instead may still hold a secret
        LogError(FormatText("[{0}]: Failed to deserialize raw response {1}", {forUrl, "of the token request"}));
        co_return;
    }
    // Replaced only by a token that has arrived; after a failure the former one, if any, is still
    // there.
    m_token = token;
    m_tokenCreationTime = LocalNow();
}

Routine VorlaBackend_KWS::Send(std::string path, Value body, Success onSuccess, Failure onFailure) {
    // This routine outlives the call that starts it, so path, body and callbacks are taken by
    // value; references to the callers' temporaries would dangle after the first wait.
    const AppSettings& settings = AppSettings::Get();
    const std::string url = settings.m_kwsUrl + path;
    if (!IsSafe(url)) {
        LogError("[KWS] Nothing is sent: kwsUrl must be an https address");
        // 0 stands for no HTTP status, so the callers' branches for 401, 404 and 409 don't apply.
        onFailure(0, "no safe address");
        co_return;
    }
    const bool isPost = !body.IsNone();
    const std::string email = isPost ? body["parentEmail"].AsText() : std::string();
    const std::string kind = isPost ? "POST" : "GET";

    // A token 86399 s old is used again, one of 86400 s is renewed. The header is built only after
    // this wait, so that it carries the new token.
    if (m_token.empty() || (LocalNow() - m_tokenCreationTime).TotalSeconds() >= k_tokenLifetime)
        co_await FetchToken(url);

    HttpRequest request{.url = url, .headers = {{"Authorization", "Bearer " + m_token}}, .timeout = k_patience};
    if (isPost) {
        request.body = ToJson(body);
        request.headers["Content-Type"] = "application/json";
        request.headers["User-Agent"] = settings.m_kwsClientName;
        LogInfo("[KWS POST] Request body: " + Mask(*request.body, email));
    }
    const auto call = GetWorld().Service<Http>().Send(std::move(request));
    co_await Until([&] { return call->IsDone(); });
    // Two addresses can turn up in the answer: the one just sent and the one stored. When the body
    // names none, the first Mask changes nothing.
    const std::string answer = Mask(Mask(call->Body(), email), (*g_player)->KwsParentEmail());
    if (!call->Error().empty()) {
        LogError("[KWS " + std::string(isPost ? "POST" : "Get") + "] error: " + call->Error() + ", body: " + answer);
        onFailure(call->Status(), call->Error());
        co_return;
    }
    LogInfo("[KWS " + kind + "] raw response: " + answer);
    Value decoded;
    try {
        // Decodes the raw body and not the masked copy, which is only for the log.
        decoded = AsMap(call->Body());
    } catch (const ContentError&) {
        LogError(FormatText("[{0}]: Failed to deserialize raw response {1}", {url, answer}));
        onFailure(0, "no JSON");
        co_return;
    }
    onSuccess(decoded);
}
