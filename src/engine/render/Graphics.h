#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/base/Maths.h"
#include "engine/render/Pen.h"
#include "engine/render/Texture.h"

class Air;
class Camera;
class Light;
class Material;
class Mesh;
class Renderer;
class Shader;
class World;

// Draws the world at the end of each frame: cameras by depth, then overlays by
// order. `world.Service<Graphics>()`; without an open window it draws nothing.
class Graphics {
public:
    explicit Graphics(World& world);
    ~Graphics();
    static Graphics& Current();

    bool m_isOn = true;               // false: no frames are drawn, as in long simulations
    bool IsDrawing() const;           // it is on, and there is a window
    bool m_areFacesInverted = false;  // while a mirrored view is drawn
    std::shared_ptr<Material> m_sky;  // null: a gradient in the colours of the air

    // Called before each camera draws, after it chose its target; it may render other cameras.
    int OnPreRender(std::function<void(Camera&)> call);  // the token to remove it with
    void RemovePreRender(int token);

    void Add(Overlay& overlay);
    void Remove(Overlay& overlay);

    void DrawFrame();      // what the frame's drawing phase runs
    void DrawNextFrame();  // that one only, where none are drawn: shadows and mirrors are made along with it
    // The picture of this moment, drawn anew at so many times the screen's size. Null without a window.
    std::shared_ptr<Texture> Capture(int size = 1);
    // Takes one of a running game without a hitch: the next frame is drawn that large, and shown scaled
    // down. `take` gets it with the one after, when it is drawn and can be read at once. Most of the
    // time would go into new memory, so that is kept: take a first one, with no `take`, ahead of time.
    struct Picture {
        int width = 0, height = 0;
        std::shared_ptr<const std::vector<Colour32>> pixels;  // rows run upwards; any thread may hold them
    };
    void CaptureFrame(int size, std::function<void(const Picture&)> take);
    bool IsNextFrameLarge() const { return m_capturing.next.size > 0; }  // and takes longer: begin it early
    // What an orthographic camera sees, each thing with the shade of its shader's RenderType, the darkest
    // on top and 255 where nothing is. The processor fills it, for shadows without a graphics card.
    struct Shade {
        std::string_view renderType;
        uint8_t light;
    };
    void FillOutlines(const Camera& camera, std::span<const Shade> shades, int side, std::vector<uint8_t>& picture);

    int m_captureRate = 0;  // frames a second of a film. Each is that long for the game, whatever it takes; 0: no film

    // Counts of the last frame, for the debug panel and for measuring.
    struct Counts {
        int draws = 0, things = 0, triangles = 0, cameras = 0;
    };
    const Counts& LastFrame() const { return m_lastFrame; }
    int64_t FrameNumber() const { return m_frame; }  // of the frame that is being or will be drawn

private:
    friend class Air;
    friend class Camera;
    friend class Light;
    friend class Renderer;

    struct Item {
        uint64_t key;
        const Mesh* mesh;
        const Material* material;
        const Mat4* toWorld;
        bool operator<(const Item& other) const { return key < other.key; }
    };
    // The lists of one camera while it draws. Cameras nest: a mirror draws inside the camera that looks at it.
    struct Run {
        std::vector<Item> solid, clear;
        std::vector<Mat4> instances;
    };

    void DrawWanted();
    void DrawScreen();
    void Draw(Camera& camera, Shader* replacement);
    void Choose(Camera& camera, const Mat4& toCamera, const Mat4& projection, const Shader* replacement, Run& run);
    void DrawItems(const std::vector<Item>& items, size_t firstInstance, Shader* replacement);
    void DrawSky(const Material* sky);
    void SetFrameValues(const Mat4& toCamera, const Mat4& projection, bool hasEffects);
    const std::vector<Camera*>& SortedCameras();

    World& m_world;
    std::vector<Renderer*> m_renderers;
    std::vector<Camera*> m_cameras;
    std::vector<Light*> m_lights;
    std::vector<Air*> m_airs;
    std::vector<Overlay*> m_overlays;
    std::vector<std::pair<int, std::shared_ptr<std::function<void(Camera&)>>>> m_preRender;
    int m_nextToken = 1;

    std::vector<std::unique_ptr<Run>> m_runs;  // by nesting depth
    size_t m_depth = 0;
    bool m_isCapturing = false, m_isOnForOneFrame = false;
    struct Capturing {  // with CaptureFrame
        struct Order {
            int size = 0;  // 0: none
            std::function<void(const Picture&)> take;
        } wanted, next;
        std::function<void(const Picture&)> take;  // the one that is drawn
        bool isDrawn = false;
        std::shared_ptr<Texture> screen;
        int samples = 0;
        std::shared_ptr<std::vector<Colour32>> pixels;
    } m_capturing;
    void HandOverPicture();
    std::vector<Vec2> m_corners;  // of the outline that is being filled
    Pen m_pen;
    Counts m_counts, m_lastFrame;
    int64_t m_frame = 0;
};
