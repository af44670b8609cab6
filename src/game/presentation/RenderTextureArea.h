#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Curve.h"
#include "engine/base/Maths.h"
#include "engine/scene/Component.h"
#include "game/progression/looks/CustomisationItem.h"

class Camera;
class Light;
class ParticleSystem;
class Texture;
class Truck;
class TruckController;

// The stage of the menus: a plinth far above the track, on which trucks are
// drawn into textures. `Game::RenderTextureArea()` makes it when it is first
// wanted; trucks and scenery are kept from then on, and cost nothing while hidden.
//
// A live show draws the truck into its picture every frame, and the country
// behind it into another whenever it is seen from elsewhere, for nothing moves
// there. A single picture is drawn inside the call, into a texture of its own,
// and leaves the live show as it was.
class RenderTextureArea : public Component {
public:
    MEMBER_ENUM(RenderTarget, Player, Opponent, Prestige)

    struct VehiclePlinthSettings {
        std::string m_vehicleName = "Micro";
        Vec3 m_defaultOffset{0.05f, 2.3f, -6}, m_defaultRotation{0, -45, 0};
        float m_defaultDistance = -7.5f, m_defaultFOV = 60;
        Vec3 m_hubsOffset{0.05f, 1.3f, -6}, m_hubsRotation{0, -30, 0};
        float m_hubsDistance = -7.5f, m_hubsFOV = 45;
        Vec3 m_mascotOffset{0.05f, 3.5f, -6}, m_mascotRotation{0, -30, 0};
        float m_mascotDistance = -7.5f, m_mascotFOV = 45;
        FIELDS(m_vehicleName, m_defaultOffset, m_defaultRotation, m_defaultDistance, m_defaultFOV, m_hubsOffset,
               m_hubsRotation, m_hubsDistance, m_hubsFOV, m_mascotOffset, m_mascotRotation, m_mascotDistance,
               m_mascotFOV)
    };

    Ref<Object> m_plinth;  // must be called "Plinth": trucks below it know that they are on show
    Ref<Camera> m_camera, m_cameraBackground;
    Vec2 m_cameraBackgroundOffset{0};  // parts of the picture by which the truck stands off its middle
    Ref<Object> m_cameraRoot;          // turns and moves to frame the truck
    std::vector<VehiclePlinthSettings> m_plinthSettings;
    std::string m_unlockParticles;
    float m_cameraAnimationTime = 0.7f;  // s of real time
    Curve m_cameraAnimationCurve, m_cameraAnimationCurvePos, m_cameraAnimationCurveUnlock;
    float m_switchVehicleOffset = 10;  // degrees from which the camera swings to another truck
    FIELDS_AFTER(Component, m_plinth, m_camera, m_cameraBackground, m_cameraBackgroundOffset, m_cameraRoot,
                 m_plinthSettings, m_unlockParticles, m_cameraAnimationTime, m_cameraAnimationCurve,
                 m_cameraAnimationCurvePos, m_cameraAnimationCurveUnlock, m_switchVehicleOffset)

    void ShowVehicle(int index);  // as built
    // Looks are asset ids; empty ones are the truck's own. `once`: a single picture into `target`.
    void ShowVehicle(const std::string& vehicleName, int prestigeLevel, const std::string& paintJob,
                     const std::string& mascot, const std::string& hub, bool once, RenderTarget target);
    void FocusOn(CustomisationItem::Category category, bool instant, bool switchedVehicle, bool unlockAnim);
    void ResetCamera() { FocusOn(CustomisationItem::Category::PaintJobs, false, false, false); }
    void Drag(float degrees);
    void TriggerTruckUnlockAnim(const Truck& unlockedTruck);
    void ShowBackground(const std::string& environmentType);
    void Hide();

    const std::function<void()>& Callback() const { return m_callback; }
    void SetCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    // The live show's, of that many pixels. Trucks are framed for a square somewhere in it, whose middle stands
    // `offset` parts of the picture off its own; around that one sees the rest, so close views are cut off nowhere.
    const std::shared_ptr<Texture>& LivePicture(Vec2 size, float square, Vec2 offset);
    TruckController* VehicleTruckController() const { return m_vehicleTruckController.Get(); }
    const std::shared_ptr<Texture>& BackgroundRenderTexture() const { return m_backgroundRenderTexture; }
    // For single pictures, each made when it is first asked for.
    const std::shared_ptr<Texture>& PlayerRenderTexture();
    const std::shared_ptr<Texture>& OpponentRenderTexture();
    const std::shared_ptr<Texture>& PrestigeRenderTexture();
    bool IsShowing() const;

    void OnWake() override;
    void OnLateFrame() override;

private:
    struct View {
        Vec3 position{0};
        Quat rotation{1, 0, 0, 0};
        float fov = 0;
        std::string environmentType;
        bool operator==(const View&) const = default;
    };
    struct Selection {
        std::string vehicleName;
        int prestigeLevel = 0;
        std::string paintJob, mascot, hub;
        bool operator==(const Selection&) const = default;
    };
    struct Framing {
        Vec3 offset{0}, rotation{0};
        float fov = 60, distance = -7.5f;
    };

    void RunCallback();
    void PreloadTrucks();
    void LoadTruckForPreview(const std::string& name);  // unless it stands there already
    void LoadRenderOnceLighting();
    void EnableVehicle(const Selection& vehicle);
    void RenderOnce(const Selection& vehicle, RenderTarget target);
    void EnableBackground(const std::string& environmentType);
    void LoadBackground(const std::string& environmentType, bool setActive);
    void HideBackgrounds();
    const VehiclePlinthSettings* SettingsFor(std::string_view vehicleName) const;
    Framing FramingFor(CustomisationItem::Category category) const;
    void PositionCamera(const Vec3& offset, const Quat& rotation, float fov, float distance);
    void SetLenses(float fov);
    Routine AnimateCamera(Framing to, bool switchedVehicle, bool unlockAnim);
    static Object* AddLighting(const std::string& name, Object& parent, Vec3 at);

    Selection m_live;
    Ref<TruckController> m_vehicleTruckController;
    std::vector<Ref<Object>> m_vehicleInstances, m_backgroundInstances;  // by name
    Vec3 m_cameraRotation{0};
    std::function<void()> m_callback;  // when there was nothing to do
    const VehiclePlinthSettings* m_currentSettings = nullptr;
    std::shared_ptr<Texture> m_livePicture, m_playerRenderTexture, m_opponentRenderTexture, m_backgroundRenderTexture,
        m_prestigeRenderTexture;
    float m_fieldOfView = 60;   // of the square for which trucks are framed
    float m_pictureHeight = 1;  // squares
    Vec2 m_pictureOffset{0};
    std::string m_environmentType;
    View m_drawnView;  // in the background's texture
    Ref<Object> m_renderOnceLighting;
    Ref<ParticleSystem> m_unlockParticlesInstance;
    bool m_zoomedIn = false, m_firstFocus = true;
};
