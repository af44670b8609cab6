// The core's diagnostic face: what it logs about itself and the device.
#include <algorithm>
#include <typeindex>

#include "engine/audio/AudioClip.h"
#include "engine/base/Log.h"
#include "engine/base/StackTrace.h"
#include "engine/device/HostInfo.h"
#include "engine/render/Texture.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"

// --- Entry points

void VorlaCore::Log(const std::string& sOutput, const Channels&) {
    // A message that comes before VorlaLog exists is dropped, here and in the two methods below.
    // Only LogException has another way out.
    if (VorlaLog::Exists()) VorlaLog::Get()->Log("Log: ", sOutput);
}

void VorlaCore::LogWarning(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogWarning("LogWarning: ", sOutput);
}

void VorlaCore::LogError(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogError("LogError: ", sOutput);
}

void VorlaCore::LogException(const std::exception& exception, const Channels&) {
    // Get may give null here, so the pointer is tested before its providers are. With no log, or
    // one without providers, the exception's text goes straight to the engine's log, so that
    // failures during startup aren't lost.
    VorlaLog* log = VorlaLog::Get();
    if (log && !log->Providers().IsEmpty())
        log->LogException(exception);
    else
        ::Log(LogKind::Exception, exception.what());  // before the core has set the log up
}

// --- Channels. Nothing asks them before it logs.

void VorlaCore::SetLogChannelStatus(const std::string& sName, bool bActive) {
    // Without a core there is nowhere to keep the status, and the call does nothing.
    if (!Exists()) return;
    VorlaCore& core = *Get();
    auto& channels = core.m_logChannels;
    // The status lives twice: in the serialised list, changed in place or appended to, and in the
    // dictionary that IsAnyLogChannelActive reads. Both must be written together or they disagree.
    const auto listed = std::ranges::find(channels, sName, &LogChannel::m_sName);
    if (listed != channels.end())
        listed->m_bActive = bActive;
    else
        channels.push_back({sName, bActive});
    core.m_dictLogChannels[sName] = bActive;
}

bool VorlaCore::IsAnyLogChannelActive(const Channels& channels) {
    // Before the core exists every channel counts as active.
    if (!Exists()) return true;
    // No channels at all means the one named "Default". One active channel is enough, and the
    // search stops there.
    for (const std::string& name : channels.empty() ? Channels{"Default"} : channels) {
        const auto& known = Get()->m_dictLogChannels;
        const auto found = known.find(name);
        // Asking has a side effect: an unknown name is registered as active. With "A" switched off
        // and "B" unknown, the answer is true and "B" is listed from then on.
        if (found == known.end()) {
            SetLogChannelStatus(name, true);
            return true;
        }
        if (found->second) return true;
    }
    return false;
}

// --- Stack traces

std::string VorlaCore::GetStackTrace(const std::string& sTitle, bool bNewLines) {
    std::string text = sTitle;
    if (!sTitle.empty() && bNewLines) text += '\n';
    // The separator follows each frame, the last one too. Title "T" with frames a and b gives
    // "Ta:::b:::" on one line; with new lines, T, a and b each end their own.
    for (const std::string& frame : StackTrace(2)) text += frame + (bNewLines ? "\n" : ":::");
    // The newest trace also stays in the run's state, replacing the one before.
    return g_state->g_sStackTrace = text;
}

void VorlaCore::LogStackTrace(const std::string& sTitle, const Channels& channels) {
    LogWarning(GetStackTrace(sTitle, true), channels);
}

void VorlaCore::Assert(bool bCondition, const std::string& sMessage) {
    // A failed assertion is only logged, as an error followed by the trace as a warning; the
    // caller carries on afterwards. Code that relies on the condition must still guard itself.
    if (bCondition) return;
    LogError("ASSERT failed: " + sMessage);
    LogStackTrace("Stack Trace:");
}

// --- Reports

void VorlaCore::LogSystemSpecs() {
    const HostInfo& host = TheHost();
    const State& state = *g_state;
    // The cast drops the fraction, so 8.0 and 8.1 both count as 8. On that version the memory is
    // taken from GetTotalMemAvailable, whose bytes are shifted down to megabytes: 4294967296 >> 20
    // is 4096.
    const bool isAndroid8 = static_cast<int>(state.g_fOSVersion) == 8;
    const int memory = isAndroid8 ? static_cast<int>(GetTotalMemAvailable() >> 20) : host.memory;
    const std::pair<const char*, Value> lines[] = {
        {"MANUFACTURER", state.g_sManufacturer},
        {"DEVICE", host.model + " \"" + host.name + "\"  (" + VendorIdentifier() + ")"},
        {"DEVICETYPE", "Handheld"},
        {"OS", host.system + " (" + Value(state.g_fOSVersion).AsText() + ")"},
        {"CPU", host.cpu + " (x" + std::to_string(host.cores) + ")"},
        {"GPU", host.gpu + " (" + host.graphicsApi + ") Vendor: " + host.gpuMaker},
        {"SYSMEM", std::to_string(memory) + " MB"},
        {"GPUMEM", std::to_string(host.gpuMemory) + " MB"},
        {"ACCELEROMETER", false},
        {"GYROSCOPE", false},
        {"VIBRATION", false},
        // What every OpenGL ES 3.0 device has, as this is logged before there is a window to ask.
        {"GPUSHADERLVL", 35},
        {"MAXTEXTURESIZE", 2048},
        {"NONPOWEROFTWO_TEXTURES", "Full"},
        {"RENDERTARGETCOUNT", 4},
        {"3DTEXTURES", true},
        {"COMPUTERSHADERS", false},
        {"INSTANCING", true},
        {"LOCATIONSERVICE", false},
        {"SHADOWS", true},
        {"SPARSETEXTURES", false},
    };
    // Built as one string and logged once, so that other threads' messages can't fall between the
    // lines.
    std::string report = "System Specs:";
    for (const auto& [label, value] : lines) report += std::string("\n  ") + label + ": " + value.AsText();
    Log(report, {"System"});
}

namespace {

// What something in the engine takes, as far as it is known without looking into its lists.
struct Loaded {
    // Stays 0 for an asset that is neither a texture nor a sound; it is still listed and counted.
    uint64_t size = 0;
    std::string name;
    int width = 0, height = 0;  // of a texture
};

// Sizes are estimates from types and dimensions, not measured memory. Each scene object gives one
// entry for itself and one for each component, under the object's name; loaded resources follow.
std::vector<Loaded> EverythingLoaded() {
    std::vector<Loaded> all;
    const World& world = World::Current();
    for (const Object* root : world.Roots()) {
        root->EachInTree(Inactive::Include, [&](const Object& object) {
            all.push_back({sizeof(Object), object.Name()});
            for (const Component* part : object.Components()) all.push_back({part->GetType().size, object.Name()});
            return true;
        });
    }
    World::Current().Service<ResourceStore>().EachLoaded(
        [&](std::type_index type, const std::string& name, const auto& asset) {
            Loaded loaded{0, name};
            if (!asset) return;
            if (type == typeid(Texture)) {
                const auto& texture = *static_cast<const Texture*>(asset.get());
                // Four bytes for each pixel, whatever the real format: 1024 x 1024 counts as
                // 4194304. The factors are widened to 64 bits before they are multiplied, so a
                // huge texture can't overflow an int.
                loaded = {4ull * static_cast<uint64_t>(texture.Width()) * static_cast<uint64_t>(texture.Height()), name,
                          texture.Width(), texture.Height()};
            } else if (type == typeid(AudioClip)) {
                const auto& clip = *static_cast<const AudioClip*>(asset.get());
                constexpr double k_bytesPerSecond = 44100 * 2;
                // Worked out from the playing time: 10 seconds make 882000 bytes, doubled to
                // 1764000 for stereo.
                loaded.size = static_cast<uint64_t>(clip.Length() * k_bytesPerSecond) * (clip.IsStereo() ? 2 : 1);
            }
            all.push_back(loaded);
        });
    // Largest first; entries of equal size keep the order in which they were found.
    std::ranges::stable_sort(all, std::greater(), &Loaded::size);
    return all;
}

}  // namespace

void VorlaCore::MemLog(const std::string& msg, bool verbose) {
    LogInfo("MEMLOG " + msg + " mem=" + std::to_string(GetProcessMemUsed() >> 10) + "kb");
    // The line above is cheap and always written. The full list walks the whole scene and all
    // loaded resources and logs a line for each entry, so it must be asked for.
    if (!verbose) return;
    const std::vector<Loaded> all = EverythingLoaded();
    Log("MEMLOG objects=" + std::to_string(all.size()));
    uint64_t total = 0;
    for (size_t i = 0; i < all.size(); ++i) {
        const Loaded& loaded = all[i];
        const std::string start = std::to_string(i) + " name=" + loaded.name;
        const std::string end = " mem=" + std::to_string(loaded.size);
        // Only textures are given a width, so it tells the two kinds of line apart.
        if (loaded.width) {
            Log("MEMLOG tex2d " + start + " dim=" + std::to_string(loaded.width) + "x" + std::to_string(loaded.height) +
                end);
        } else {
            Log("MEMLOG object " + start + end);
        }
        total += loaded.size;
    }
    // The sum of the estimates, which needn't agree with the process memory logged at the start.
    Log("MEMLOG mem=" + std::to_string(total));
}
