// Nothing in the game uses this yet: keeps what platform/social/AppleSignInProvider.h must keep secret.
#pragma once

#include <string>

// Sign-in tokens, in a file that only the player's own account can read. Their
// values are never logged.
namespace CredentialStore {
std::string Get(const std::string& key);                     // empty when there is none
bool Set(const std::string& key, const std::string& value);  // an empty value removes it; false when it can't be kept
}  // namespace CredentialStore
