/*
 * Draws a debug panel section that puts the version number held in the phone's cloud beside the
 * one in the local preferences, so a mismatch shows at once. Its button starts the deletion of
 * both copies.
 */
#include "engine/base/TextForms.h"
#include "phone/Phone.h"
#include "platform/backend/ICloudProfileManager.h"
#include "platform/debug/DebugPanel.h"
#include "platform/prefs/VorlaPlayerPrefs.h"

static void RenderDebug(ICloudProfileManager& profile);
DEBUG_SECTION(ICloudProfileManager, "Serverless", 100, RenderDebug)

static void RenderDebug(ICloudProfileManager& profile) {
    auto& gui = profile.GetWorld().Service<DebugGui>();
    const CloudStore& cloud = profile.GetWorld().Service<Phone>().Get<CloudStore>();
    gui.Label(FormatText("Cloud version: {0}", {cloud.GetInt("version")}));
    gui.Label(FormatText("Local version: {0}", {VorlaPlayerPrefs::GetInt("version", 0, false)}));
    if (gui.Button("Clear Cloud Profile & Local Save")) profile.DeleteCloudAndLocalData();
}
