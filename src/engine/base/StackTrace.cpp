/*
 * Collects the return addresses on the stack and turns each into a short readable name. StackTrace
 * drops the innermost `skip` frames, of which the first is its own, and asks NameOf for the rest;
 * NameOf remembers what FindName found, so an address is searched for once. StackTraceText joins
 * the names.
 */
#include "engine/base/StackTrace.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <string_view>
#include <unordered_map>

namespace {

// "EventRouter::RouteEvent(EnumValue, Value const&)" -> "EventRouter.RouteEvent"
std::string ShortName(std::string name) {
    // Counts open template brackets, so that the parenthesis in "Foo<void (int)>::Bar(int)"
    // doesn't end the name too early.
    int depth = 0;
    for (size_t i = 0; i < name.size(); ++i) {
        if (name[i] == '<') ++depth;
        if (name[i] == '>') --depth;
        if (name[i] == '(' && depth == 0 && name.compare(i, 11, "(anonymous ") != 0) {
            name.erase(i);
            break;
        }
    }
    // Only the last "::" becomes a dot: "A::B::C" gives "A::B.C".
    if (const size_t scope = name.rfind("::"); scope != name.npos) name.replace(scope, 2, ".");
    return name;
}

std::string FindName(void* address) {
    // Zeroed, so that an address in no known file reads as "?" with the whole address as its
    // place.
    Dl_info info{};
    if (dladdr(address, &info) && info.dli_sname) {
        int status = 0;
        // The demangler allocates with malloc, so the text must go back through free. It gives
        // null for names that aren't mangled, such as those of C functions, and these are used as
        // they are.
        const std::unique_ptr<char, decltype(&free)> demangled(
            abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, &status), &free);
        return ShortName(demangled ? demangled.get() : info.dli_sname);
    }
    // `addr2line -e FILE 0x1234` knows the line.
    const auto place = reinterpret_cast<uintptr_t>(address) - reinterpret_cast<uintptr_t>(info.dli_fbase);
    const std::string_view file = info.dli_fname ? info.dli_fname : "?";
    char text[32];
    std::snprintf(text, sizeof(text), "+0x%zx", static_cast<size_t>(place));
    // Without a slash rfind gives npos, and npos + 1 is 0, which keeps the whole name.
    return std::string(file.substr(file.rfind('/') + 1)) + text;
}

// The same places fail again and again, and each search goes through all names of the program.
std::string NameOf(void* address) {
    static std::mutex mutex;
    static std::unordered_map<void*, std::string> known;
    // Held during the search as well, because `name` refers into the shared map; the caller gets a
    // copy.
    const std::lock_guard lock(mutex);
    std::string& name = known[address];
    if (name.empty()) name = FindName(address);
    return name;
}

}  // namespace

std::vector<std::string> StackTrace(int skip) {
    // In a deeper stack the outermost calls are left out.
    void* frames[64];
    const int count = backtrace(frames, 64);
    std::vector<std::string> names;
    for (int i = skip; i < count; ++i) names.push_back(NameOf(frames[i]));
    return names;
}

std::string StackTraceText(int skip) {
    std::string text;
    // One more to skip, for the frame of this function.
    for (const std::string& name : StackTrace(skip + 1)) text += name + '\n';
    return text;
}
