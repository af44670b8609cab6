#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "engine/base/Enum.h"
#include "engine/render/PixelReader.h"
#include "engine/scene/Layers.h"
#include "game/presentation/PixelBlur.h"
#include "game/presentation/PostEffects.h"

class BlurVorlaOnRenderImage;
class BlurVorlaSeparatePass;
class BokehController;

ENUM(BlurType, StandardGauss, SgxGauss)  // the second looks fewer times, for weak cards

// Blurs a picture in a few small steps. Its shader stands in Hidden/FastBlurVorla.
class BlurSettings : public PostEffectsBaseVorla {
public:
    int m_downsample = 1;  // the blurred picture's size is halved once more than so many times
    float m_blurSize = 3;
    int m_blurIterations = 2;
    bool m_intermediateDownsample = true;  // in two steps, which flickers less
    BlurType m_blurType = BlurType::StandardGauss;
    FIELDS_AFTER(Component, m_downsample, m_blurSize, m_blurIterations, m_intermediateDownsample, m_blurType)

protected:
    virtual bool CheckResources();
    // Of a picture that counts as `width` by `height`. `spread` tells how far the step of a number, from 0
    // on, looks around, in pixels of the blurred picture. The result lies in `into`, or in a picture of the pool.
    std::shared_ptr<Texture> Blurred(const Texture& source, int width, int height, float tapOffset,
                                     const std::function<float(int)>& spread, std::shared_ptr<Texture> into = nullptr);
    float Spread() const { return std::ldexp(m_blurSize, -(m_downsample + 1)); }
    static int Halved(int size, int times) { return std::max(size >> times, 1); }

    std::shared_ptr<Material> m_blurMaterial;
};

// The race's camera sees the far country out of focus, so that truck and road
// stand out. A hidden camera draws the country small and blurs it, and the race's
// own takes that for its sky, so that no pixel is painted twice.
class BlurVorla : public BlurSettings {
public:
    bool m_render = true;
    Ref<Object> m_focusTransform;      // sharp up to there,
    float m_focusDistance = 0;         // or, without one, up to so many metres
    float m_focusFadeOutDistance = 5;  // m until all is blurred
    bool m_renderSeparatePass = true;  // else one camera draws all, and the picture is blurred by its depth
    bool m_noBlending = true;          // the blurred picture lies behind all else, or is mixed in by depth
    LayerSet m_blurAlwaysMask{0};      // that only the hidden camera draws
    LayerSet m_blurSometimesMask{0};   // that both draw
    bool m_blurEverything = false;

    bool m_useBokeh = true;
    float m_bokehStartSize = 0, m_bokehEndSize = 50;           // pixels of a picture 640 high, seen at 40 degrees
    float m_bokehEndDistanceOffset = 50, m_bokehZOffset = 20;  // m
    std::shared_ptr<Material> m_bokehMaterial;

    int m_rtWidth = 960, m_rtHeight = 640;  // what the hidden camera draws into
    FIELDS_AFTER(BlurSettings, m_render, m_focusTransform, m_focusDistance, m_focusFadeOutDistance,
                 m_renderSeparatePass, m_noBlending, m_blurAlwaysMask, m_blurSometimesMask, m_blurEverything,
                 m_useBokeh, m_bokehStartSize, m_bokehEndSize, m_bokehEndDistanceOffset, m_bokehZOffset,
                 m_bokehMaterial, m_rtWidth, m_rtHeight)

    void AddBokehController(BokehController& controller);
    void SetValues(BlurVorlaSeparatePass& separatePass) const;
    void SetValues(BlurVorlaOnRenderImage& onRenderImage) const;

    static constexpr int k_lateOrder = 3000;  // after the race's camera
    void OnWake() override;
    void OnEnable() override;
    void OnLateFrame() override;
    void OnDisable() override;

private:
    void SetFocus() const;
    Camera& DrawCountryApart();  // both give the camera that m_render switches
    Camera& DrawAllAtOnce();
    void AimAtCountry(Camera& apart);
    struct Country {          // a picture of it
        Mat4 view{1};         // from the world to its pixels
        double time = -1000;  // s
    };
    bool IsStillRight(const Country& country, double seconds, float pixels) const;  // no older, no further off
    void ShowAll();  // with the race's camera, as without a blur
    void UseImageEffect(bool isUsed);
    void SetCommonValues(BlurSettings& pass) const;
    void PlaceBokeh();

    Ref<Camera> m_thisCam, m_separateCamera;
    LayerSet m_defaultCullingMaskState;
    std::shared_ptr<Texture> m_rtBlur, m_rtBlurred;
    std::shared_ptr<Material> m_countryAsSky;
    Country m_asked, m_shown;  // of the hidden camera, and behind the race
    int m_framesSinceAsked = 0;
    Ref<BlurVorlaOnRenderImage> m_onRenderImageScript;
    std::vector<Ref<BokehController>> m_allBokehControllers;
};

// On the hidden camera: blurs what it drew.
class BlurVorlaSeparatePass : public BlurSettings, public CameraHooks {
public:
    float m_tapOffset = 1.5f;
    FIELDS_AFTER(BlurSettings, m_tapOffset)
    std::shared_ptr<Texture> m_renderTexture, m_blurredTexture;
    bool m_isDrawn = false;       // since anybody looked
    bool m_isShownLater = false;  // by a Show, when the processor has blurred it beside some frames

    bool IsBlurring() const { return m_reader.IsStarted(); }
    void Show();

    void OnPostRender() override;

protected:
    bool CheckResources() override;

private:
    float SpreadOf(int step) const;
    void BlurByProcessor(std::vector<Colour32>& picture);
    PixelBlur m_pixelBlur;
    PixelReader m_reader;  // last: when it ends, it waits for the blur
};

// On the race's camera: mixes the blurred picture in by depth.
class BlurVorlaOnRenderImage : public BlurSettings, public CameraHooks {
public:
    bool m_renderSeparatePass = false;  // somebody else blurs
    int m_rtWidth = 960, m_rtHeight = 640;
    FIELDS_AFTER(BlurSettings, m_renderSeparatePass, m_rtWidth, m_rtHeight)

    bool HasEffect() const override { return true; }
    bool OnEffect(const Texture& from, Texture* to) override;
};
