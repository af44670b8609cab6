/*
 * Fakes holds and drags for test drivers, records a tester's presses as script steps, and reports
 * facts of app and device. A Perform method parses its text, looks up the named objects and starts
 * a routine, which sends pointer events straight to them over several frames. Both gestures share
 * one pointer id, so starting one stops all routines before it. The recorder looks for a press in
 * OnFrame and leaves each step's line open, because the wait that ends it is known only at the
 * next step or comment.
 */
#include "tools/automation/VorlaAppium.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/TextForms.h"
#include "engine/device/HostInfo.h"
#include "engine/input/Input.h"
#include "engine/scene/World.h"
#include "engine/ui/EventSystem.h"
#include "engine/ui/UISystem.h"
#include "platform/core/VorlaCore.h"
#include "platform/core/VorlaSystem.h"
#include "tools/automation/Element.h"

COMPONENT(VorlaAppium)

namespace {

// Keeps empty parts, so that callers can check the count: "PlayButton,2" gives two parts, "a,"
// gives "a" and "", and an empty text gives one empty part. With no comma left, the end of the
// text serves as one, which puts start past the end and stops the loop.
std::vector<std::string> SplitAtCommas(const std::string& text) {
    std::vector<std::string> parts;
    for (size_t start = 0; start <= text.size();) {
        const size_t comma = std::min(text.find(',', start), text.size());
        parts.push_back(text.substr(start, comma - start));
        start = comma + 1;
    }
    return parts;
}

// Text that isn't a number counts as 0 and is not reported.
float NumberOf(const std::string& text) { return static_cast<float>(ParseDouble(text).value_or(0)); }

std::string Short(float number) { return FormatFloat(number); }

// What a driver counts from the top left, perhaps in parts of the screen, as pixels from the lower left.
Vec2 ToPixels(Vec2 point) {
    // On a screen of 1920 by 1080, (0.5, 0.25) becomes (960, 270) from the top and then (960, 810)
    // from the bottom. Each axis is judged by itself, and exactly 1 is already a pixel.
    const Vec2 screen = World::Current().Service<UISystem>().ScreenSize();
    if (std::abs(point.x) < 1) point.x *= screen.x;
    if (std::abs(point.y) < 1) point.y *= screen.y;
    return {point.x, screen.y - point.y};
}

}  // namespace

// --- Faked input

bool VorlaAppium::PerformHold(const std::string& p0) {
    const std::vector<std::string> parts = SplitAtCommas(p0);
    if (parts.size() != 2) return false;
    Object* object = GetWorld().FindObject(parts[0]);
    if (!object) {
        VorlaCore::Log("VorlaAppium: hold object not found: " + parts[0]);
        return false;
    }
    const float seconds = NumberOf(parts[1]);
    VorlaCore::Log("VorlaAppium: Performing hold on " + parts[0] + " for " + Short(seconds) + " seconds.");
    StopAllRoutines();
    StartRoutine(Hold(object, seconds));
    // True means that the hold has begun, not that it is over.
    return true;
}

Routine VorlaAppium::Hold(Ref<Object> object, float seconds) {
    // Held controls let go when no finger is down at all.
    struct Finger {
        Input& input;
        int id;
        // A destructor releases the touch on every way out, also when the routine is destroyed in
        // the middle of a hold.
        ~Finger() { input.ReleaseTouch(id); }
    };
    Input& input = GetWorld().Service<Input>();
    // The touch lies far off the screen, as it only has to count as a finger; the object gets its
    // events directly below.
    const Finger finger{input, input.HoldTouch({-10000, -10000})};

    PointerEvent event = EventSystem::MakeEvent(Vec2(object->Position()), FakePointerId);
    EventSystem::Send(*object, UIEventKind::PointerDown, event);
    co_await NextFrame();
    // The object may vanish during any wait, so it is checked again each frame. Time is real time,
    // so slow motion doesn't lengthen the hold. With 0 seconds the loop is skipped, and the object
    // still gets a press and, a frame later, a release.
    for (double time = 0; object && time < static_cast<double>(seconds);) {
        EventSystem::Send(*object, UIEventKind::PointerDown, event);
        time += GetWorld().Time().realDelta;
        co_await NextFrame();
    }
    if (object) EventSystem::Send(*object, UIEventKind::PointerUp, event);
}

bool VorlaAppium::PerformDragAndDrop(const std::string& p0) {
    const std::vector<std::string> parts = SplitAtCommas(p0);
    if (parts.size() != 7) return false;
    Object* dragged = GetWorld().FindObject(parts[0]);
    Object* target = GetWorld().FindObject(parts[1]);
    if (!dragged || !target) {
        // When both are missing, only the dragged one is named.
        VorlaCore::Log("VorlaAppium: Drag or Drop object not found: " + (dragged ? parts[1] : parts[0]));
        return false;
    }
    const Way way{ToPixels({NumberOf(parts[2]), NumberOf(parts[3])}),
                  ToPixels({NumberOf(parts[4]), NumberOf(parts[5])}), NumberOf(parts[6])};
    VorlaCore::Log("VorlaAppium: Performing drag on " + parts[0] + " and drop on " + parts[1] + ", from " +
                   Short(way.from.x) + "," + Short(way.from.y) + " to " + Short(way.to.x) + "," + Short(way.to.y) +
                   " over " + Short(way.seconds) + " seconds.");
    StopAllRoutines();
    StartRoutine(Drag(dragged, target, way));
    return true;
}

Routine VorlaAppium::Drag(Ref<Object> dragged, Ref<Object> target, Way way) {
    // Too short a drag ends without sending any event, though PerformDragAndDrop has already
    // returned true. This also keeps a zero out of the division below.
    if (way.seconds < 0.05f) co_return;
    m_isFakeDragging = true;
    PointerEvent event = EventSystem::MakeEvent(way.from, FakePointerId);
    event.isDragging = true;
    event.dragged = dragged;
    if (dragged) EventSystem::Send(*dragged, UIEventKind::BeginDrag, event);
    co_await NextFrame();
    for (float time = 0; dragged && time < way.seconds;) {
        time += static_cast<float>(GetWorld().Time().realDelta);
        // Starts fast and slows towards the end: halfway through the time, sin(pi/4) has the
        // pointer at about 71% of the way.
        event.position = event.pressPosition = way.from + (way.to - way.from) * std::sin(time / way.seconds * k_pi / 2);
        m_fakePointerPos = event.position;
        EventSystem::Send(*dragged, UIEventKind::Drag, event);
        co_await NextFrame();
    }
    // The last step may run past way.seconds, where the sine falls again, so the end point is set
    // exactly.
    event.position = event.pressPosition = way.to;
    // Drop goes to the named target whatever lies under the end point, and comes before EndDrag.
    if (target) EventSystem::Send(*target, UIEventKind::Drop, event);
    if (dragged) EventSystem::Send(*dragged, UIEventKind::EndDrag, event);
    m_isFakeDragging = false;
}

// --- The recorder

void VorlaAppium::Clear() {
    // Starts the script afresh with its heading; whether it is recording stays as it was.
    Get()->m_sTestScript = "Feature: SmokeTest\n\nScenario: Play Through Tutorial\n\t# Start " +
                           VorlaCore::GetProductName() +
                           " with a reset save game\n\tGiven I have started the game with -reset\n";
}

void VorlaAppium::OnFrame() {
    if (!m_clickLogging && !m_bIsRecording) return;
    const Input& input = GetWorld().Service<Input>();
    const bool isTouched =
        std::ranges::any_of(input.Touches(), [](const Touch& touch) { return touch.phase == TouchPhase::Began; });
    if ((!isTouched && !input.WasPressed(MouseButton::Left)) || !EventSystem::Current()) return;
    // Goes through the hits in order and from each one up through its parents, so a press on a
    // label inside a button records the button. The first clickable object ends the search: one
    // press makes at most one step.
    for (const UIHit& hit : EventSystem::RaycastAll(input.PointerPosition())) {
        for (const Object* object = hit.object.Get(); object; object = object->Parent()) {
            if (RXW::IsObjectClickable(*object)) return RecordPress(*object);
        }
    }
}

void VorlaAppium::RecordPress(const Object& pressed) {
    const double now = GetWorld().Time().real;
    const std::string path = "/" + pressed.Path();
    if (m_clickLogging) {
        VorlaCore::Log("VorlaAppium: Clicked " + path + " after " + FormatDouble(now - m_lastClickTime) + " seconds.");
    }
    // Must run before m_lastClickTime changes, as the wait of the previous step is measured from
    // it.
    EndStep();
    Append("\tWhen I press the button with path \"" + path + "\"");
    m_bCanAppendWaitTime = true;
    m_lastClickTime = now;
}

void VorlaAppium::EndStep() {
    if (!m_bCanAppendWaitTime) return;
    const double gap = GetWorld().Time().real - m_lastClickTime;
    // Ends the open line. After a gap of 1.5 seconds, or exactly 2, the step gets no wait.
    Append(gap > 2 ? FormatText(" and wait {0:##} seconds\n", {gap + 0.5}) : "\n");
    m_bCanAppendWaitTime = false;
}

void VorlaAppium::AddComment(const std::string& comment) {
    // Without this the comment would land on the line of the last step.
    Get()->EndStep();
    Get()->Append("\t# " + comment + "\n");
}

void VorlaAppium::Append(const std::string& text) {
    // Presses are followed for click logging too, but reach the script only while recording.
    if (m_bIsRecording) m_sTestScript += text;
}

// --- Facts

std::string VorlaAppium::AppVersion() const { return VorlaCore::GetBundleVersion(); }
std::string VorlaAppium::AppId() const { return VorlaCore::GetBundleIdentifier(); }
std::string VorlaAppium::AppName() const { return VorlaCore::GetProductName(); }
std::string VorlaAppium::DeviceModel() const { return TheHost().model; }
std::string VorlaAppium::DeviceName() const { return TheHost().name; }
std::string VorlaAppium::DeviceOS() const { return TheHost().system; }
std::string VorlaAppium::Language() const { return VorlaCore::GetSystemLanguageString(); }
int VorlaAppium::DeviceMemory() const { return TheHost().memory; }
int VorlaAppium::DevicePowerIndex() const { return VorlaCore::GetDevicePowerIndex(); }
bool VorlaAppium::DeviceTablet() const { return VorlaCore::IsDeviceTablet(); }
bool VorlaAppium::DeviceTV() const { return VorlaCore::IsDeviceTV(); }
bool VorlaAppium::Development() const { return VorlaCore::IsDevelopmentBuild; }
int64_t VorlaAppium::MemoryUsage() const { return static_cast<int64_t>(VorlaCore::GetProcessMemUsed() / 1024); }
double VorlaAppium::FrameRate() const {
    const double smooth = GetWorld().Time().smoothDelta;
    // Rounded to one decimal: a delta of 0.0167 gives 598.8, then 599, then 59.9. With no delta
    // yet the answer is 0.
    return smooth > 0 ? std::nearbyint(10 / smooth) / 10 : 0;
}
