/*
 * Shows the heap in use, the boot time, and how often and at what cost free heap pages are given
 * back. Collect does the giving back and counts it; the next drawing sees that the count has moved
 * and works out the time since the last such moment. Measure calls Collect many times to get the
 * mean cost of one.
 */
#include <malloc.h>

#include <chrono>

#include "engine/base/TextForms.h"
#include "game/shell/AnalyticsCollector.h"
#include "platform/debug/DebugPanel.h"

// C++ collects no garbage. What comes closest: the heap gives its free pages back.
class DebugMemoryInfo : public Component {
public:
    void RenderDebugPanel() {
        auto& gui = GetWorld().Service<DebugGui>();
        // uordblks holds what is in use within the arenas, hblkhd the large blocks mapped on their
        // own; neither contains the other.
        gui.Label("Used Memory: " + Amount(static_cast<int64_t>(mallinfo2().uordblks + mallinfo2().hblkhd)));
        // Several collections between two drawings count as one: a press on Measure makes 101 and
        // yields a single interval. The first interval runs from the making of the component.
        if (m_collections != m_seenCollections) {
            m_seenCollections = m_collections;
            m_betweenCollections = Seconds(m_since);
            m_since = Clock::now();
        }
        gui.Label(FormatText("Seconds since last Garbage Collection: {0:F2}", {m_betweenCollections}));
        gui.BeginRow();
        if (gui.Button("Measure")) Measure();
        gui.Label(FormatText("Base level garbage collect: {0:0.00}ms", {m_cost}));
        gui.EndRow();
        const float bootTime = AnalyticsCollector::Exists() ? AnalyticsCollector::Get()->LoadTime() : 0;
        gui.Label("Boot Time: " + FormatNumber(bootTime, "0.##"));
    }

    // Whole KB are cut, not rounded: 2047 bytes show as 1 KB, padded to four digits. From 1 MB on
    // there are two decimals: 1572864 bytes are 1536 KB, shown as 1.50MB.
    static std::string Amount(int64_t bytes) {
        if (bytes < 1 << 10) return FormatText("{0:D4}B", {bytes});
        if (bytes < 1 << 20) return FormatText("{0:D4}KB", {bytes >> 10});
        return FormatText("{0:F2}MB", {static_cast<float>(bytes >> 10) / 1024});
    }

private:
    using Clock = std::chrono::steady_clock;
    static double Seconds(Clock::time_point since) {
        return std::chrono::duration<double>(Clock::now() - since).count();
    }

    void Collect() {
        malloc_trim(0);
        ++m_collections;
    }
    void Measure() {
        constexpr int k_times = 100;
        // One goes ahead untimed, so that the pages piled up until now don't weigh on the mean.
        Collect();
        const auto start = Clock::now();
        for (int i = 0; i < k_times; ++i) Collect();
        // From seconds for all rounds to ms for one: 0.05 s over 100 rounds gives 0.5 ms.
        m_cost = Seconds(start) * 1000 / k_times;
    }

    int64_t m_collections = 0, m_seenCollections = 0;
    double m_betweenCollections = 0;  // s, the last two
    double m_cost = 0;                // ms, of one
    Clock::time_point m_since = Clock::now();
};
COMPONENT(DebugMemoryInfo)
DEBUG_SECTION(DebugMemoryInfo, "Memory Info", 90, &DebugMemoryInfo::RenderDebugPanel)
