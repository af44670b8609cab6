/*
 * Reads, writes and copies files, and finds types by their names. The whole-file calls rest on the
 * two stream openers: bytes go through the text calls, and those open their streams in binary
 * mode, so nothing is translated on the way. Types sit in one map that RegisterType fills.
 * FindType looks there first and then asks the loaded modules in their order.
 */
#include "platform/core/VorlaSystem.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <system_error>
#include <thread>

namespace fs = std::filesystem;

namespace {

const std::thread::id g_mainThread = std::this_thread::get_id();  // statics are made on it

// Built at first use, because REGISTER_TYPE runs in the statics of other files, perhaps before
// this file's own. The map holds pointers, so a registered type must outlive its use here. A
// second type of the same name takes the place of the first.
std::map<std::string, const Type*, std::less<>>& Types() {
    static std::map<std::string, const Type*, std::less<>> types;
    return types;
}

[[noreturn]] void Fail(const std::string& sFilename) {
    // The reason comes from errno, so call this right after what failed, before another call can
    // change it.
    throw std::system_error(errno, std::generic_category(), "'" + sFilename + "'");
}

}  // namespace

bool VorlaSystem::IsMainThread() { return std::this_thread::get_id() == g_mainThread; }

// --- Files

bool VorlaSystem::FileExists(const std::string& sFilename) {
    std::error_code none;
    // With an error code the check doesn't throw: a path that can't be examined counts as missing,
    // and so does a folder.
    return fs::is_regular_file(sFilename, none);
}

bool VorlaSystem::FileDelete(const std::string& sFilename) {
    // remove returns false for a missing file and throws on a real failure, so getting past it
    // means that nothing is left at this path.
    fs::remove(sFilename);
    return true;
}

int64_t VorlaSystem::FileGetSize(const std::string& sFilename) {
    return FileExists(sFilename) ? static_cast<int64_t>(fs::file_size(sFilename)) : -1;
}

std::vector<uint8_t> VorlaSystem::FileReadAllBytes(const std::string& sFilename) {
    const std::string text = FileReadAllText(sFilename);
    return {text.begin(), text.end()};
}

void VorlaSystem::FileWriteAllBytes(const std::string& sFilename, const std::vector<uint8_t>& bytes) {
    FileWriteAllText(sFilename, {bytes.begin(), bytes.end()});
}

std::string VorlaSystem::FileReadAllText(const std::string& sFilename) {
    const auto stream = FileOpenStreamRead(sFilename);
    return {std::istreambuf_iterator<char>(*stream), {}};
}

void VorlaSystem::FileWriteAllText(const std::string& sFilename, const std::string& sContents) {
    const auto stream = FileOpenStreamWrite(sFilename);
    // The flush brings out failures such as a full disk here. Left to the stream's destructor,
    // they would go unnoticed.
    if (!stream->write(sContents.data(), static_cast<std::streamsize>(sContents.size())).flush()) Fail(sFilename);
}

std::unique_ptr<std::istream> VorlaSystem::FileOpenStreamRead(const std::string& sFilename) {
    auto stream = std::make_unique<std::ifstream>(sFilename, std::ios::binary);
    if (!*stream || fs::is_directory(sFilename)) Fail(sFilename);
    return stream;
}

std::unique_ptr<std::ostream> VorlaSystem::FileOpenStreamWrite(const std::string& sFilename) {
    auto stream = std::make_unique<std::ofstream>(sFilename, std::ios::binary);
    if (!*stream) Fail(sFilename);
    return stream;
}

void VorlaSystem::CopyTo(std::istream& input, std::ostream& output) {
    std::vector<char> buffer(81920);
    do {
        input.read(buffer.data(), static_cast<std::streamsize>(buffer.size()));
        // The last read comes up short and ends the loop, so its bytes are written before the
        // test: 100000 bytes go as 81920 and then 18080.
        output.write(buffer.data(), input.gcount());
    } while (input && output);
    // Reaching the end sets the input's fail bit too, so only bad() counts as a read error.
    if (input.bad() || !output) throw std::runtime_error("the copy broke off");
}

// --- Types

void VorlaSystem::RegisterType(const Type& type) { Types()[type.name] = &type; }

std::vector<const Type*> VorlaSystem::GetTypes() {
    std::vector<const Type*> types;
    for (const auto& [name, type] : Types()) types.push_back(type);
    return types;
}

bool VorlaSystem::GetIsPrimitive(const Type& type) {
    if (type.kind != Type::Kind::Plain || type.enumeration || !type.read) return false;
    return &type == &TypeOf<bool>() || &type == &TypeOf<int32_t>() || &type == &TypeOf<uint32_t>() ||
           &type == &TypeOf<int64_t>() || &type == &TypeOf<uint64_t>() || &type == &TypeOf<int16_t>() ||
           &type == &TypeOf<uint16_t>() || &type == &TypeOf<int8_t>() || &type == &TypeOf<uint8_t>() ||
           &type == &TypeOf<float>() || &type == &TypeOf<double>() || &type == &TypeOf<char>();
}

bool VorlaSystem::IsAssignableFrom(const Type& first, const Type& second) {
    if (&first == &second) return true;
    if (!first.record || !second.record) return false;
    // Climbs from second through its bases, so a base accepts a derived type but not the other way
    // round.
    for (const RecordType* record = &second.record(); record; record = record->base) {
        if (record == &first.record()) return true;
    }
    return false;
}

const Type* VorlaSystem::FindType(const std::string& fullName) {
    if (fullName.empty()) return nullptr;
    // "Game.Stage, Game, Version=1.0.0.0, Culture=neutral": the version and what follows say nothing.
    std::string name = fullName;
    if (const size_t version = name.find(", Version"); version != name.npos) {
        const size_t end = name.find(']', version);
        name.erase(version, end == name.npos ? name.npos : end - version);
    }
    if (const auto found = Types().find(name); found != Types().end()) return found->second;
    for (const Module& module : g_loadedAssemblies) {
        if (const Type* found = module(name)) return found;
    }
    throw std::runtime_error("Unable to find type " + name + ".");
}
