#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "engine/base/Types.h"

// Lets a type be found by its name. In one .cpp: REGISTER_TYPE(QuestTable)
#define REGISTER_TYPE(T) \
    [[maybe_unused]] static const bool g_registeredType##T = (VorlaSystem::RegisterType(TypeOf<T>()), true);

// Files and types by name, as the platform's services use them. Paths are full
// paths; what can't be read or written throws.
struct VorlaSystem {
    static constexpr int k_nMainThreadId = 1;
    static bool IsMainThread();  // the thread that started the program

    static bool FileExists(const std::string& sFilename);
    static bool FileDelete(const std::string& sFilename);      // a missing file is no error
    static int64_t FileGetSize(const std::string& sFilename);  // -1 when it doesn't exist
    static std::vector<uint8_t> FileReadAllBytes(const std::string& sFilename);
    static void FileWriteAllBytes(const std::string& sFilename, const std::vector<uint8_t>& bytes);
    static std::string FileReadAllText(const std::string& sFilename);
    static void FileWriteAllText(const std::string& sFilename, const std::string& sContents);
    static std::unique_ptr<std::istream> FileOpenStreamRead(const std::string& sFilename);
    static std::unique_ptr<std::ostream> FileOpenStreamWrite(const std::string& sFilename);
    static void CopyTo(std::istream& input, std::ostream& output);  // all that is left of it

    static bool GetIsEnum(const Type& type) { return type.enumeration != nullptr; }
    static bool GetIsClass(const Type& type) { return type.kind == Type::Kind::Record; }
    static bool GetIsValueType(const Type& type) { return type.kind == Type::Kind::Plain; }
    static bool GetIsPrimitive(const Type& type);                         // numbers and bool
    static bool IsAssignableFrom(const Type& first, const Type& second);  // the same, or derived from it
    // By full name, also with module and version behind it. Null for an empty name; throws when there is none.
    static const Type* FindType(const std::string& fullName);
    static void RegisterType(const Type& type);
    static std::vector<const Type*> GetTypes();  // the registered ones, by name

    using Module = std::function<const Type*(const std::string& fullName)>;
    static const std::vector<Module>& GetLoadedAssemblies() { return g_loadedAssemblies; }
    static inline std::vector<Module> g_loadedAssemblies;  // asked in turn for names that the program doesn't know
};
