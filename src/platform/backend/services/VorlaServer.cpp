/*
 * Reads the server settings afresh at each call, builds the login header, and throws when the
 * password is missing or Http doesn't count the address as private.
 */
#include "platform/backend/services/VorlaServer.h"

#include <stdexcept>

#include "engine/base/Codes.h"
#include "platform/core/AppSettings.h"

std::string rest::LocalServerUrl() { return AppSettings::Get().m_localServerUrl; }
std::string rest::ServiceCredentials() { return AppSettings::Get().m_serviceCredentials; }

HttpHeaders rest::BasicAuthorisation(const std::string& user) {
    return {{"Authorization", " Basic " + ToBase64(user)}};
}

void rest::CheckCredentials(const std::string& url, const std::string& user) {
    // An unset password leaves "user:", which ends in a colon and stops here.
    if (user.empty() || user.ends_with(':')) throw std::runtime_error("settings.local.json has no password for " + url);
    if (!World::Current().Service<Http>().IsPrivate(url))
        throw std::runtime_error("anybody on the way could read the password for " + url);
}
