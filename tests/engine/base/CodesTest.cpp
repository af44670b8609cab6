/*
 * Checks hashes and key derivation against known results, and the reversible codes by going there
 * and back. Base64, gzip and the cipher report broken input as an empty optional, which keeps it
 * apart from a valid empty string. Web addresses have no such failure: what can't be decoded stays
 * as it is.
 */
#include <gtest/gtest.h>

#include "engine/base/Codes.h"

namespace {

TEST(Codes, HashAsEverybodyDoes) {
    EXPECT_EQ(ToHex(Md5("abc")), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(ToHex(Sha1("abc")), "a9993e364706816aba3e25717850c26c9cd0d89d");
}

TEST(Codes, Base64) {
    // The last case gives its length because the zero byte would otherwise end the string at once.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""}, {"f", "Zg=="}, {"fo", "Zm8="}, {"foo", "Zm9v"}, {std::string("\0\xFF\xFE", 3), "AP/+"}};
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(ToBase64(bytes), text);
        EXPECT_EQ(FromBase64(text), bytes);
    }
    EXPECT_EQ(FromBase64("Zm\n9v "), "foo");
    // Padding must be complete and at the end, and the web variant's minus sign is not in this
    // alphabet.
    for (const char* broken : {"Z", "Zg", "Zg=", "Zg=a", "Zm9v=", "====", "Zm-v"})
        EXPECT_FALSE(FromBase64(broken)) << broken;
}

TEST(Codes, WebAddresses) {
    EXPECT_EQ(ToUrl("a b&c=ä/~"), "a%20b%26c%3D%C3%A4%2F~");
    EXPECT_EQ(FromUrl("a%20b%26c%3d%C3%A4%2F~"), "a b&c=ä/~");
    // A percent sign without two hex digits after it is kept as plain text.
    EXPECT_EQ(FromUrl("100%, %4, %zz%"), "100%, %4, %zz%");
}

TEST(Codes, GzipGivesBackWhatItTookOrNothing) {
    std::string bytes;
    // The product passes 32 bits for large i, but unsigned numbers wrap by definition, so the
    // bytes are the same everywhere.
    for (unsigned i = 0; i < 200'000; ++i) bytes += static_cast<char>(i * i >> 7);
    const std::string packed = Gzip(bytes);
    EXPECT_EQ(Gunzip(packed), bytes);
    // Gzip data may consist of several members in a row, and reading must not stop after the
    // first.
    EXPECT_EQ(Gunzip(packed + Gzip("more")), bytes + "more");
    EXPECT_EQ(Gunzip(Gzip("")), "");
    EXPECT_FALSE(Gunzip(""));
    EXPECT_FALSE(Gunzip("no gzip"));
    // The trailer with checksum and size is 8 bytes long, so cutting 9 also takes the last byte of
    // the packed data.
    EXPECT_FALSE(Gunzip(std::string_view(packed).substr(0, packed.size() - 9)));
    // The second argument limits the unpacked size, here one byte below the 200,000 needed.
    EXPECT_FALSE(Gunzip(packed, 199'999));
    std::string damaged = packed;
    damaged[damaged.size() / 2] ^= 1;
    EXPECT_FALSE(Gunzip(damaged));
}

TEST(Codes, CipherWithADerivedKey) {
    EXPECT_EQ(ToHex(DeriveKey("password", "salt", 2, 20)), "ea600e44311f192490414fa62d3027f05da0c066");
    const std::string key = DeriveKey(std::string(32, '\0'), "8 bytes!", 1000, 32);
    const std::string vector(16, 'v');
    for (const std::string& bytes : {std::string(), std::string("save"), std::string(1600, 'x')}) {
        const std::string hidden = Encrypt(bytes, key, vector);
        // Padding is added even to whole blocks: 0 and 4 bytes become 16, and 1600 become 1616.
        EXPECT_EQ(hidden.size(), bytes.size() / 16 * 16 + 16);
        EXPECT_EQ(Decrypt(hidden, key, vector), bytes);
    }
    EXPECT_FALSE(Decrypt("no whole block", key, vector));
    EXPECT_FALSE(Decrypt("", key, vector));
}

}  // namespace
