// The file, little-endian: u16 version, u16 counts of gas down, gas up, brake
// down and brake up, f32 length of the run in seconds (60 at least), f32 time of
// the boost, then all times as u16 parts of that length.

#include "ui/screens/race/InputRecording.h"

#include <algorithm>
#include <array>
#include <cctype>

#include "engine/base/Bytes.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/scene/Resources.h"
#include "foundation/PerRun.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/Level.h"
#include "game/vehicle/Truck.h"

namespace {

constexpr uint16_t k_version = 1;
// Short runs are scaled as if they lasted this long, so a part is never finer than 60 / 65535,
// about 0.9 ms.
constexpr float k_shortestScale = 60;  // s
constexpr float k_parts = 65535;

constexpr PerRun<std::string, InputRecording> g_testId{};

std::string FileOf(const std::string& name) { return Game::DataPath() + "RecordedInput/" + name + ".txt"; }

}  // namespace

std::string InputRecording::TestId() { return *g_testId; }

void InputRecording::SetTestId(std::string_view id) {
    std::string safe(id);
    // The cast matters: isalnum is undefined for negative values, which a plain char can have.
    // "a/b 1" becomes "ab1", so an id can't lead into another folder.
    std::erase_if(safe, [](char c) { return !std::isalnum(static_cast<unsigned char>(c)) && c != '-' && c != '_'; });
    g_testId = safe;
}

std::string InputRecording::CurrentName() {
    const Truck* truck = Game::Player() ? Game::Player()->LoadedTruck() : nullptr;
    if (!truck || !Game::Level()) return {};
    std::string stage = Game::Level()->GetObject().Name();
    // Instances of a stage carry this suffix of 7 characters; without cutting it, the name would
    // depend on how the stage was made.
    if (const size_t clone = stage.find("(Clone)"); clone != stage.npos) stage.erase(clone, 7);
    std::erase(stage, ' ');
    // With test id "A", truck "T", stage "Hill Road(Clone)" and upgrades 3, 2, 1, 0 this gives
    // "A_T_HillRoad_3_2_1_0". The order of the parts is part of the name: changing it loses the
    // runs already recorded.
    std::string name = (TestId().empty() ? "" : TestId() + "_") + Game::Player()->TruckName() + "_" + stage;
    for (const auto part : {Truck::UpgradePart::Speed, Truck::UpgradePart::Grip, Truck::UpgradePart::Stability,
                            Truck::UpgradePart::Terrain})
        name += "_" + std::to_string(truck->CurrentUpgradeLevel(part));
    return name;
}

bool InputRecording::Exists(const std::string& name) {
    // Looks in the same two places as Load, the data folder and then the assets.
    return ReadFile(FileOf(name)).has_value() || !FindAssetFile(name, ".txt").empty();
}

// --- Recording

void InputRecording::Note(RapidActionType action, bool isHeld, float time) {
    if (action == RapidActionType::Gas) (isHeld ? m_gas.down : m_gas.up).push_back(time);
    if (action == RapidActionType::Brake) (isHeld ? m_brake.down : m_brake.up).push_back(time);
    if (action == RapidActionType::Turbo && isHeld) m_boostTime = time;
    // Takes the latest call as the length of the run, so calls have to come in order of time.
    m_maxTime = time;
}

void InputRecording::Save(const std::string& name) const {
    const float length = std::max(m_maxTime, k_shortestScale);
    const std::array lists{&m_gas.down, &m_gas.up, &m_brake.down, &m_brake.up};
    ByteWriter file;
    file.U16(k_version);
    for (const auto* times : lists) file.U16(static_cast<uint16_t>(times->size()));
    file.Float(length);
    // Written as a plain float, since -1 for no boost would be clamped to 0 as a part of the
    // length.
    file.Float(m_boostTime);
    for (const auto* times : lists) {
        // Counts to the same shortened 16-bit number that was written above, so header and lists
        // agree even for an overlong list. With a length of 60, second 30 is stored as 32767 and
        // read back as about 29.9995.
        for (size_t i = 0; i < static_cast<uint16_t>(times->size()); ++i)
            file.U16(static_cast<uint16_t>(std::clamp((*times)[i] / length, 0.0f, 1.0f) * k_parts));
    }
    WriteFile(FileOf(name), file.Bytes());
}

// --- Playing

void InputRecording::Load(const std::string& name) {
    Clear();
    std::optional<std::string> bytes = ReadFile(FileOf(name));
    if (!bytes) {
        // A run recorded on this device goes before one that came with the game.
        if (const std::string asset = FindAssetFile(name, ".txt"); !asset.empty()) bytes = ReadFile(asset);
    }
    if (!bytes) return LogError("Input recording not found! " + FileOf(name));
    try {
        Read(*bytes);
    } catch (const BytesError&) {
        // Reading may have filled some lists before it failed; half a run must not be played.
        Clear();
        LogError("Input recording '" + FileOf(name) + "' is damaged and counts as missing");
    }
}

void InputRecording::Read(std::string_view bytes) {
    ByteReader file(bytes);
    // Another version leaves the recording empty, as Load has cleared it before.
    if (file.U16() != k_version) return;
    const std::array lists{&m_gas.down, &m_gas.up, &m_brake.down, &m_brake.up};
    for (auto* times : lists) times->resize(file.U16());
    m_maxTime = file.Float();
    m_boostTime = file.Float();
    for (auto* times : lists) {
        for (float& time : *times) time = static_cast<float>(file.U16()) / k_parts * m_maxTime;
    }
}

void InputRecording::Pedal::Advance(float time, bool& isHeld) {
    const float* pressed = nullptr;
    // Takes one press at most, even if more are due; the next ones follow in later frames.
    if (nextDown < down.size() && time >= down[nextDown]) {
        pressed = &down[nextDown++];
        isHeld = true;
    }
    if (nextUp >= up.size() || time < up[nextUp]) return;
    const float released = up[nextUp++];
    // If a release at 0.99 and a press at 1.00 both fall due in one frame, the pedal stays held.
    // With the press at 1.00 and the release at 1.01 it ends up released.
    if (!pressed || released >= *pressed) isHeld = false;  // else it belongs to the press before
}

void InputRecording::Advance(float time, bool& gas, bool& brake) {
    m_gas.Advance(time, gas);
    m_brake.Advance(time, brake);
}
