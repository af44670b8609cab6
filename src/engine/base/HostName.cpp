/*
 * Turns a host name into its ASCII form with libidn2, or gives none on failure.
 */
#include "engine/base/HostName.h"

#include <idn2.h>

std::optional<std::string> ToAsciiHostName(const std::string& host) {
    char* ascii = nullptr;
    if (idn2_to_ascii_8z(host.c_str(), &ascii, IDN2_NFC_INPUT | IDN2_NONTRANSITIONAL) != IDN2_OK) return std::nullopt;
    std::string name(ascii);
    idn2_free(ascii);
    return name;
}
