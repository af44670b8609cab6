#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Hashes, ciphers and other ways to write bytes. Bytes are kept in std::string.

std::string Md5(std::string_view bytes);     // 16 bytes
std::string Sha1(std::string_view bytes);    // 20
std::string Sha256(std::string_view bytes);  // 32
std::string ToHex(std::string_view bytes);   // small letters

std::string ToBase64(std::string_view bytes);
std::optional<std::string> FromBase64(std::string_view text);  // blanks are skipped; none when it is damaged

// For a part of a web address or form: all but letters, digits and "-_.~" becomes %XX.
std::string ToUrl(std::string_view text);
std::string FromUrl(std::string_view text);  // a broken % stays as it is

std::string Gzip(std::string_view bytes);
// None when the data is damaged, cut short, or would grow beyond `limit`.
std::optional<std::string> Gunzip(std::string_view bytes, size_t limit = 256 << 20);
std::optional<std::string> GunzipText(std::string_view bytes);  // as UTF-8, whichever Unicode form it was in

// PBKDF2 with HMAC-SHA1.
std::string DeriveKey(std::string_view password, std::string_view salt, int rounds, size_t bytes);
// AES-256-CBC with PKCS#7 padding: a key of 32 bytes, a start vector of 16. It hides the
// data but doesn't notice changes; reading gives none only when the padding is wrong.
std::string Encrypt(std::string_view bytes, std::string_view key, std::string_view vector);
std::optional<std::string> Decrypt(std::string_view bytes, std::string_view key, std::string_view vector);
