#pragma once

#include <memory>
#include <optional>

#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "engine/scene/Layers.h"

class Camera;
class Light;
class Shader;
class Texture;

// The shadows on ground and props: whatever stands in the sun's way is drawn
// from there into one picture, which their shaders read. Sits beside the stage's
// light; the first one enabled is the game's, later ones switch themselves off.
class ProjectedShadow : public Component {
public:
    MEMBER_ENUM(ShadowResolution, Low, Medium, High, VeryHigh)

    LayerSet m_layerMask{0};                                        // what casts shadows
    ShadowResolution m_fshadowResolution = ShadowResolution::High;  // where the quality level doesn't decide
    float m_fShadowFocusDistance = 15;                              // metres in front of the main camera
    float m_fShadowSize = 20;                                       // metres; half of what the picture covers
    bool m_bLockX = false, m_bLockY = false, m_bLockZ = false;
    Vec3 m_vLockValues{0};
    bool m_lockRotation = false;
    Vec3 m_lockedRotation{90, 0, 0};
    bool m_render = true;
    FIELDS_AFTER(Component, m_layerMask, m_fshadowResolution, m_fShadowFocusDistance, m_fShadowSize, m_bLockX, m_bLockY,
                 m_bLockZ, m_vLockValues, m_lockRotation, m_lockedRotation, m_render)

    class Light* Light() const {
        return m_thisLight.Get();
    }
    void EnableShadow() { m_render = true; }
    void DisableShadow() { m_render = false; }
    // One picture in another light, for the next frame only.
    void RenderOnce(bool usePosition, const Colour& lightColour, float intensity, Vec3 rotation, float size,
                    Vec3 position);
    void OnQualityLevelChanged(int level);

    static constexpr int k_lateOrder = 3000;  // after the race's camera
    void OnWake() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    struct LightValues {
        Colour colour;
        float intensity = 1;
        Vec3 rotation{0};
    };
    int TextureSize() const;
    void CreateCamera();
    void Draw();
    void PositionCamera();
    void SetLight(const LightValues& values);
    void Publish() const;

    Ref<class Light> m_thisLight;
    Ref<Camera> m_shadowCamera, m_mainCamera;
    std::shared_ptr<Texture> m_renderTexture;
    std::vector<uint8_t> m_outlines;  // without a graphics card
    std::shared_ptr<Shader> m_shadowShader;

    struct Once {
        LightValues light;
        float size = 20;
        bool usesPosition = false;
        Vec3 position{0};
    };
    std::optional<Once> m_renderOnce;
    std::optional<LightValues> m_savedLight;  // to go back to
    int m_preRender = 0;
    bool m_isOwed = false;  // to a picture of this frame, should one be asked for: nothing else is drawn
};
