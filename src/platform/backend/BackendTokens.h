#pragma once

#include <optional>
#include <string>

#include "platform/backend/VorlaBackend.h"

// The player's tokens, as the server issues them: three parts with dots between
// them, the middle one its claims, {"userId": …}. They are never written to a log.
namespace BackendTokens {

constexpr const char* k_store = "backend";  // of Prefs
std::string Key(VorlaBackend::HostType host);
std::string TypeKey(VorlaBackend::HostType host);

// None, with the error in the log, when it is no token.
std::optional<ValueMap> ReadClaims(const std::string& token);

bool IsToken(const std::string& stored);  // the text "Empty" stands for none

}  // namespace BackendTokens
