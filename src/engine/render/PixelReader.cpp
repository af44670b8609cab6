/*
 * Reads the pixels of a target on a helper thread, if a window context beside the main one can be
 * opened, and otherwise in Take. Start marks the drawing so far and queues the reader; Take waits
 * until the helper sets m_isRead, which is guarded by the helper's mutex once the reader is
 * queued.
 */
#include "engine/render/PixelReader.h"

#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

#include "engine/render/Window.h"
#include "engine/render/inside/Device.h"

class PixelReader::Thread {
public:
    ~Thread() {
        {
            const std::scoped_lock lock(m_mutex);
            m_isEnding = true;
        }
        m_changed.notify_all();
        m_thread.join();
    }

    void Read(PixelReader& reader) {
        {
            const std::scoped_lock lock(m_mutex);
            m_waiting.push_back(&reader);
        }
        m_changed.notify_all();
    }

    void WaitFor(const PixelReader& reader) {
        std::unique_lock lock(m_mutex);
        m_changed.wait(lock, [&] { return reader.m_isRead; });
    }

private:
    void Run() {
        Window::EnterBeside();
        std::unique_lock lock(m_mutex);
        while (true) {
            // An ending thread still works off its queue, since the loop is left only when nothing
            // waits.
            m_changed.wait(lock, [this] { return m_isEnding || !m_waiting.empty(); });
            if (m_waiting.empty()) break;
            // It stays queued while it is read without the lock; only this thread erases, so it is
            // still in front afterwards.
            PixelReader& reader = *m_waiting.front();
            lock.unlock();
            Device::ReadWhenDrawn(*reader.m_target, reader.m_whenDrawn, reader.m_pixels);
            if (reader.m_change) reader.m_change(reader.m_pixels);
            lock.lock();
            m_waiting.erase(m_waiting.begin());
            reader.m_isRead = true;
            m_changed.notify_all();
        }
        Window::LeaveBeside();
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<PixelReader*> m_waiting;
    bool m_isEnding = false;
    // Must stay the last member: the thread starts at once and uses all those above.
    std::thread m_thread{[this] { Run(); }};
};

void PixelReader::Start(std::shared_ptr<Texture> target, std::function<void(Pixels&)> change) {
    // Finishes an earlier reading first, as the helper may still be using m_target and m_change.
    Take();
    m_target = std::move(target);
    m_change = std::move(change);
    m_isRead = false;
    if (!g_thread && Window::OpenBeside()) g_thread = new Thread;
    if (!g_thread) return;  // then Take reads
    m_whenDrawn = Device::MarkDrawn(*m_target);
    g_thread->Read(*this);
}

PixelReader::Pixels& PixelReader::Take() {
    if (!m_target) return m_pixels;
    if (m_whenDrawn) {
        if (g_thread) g_thread->WaitFor(*this);  // else it has read them before it ended
    } else {
        m_pixels = m_target->ReadPixels();
        if (m_change) m_change(m_pixels);
    }
    m_whenDrawn = nullptr;
    m_target = nullptr;
    return m_pixels;
}

void PixelReader::StopThread() { delete std::exchange(g_thread, nullptr); }
