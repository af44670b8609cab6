/*
 * Turns bytes into hashes, plain-text forms, packed data and encrypted data, and back where that
 * is possible. The functions share no state: the hashes go through one helper and both directions
 * of the cipher through another, with OpenSSL and zlib doing the heavy work. Base64, gzip or
 * cipher input that can't be read gives an empty optional, while a hash, key or encryption that
 * OpenSSL refuses throws.
 */
#include "engine/base/Codes.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <array>
#include <cassert>
#include <memory>
#include <stdexcept>

#include "engine/base/Text.h"

namespace {

const unsigned char* Raw(std::string_view bytes) { return reinterpret_cast<const unsigned char*>(bytes.data()); }
unsigned char* Raw(std::string& bytes) { return reinterpret_cast<unsigned char*>(bytes.data()); }

std::string Digest(const EVP_MD* method, std::string_view bytes) {
    // The method tells its own digest length, so the buffer fits what EVP_Digest writes, for
    // instance 32 bytes for SHA-256.
    std::string digest(static_cast<size_t>(EVP_MD_get_size(method)), '\0');
    if (!EVP_Digest(bytes.data(), bytes.size(), Raw(digest), nullptr, method, nullptr)) {
        throw std::runtime_error("the hash isn't available");
    }
    return digest;
}

constexpr std::string_view k_base64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

int HexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    // Setting the bit worth 32 makes capitals small, so both cases are read: 'A' is 65 and becomes
    // 97, 'a'.
    c = static_cast<char>(c | 32);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

}  // namespace

std::string Md5(std::string_view bytes) { return Digest(EVP_md5(), bytes); }
std::string Sha1(std::string_view bytes) { return Digest(EVP_sha1(), bytes); }
std::string Sha256(std::string_view bytes) { return Digest(EVP_sha256(), bytes); }

std::string ToHex(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes) {
        // Without the cast, a byte above 127 could shift as a negative number and index in front
        // of the digits.
        text += "0123456789abcdef"[static_cast<unsigned char>(byte) >> 4];
        text += "0123456789abcdef"[byte & 15];
    }
    return text;
}

std::string ToBase64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        uint32_t bits = 0;
        // Bytes missing at the end enter as zeros, so the digits are cut from the same 24 bits in
        // every round.
        for (size_t k = 0; k < 3; ++k) bits = bits << 8 | (k < count ? static_cast<unsigned char>(bytes[i + k]) : 0u);
        // A group of n bytes needs n + 1 digits, and '=' fills the rest. The single byte 77 makes
        // bits 77 << 16, whose first two digits are 19 and 16, so the text is "TQ==".
        for (size_t k = 0; k < 4; ++k) text += k <= count ? k_base64[bits >> (18 - 6 * k) & 63] : '=';
    }
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    std::string bytes;
    uint32_t bits = 0;
    size_t digits = 0;
    size_t ends = 0;
    for (const char c : text) {
        if (c == ' ' || (c >= '\t' && c <= '\r')) continue;
        if (c == '=') {
            ++ends;
            continue;
        }
        const size_t digit = k_base64.find(c);
        // A digit after a '=' is refused, so padding can stand only at the end.
        if (digit == k_base64.npos || ends > 0) return std::nullopt;
        bits = bits << 6 | static_cast<uint32_t>(digit);
        if (++digits % 4 != 0) continue;
        for (const int shift : {16, 8, 0}) bytes += static_cast<char>(bits >> shift);
        bits = 0;
    }
    const size_t rest = digits % 4;
    // One digit left over holds 6 bits, too few for a byte. The padding is required and must bring
    // digits and '=' to a multiple of 4, so "TQ==" is read and "TQ" is refused.
    if (rest == 1 || ends > 2 || (digits + ends) % 4 != 0) return std::nullopt;
    // Two digits hold 12 bits, the low 4 of them filler: "TQ" gives 19 << 6 | 16 = 1232, and 1232
    // >> 4 is 77. Three digits hold 18 bits, with 2 of filler behind two bytes.
    if (rest == 2) bytes += static_cast<char>(bits >> 4);
    if (rest == 3) {
        bytes += static_cast<char>(bits >> 10);
        bytes += static_cast<char>(bits >> 2);
    }
    return bytes;
}

std::string ToUrl(std::string_view text) {
    std::string url;
    for (const char c : text) {
        const char small = static_cast<char>(c | 32);
        if ((small >= 'a' && small <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c == '.' || c == '~') {
            url += c;
        } else {
            url += '%';
            url += "0123456789ABCDEF"[static_cast<unsigned char>(c) >> 4];
            url += "0123456789ABCDEF"[c & 15];
        }
    }
    return url;
}

std::string FromUrl(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        // Both hex digits must lie inside the text. If either is missing or wrong, only the '%' is
        // copied and the next character is looked at afresh: "%41" gives "A", while "%4" and "%zz"
        // come out unchanged.
        const int high = text[i] == '%' && i + 2 < text.size() ? HexDigit(text[i + 1]) : -1;
        const int low = high >= 0 ? HexDigit(text[i + 2]) : -1;
        plain += low >= 0 ? static_cast<char>(high << 4 | low) : text[i];
        if (low >= 0) i += 2;
    }
    return plain;
}

std::string Gzip(std::string_view bytes) {
    z_stream stream{};
    // 15 asks for the largest window, and the added 16 makes zlib write a gzip header and trailer
    // instead of its own.
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 15 + 16, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    // The bound depends on the settings, so it is asked for after deflateInit2. With that much
    // room a single deflate call with Z_FINISH can complete the stream.
    std::string packed(deflateBound(&stream, bytes.size()), '\0');
    stream.next_in = const_cast<Bytef*>(Raw(bytes));
    stream.avail_in = static_cast<uInt>(bytes.size());
    stream.next_out = Raw(packed);
    stream.avail_out = static_cast<uInt>(packed.size());
    [[maybe_unused]] const int result = deflate(&stream, Z_FINISH);
    assert(result == Z_STREAM_END);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

std::optional<std::string> Gunzip(std::string_view bytes, size_t limit) {
    z_stream stream{};
    if (inflateInit2(&stream, 15 + 16) != Z_OK) throw std::bad_alloc();
    // Frees zlib's state on every way out of the loop, whether by return or exception.
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> end(&stream, &inflateEnd);
    stream.next_in = const_cast<Bytef*>(Raw(bytes));
    stream.avail_in = static_cast<uInt>(bytes.size());
    std::string plain;
    std::array<char, 81920> chunk;
    for (;;) {
        stream.next_out = reinterpret_cast<Bytef*>(chunk.data());
        stream.avail_out = static_cast<uInt>(chunk.size());
        const int result = inflate(&stream, Z_NO_FLUSH);
        // Input that is cut short ends here too: with nothing left to read, inflate makes no
        // progress and reports Z_BUF_ERROR.
        if (result != Z_OK && result != Z_STREAM_END) return std::nullopt;
        const size_t got = chunk.size() - stream.avail_out;
        // Tested before the append, so plain never grows past the limit, however tightly the data
        // is packed. Exactly `limit` bytes still pass.
        if (plain.size() + got > limit) return std::nullopt;
        plain.append(chunk.data(), got);
        if (result == Z_STREAM_END) {
            if (stream.avail_in == 0) return plain;
            // The reset keeps the input position, so the next round starts right behind the
            // finished member. Trailing bytes that aren't gzip then make the whole result none.
            if (inflateReset(&stream) != Z_OK) return std::nullopt;  // gzip files may be joined
        }
    }
}

std::optional<std::string> GunzipText(std::string_view bytes) {
    const auto plain = Gunzip(bytes);
    return plain ? std::optional(FromUnicode(*plain)) : std::nullopt;
}

std::string DeriveKey(std::string_view password, std::string_view salt, int rounds, size_t bytes) {
    std::string key(bytes, '\0');
    if (!PKCS5_PBKDF2_HMAC_SHA1(password.data(), static_cast<int>(password.size()), Raw(salt),
                                static_cast<int>(salt.size()), rounds, static_cast<int>(bytes), Raw(key))) {
        throw std::runtime_error("no key can be derived");
    }
    return key;
}

namespace {

std::optional<std::string> Cipher(std::string_view bytes, std::string_view key, std::string_view vector, bool encrypt) {
    // OpenSSL gets bare pointers and reads a fixed 32 and 16 bytes through them, so the caller
    // must bring exactly these lengths.
    assert(key.size() == 32 && vector.size() == 16);
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  &EVP_CIPHER_CTX_free);
    // Padding adds 1 to 16 bytes, so 5 bytes encrypt to 16 and 16 bytes to 32. One block more than
    // the input is therefore enough.
    std::string out(bytes.size() + 16, '\0');
    int done = 0;
    int rest = 0;
    // The final call writes behind what the update wrote, hence the offset `done`. When
    // decrypting, it checks and strips the padding, so a wrong key usually shows only there.
    if (!context || !EVP_CipherInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, Raw(key), Raw(vector), encrypt) ||
        !EVP_CipherUpdate(context.get(), Raw(out), &done, Raw(bytes), static_cast<int>(bytes.size())) ||
        !EVP_CipherFinal_ex(context.get(), Raw(out) + done, &rest)) {
        return std::nullopt;
    }
    out.resize(static_cast<size_t>(done + rest));
    return out;
}

}  // namespace

std::string Encrypt(std::string_view bytes, std::string_view key, std::string_view vector) {
    auto hidden = Cipher(bytes, key, vector, true);
    if (!hidden) throw std::runtime_error("the cipher isn't available");
    return std::move(*hidden);
}

std::optional<std::string> Decrypt(std::string_view bytes, std::string_view key, std::string_view vector) {
    return Cipher(bytes, key, vector, false);
}
