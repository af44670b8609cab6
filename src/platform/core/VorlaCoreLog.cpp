// The core's diagnostic face: what it logs about itself and the device.
#include <algorithm>
#include <typeindex>

#include "engine/base/Log.h"
#include "engine/device/HostInfo.h"
#include "platform/core/StackTrace.h"
#include "platform/core/VorlaCore.h"
#include "platform/logging/VorlaLog.h"

// --- Entry points

void VorlaCore::Log(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->Log("Log: ", sOutput);
}

void VorlaCore::LogWarning(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogWarning("LogWarning: ", sOutput);
}

void VorlaCore::LogError(const std::string& sOutput, const Channels&) {
    if (VorlaLog::Exists()) VorlaLog::Get()->LogError("LogError: ", sOutput);
}

void VorlaCore::LogException(const std::exception& exception, const Channels&) {
    VorlaLog* log = VorlaLog::Get();
    if (log && !log->Providers().IsEmpty())
        log->LogException(exception);
    else
        ::Log(LogKind::Exception, exception.what());  // before the core has set the log up
}

// --- Channels. Nothing asks them before it logs.

void VorlaCore::SetLogChannelStatus(const std::string& sName, bool bActive) {
    if (!Exists()) return;
    VorlaCore& core = *Get();
    auto& channels = core.m_logChannels;
    const auto listed = std::ranges::find(channels, sName, &LogChannel::m_sName);
    if (listed != channels.end())
        listed->m_bActive = bActive;
    else
        channels.push_back({sName, bActive});
    core.m_dictLogChannels[sName] = bActive;
}

bool VorlaCore::IsAnyLogChannelActive(const Channels& channels) {
    if (!Exists()) return true;
    for (const std::string& name : channels.empty() ? Channels{"Default"} : channels) {
        const auto& known = Get()->m_dictLogChannels;
        const auto found = known.find(name);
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
    for (const std::string& frame : StackTrace(2)) text += frame + (bNewLines ? "\n" : ":::");
    return g_state->g_sStackTrace = text;
}

void VorlaCore::LogStackTrace(const std::string& sTitle, const Channels& channels) {
    LogWarning(GetStackTrace(sTitle, true), channels);
}

void VorlaCore::Assert(bool bCondition, const std::string& sMessage) {
    if (bCondition) return;
    LogError("ASSERT failed: " + sMessage);
    LogStackTrace("Stack Trace:");
}

// --- Reports

void VorlaCore::LogSystemSpecs() {
    const HostInfo& host = TheHost();
    const State& state = *g_state;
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
    std::string report = "System Specs:";
    for (const auto& [label, value] : lines) report += std::string("\n  ") + label + ": " + value.AsText();
    Log(report, {"System"});
}
