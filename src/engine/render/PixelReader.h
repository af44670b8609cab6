#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "engine/render/Texture.h"

// Reads a target while the game goes on: Texture::ReadPixels waits until all is drawn that was asked
// for, which holds a frame up for 5 ms where there is no graphics card.
class PixelReader {
public:
    using Pixels = std::vector<Colour32>;
    ~PixelReader() { Take(); }

    // What was asked for by now. Draw nothing else into it before the pixels are taken. Another thread
    // reads them and then calls `change`, whose things must outlive the reader.
    void Start(std::shared_ptr<Texture> target, std::function<void(Pixels&)> change = {});
    bool IsStarted() const { return m_target != nullptr; }
    Pixels& Take();  // waits for them; they stay until the next start

private:
    friend class Window;
    class Thread;
    static void StopThread();                  // before the window closes
    static inline Thread* g_thread = nullptr;  // from the first reading on

    std::shared_ptr<Texture> m_target;
    std::function<void(Pixels&)> m_change;
    void* m_whenDrawn = nullptr;
    bool m_isRead = false;
    Pixels m_pixels;
};
