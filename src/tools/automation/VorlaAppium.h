#pragma once

#include <string>

#include "engine/base/Maths.h"
#include "engine/ui/PointerEvents.h"
#include "foundation/VorlaSingleton.h"

// Serves test drivers: facts of device and app, a held press or a drag on
// named objects, and a recorder that writes down what a tester presses as a
// script of steps.
class VorlaAppium : public VorlaSingleton<VorlaAppium> {
public:
    static constexpr int FakePointerId = 1024;

    // "PlayButton,2": the object's name and the seconds. False when it can't.
    bool PerformHold(const std::string& p0);
    // "drag,drop,x1,y1,x2,y2,seconds", counted from the top left; between -1 and 1 as parts of the screen.
    bool PerformDragAndDrop(const std::string& p0);
    bool FakeDragInProgress() const { return m_isFakeDragging; }
    Vec2 FakePointerPos() const { return m_fakePointerPos; }

    // --- The recorder
    static std::string TestScript() { return Get()->m_sTestScript; }
    static bool IsRecording() { return Get()->m_bIsRecording; }
    static void StartRecording() { Get()->m_bIsRecording = true; }
    static void StopRecording() { Get()->m_bIsRecording = false; }
    static void Clear();
    static void AddComment(const std::string& comment);

    // --- Facts
    std::string AppVersion() const, AppId() const, AppName() const;
    std::string DeviceModel() const, DeviceName() const, DeviceOS() const, Language() const;
    int DeviceMemory() const, DevicePowerIndex() const;
    bool DeviceTablet() const, DeviceTV() const, Development() const;
    int64_t MemoryUsage() const;
    double FrameRate() const;

    void OnWake() override { Clear(); }
    void OnFrame() override;

    FIELDS_AFTER(Component, m_clickLogging)
    METHODS(PerformHold, PerformDragAndDrop)
    PROPERTIES(AppVersion, AppId, AppName, DeviceModel, DeviceName, DeviceOS, DeviceMemory, DeviceTablet, DeviceTV,
               DevicePowerIndex, Development, Language, MemoryUsage, FrameRate, FakeDragInProgress, FakePointerPos)

    bool m_clickLogging = false;

private:
    struct Way {
        Vec2 from, to;
        float seconds;
    };
    Routine Hold(Ref<Object> object, float seconds);
    Routine Drag(Ref<Object> dragged, Ref<Object> target, Way way);
    void RecordPress(const Object& pressed);
    void EndStep();
    void Append(const std::string& text);

    bool m_isFakeDragging = false;
    Vec2 m_fakePointerPos{0};
    bool m_bIsRecording = false;
    std::string m_sTestScript;
    double m_lastClickTime = 0;         // real time
    bool m_bCanAppendWaitTime = false;  // the last step's line is still open
};
