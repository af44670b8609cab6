#include "engine/device/Ids.h"

#include <openssl/rand.h>

#include "engine/base/Files.h"

std::string HexOf(const unsigned char* bytes, size_t count) {
    std::string hex;
    for (size_t i = 0; i < count; ++i) {
        hex += "0123456789abcdef"[bytes[i] >> 4];
        hex += "0123456789abcdef"[bytes[i] & 15];
    }
    return hex;
}

std::string NewId() {
    unsigned char bytes[16];
    RAND_bytes(bytes, sizeof bytes);
    bytes[6] = static_cast<unsigned char>((bytes[6] & 0x0f) | 0x40);  // these two say "random"
    bytes[8] = static_cast<unsigned char>((bytes[8] & 0x3f) | 0x80);
    std::string id = HexOf(bytes, sizeof bytes);
    for (const size_t at : {20, 16, 12, 8}) id.insert(at, "-");
    return id;
}

std::string KeptId(const std::string& file) {
    if (const auto kept = ReadFile(file); kept && !kept->empty()) return *kept;
    std::string id = NewId();
    WriteFile(file, id);
    return id;
}
