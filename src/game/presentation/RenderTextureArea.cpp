/*
 * Shows a truck on a plinth as a live picture, and makes single pictures of other trucks on the
 * same plinth. ShowVehicle switches on the wanted truck and FocusOn moves the camera to it;
 * RenderOnce borrows truck, camera and light for one picture and then puts the live show back.
 * Trucks and backgrounds are cloned once, kept inactive and found again by name. The background
 * has its own camera and texture, redrawn only when its view changes. Enabling a background turns
 * the stage's sun off, and Hide turns it on again.
 */
#include "game/presentation/RenderTextureArea.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>
#include <utility>

#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Gfx.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/Renderer.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/scene/World.h"
#include "foundation/EventRouter.h"
#include "foundation/ResourceManager.h"
#include "game/presentation/GameCamera.h"
#include "game/presentation/ProjectedShadow.h"
#include "game/presentation/SoundEvents.h"
#include "game/progression/looks/CustomisationManager.h"
#include "game/shell/Game.h"
#include "game/shell/Player.h"
#include "game/track/EnvironmentType.h"
#include "game/vehicle/Truck.h"
#include "game/vehicle/TruckController.h"
#include "game/vehicle/TruckLibrary.h"

COMPONENT(RenderTextureArea)

namespace {

constexpr int k_instantiateOnBoot = 5;  // trucks that stand ready
using Category = CustomisationItem::Category;

std::shared_ptr<Texture> MakeTarget(int width, int height) {
    // At least one pixel each way, as a size may round to 0.
    auto texture = Gfx::Target(std::max(width, 1), std::max(height, 1), TextureFormat::RGBA8, 16);
    if (texture && Gfx::Samples() > 1) texture->SmoothEdges();
    if (texture) texture->SetWrap(TextureWrap::Clamp);
    return texture;
}

// The stage's sun would shine on the plinth, too.
Light* SceneLight() {
    const ProjectedShadow* shadow = Game::ProjectedShadow();
    return shadow ? shadow->Light() : nullptr;
}

Object* Named(const std::vector<Ref<Object>>& objects, std::string_view name) {
    // References whose object is gone are passed over.
    const auto found = std::ranges::find_if(objects, [&](const Ref<Object>& o) { return o && o->Name() == name; });
    return found == objects.end() ? nullptr : found->Get();
}

}  // namespace

void RenderTextureArea::OnWake() {
    // Kept so that Hide can undo the player's turning.
    m_cameraRotation = m_cameraRoot->LocalAngles();
    const auto side = static_cast<float>(Gfx::ScreenHeight());
    // A square picture to begin with, so the camera has a target and lenses before anything is
    // shown.
    LivePicture(Vec2(side), side, Vec2(0));
    m_backgroundRenderTexture = MakeTarget(Gfx::ScreenWidth(), Gfx::ScreenHeight());
    m_cameraBackground->m_target = m_backgroundRenderTexture;
    m_camera->SetEnabled(false);
    m_cameraBackground->SetEnabled(false);
    OffsetVanishingPoint::SetVanishingPoint(*m_cameraBackground, m_cameraBackgroundOffset);

    PreloadTrucks();
    LoadRenderOnceLighting();
    // Without the resource the instance stays empty, and the unlock animation ends without
    // particles.
    if (const Object* particles = ResourceManager::LoadResource<Object>(m_unlockParticles)) {
        m_unlockParticlesInstance =
            Clone(*particles, {.parent = m_plinth.Get(), .position = m_plinth->Position()}).Find<ParticleSystem>();
    }
}

const std::shared_ptr<Texture>& RenderTextureArea::PlayerRenderTexture() {
    // Made when first asked for and then kept; later single pictures draw over it.
    if (!m_playerRenderTexture) m_playerRenderTexture = MakeTarget(Gfx::ScreenHeight(), Gfx::ScreenHeight());
    return m_playerRenderTexture;
}
const std::shared_ptr<Texture>& RenderTextureArea::OpponentRenderTexture() {
    if (!m_opponentRenderTexture) m_opponentRenderTexture = MakeTarget(Gfx::ScreenHeight(), Gfx::ScreenHeight());
    return m_opponentRenderTexture;
}
const std::shared_ptr<Texture>& RenderTextureArea::PrestigeRenderTexture() {
    const int side = Gfx::ScreenHeight() / 2;
    if (!m_prestigeRenderTexture) m_prestigeRenderTexture = MakeTarget(side, side);
    return m_prestigeRenderTexture;
}

// A new size makes a new texture, so callers must use the one returned and not one they kept. The
// square and offset are taken up only along with a new texture. A height of 900 with a square of
// 600 gives m_pictureHeight 1.5.
const std::shared_ptr<Texture>& RenderTextureArea::LivePicture(Vec2 size, float square, Vec2 offset) {
    const int width = static_cast<int>(std::lround(size.x)), height = static_cast<int>(std::lround(size.y));
    if (!m_livePicture || m_livePicture->Width() != width || m_livePicture->Height() != height) {
        m_camera->m_target = m_livePicture = MakeTarget(width, height);
        m_pictureHeight = size.y / square;
        m_pictureOffset = m_cameraBackgroundOffset = offset;
        SetLenses(m_fieldOfView);
    }
    return m_livePicture;
}

bool RenderTextureArea::IsShowing() const { return m_camera->IsEnabled(); }

// --- Trucks

// The player's own and those that he swipes to first.
void RenderTextureArea::PreloadTrucks() {
    const TruckLibrary* library = Game::TruckLibrary();
    if (!library || !Game::Player()) return;
    const auto& trucks = library->Trucks();
    const int count = static_cast<int>(trucks.size());
    const auto load = [&](int index) {
        if (index >= 0 && index < count) LoadTruckForPreview(trucks[static_cast<size_t>(index)]->Name());
    };
    const int own = library->GetTruckID(Game::Player()->TruckName());
    // The right neighbour, or the left one if the player's truck is the last.
    const int next = own < count - 1 ? own + 1 : count - 2;
    load(own);
    load(next);
    const int low = std::min(own, next);
    // Goes down from the pair to the first truck, then on above the pair. Truck 3 of many loads 3,
    // 4, 2, 1, 0; truck 1 loads 1, 2, 0, 3, 4. Indices outside the list still count as a turn, but
    // load nothing.
    for (int loaded = 2, i = low; loaded < k_instantiateOnBoot; ++loaded) {
        i = i > low ? i + 1 : i > 0 ? i - 1 : low + 2;
        load(i);
    }
}

void RenderTextureArea::LoadTruckForPreview(const std::string& name) {
    // A truck already cloned is left as it is, so this may be called freely before each use.
    if (name.empty() || Named(m_vehicleInstances, name)) return;
    const auto* stored = ResourceManager::LoadResource<TruckController>(name + "Truck");
    if (!stored) return;
    const VehiclePlinthSettings* settings = SettingsFor(name);
    const Vec3 offset = settings ? settings->m_defaultOffset : Vec3(0);

    Object& truck = Clone(stored->GetObject(), {.parent = m_plinth.Get(), .position = Vec3(0), .name = name});
    auto& controller = *truck.Find<TruckController>();
    controller.SetInPreviewMode(true);
    // Only x and z of the offset move the truck; FramingFor gives y to the camera instead.
    truck.SetLocalPosition({-offset.x, controller.m_spawnHeight, -offset.z});
    truck.SetLocalRotation(Quat(1, 0, 0, 0));
    truck.SetLocalScale(Vec3(1));
    // Its springs don't give way here, so the wheels are put where they stand at rest.
    for (const TruckController::Axle& axle : controller.m_axles) {
        for (const Ref<Object>& wheel : {axle.m_wheelColliderLeft, axle.m_wheelColliderRight}) {
            const auto* tyre = wheel ? wheel->Find<CircleCollider>() : nullptr;
            if (!tyre) continue;
            const Vec3 at = wheel->LocalPosition();
            // Lifts the wheel until its tyre touches the plinth, but never lowers it. With a spawn
            // height of 1.2 and a radius of 0.5 the lowest place is -0.7, which is 0.5 above the
            // plinth.
            wheel->SetLocalPosition({at.x, std::max(at.y, tyre->Radius() - controller.m_spawnHeight), at.z});
        }
    }
    if (const Object* shadow = ResourceManager::LoadResource<Object>(name + "Shadow")) {
        Clone(*shadow, {.parent = &truck, .position = truck.Position()});
    }
    // The look the player has equipped. EnableVehicle puts the selected one over it.
    if (const Truck* owned = Game::TruckLibrary() ? Game::TruckLibrary()->GetTruck(name) : nullptr) {
        controller.SetMascot(owned->EquippedMascotID());
        controller.SetHubs(owned->EquippedHubID());
        controller.SetPaintJob(owned->Type(), owned->EquippedPaintJobID());
    }
    const auto show = [](const Component& renderer) {
        Object& part = renderer.GetObject();
        const std::string& layer = LayerName(part.Layer());
        // Parts on other layers stay where they are.
        if (layer == "Projected Shadow Caster" || layer == "Antenna Player" || layer == "Wheel Mesh") {
            part.SetLayer(LayerNumber("UI 3D"));
        }
    };
    // Inactive parts are included, since a later choice of looks may switch them on.
    for (const auto* renderer : truck.FindAllInChildren<MeshRenderer>(Inactive::Include)) show(*renderer);
    for (const auto* renderer : truck.FindAllInChildren<SkinnedMeshRenderer>(Inactive::Include)) show(*renderer);

    m_vehicleInstances.push_back(&truck);
    truck.SetActive(false);
}

// Leaves one truck active, or none and a null controller if the name can't be loaded. The order
// matters: all go off first, and the chosen one goes on only when it is fully dressed.
void RenderTextureArea::EnableVehicle(const Selection& vehicle) {
    for (const Ref<Object>& truck : m_vehicleInstances) truck->SetActive(false);
    m_vehicleTruckController = nullptr;
    LoadTruckForPreview(vehicle.vehicleName);
    Object* truck = Named(m_vehicleInstances, vehicle.vehicleName);
    if (!truck) return;
    m_vehicleTruckController = truck->Find<TruckController>();
    m_vehicleTruckController->SetPrestigeLevel(vehicle.prestigeLevel);
    m_vehicleTruckController->SetPaintJob(vehicle.vehicleName, vehicle.paintJob.empty() ? "Default" : vehicle.paintJob);
    m_vehicleTruckController->SetMascot(vehicle.mascot);
    m_vehicleTruckController->SetHubs(vehicle.hub);
    truck->SetActive(true);
}

void RenderTextureArea::RunCallback() {
    const auto callback = m_callback;  // it may take itself back
    if (callback) callback();
}

void RenderTextureArea::ShowVehicle(int index) {
    const TruckLibrary* library = Game::TruckLibrary();
    if (!library || index < 0 || index >= static_cast<int>(library->Trucks().size())) {
        // Whoever waits for the callback gets it even when there is nothing to show.
        return RunCallback();
    }
    ShowVehicle(library->Trucks()[static_cast<size_t>(index)]->Name(), 0, "", "", "", false, RenderTarget::Player);
}

void RenderTextureArea::ShowVehicle(const std::string& vehicleName, int prestigeLevel, const std::string& paintJob,
                                    const std::string& mascot, const std::string& hub, bool once, RenderTarget target) {
    const Selection wanted{vehicleName, prestigeLevel, paintJob, mascot, hub};
    if (once) return RenderOnce(wanted, target);
    // The same truck in the same looks: no camera move, and the player's turning is kept.
    if (wanted == m_live) return RunCallback();
    // A truck without settings of its own keeps those of the one before.
    if (const VehiclePlinthSettings* settings = SettingsFor(vehicleName)) m_currentSettings = settings;
    EnableVehicle(wanted);
    m_camera->SetEnabled(true);
    m_cameraBackground->SetEnabled(true);
    // Compared before m_live is overwritten, or it would never differ.
    const bool switchedVehicle = vehicleName != m_live.vehicleName;
    m_live = wanted;
    FocusOn(Category::PaintJobs, false, switchedVehicle, false);
}

// Draws one picture at once, in the middle of a live show or without one. Whatever EnableVehicle,
// FocusOn and SetLenses change is saved first and put back at the end.
void RenderTextureArea::RenderOnce(const Selection& vehicle, RenderTarget target) {
    Light* sceneLight = SceneLight();
    const bool wasLit = sceneLight && sceneLight->IsEnabled();
    const bool wasFirstFocus = m_firstFocus, wasZoomedIn = m_zoomedIn;
    const VehiclePlinthSettings* const settings = m_currentSettings;
    const Vec3 rootAt = m_cameraRoot->LocalPosition();
    const Quat rootTurn = m_cameraRoot->LocalRotation();
    // The angle comes from m_fieldOfView, as m_camera's own is already widened for the picture's
    // height.
    const float fov = m_fieldOfView, distance = m_camera->GetObject().LocalPosition().z;
    // The single pictures are square and centred, so the live picture's height and offset must not
    // count.
    const float pictureHeight = std::exchange(m_pictureHeight, 1.0f);
    const Vec2 pictureOffset = std::exchange(m_pictureOffset, Vec2(0));

    if (const VehiclePlinthSettings* own = SettingsFor(vehicle.vehicleName)) m_currentSettings = own;
    EnableVehicle(vehicle);
    if (sceneLight) sceneLight->SetEnabled(false);
    for (const Ref<Object>& background : m_backgroundInstances) background->SetActive(false);
    if (m_renderOnceLighting) m_renderOnceLighting->SetActive(true);
    m_camera->m_target = target == RenderTarget::Prestige   ? PrestigeRenderTexture()
                         : target == RenderTarget::Opponent ? OpponentRenderTexture()
                                                            : PlayerRenderTexture();
    // Instant, so the camera is in place before the picture is drawn below.
    FocusOn(Category::PaintJobs, true, false, false);
    // Without the plinth there is room for a larger truck.
    constexpr float k_zoom = 0.76f;  // the tank just fits
    Object* turntable = m_plinth->FindInTree("Turntable");
    if (turntable) turntable->SetActive(false);
    // A narrower angle enlarges the truck: 40 degrees become 30.4.
    SetLenses(m_fieldOfView * k_zoom);
    m_camera->Render();
    if (turntable) turntable->SetActive(true);

    // Back to the live show, as the player had turned it.
    if (m_renderOnceLighting) m_renderOnceLighting->SetActive(false);
    m_currentSettings = settings;
    // Height, offset and target go back before PositionCamera, which sets the lenses by them.
    m_pictureHeight = pictureHeight;
    m_pictureOffset = pictureOffset;
    m_camera->m_target = m_livePicture;
    PositionCamera(rootAt, rootTurn, fov, distance);
    // After PositionCamera, which clears this flag.
    m_firstFocus = wasFirstFocus;
    m_zoomedIn = wasZoomedIn;
    EnableVehicle(m_live);
    // EnableVehicle dressed the truck as m_live says; the manager then shows its own selection
    // again.
    if (m_vehicleTruckController && Game::CustomisationManager()) Game::CustomisationManager()->ShowSelectedItems();
    // The name outlived the picture because the backgrounds were only deactivated, not hidden
    // through HideBackgrounds.
    if (!m_environmentType.empty()) EnableBackground(m_environmentType);
    // Last, as EnableBackground turns the sun off.
    if (sceneLight) sceneLight->SetEnabled(wasLit);
}

void RenderTextureArea::TriggerTruckUnlockAnim(const Truck& unlockedTruck) {
    // The animation belongs to the truck on show, so any other unlock is passed over.
    if (unlockedTruck.Name() != m_live.vehicleName) return;
    FocusOn(Category::PaintJobs, false, false, true);
    EventRouter::Global().RouteEvent(AudioEventCode::GiftTruck);
}

void RenderTextureArea::Hide() {
    m_camera->SetEnabled(false);
    m_cameraBackground->SetEnabled(false);
    m_cameraRoot->SetLocalAngles(m_cameraRotation);
    for (const Ref<Object>& truck : m_vehicleInstances) truck->SetActive(false);
    m_vehicleTruckController = nullptr;
    // Forgotten, so that showing the same truck again isn't taken for a repeat and skipped.
    m_live = {};
    HideBackgrounds();
    if (Light* light = SceneLight()) light->SetEnabled(true);
    // The next truck is then framed at once instead of by a camera move.
    m_firstFocus = true;
}

// --- Scenery and light

Object* RenderTextureArea::AddLighting(const std::string& name, Object& parent, Vec3 at) {
    const Object* stored = ResourceManager::LoadResource<Object>(name);
    if (!stored) return nullptr;
    Object& lighting = Clone(*stored, {.parent = &parent, .position = at});
    DestroyNow(lighting.FindInChildren<ProjectedShadow>(Inactive::Include));  // that one is the stage's
    return &lighting;
}

void RenderTextureArea::LoadRenderOnceLighting() {
    // The inactive parent keeps the lighting dark until RenderOnce switches it on.
    m_renderOnceLighting = &Object::Create("TropicalLighting", {.parent = m_plinth.Get(), .isActive = false});
    AddLighting("TropicalLighting", *m_renderOnceLighting, m_plinth->Position());
}

void RenderTextureArea::ShowBackground(const std::string& environmentType) { EnableBackground(environmentType); }

void RenderTextureArea::OnLateFrame() {
    if (!IsShowing()) return;
    const Object& eye = m_cameraBackground->GetObject();
    const View view{eye.Position(), eye.Rotation(), m_cameraBackground->m_fieldOfView, m_environmentType};
    // The texture keeps its last picture, so the background camera rests while place, rotation,
    // angle and scenery stay the same.
    m_cameraBackground->SetEnabled(view != m_drawnView);
    // Noted only while drawing is on; otherwise a view that was never drawn would count as done.
    if (GetWorld().Service<Graphics>().m_isOn) m_drawnView = view;
}

void RenderTextureArea::HideBackgrounds() {
    for (const Ref<Object>& background : m_backgroundInstances) background->SetActive(false);
    m_environmentType.clear();
}

void RenderTextureArea::EnableBackground(const std::string& environmentType) {
    // A copy, because RenderOnce passes m_environmentType itself, which HideBackgrounds clears.
    const std::string wanted = environmentType;
    HideBackgrounds();
    if (Object* background = Named(m_backgroundInstances, wanted)) {
        background->SetActive(true);
        m_environmentType = wanted;
    } else {
        LoadBackground(wanted, true);
    }
    if (Light* light = SceneLight()) light->SetEnabled(false);
}

void RenderTextureArea::LoadBackground(const std::string& environmentType, bool setActive) {
    if (environmentType.empty()) return;
    m_environmentType = environmentType;
    std::string environment = environmentType;
    const Object* stored = nullptr;
    // The name itself first, then its two fallbacks. The one that is found also names the lighting
    // below.
    for (const std::string& candidate : {environmentType, Game::GetFallbackPath(environmentType, false),
                                         Game::GetFallbackPath(environmentType, true)}) {
        environment = candidate;
        stored = ResourceManager::LoadResource<Object>(candidate + "BackgroundUI");
        if (stored) break;
    }
    // If none is found an empty object takes its place, so the next request finds that and doesn't
    // search again.
    Object& background = stored ? Clone(*stored, {.parent = m_plinth.Get(), .position = m_plinth->Position()})
                                : Object::Create(environmentType, {.parent = m_plinth.Get()});
    // Named after what was asked for, not after the fallback, as EnableBackground looks it up by
    // that name.
    background.SetName(environmentType);
    m_backgroundInstances.push_back(&background);
    // As a child of the background, its light goes on and off with it.
    AddLighting(environment + "Lighting", background, background.Position());
    background.SetActive(setActive);
}

// --- The camera

const RenderTextureArea::VehiclePlinthSettings* RenderTextureArea::SettingsFor(std::string_view vehicleName) const {
    const VehiclePlinthSettings* found = nullptr;
    for (const VehiclePlinthSettings& settings : m_plinthSettings) {
        // No early end: if a name occurs twice, the later entry counts. The pointer returned leads
        // into m_plinthSettings and holds only while that list stays unchanged.
        if (settings.m_vehicleName == vehicleName) found = &settings;
    }
    return found;
}

RenderTextureArea::Framing RenderTextureArea::FramingFor(Category category) const {
    static const VehiclePlinthSettings k_usual;
    const VehiclePlinthSettings& s = m_currentSettings ? *m_currentSettings : k_usual;
    switch (category) {
        case Category::Mascots: return {s.m_mascotOffset, s.m_mascotRotation, s.m_mascotFOV, s.m_mascotDistance};
        case Category::Hubs: return {s.m_hubsOffset, s.m_hubsRotation, s.m_hubsFOV, s.m_hubsDistance};
        // Only the height; x and z are already in the truck's own place on the plinth.
        default: return {{0, s.m_defaultOffset.y, 0}, s.m_defaultRotation, s.m_defaultFOV, s.m_defaultDistance};
    }
}

void RenderTextureArea::FocusOn(Category category, bool instant, bool switchedVehicle, bool unlockAnim) {
    m_zoomedIn = category == Category::Mascots || category == Category::Hubs;
    const Framing to = FramingFor(category);
    // The first framing after Hide jumps, as does an instant one. An unlock is animated in either
    // case.
    if ((!instant && !m_firstFocus) || unlockAnim)
        StartRoutine(AnimateCamera(to, switchedVehicle, unlockAnim));
    else
        PositionCamera(to.offset, FromEuler(to.rotation), to.fov, to.distance);
}

void RenderTextureArea::PositionCamera(const Vec3& offset, const Quat& rotation, float fov, float distance) {
    m_cameraRoot->SetLocalPosition(offset);
    m_cameraRoot->SetLocalRotation(rotation);
    const Vec3 at = m_camera->GetObject().LocalPosition();
    SetLenses(fov);
    // Both cameras get the same place, so truck and background keep matching.
    for (const Ref<Camera>& camera : {m_camera, m_cameraBackground})
        camera->GetObject().SetLocalPosition({at.x, at.y, distance});
    m_firstFocus = false;
}

void RenderTextureArea::SetLenses(float fov) {
    m_fieldOfView = m_cameraBackground->m_fieldOfView = fov;
    // The angle is meant for the square; a taller picture sees more above and below while the
    // truck keeps its size. At 60 degrees and a height of 1.5, tan 30 * 1.5 = 0.866, which gives
    // about 81.8 degrees.
    m_camera->m_fieldOfView = 2 * glm::degrees(std::atan(std::tan(glm::radians(fov) / 2) * m_pictureHeight));
    // The reset comes before the vanishing points, which it would otherwise wipe out.
    for (const Ref<Camera>& camera : {m_camera, m_cameraBackground}) camera->ResetProjection();
    OffsetVanishingPoint::SetVanishingPoint(*m_camera, m_pictureOffset);
    OffsetVanishingPoint::SetVanishingPoint(*m_cameraBackground, m_cameraBackgroundOffset);
}

void RenderTextureArea::Drag(float degrees) {
    // Multiplied on the right, so the turn goes about the root's own upright axis, however it is
    // tilted.
    m_cameraRoot->SetLocalRotation(m_cameraRoot->LocalRotation() * FromEuler({0, degrees, 0}));
    if (m_zoomedIn) ResetCamera();
}

Routine RenderTextureArea::AnimateCamera(Framing to, bool switchedVehicle, bool unlockAnim) {
    Object& root = *m_cameraRoot;
    if (switchedVehicle) {
        const Quat swing = FromEuler({0, m_switchVehicleOffset, 0});
        const Vec3 centre = m_plinth->Position();
        // Swings the camera round the plinth first, so that a new truck comes into view with a
        // turn even if its framing equals the last one's.
        root.SetPose(centre + swing * (root.Position() - centre), swing * root.Rotation());
    }
    Framing from = to;
    from.fov = m_fieldOfView;
    // An unlock starts half as far away again and moves in.
    from.distance = m_camera->GetObject().LocalPosition().z * (unlockAnim ? 1.5f : 1);
    if (!unlockAnim) from.offset = root.LocalPosition();
    const Quat end = FromEuler(to.rotation);
    // Five degrees short of half a turn, so that it is clear which way round is the shorter.
    const Quat start = unlockAnim ? FromEuler(to.rotation + Vec3(0, 175, 0)) : root.LocalRotation();
    const Curve& turning = unlockAnim ? m_cameraAnimationCurveUnlock : m_cameraAnimationCurve;
    const Curve& moving = unlockAnim ? m_cameraAnimationCurveUnlock : m_cameraAnimationCurvePos;

    for (float elapsed = 0; elapsed < m_cameraAnimationTime;) {
        // Real time, so the move doesn't depend on the speed of the game's clock.
        elapsed += static_cast<float>(GetWorld().Time().realDelta);
        const float part = elapsed / m_cameraAnimationTime;
        // The last step may run past the end, and a curve may overshoot; the clamp keeps the
        // camera between start and end.
        const float a = std::clamp(turning.At(part), 0.0f, 1.0f), b = std::clamp(moving.At(part), 0.0f, 1.0f);
        // A quaternion and its negative are the same rotation. Taking the one nearer to the start
        // makes the blend go the shorter way.
        const Quat near = glm::dot(start, end) < 0 ? -end : end;
        // Height and place follow the second curve, all else the first. The blended quaternion is
        // shorter than 1, so it needs normalising.
        PositionCamera(glm::mix(from.offset, to.offset, b), glm::normalize(start * (1 - a) + near * a),
                       glm::mix(from.fov, to.fov, a), glm::mix(from.distance, to.distance, a));
        co_await FrameEnd();
    }
    if (!unlockAnim || !m_unlockParticlesInstance) co_return;
    ParticleSystem& particles = *m_unlockParticlesInstance;
    particles.Stop();
    // Clears away what an earlier unlock left, so that the burst starts afresh once the camera has
    // arrived.
    particles.Clear();
    particles.GetObject().SetLocalPosition(to.offset + Vec3(0, 0.2f, 0));
    particles.Play();
}
