/*
 * Keeps the far country out of focus behind a sharp race. Once a frame, OnLateFrame places the
 * bokeh discs, sets the focus range for the shaders and picks one of two ways. Apart, a hidden
 * camera draws the country into m_rtBlur, its pass blurs that into m_rtBlurred, and the race's
 * camera takes the result for its sky. At once, the race's camera draws everything and an image
 * effect blurs a copy and mixes it in by depth. Settings flow from BlurVorla to the helpers in use
 * each frame, so values set on those directly don't last.
 */
#include "game/presentation/BlurVorla.h"

#include <glm/geometric.hpp>
#include <utility>

#include "engine/render/Gfx.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "engine/scene/World.h"
#include "game/presentation/BokehController.h"

COMPONENT(BlurVorla)
COMPONENT(BlurVorlaSeparatePass)
COMPONENT(BlurVorlaOnRenderImage)

namespace {

void SetBlurKeywords(bool isUsed) {
    Globals::SetKeyword("USING_BLUR", isUsed);
    Globals::SetKeyword("NOT_USING_BLUR", !isUsed);
}

}  // namespace

// --- BlurSettings

bool BlurSettings::CheckResources() {
    if (!m_blurMaterial) {
        m_blurMaterial = CheckShaderAndCreateMaterial(Shader::Find("Hidden/FastBlurVorla"), nullptr);
    }
    return static_cast<bool>(m_blurMaterial);
}

std::shared_ptr<Texture> BlurSettings::Blurred(const Texture& source, int width, int height, float tapOffset,
                                               const std::function<float(int)>& spread, std::shared_ptr<Texture> into) {
    constexpr int k_shrink = 0, k_blurUpwards = 1, k_blurSideways = 2;
    const int weaker = m_blurType == BlurType::SgxGauss ? 2 : 0;
    // With a width of 960 and m_downsample 1, the intermediate picture is 480 wide and the small
    // one 240.
    const int smallWidth = Halved(width, m_downsample + 1), smallHeight = Halved(height, m_downsample + 1);
    std::shared_ptr<Texture> picture;
    // Each draw reads the last picture and then gives it back to the pool. The source is read by
    // the first draw only and isn't released, as it belongs to the caller.
    const auto draw = [&](std::shared_ptr<Texture> to, int pass) {
        Gfx::Blit(picture ? *picture : source, to.get(), m_blurMaterial.get(), pass);
        if (picture) Gfx::Release(picture);
        picture = std::move(to);
    };
    m_blurMaterial->SetFloat("_TapOffset", tapOffset);
    if (m_intermediateDownsample && m_downsample > 0) {
        draw(Gfx::Temp(Halved(width, m_downsample), Halved(height, m_downsample)), k_shrink);
    }
    draw(Gfx::Temp(smallWidth, smallHeight), k_shrink);
    const int steps = std::max(m_blurIterations, 1);
    for (int i = 0; i < steps; ++i) {
        m_blurMaterial->SetVector("_Parameter", {spread(i), -spread(i), 0, 0});
        draw(Gfx::Temp(smallWidth, smallHeight), k_blurUpwards + weaker);
        // Only the very last pass may write to `into`, since whatever the earlier ones drew is
        // released after use.
        const bool isLast = i + 1 == steps;
        draw(isLast && into ? into : Gfx::Temp(smallWidth, smallHeight), k_blurSideways + weaker);
    }
    // Without `into` the caller has to release this, as OnEffect does.
    return picture;
}

// --- BlurVorla

void BlurVorla::OnWake() {
    m_thisCam = Find<Camera>();
    if (!m_thisCam) {
        SetEnabled(false);
        return;
    }
    // Kept because the layers of the race's camera change while the country is drawn apart;
    // ShowAll puts them back.
    m_defaultCullingMaskState = m_thisCam->m_layers;
    // These overwrite what the fields held. At quality level 0 one step is left and 960 by 640
    // becomes 480 by 320, before the first target is made.
    m_intermediateDownsample = true;
    m_blurIterations = 2;
    if (Gfx::QualityLevel() == 0) {
        m_blurIterations = 1;
        m_rtWidth /= 2;
        m_rtHeight /= 2;
    }
}

void BlurVorla::OnEnable() { SetBlurKeywords(true); }

void BlurVorla::OnLateFrame() {
    PlaceBokeh();
    SetFocus();
    Camera& camera = m_renderSeparatePass ? DrawCountryApart() : DrawAllAtOnce();
    // Only now, because DrawCountryApart looks at whether the hidden camera was left on by the
    // last frame.
    camera.SetEnabled(m_render);
    UseImageEffect(!m_renderSeparatePass || !m_noBlending);
}

void BlurVorla::SetFocus() const {
    float focus = m_focusDistance;
    // A transform's focus is its distance along this object's z axis, or 0 when it lies behind.
    if (m_focusTransform) focus = std::max(GetObject().PointToLocal(m_focusTransform->Position()).z, 0.0f);
    Globals::Set("_BlurStart", std::max(focus, m_thisCam->m_near));
    Globals::Set("_BlurEnd", std::min(focus + m_focusFadeOutDistance, m_thisCam->m_far));
}

Camera& BlurVorla::DrawCountryApart() {
    if (!m_separateCamera) {
        Object& object = Object::Create("BlurSeparatePassCamera");
        m_separateCamera = &object.AddDisabled<Camera>();
        object.Add<BlurVorlaSeparatePass>();
        // An empty Country is dated 1000 s before zero, so no old picture counts as usable and the
        // first one is waited for.
        m_shown = {};
    }
    if (!m_rtBlur) m_rtBlur = Gfx::Target(m_rtWidth, m_rtHeight);
    if (!m_rtBlurred) {
        const int width = Halved(m_rtWidth, m_downsample + 1), height = Halved(m_rtHeight, m_downsample + 1);
        // A plain texture, not a target, tells the pass that the processor has to blur. Its size
        // must match what BlurByProcessor leaves over: 240 by 160 from 960 by 640 with
        // m_downsample 1.
        m_rtBlurred = Gfx::IsSoftware() ? std::make_shared<Texture>(width, height) : Gfx::Target(width, height);
        m_rtBlurred->SetFilter(TextureFilter::Bilinear);
        m_rtBlurred->SetWrap(TextureWrap::Clamp);
    }

    Camera& apart = *m_separateCamera;
    auto& pass = *apart.Find<BlurVorlaSeparatePass>();
    SetValues(pass);
    // Without a graphics card a picture is worth keeping for some frames: blurred as it is, nobody sees that it
    // only moves as a whole. And nobody waits for the next one, which is drawn and blurred meanwhile.
    const bool mayBeOld = Gfx::IsSoftware() && m_noBlending;
    const auto mayWait = [&] { return mayBeOld && IsStillRight(m_shown, 0.2, 18); };
    // Takes over a drawn picture at the second look, or at once if no blur is running or the shown
    // one is too far off. This must come before AimAtCountry, which overwrites m_asked, the view
    // this picture belongs to.
    if (pass.m_isDrawn && (++m_framesSinceAsked == 2 || !pass.IsBlurring() || !mayWait())) {
        pass.Show();
        pass.m_isDrawn = false;
        m_shown = m_asked;
    }
    // Stricter than mayWait: a new picture is asked for after 0.1 s or 6 pixels, while the old one
    // may stand up to 0.2 s or 18. A camera that was off has to draw first.
    apart.m_isResting = apart.IsEnabled() && mayBeOld &&
                        (pass.IsBlurring() || IsStillRight(m_shown, 0.1, 6));  // boats rock, clouds drift
    if (!apart.m_isResting) {
        AimAtCountry(apart);
        m_framesSinceAsked = 0;
        pass.m_isShownLater = mayWait();
    }
    const bool isOld = apart.m_isResting || pass.m_isShownLater;
    Globals::Set("_FinalBlurView", isOld ? m_shown.view : m_asked.view);

    // Say the default mask is 7, always is 4 and sometimes is 2: the race's camera draws 3 and the
    // hidden one 6.
    m_thisCam->m_layers = {m_blurEverything ? 0 : m_defaultCullingMaskState.mask & ~m_blurAlwaysMask.mask};
    if (!m_countryAsSky) m_countryAsSky = CheckShaderAndCreateMaterial(Shader::Find("Hidden/FarCountry"), nullptr);
    m_thisCam->m_sky = m_countryAsSky;
    m_thisCam->m_clear = m_noBlending ? CameraClear::Sky : CameraClear::Colour;
    Globals::Set("_FinalBlur", m_rtBlurred);
    return apart;
}

bool BlurVorla::IsStillRight(const Country& country, double seconds, float pixels) const {
    if (GetWorld().Time().real - country.time > seconds) return false;
    const Vec2 corner(m_thisCam->PixelWidth(), m_thisCam->PixelHeight());
    // The screen's corner, 450 m out, lies at 1, 1 in the present view. If the old view has it at
    // 0.99 across, on a screen 960 wide, it is off by 0.01 / 2 * 960 = 4.8 pixels.
    const Vec4 seen = country.view * Vec4(m_thisCam->ScreenToWorld({corner, 450}), 1);
    return glm::length((Vec2(seen) / seen.w - 1.0f) / 2.0f * corner) < pixels;
}

void BlurVorla::AimAtCountry(Camera& apart) {
    const Vec4 part = apart.m_viewport;
    // Comes first, so that the lines below can replace what must differ. The sky is cleared
    // because the race's camera may already carry the blurred picture there, which would then be
    // drawn into itself.
    apart.CopySettings(*m_thisCam);
    apart.m_viewport = part;
    apart.m_clear = CameraClear::Sky;
    apart.m_sky = nullptr;
    apart.m_layers =
        m_blurEverything ? m_defaultCullingMaskState : LayerSet{m_blurAlwaysMask.mask | m_blurSometimesMask.mask};
    apart.m_depth = m_thisCam->m_depth - 0.5f;
    apart.m_aspect = m_thisCam->Aspect();
    apart.m_target = m_rtBlur;
    // Last, since the projection depends on the settings above.
    m_asked = {apart.Projection() * apart.ToCamera(), GetWorld().Time().real};
}

Camera& BlurVorla::DrawAllAtOnce() {
    if (m_separateCamera) DestroyNow(&m_separateCamera->GetObject());
    ShowAll();
    return *m_thisCam;
}

void BlurVorla::ShowAll() {
    m_thisCam->m_layers = m_defaultCullingMaskState;
    m_thisCam->m_clear = CameraClear::Sky;
    m_thisCam->m_sky = nullptr;
}

void BlurVorla::UseImageEffect(bool isUsed) {
    if (!isUsed) {
        if (m_onRenderImageScript) Destroy(m_onRenderImageScript.Get());
        m_onRenderImageScript = nullptr;
        return;
    }
    if (!m_onRenderImageScript) m_onRenderImageScript = &GetObject().Add<BlurVorlaOnRenderImage>();
    SetValues(*m_onRenderImageScript);
}

void BlurVorla::SetCommonValues(BlurSettings& pass) const {
    pass.m_downsample = m_downsample;
    pass.m_blurSize = m_blurEverything ? 2 * m_blurSize : m_blurSize;
    pass.m_blurIterations = m_blurIterations;
    pass.m_blurType = m_blurType;
    pass.m_intermediateDownsample = m_intermediateDownsample;
}

void BlurVorla::SetValues(BlurVorlaSeparatePass& separatePass) const {
    SetCommonValues(separatePass);
    separatePass.m_renderTexture = m_rtBlur;
    separatePass.m_blurredTexture = m_rtBlurred;
}

void BlurVorla::SetValues(BlurVorlaOnRenderImage& onRenderImage) const {
    SetCommonValues(onRenderImage);
    onRenderImage.m_renderSeparatePass = m_renderSeparatePass;
    onRenderImage.m_rtWidth = m_rtWidth;
    onRenderImage.m_rtHeight = m_rtHeight;
}

void BlurVorla::OnDisable() {
    // The camera and its pass go before the textures they use. ShowAll is skipped when OnWake
    // found no camera.
    if (m_separateCamera) DestroyNow(&m_separateCamera->GetObject());
    UseImageEffect(false);
    m_rtBlur.reset();
    m_rtBlurred.reset();
    SetBlurKeywords(false);
    if (m_thisCam) ShowAll();
}

// --- Bokeh

void BlurVorla::AddBokehController(BokehController& controller) { m_allBokehControllers.emplace_back(&controller); }

void BlurVorla::PlaceBokeh() {
    std::erase_if(m_allBokehControllers, [](const Ref<BokehController>& controller) { return !controller; });
    const auto width = static_cast<float>(m_thisCam->PixelWidth()),
               height = static_cast<float>(m_thisCam->PixelHeight());
    const Vec3 eye = GetObject().Position();
    for (const Ref<BokehController>& controller : m_allBokehControllers) {
        const Vec3 place = controller->GetObject().Position(), point = m_thisCam->WorldToScreen(place);
        const float margin = controller->m_endSize / 2;
        const bool isSeen = m_useBokeh && point.z >= 0 && point.x >= -margin && point.x <= width + margin &&
                            point.y >= -margin && point.y <= height + margin;
        controller->BokehObject()->SetActive(isSeen);
        if (!isSeen) continue;

        // With the defaults the ramp is 0 + 5 + 50 = 55 m, so a lamp 27.5 m away gets blur 0.5 and
        // size 25. On a screen 1280 high at 40 degrees, half is 25 * 2 / 2 = 25 pixels.
        const float ramp = m_focusDistance + m_focusFadeOutDistance + m_bokehEndDistanceOffset;
        const float blur = std::clamp((glm::distance(eye, place) - m_focusDistance) / ramp, 0.0f, 1.0f);
        const bool hasOwnSize = controller->m_overrideGlobalValues;
        const float size = std::lerp(hasOwnSize ? controller->m_startSize : m_bokehStartSize,
                                     hasOwnSize ? controller->m_endSize : m_bokehEndSize, blur);
        const float half = size * (height / 640) / (m_thisCam->m_fieldOfView / 40) / 2;
        // Brought nearer than the lamp itself, but kept a tenth beyond the near plane, which would
        // cut it off.
        controller->Draw(*m_thisCam, {point.x, point.y, std::max(point.z - m_bokehZOffset, 1.1f * m_thisCam->m_near)},
                         half);
    }
}

// --- BlurVorlaSeparatePass

bool BlurVorlaSeparatePass::CheckResources() {
    if (!m_renderTexture || !m_blurredTexture) return false;
    return !m_blurredTexture->IsTarget() || BlurSettings::CheckResources();  // or the processor blurs
}

void BlurVorlaSeparatePass::OnPostRender() {
    if (!CheckResources()) return;
    m_isDrawn = true;
    const auto spread = [this](int step) { return SpreadOf(step); };
    if (m_blurredTexture->IsTarget()) {
        Blurred(*m_renderTexture, m_renderTexture->Width(), m_renderTexture->Height(), m_tapOffset, spread,
                m_blurredTexture);
        return;
    }
    // Without a graphics card each step of the shaders would wait until all is drawn that was asked for before.
    m_reader.Start(m_renderTexture, [this](std::vector<Colour32>& picture) { BlurByProcessor(picture); });
    if (!m_isShownLater) Show();
}

void BlurVorlaSeparatePass::Show() {
    if (IsBlurring()) m_blurredTexture->SetPixels(m_reader.Take());
}

float BlurVorlaSeparatePass::SpreadOf(int step) const {
    // Widens step by step: size 3 and m_downsample 1 make Spread 0.75, so two steps look 0.375 and
    // 0.75 pixels around.
    return Spread() * static_cast<float>(step + 1) / static_cast<float>(std::max(m_blurIterations, 1));
}

void BlurVorlaSeparatePass::BlurByProcessor(std::vector<Colour32>& picture) {
    int width = m_renderTexture->Width(), height = m_renderTexture->Height();
    for (int i = 0; i <= m_downsample; ++i) PixelBlur::Halve(picture, width, height);
    for (int i = 0; i < std::max(m_blurIterations, 1); ++i) m_pixelBlur.Blur(picture, width, height, SpreadOf(i));
}

// --- BlurVorlaOnRenderImage

bool BlurVorlaOnRenderImage::OnEffect(const Texture& from, Texture* to) {
    constexpr int k_mixByDepth = 5;
    if (!CheckResources()) return false;
    // When the country is drawn apart, DrawCountryApart has already set _FinalBlur and only the
    // mixing is left. Otherwise the steps spread 0.75 and 1.75 with the defaults.
    if (!m_renderSeparatePass) {
        const auto picture =
            Blurred(from, m_rtWidth, m_rtHeight, 1.5f, [this](int i) { return Spread() + static_cast<float>(i); });
        Globals::Set("_FinalBlur", picture);
        Gfx::Release(picture);  // keeps its picture until the frame's end
    }
    Gfx::Blit(from, to, m_blurMaterial.get(), k_mixByDepth);
    return true;
}
