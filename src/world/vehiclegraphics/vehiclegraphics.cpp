// The life of a vehicle's graphics: loading its model, finding its pieces by their names, letting it go.
#include "world/vehiclegraphics/vehiclegraphics.h"

#include <bit>

#include "collision/objects/looseobjects.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "render/engine.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/tempnetvehicle.h"
#include "world/vehiclegraphics/vehiclefittings.h"
#include "world/vehiclegraphics/vehiclegenfile.h"
#include "world/vehiclegraphics/vehicleskins.h"
#include "world/vidman.h"
#include "world/weather/weather.h"

namespace {

constexpr const char* tyreNames[] = {"LFTIRE", "RFTIRE", "LRTIRE", "RRTIRE"};
constexpr const char* spindleNames[] = {"LFSPINDLE", "RFSPINDLE", "LRSPINDLE", "RRSPINDLE"};
constexpr const char* wiperNames[] = {"WIPER", "WIPERLEFT", "WIPERFIGHT", "WIPERREAR"};

void SetTextureDetail(int32_t level) {
    constexpr int32_t fullDetail = 3;
    SetTextureReduction(fullDetail - level);
}

int32_t ChooseTextureDetail(int32_t controlMode) {
    const PlayerFile& profile = *playerFile;
    if (controlMode == localPhysics)
        return profile.playerTextureOverride >= 0 ? profile.playerTextureOverride : profile.playerDetail;
    return profile.opponentTextureOverride >= 0 ? profile.opponentTextureOverride : profile.opponentDetail;
}

void LoadModel(VehicleGraphics& graphics, std::string_view sceneFile) {
    VehicleSlot& slot = *graphics.slot;
    const VehicleEntry* const entry = GetVehicleEntry(slot.vehicleIndex);
    if (entry)
        graphics.fittings->info.ReadWithUpgrades(
            entry->cockpitFile.empty() ? entry->file : entry->cockpitFile, entry->upgrades, *slot.upgrades);
    SetTextureDetail(ChooseTextureDetail(graphics.controlMode));
    std::optional<MissingFiles> missing;
    if (entry) missing.emplace(entry->graphicsFile);
    if (vidMan->trackScene->LoadSceneFile(sceneFile, Scene::keepUnprepared) != 0)
        TRACE(
            1, "Unable to read %s: %s",
            (entry ? entry->graphicsFile + " of the vehicle " + entry->file : std::string(sceneFile)).c_str(),
            GetEngineError().text.c_str());
    if (missing && !missing->files.empty()) {
        ReportMissingFiles(*entry, entry->graphicsFile, *missing);
        constexpr size_t mostLines = 3;  // a whole field may lack the same
        if (vehicleFaultLines.size() < mostLines)
            vehicleFaultLines.push_back(FormatText(
                "%s lacks %s%s: see trace.txt", std::string(GetPathFileName(entry->file)).c_str(),
                missing->files.front().name.c_str(), missing->files.size() > 1 ? " and more" : ""));
    }
    missing.reset();
    NameVehicleMaterials(slot.index);
    if (!netComm->IsServer()) ApplyVehicleSkins(slot);
    steward->pitBoxes.numbersStale = true;
}

Instance* TakeStandIn(const std::string& name) {
    Instance* standIn = TakeTempNetVehicle();
    if (!standIn) standIn = LoadTempNetVehicle();
    if (!standIn) return BuildPlaceholderVehicle(name);
    standIn->SetVisibility(1, 1, true);
    standIn->name = name;
    return standIn;
}

int32_t ComputeCollisionChecksum(const Instance& body) {
    uint32_t sum = 0;
    for (const auto& mesh : body.meshes)
        if (mesh->flags & Mesh::collisionTarget)
            for (const MeshVertex& vertex : mesh->vertices)
                for (int axis = 0; axis < 3; ++axis)
                    sum = (std::rotl(sum, 5) ^ std::bit_cast<uint32_t>(vertex.position[axis])) * 0x9E3779B1u;
    return int32_t(sum);
}

// All names are looked up here, once, so that no frame has to.
class ModelSurvey {
  public:
    ModelSurvey(VehicleGraphics& result, Instance& model)
        : graphics(result), fittings(*result.fittings), info(fittings.info), body(model) {}

    void Run() {
        body.Show();
        graphics.body.Capture(&body);
        graphics.bodyBounds = Measure(body);
        graphics.checksum = ComputeCollisionChecksum(body);
        for (size_t i = 0; i < graphics.wheels.size(); ++i) FindWheel(i);
        FindLooseParts();
        FindCockpit();
        FindDriver();
        FindAccessories();
        fittings.lights.Find(*body.scene, body);
        MeasureModel();
    }

  private:
    Instance* Find(std::string_view name) const { return body.scene->FindInstance(name, &body); }

    static MeshBounds Measure(const Instance& instance) {
        const MeshBounds bounds = ComputeMeshBounds(instance);
        return bounds.IsEmpty() ? MeshBounds{{}, {}} : bounds;
    }

    void FindWheel(size_t i) {
        constexpr float markShare = 0.3675f;  // of the tyre's width
        WheelGraphics& wheel = graphics.wheels[i];
        Instance *tyre = Find(tyreNames[i]), *spindle = Find(spindleNames[i]);
        RecentreWheel(tyre, spindle, info.wheelOffsets[i]);
        wheel.tyre.Capture(tyre);
        wheel.spindle.Capture(spindle);
        if (!spindle) wheel.spindle.SetPose(wheel.tyre.position, wheel.tyre.orientation);
        FindGlowMeshes(wheel);
        wheel.tyrePosition = wheel.tyre.position;
        wheel.tyreBounds = {{}, {}};
        if (!tyre) return;
        wheel.tyreBounds = Measure(*tyre);
        wheel.markWidth = markShare * (wheel.tyreBounds.maximum.x - wheel.tyreBounds.minimum.x);
        tyre->SetTextureAnimationFrame(0);
    }

    static void FindGlowMeshes(WheelGraphics& wheel) {
        const auto glows = [](const MeshPart& part) {
            return TextEqualNoCase(part.material->name, "DISCGLOW");
        };
        size_t found = 0;
        for (const Instance* instance : {wheel.spindle.instance, wheel.tyre.instance})
            for (size_t n = instance ? instance->meshes.size() : 0;
                 n-- > 0 && found < wheel.glowMeshes.size();) {
                Mesh& mesh = *instance->meshes[n];
                if (std::ranges::none_of(mesh.parts, glows)) continue;
                if (!(mesh.flags & Mesh::deformable)) mesh.SetDeformable(true);  // its colours change
                wheel.glowMeshes[found++] = &mesh;
            }
    }

    void FindLooseParts() {
        graphics.frontWing.Capture(Find("FWING"), true);
        graphics.rearWing.Capture(Find("RWING"), true);
        for (size_t i = 0; i < graphics.debris.size(); ++i)
            graphics.debris[i].Capture(Find(FormatText("DEBRIS%d", int(i))), true);
    }

    void FindCockpit() {
        graphics.visor = Find("VISOR");
        fittings.steeringWheel = Find("WHEEL");
        Instance* cockpit = fittings.cockpit = Find("COCKPIT");
        if (cockpit) {
            fittings.mirrors[0].Find(*cockpit, "LMIRROR_IN");
            fittings.mirrors[1].Find(*cockpit, "CMIRROR_IN");
            fittings.mirrors[2].Find(*cockpit, "RMIRROR_IN");
        }
        for (size_t i = 0; i < fittings.wipers.size(); ++i) {
            fittings.wipers[i].Find(Find(wiperNames[i]), cockpit);
            fittings.wipers[i].rates = info.wiperMeshRates[i];
        }
        fittings.rainGlass[0].Find(cockpit, info, 0);
        fittings.rainGlass[1].Find(&body, info, 1);
    }

    void FindDriver() {
        fittings.helmet.Init(Find("HELMET"), info);
        DriverFigure& driver = fittings.driver;
        driver.instance = Find("BODY");
        if (!driver.instance) {  // only this one can be animated
            driver.instance = Find("DRIVER");
            if (driver.instance) driver.FindAnimations();
        }
        fittings.steeringLock = float(controller->steeringWheelRange.maximum);
        const Animation* steer = driver.animations[DriverFigure::steer];
        if (steer && steer->file->frameCount >= 2 && info.steeringDegreesPerFrame > 0)
            fittings.steeringLock = float(steer->file->frameCount - 1) * info.steeringDegreesPerFrame;
    }

    void FindAccessories() {
        fittings.flaps[0].Init(Find("FRONTFLAP"), info.flaps[0]);
        fittings.flaps[1].Init(Find("REARFLAP"), info.flaps[1]);
        fittings.suspension = Find("SUSPENSION");
        fittings.backfire.instance = Find("BACKFIRE");
        for (const auto& child : body.children) {
            if (ContainsNoCase(child->name, "chain"))
                fittings.chain = {child.get(), std::max(child->GetAnimatedFrameCount(), 1)};
            if (ContainsNoCase(child->name, "heat_fx")) fittings.heatHaze.instance = child.get();
            if (ContainsNoCase(child->name, "AUX") && ContainsNoCase(child->name, "TIRE")) AddAuxTyre(*child);
        }
    }

    void AddAuxTyre(Instance& tyre) {
        constexpr size_t most = 8;
        if (fittings.auxTyres.size() == most) return;
        size_t wheel = 0;
        for (size_t i = 1; i < std::size(tyreNames); ++i)
            if (ContainsNoCase(tyre.name, tyreNames[i])) wheel = i;
        fittings.auxTyres.push_back({&tyre, wheel, tyre.GetPosition() - graphics.wheels[wheel].tyrePosition});
    }

    void MeasureModel() {
        graphics.modelBounds = graphics.bodyBounds;
        for (const WheelGraphics& wheel : graphics.wheels)
            if (wheel.spindle.instance) AddPartToBounds(*wheel.spindle.instance, graphics.modelBounds);
        for (int i = 0; i < Vehicle::partCount; ++i) {
            const VehiclePart& part = graphics.GetPart(i);
            if (part.instance && (part.visible || i < Vehicle::firstBodyPart))
                AddPartToBounds(*part.instance, graphics.modelBounds);
        }
    }

    VehicleGraphics& graphics;
    VehicleGraphics::Fittings& fittings;
    const CockpitInfo& info;
    Instance& body;
};

// Without an eye point the driver would look out from under the floor.
void PlaceCameraPoints(VehicleGraphics& graphics, bool ownModel) {
    const CockpitInfo& info = graphics.fittings->info;
    graphics.flowCentre = info.flowCentre;
    if (ownModel && info.eyePoint != Vec3()) {
        graphics.cameraTarget = info.cameraTarget;
        graphics.tvCameraPosition = info.cameraTarget + info.tvOffset;
        graphics.eyePoint = info.eyePoint;
        return;
    }
    Vec3 overWheels{0, 0.75f, 0};
    for (const WheelGraphics& wheel : graphics.wheels) overWheels += wheel.tyrePosition / 4;
    graphics.cameraTarget = graphics.tvCameraPosition = graphics.eyePoint = overWheels;
}

// For the physics, which fits the vehicle to its model, and for the parts that fly off.
void PublishLayout(VehicleGraphics& graphics) {
    Vehicle::GraphicsLayout layout;
    for (size_t i = 0; i < layout.wheels.size(); ++i) layout.wheels[i] = graphics.wheels[i].tyrePosition;
    const auto& [low, high] = graphics.bodyBounds;
    layout.bodyLeft = high.x, layout.bodyRight = low.x;
    layout.bodyBottom = low.y, layout.bodyTop = high.y;
    layout.bodyFront = low.z, layout.bodyRear = high.z;
    layout.eyePoint = graphics.eyePoint;
    VehiclePartInstances parts;
    for (int i = 0; i < Vehicle::partCount; ++i) parts[size_t(i)] = graphics.GetPart(i).instance;
    graphics.slot->vehicle->graphicsLayout = layout;
    AttachVehiclePartInstances(graphics.slot->index, parts);
}

void PostResetBody(int slot) {
    const float now = float(game->GetSimTime());
    GameEvent event;
    if (!event.Init(Delivery::reliable, EventCategory::vfx, now, VfxEvent::ResetBody, sizeof now, slot))
        return;
    event.Put(0, now);
    PostEventCopy(event);
}

}  // namespace

VehicleGraphics::VehicleGraphics() : fittings(std::make_unique<Fittings>()) {}
VehicleGraphics::~VehicleGraphics() = default;
VehicleGraphics& VehicleGraphics::operator=(VehicleGraphics&&) noexcept = default;

const CockpitInfo& VehicleGraphics::GetCockpitInfo() const { return fittings->info; }
bool VehicleGraphics::IsViewed() const { return slot == dynMan->GetViewedSlot(); }

bool VehicleGraphics::Setup(std::string_view sceneFile) {
    if (body.instance) Release();
    Scene* scene = vidMan->trackScene;
    if (!scene) return false;
    controlMode = slot->vehicle->controlMode;
    const std::string name = FormatText("SLOT%03d", slot->index);
    const bool hasFile = !sceneFile.empty();
    if (hasFile) LoadModel(*this, sceneFile);
    SetTextureDetail(playerFile->textureDetail);
    Instance* model = hasFile ? scene->FindInstance(name) : nullptr;
    const bool ownModel = model != nullptr;
    if (hasFile && !ownModel) TRACE(1, "Could not find instance \"%s\"", name.c_str());
    if (!model) model = TakeStandIn(name);
    if (!model) return false;

    ModelSurvey(*this, *model).Run();
    PlaceCameraPoints(*this, ownModel);
    if (ownModel) {
        if (!netComm->IsServer() && (playerFile->loadOpponentCockpits || slot->IsPlayer()))
            fittings->display.Setup(fittings->info, *model);
        fittings->deformation.Setup(*this);
    }
    wheelsOn = driverShown = true;
    fittings->frameCounter = uint8_t(RunTimeRandom());
    PublishLayout(*this);

    if (playerFile->shadows == 1) scene->AddShadowInstance(*model);
    if (model->flags & Instance::reflected) weather->AddRoadReflector(*model);
    return scene->PrepareInstance(*model, true) || !renderDevice->GetD3DDevice();
}

namespace {
void ResetLooks(VehicleGraphics& graphics) {
    VehicleGraphics::Fittings& fittings = *graphics.fittings;
    fittings.lights.Reset(graphics.headlightOffset);  // the careful driver is early with both
    fittings.backfire.Reset(playerFile->backfireAnimSpeed);
    graphics.wheelsOn = graphics.driverShown = true;
    graphics.SetVehicleViewMode(graphics.viewMode, true);
    if (fittings.lodMultiplier != 1) graphics.SetLodMultiplier(1);
    fittings.switches.rain = graphics.warningLight = false;
    fittings.chainSpeed = fittings.chain.position = fittings.heatHaze.level = 0;
    graphics.fadeDistance = graphics.fadeAmount = 0;
    if (Animation* steer = fittings.driver.animations[DriverFigure::steer]) steer->SetTime(1);
    fittings.display.ResetPeaks();
}
}  // namespace

// Also in a step, when a retired vehicle is pushed into its garage.
void VehicleGraphics::Reset(bool fullReset) {
    headlightOffset = NextRandomUnit() * 0.14f + 0.01f;
    const ControlMode mode = slot->GetControlMode();
    if (fullReset)
        ClearImpacts();
    else if (mode == localPhysics || mode == aiKinematic)
        PostResetBody(slot->index);
    packedState = {};
    packedStateTime = 0;
    game->RunOnMainThread([this] { ResetLooks(*this); });
}

void VehicleGraphics::Release() {
    if (vidMan->trackScene && body.instance) {
        ReattachAllParts();
        AttachVehiclePartInstances(slot->index, {});
        fittings->display.Release();
        if (!ReturnTempNetVehicle(body.instance)) UnloadInstance(body.instance);
    }
    fittings->deformation.Release();
    if (body.instance) slot->vehicle->graphicsLayout = {};
    VehicleSlot* const owner = slot;
    *this = {};
    slot = owner;
}
