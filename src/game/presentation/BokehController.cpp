/*
 * Gives one bright point a disc that the blur steers. OnStart builds a four-cornered mesh under
 * this object and joins the blur's list; from then on PlaceBokeh switches the disc on and off and
 * calls Draw, which lays its corners anew. Without a blur or its bokeh material the component
 * turns itself off.
 */
#include "game/presentation/BokehController.h"

#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Renderer.h"
#include "game/presentation/BlurVorla.h"

COMPONENT(BokehController)

void BokehController::OnWake() {
    if (Gfx::QualityLevel() < 2) GetObject().SetActive(false);
}

void BokehController::OnStart() {
    BlurVorla* blur = GetBlurScript();
    if (!blur || !blur->m_bokehMaterial) {
        SetEnabled(false);
        return;
    }
    m_bokehMesh = std::make_shared<Mesh>();
    m_bokehMesh->m_uvs = {{0, 1}, {1, 1}, {0, 0}, {1, 0}};
    m_bokehMesh->m_indices = {0, 1, 2, 2, 1, 3};
    m_bokeh = &Object::Create("BokehMesh", {.parent = &GetObject()});
    m_bokeh->SetLayer(GetObject().Layer());
    m_bokeh->Add<MeshRenderer>([&](MeshRenderer& renderer) {
        renderer.SetMesh(m_bokehMesh);
        renderer.SetSharedMaterial(blur->m_bokehMaterial);
    });
    m_bokeh->SetActive(false);  // until the blur has placed it
    // Last, because PlaceBokeh uses the disc's object.
    blur->AddBokehController(*this);
}

BlurVorla* BokehController::GetBlurScript() {
    const Camera* main = Camera::Main();
    BlurVorla* blur = main ? main->Find<BlurVorla>() : nullptr;
    if (blur) return blur;
    for (const Camera* camera : Camera::All()) blur = camera->Find<BlurVorla>();
    return blur;
}

void BokehController::Draw(const Camera& camera, Vec3 point, float halfSize) {
    const auto corner = [&](float x, float y) {
        return m_bokeh->PointToLocal(camera.ScreenToWorld(point + Vec3(x * halfSize, y * halfSize, 0)));
    };
    // The order, top left, top right, bottom left, bottom right, has to match the uvs and indices
    // from OnStart.
    m_bokehMesh->m_positions = {corner(-1, 1), corner(1, 1), corner(-1, -1), corner(1, -1)};
    m_bokehMesh->m_colours.assign(4, m_color);
    m_bokehMesh->Changed();
}
