/*
 * Gives the player a lasting id without a server: Init takes the stored one, else that of an
 * earlier log-in's token, else one from the device or a new one, and stores it for UserId to read.
 */
#include "platform/backend/VorlaBackend_SERVERLESS.h"

#include "engine/device/HostInfo.h"
#include "engine/device/Ids.h"
#include "platform/backend/BackendTokens.h"
#include "platform/core/VorlaCore.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

namespace {
constexpr const char* k_userId = "UserId";
}

void VorlaBackend_SERVERLESS::Init(VorlaBackend&) {
    std::string id = UserId();
    if (id.empty()) id = IdOfEarlierLogIn();
    // A phone may not have told its own yet; the next start asks again.
    if (id.empty()) id = TheHost().isAndroid ? VorlaCore::Get()->AppSetId() : NewId();
    VorlaPlayerPrefs::SetString(k_userId, id);
}

std::string VorlaBackend_SERVERLESS::UserId() const { return VorlaPlayerPrefs::GetString(k_userId); }

std::string VorlaBackend_SERVERLESS::IdOfEarlierLogIn() const {
    const Prefs store(BackendTokens::k_store);
    const std::string token = store.GetString(BackendTokens::Key(m_tokenHost));
    // A missing token, unreadable claims or no "userId" give an empty id, and Init tries the next
    // source.
    if (!BackendTokens::IsToken(token)) return {};
    const auto claims = BackendTokens::ReadClaims(token);
    const Value* id = claims ? claims->Find("userId") : nullptr;
    return id ? id->AsText() : "";
}
