// The life of a vehicle's graphics: loading its model, resetting how it looks, letting it go.
#include "world/vehiclegraphics/vehiclegraphics.h"

#include "collision/objects/looseobjects.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/steward.h"
#include "render/renderdevice.h"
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
        constexpr size_t mostLines = 3;  // enough, since a whole field of cars may lack the same file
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

// Passes the model's layout to the physics, which fits the vehicle to it, and the parts to the loose objects,
// since they may fly off.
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

void ResetLooks(VehicleGraphics& graphics) {
    VehicleGraphics::Fittings& fittings = *graphics.fittings;
    fittings.lights.Reset(graphics.headlightOffset);  // the rain lamp comes on early for a careful driver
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

VehicleGraphics::VehicleGraphics() : fittings(std::make_unique<Fittings>()) {}
VehicleGraphics::~VehicleGraphics() = default;
VehicleGraphics& VehicleGraphics::operator=(VehicleGraphics&&) noexcept = default;

const CockpitInfo& VehicleGraphics::GetCockpitInfo() const { return fittings->info; }
bool VehicleGraphics::IsViewed() const { return slot == dynMan->GetViewedSlot(); }

bool VehicleGraphics::Setup(std::string_view sceneFile) {
    Expect(!physicsThread->IsCurrentThread());
    if (body.instance) Release();
    Scene* scene = vidMan->trackScene;
    if (!scene) return false;
    controlMode = slot->vehicle->controlMode;
    const std::string name = FormatText("SLOT%03d", slot->index);
    const bool hasFile = !sceneFile.empty();
    if (hasFile) LoadModel(*this, sceneFile);
    SetTextureDetail(playerFile->textureDetail);
    Instance* model = hasFile ? scene->FindInstance(name) : nullptr;
    if (model &&
        model->meshes.empty()) {  // no file of its body is there, and nobody would see the wheels alone
        UnloadInstance(model);
        model = nullptr;
    }
    const bool ownModel = model != nullptr;
    if (hasFile && !ownModel) TRACE(1, "Could not find instance \"%s\"", name.c_str());
    if (!model) model = TakeStandIn(name);
    if (!model) return false;

    FindPartsByName(*this, *model);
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

// Also called in a simulation step, when a retired vehicle is pushed into its garage.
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
    Expect(!physicsThread->IsCurrentThread());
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
