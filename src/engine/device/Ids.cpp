/*
 * Makes random GUIDs and ties one to a file; a missing or empty file gets a new one.
 */
#include "engine/device/Ids.h"

#include <openssl/rand.h>

#include "engine/base/Codes.h"
#include "engine/base/Files.h"

std::string NewId() {
    std::string bytes(16, '\0');
    RAND_bytes(reinterpret_cast<unsigned char*>(bytes.data()), 16);
    bytes[6] = static_cast<char>((bytes[6] & 0x0f) | 0x40);  // these two say "random"
    bytes[8] = static_cast<char>((bytes[8] & 0x3f) | 0x80);
    std::string id = ToHex(bytes);
    // From the back, so that no dash shifts the places still to come.
    for (const size_t at : {20, 16, 12, 8}) id.insert(at, "-");
    return id;
}

std::string KeptId(const std::string& file) {
    if (const auto kept = ReadFile(file); kept && !kept->empty()) return *kept;
    std::string id = NewId();
    WriteFile(file, id);
    return id;
}
