// What is drawn of a vehicle: the link between its simulation and the instances of its model in the track's
// scene. Main thread only, unless a comment says otherwise. Whatever a model lacks is left out quietly.
//
// Its life is in vehiclegraphics.cpp, the work of a frame in vehiclegraphics_frame.cpp. Beside that:
//   visibleparts.cpp, modeldetail.cpp, transparencyandshadow.cpp: how much of the model is drawn
//   wheelsandbrakeglow.cpp, tyredeformation.cpp, flapsandchain.cpp, wipers.cpp: what moves on it
//   detachedparts.cpp, impactsectors.cpp, backfireandhaze.cpp: damage, flames and hot air
//   viewpoints.cpp, mirrors.cpp, camera/definitions/trackingcam_aim.cpp: where cameras and mirrors look
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "vehicle/advancedvehiclemodelbase.h"
#include "world/vehiclegraphics/vehiclepart.h"

struct CockpitInfo;
struct FrameState;
class Mesh;
class VehicleSlot;
struct WheelCollisionProfile;

// How much of a vehicle is drawn, by where the camera is.
enum class VehicleViewMode : int32_t { exterior = 0, cockpit = 1, tvCockpit = 2, nothing = 3 };

struct WheelGraphics {
    VehiclePart tyre, spindle;  // placed from the body's origin
    Vec3 tyrePosition;          // as the model has it
    MeshBounds tyreBounds;
    float markWidth = 0.25f;  // m, of its skid marks
    std::array<Mesh*, 2> glowMeshes{};
    float appliedGlow = -1;
    int textureFrame = 0;   // blur step + compound frame
    int compoundFrame = 0;  // the first frame of its compound
};

// Smoke, dust and brake glow as other players and the replay get them.
using PackedGraphicsState = std::array<uint8_t, 16>;

class VehicleGraphics {
  public:
    VehicleGraphics();
    ~VehicleGraphics();
    VehicleGraphics& operator=(VehicleGraphics&&) noexcept;

    VehicleSlot* slot = nullptr;

    // --- life -------------------------------------------------------------------------------------
    // Loads the model from a scene file that `ReadVehicleGenFile` has written; without a file, a placeholder.
    // Fills the vehicle's `graphicsLayout`. False when its meshes could not be prepared.
    [[nodiscard]] bool Setup(std::string_view sceneFile = {});
    void SetTyreProfiles(const std::array<WheelCollisionProfile, 4>& profiles);  // call it before `Setup`
    void Reset(bool fullReset);
    void Release();
    // The names of the radiator's cover and of the damaged parts come from the damage file.
    void TrackRadiatorCover(std::string_view name);
    void FindDamageChildren(std::string_view whileWhole, std::string_view onceDamaged);

    // --- the model --------------------------------------------------------------------------------
    VehiclePart body;        // its pose is in the world
    Vec3 originOffset;       // m from the vehicle's position to the body's origin; set by the vehicle
    Vec3 referencePosition;  // the vehicle's position as it is drawn
    MeshBounds bodyBounds, modelBounds;  // from the body's origin; `modelBounds` includes all parts
    std::array<WheelGraphics, 4> wheels;
    VehiclePart frontWing, rearWing;
    std::array<VehiclePart, 12> debris;
    VehiclePart& GetPart(int part);  // numbered as in `Vehicle::partStates`
    int radiatorCover = -1;          // the number of the part that covers the radiator, -1 for none
    Instance* visor = nullptr;       // the cockpit camera keeps it before the eye
    std::string skinName;            // the body's texture, below the vehicle's folder
    int32_t checksum = 0;            // of the body's collision meshes
    Vec3 flowCentre;                 // of the sphere that smoke flows around
    const CockpitInfo& GetCockpitInfo() const;
    Vec3 ToWorld(const Vec3& point) const { return body.orientation * point + body.position; }
    bool IsViewed() const;

    // --- each frame -------------------------------------------------------------------------------
    // Called under the vehicle's frame-state lock. Takes over the pose and wheels as they will be at that
    // simulation time, the controls, lights and effects, and which parts are off.
    void TakeFrameState(const FrameState& state, double time);
    void Update();  // after `TakeFrameState`, without the lock
    void UpdateFade();
    void UpdateCockpitDisplay();
    void ClearCockpitDisplay();  // once another vehicle is viewed
    void SetVehicleTransform(const Matrix33& orientation, const Vec3& position, const Vec3& angles);
    // Positions of wheels are relative to the vehicle's position, in its axes.
    void SetWheelTransforms(int wheel, const Vec3& position, const Matrix33& tyre, const Matrix33& spindle);
    void SetSimpleWheelPose(int wheel, const Vec3& position, float camber);
    void SetWheelBlurFrame(int wheel, float spin);  // rad/s
    void SetTyreCompound(int wheel, int variant);
    void SetFlapRates(int flap, float opening, float closing);  // 0 front, 1 rear; 1/s
    void SetWiperState(int wiper, int state);                   // 0 off, 1 normal, 2 fast
    void StartBackfire();
    void SetLodMultiplier(float multiplier);

    int32_t controlMode = -1;  // the vehicle's, as the last frame had it
    Vec3 velocity;             // m/s, world
    float steering = 0;        // -1 to 1
    float engineSpeed = 0;     // rad/s
    VehicleEffects effects;
    std::array<float, 2> flapTargets{};  // front, rear: 0 at rest, 1 moved
    bool wheelsOn = false;               // false while the pit crew works with wheels of its own
    bool crewShown = true;               // without a visible crew, the wheels are always drawn
    bool driverShown = false;
    bool warningLight = false;
    float fadeDistance = 0, fadeAmount = 0;  // m from the viewed vehicle; 0 to 1
    float headlightOffset = 0;               // the lower, the earlier this driver switches his headlights on

    // --- views ------------------------------------------------------------------------------------
    void SetVehicleViewMode(VehicleViewMode mode, bool force = false);
    VehicleViewMode viewMode = VehicleViewMode::exterior;
    void SetVehicleShadows();

    // A point in the world from which something looks, and its direction.
    struct EyePoint {
        Vec3 position, angles;
    };
    EyePoint GetDriverEyePoint() const;
    EyePoint GetCameraReference() const;  // for cameras on and around the vehicle
    EyePoint GetTvCockpitPoint() const;
    struct RearviewEye : EyePoint {
        float horizontalFov = 0, verticalFov = 0;  // rad
    };
    RearviewEye GetRearviewEye() const;
    // The point that a trackside camera aims at. The camera's position is given as views have it: negated.
    // The step is in s.
    EyePoint GetTrackingTarget(const Vec3& cameraPosition, float step) const;
    void SetupMirrorPlane(const Vec3& eyeOffset);
    void UpdateCockpitMirrors();                    // after the player's mirror settings have changed
    Vec3 cameraTarget, tvCameraPosition, eyePoint;  // from the body's origin
    // Middles of the edges of what the mirror shows, in the vehicle's axes: left, right, top, bottom.
    std::array<Vec3, 4> mirrorEdges;

    // --- damage -----------------------------------------------------------------------------------
    bool AnyPartDetached() const;
    void DetachPart(VehiclePart& part);
    void ReattachPart(VehiclePart& part);
    void ReattachAllParts();
    void DetachWheel(int wheel);
    void AttachWheel(int wheel);
    // How hard each eighth of the vehicle has been hit, from its nose over its left side: 0 not at all, 1
    // lightly, 2 heavily.
    std::array<int32_t, 8> impactSectors{};
    int AddImpact(const Vec3& point, const Vec3& impulse);  // returns the sector
    void ClearImpacts() { impactSectors = {}; }
    void SoftenImpacts();

    // Packs the effects, stores the result and returns it. For the simulation thread, which passes its own
    // effects.
    const PackedGraphicsState& PackState(const VehicleEffects& current);
    PackedGraphicsState packedState{};
    float packedStateTime = 0;  // s of simulation time

    struct Fittings;  // lights, cockpit, wipers and the like: vehiclefittings.h
    std::unique_ptr<Fittings> fittings;
};
