#pragma once

#include <memory>

#include "engine/base/Maths.h"
#include "engine/render/Mesh.h"
#include "engine/scene/Component.h"

class BlurVorla;
class Camera;

// A bright point of the far country: a lamp, a glint on the sea. The race's blur
// draws a disc there, which grows with the distance.
class BokehController : public Component {
public:
    Colour m_color;
    bool m_overrideGlobalValues = false;    // sizes of its own:
    float m_startSize = 0, m_endSize = 50;  // in the focus and far behind it; as the blur's own
    FIELDS_AFTER(Component, m_color, m_overrideGlobalValues, m_startSize, m_endSize)

    Object* BokehObject() const { return m_bokeh.Get(); }
    const Mesh& BokehMesh() const { return *m_bokehMesh; }

    // Around a point of the screen; its z is the distance in front of the camera.
    void Draw(const Camera& camera, Vec3 point, float halfSize);

    void OnWake() override;
    void OnStart() override;

private:
    static BlurVorla* GetBlurScript();

    Ref<Object> m_bokeh;
    std::shared_ptr<Mesh> m_bokehMesh;
};
