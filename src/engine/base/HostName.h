#pragma once

#include <optional>
#include <string>

// The form in which name servers know a host: "müll.example" is "xn--mll-hoa.example".
// None for what can't be one.
std::optional<std::string> ToAsciiHostName(const std::string& host);
