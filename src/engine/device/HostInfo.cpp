#include "engine/device/HostInfo.h"

#include <sys/sysinfo.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "engine/base/Codes.h"
#include "engine/base/Files.h"
#include "engine/device/Ids.h"

namespace {

// Unset and empty look the same to callers, so their fallbacks cover both.
std::string Variable(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

// A file that can't be opened gives an empty line.
std::string FirstLine(const char* file) {
    std::string line;
    std::getline(std::ifstream(file), line);
    return line;
}

std::string Processor() {
    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line);) {
        const size_t colon = line.find(": ");
        // The first processor speaks for all of them. The 2 skips the colon and the blank: "model
        // name : X 100" gives "X 100".
        if (line.starts_with("model name") && colon != line.npos) return line.substr(colon + 2);
    }
    return "Unknown";
}

std::string DataFolder() {
    // Taken as it is, while the other two get a folder of the game's own below them.
    if (const std::string folder = Variable("GAME_DATA"); !folder.empty()) return folder;
    if (const std::string folder = Variable("XDG_DATA_HOME"); !folder.empty()) return folder + "/monster-trucks";
    return Variable("HOME") + "/.local/share/monster-trucks";
}

void ReadLocale(HostInfo& host) {
    std::string locale;
    for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        // The first one that isn't empty wins, so LC_ALL overrides LANG.
        if (locale.empty()) locale = Variable(name);  // "de_AT.UTF-8"
    }
    // Without '.' or '@' the search gives npos, at which erase would throw; the size makes it cut
    // nothing.
    locale.erase(std::min(locale.find_first_of(".@"), locale.size()));
    // "C" and "C.UTF-8" end up here too, as one letter is left of them.
    if (locale.size() < 2 || locale == "POSIX") locale = "en_US";
    host.language = locale.substr(0, locale.find('_'));
    // "de_AT" gives "de" and "AT". A bare "de" has no country, and substr would throw beyond its
    // end.
    host.country = locale.size() > host.language.size() ? locale.substr(host.language.size() + 1) : "";
}

std::string AndroidId(const std::string& phoneFolder) {
    std::string machine = FirstLine("/etc/machine-id");
    if (machine.empty()) machine = KeptId(phoneFolder + "/machine-id");
    // The machine's own id must not leave it.
    return ToHex(Sha256("monster-trucks " + machine)).substr(0, 16);
}

HostInfo AskMachine() {
    HostInfo host;
    host.maker = FirstLine("/sys/class/dmi/id/sys_vendor");
    host.model = FirstLine("/sys/class/dmi/id/product_name");
    if (host.maker.empty()) host.maker = "Unknown";
    if (host.model.empty()) host.model = "Desktop";
    char name[256] = "";
    // The last byte stays zero, so a name cut to fit still ends.
    gethostname(name, sizeof name - 1);
    host.name = name;
    host.system = "Android OS 13 / API-33 (Desktop)";
    host.cpu = Processor();
    // The library answers 0 when it doesn't know.
    host.cores = static_cast<int>(std::max(1u, std::thread::hardware_concurrency()));
    struct sysinfo memory {};
    // From bytes to mebibytes: 8589934592 gives 8192.
    if (sysinfo(&memory) == 0) host.memory = static_cast<int>((memory.totalram * memory.mem_unit) >> 20);
    ReadLocale(host);
    host.dataFolder = DataFolder();
    host.phoneFolder = host.dataFolder + "/phone";
    host.cloudFolder = Variable("GAME_CLOUD");
    // Needs phoneFolder, set above, for machines without an id.
    host.androidId = AndroidId(host.phoneFolder);
    return host;
}

}  // namespace

HostInfo& TheHost() {
    // Nothing that AskMachine calls may come back to TheHost, whose object isn't finished yet;
    // AndroidId therefore gets the folder handed in.
    static HostInfo host = AskMachine();
    return host;
}

void SetLaunchArguments(std::vector<std::string> arguments) {
    HostInfo& host = TheHost();
    host.arguments = std::move(arguments);
    // Set anew at each call, so an earlier editor argument doesn't linger.
    host.kind = HostKind::Device;
    for (const std::string& argument : host.arguments) {
        if (argument == "--host=editor") host.kind = HostKind::Editor;
    }
}
