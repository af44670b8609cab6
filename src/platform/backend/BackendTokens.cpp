/*
 * Names the entries under which a host's token and its type are stored, and reads the claims out
 * of a token. Reading splits the text at the dots, decodes the middle part from Base64 and parses
 * it as JSON.
 */
#include "platform/backend/BackendTokens.h"

#include <vector>

#include "engine/base/Codes.h"
#include "engine/base/Json.h"
#include "platform/logging/VorlaLoggingController.h"

std::string BackendTokens::Key(VorlaBackend::HostType host) { return "RESTAPIToken" + EnumName(host); }
std::string BackendTokens::TypeKey(VorlaBackend::HostType host) { return "RESTAPITokenType" + EnumName(host); }
bool BackendTokens::IsToken(const std::string& stored) { return !stored.empty() && stored != "Empty"; }

std::optional<ValueMap> BackendTokens::ReadClaims(const std::string& token) {
    std::vector<std::string> parts;
    for (size_t start = 0; start <= token.size();) {
        // Without a further dot the part runs to the end, and the next start lies past it, which
        // ends the loop. Empty parts are dropped, so "a..c" counts as 2 and is refused.
        const size_t end = std::min(token.find('.', start), token.size());
        if (end > start) parts.push_back(token.substr(start, end - start));
        start = end + 1;
    }
    if (parts.size() != 3) {
        VorlaLoggingController::LogError("RESTAPI", "Invalid token! Incorrect number of parts detected: " +
                                                        std::to_string(parts.size()) + " - expected 3");
        return std::nullopt;
    }
    std::string& body = parts[1];
    // Base64 comes in groups of four, and tokens leave out the padding: 10 characters get two "=",
    // 12 get none.
    body.append((4 - body.size() % 4) % 4, '=');
    try {
        const Value claims = ParseJson(FromBase64(body).value_or(""));
        if (claims.IsMap()) return *claims.Map();
    } catch (const std::exception&) {
        // Its message would quote the token.
    }
    VorlaLoggingController::LogError("RESTAPI", "Invalid token! Its claims can't be read");
    return std::nullopt;
}
