// The files of the cameras on a vehicle: reading them, and keeping what a player has changed in their editor.
#include "camera/attachedcameramanager.h"

#include <algorithm>

#include "camera/sentcameraoffsets.h"
#include "content/career/career.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/folderregistry.h"
#include "foundation/safefile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "platform/system.h"
#include "scene/scene.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

using oxaCam::oxaLocalCam;

namespace {

void ApplyStoredCockpit(const CareerVehicle& stored) {
    constexpr float unset = 5;  // a stored value of 5 or more means "not set"
    PlayerFile& profile = *playerFile;
    const auto take = [](const auto& values, std::initializer_list<PFFloat*> settings) {
        for (size_t i = 0; PFFloat * setting : settings) setting->SetClamped(values[i++]);
    };
    if (std::ranges::max(stored.Seat) < unset)
        take(stored.Seat, {&profile.seatAdjustmentAft, &profile.seatAdjustmentUp});
    if (std::ranges::max(stored.Mirror) < unset)
        take(stored.Mirror, {&profile.mirrorAdjustmentHoriz, &profile.mirrorAdjustmentVert});
    if (std::ranges::min(stored.RearviewSize) > 0)
        take(stored.RearviewSize, {&profile.rearviewWidth, &profile.rearviewHeight});
    take(stored.MirrorPhysical,
         {&profile.mirrorPhysicalX, &profile.mirrorPhysicalY, &profile.mirrorPhysicalZ});
    take(stored.MirrorLeft, {&profile.leftMirrorHoriz, &profile.leftMirrorVert, &profile.leftMirrorSize});
    take(stored.MirrorCenter,
         {&profile.centerMirrorHoriz, &profile.centerMirrorVert, &profile.centerMirrorSize});
    take(stored.MirrorRight, {&profile.rightMirrorHoriz, &profile.rightMirrorVert, &profile.rightMirrorSize});
}

// The file in the profile for a vehicle's edited cameras. Its name is made from the folder and name of the
// vehicle's camera file, since many vehicles have camera files of the same name.
std::string GetSavedCamerasFile(const VehicleEntry& vehicle) {
    const std::string vehicles = MakePath(Folder::vehicles);
    std::string_view name = StripExtension(vehicle.cameraFile);
    if (StartsWithNoCase(name, vehicles)) name.remove_prefix(vehicles.size());
    std::string flat(name);
    std::ranges::replace(flat, '\\', '_');
    return playerFile->GetProfileFolder() + "onboard_" + flat + ".cfg";
}

// Older versions left the folder out of the file's name. Such a file is used until the vehicle's cameras are
// saved again.
std::string FindSavedCameras(const VehicleEntry& vehicle, const std::string& file) {
    const std::string_view shortName = StripExtension(GetPathFileName(vehicle.cameraFile));
    const std::string older = playerFile->GetProfileFolder() + "onboard_" + std::string(shortName) + ".cfg";
    return platform::FileExists(file) || !platform::FileExists(older) ? file : older;
}

// Whether the player saved these cameras after the vehicle's maker last changed theirs: the newer ones count.
bool IsSavedSince(const VehicleEntry& vehicle, const std::string& file) {
    const auto getTime = [](const std::string& path) { return platform::GetFileTimes(path).modification; };
    return getTime(file) >= std::max(getTime(vehicle.cameraFile), getTime(vehicle.archive));
}

}  // namespace

bool AttachedCameraManager::LoadCamFile(std::string_view name) {
    View* mainView = vidMan->trackScene ? vidMan->trackScene->FindView("MAINVIEW") : nullptr;
    if (!mainView) return false;
    view = mainView;
    view->SetEnabled(true);
    if (vidMan->HasSideViews()) sideViews.SetupSideViews(*view);
    return ReadCamFile(name, false);
}

bool AttachedCameraManager::ReadCamFile(std::string_view name, bool append) {
    VehicleCameras read;
    if (!read.ReadFile("default.cam")) read.ReadFile(MakePath(Folder::vehicles, "default.cam"));
    const bool found = read.ReadFile(name);
    if (found && (!append || !read.further.empty())) onboardIndex = 0;
    if (found && append)
        cameras.further.insert(cameras.further.end(), read.further.begin(), read.further.end());
    if (found && !append) cameras = std::move(read);
    CreateBuiltInCameras();
    if (view) cameras.SetFarClip(view->farClip);
    return found;
}

bool AttachedCameraManager::SaveCamFile(std::string_view name) const {
    return WriteSafely(name, [this](SmartFile& file) {
        for (const oxaLocalCam& camera : cameras.named) camera.Write(file);
        for (const oxaLocalCam& camera : cameras.further) camera.Write(file);
    });
}

bool AttachedCameraManager::SaveEditedOnboardCameras() {
    if (onboardEdited) unsavedCameras[editedCamerasFile] = cameras.further;
    std::erase_if(unsavedCameras, [](const auto& unsaved) {
        return WriteSafely(unsaved.first, [&](SmartFile& file) {
            for (const oxaLocalCam& camera : unsaved.second) camera.Write(file);
        });
    });
    onboardEdited = unsavedCameras.contains(editedCamerasFile);
    return unsavedCameras.empty();
}

void AttachedCameraManager::DropUnsavedOnboardCameras() {
    onboardEdited = false;
    unsavedCameras.clear();
}

void AttachedCameraManager::TakeCameras(const VehicleEntry& vehicle) {
    const std::string file = GetSavedCamerasFile(vehicle);
    const std::string before = std::exchange(editedCamerasFile, file);
    if (onboardEdited) unsavedCameras[before] = cameras.further;
    cameras = vehicle.cameras;
    const auto followTrack = [&](oxaLocalCam& camera) {
        // The camera was read before the track, so it lacks the track's shadow settings.
        if (!camera.shadows.own) camera.shadows = trackShadows;
    };
    std::ranges::for_each(cameras.named, followTrack);
    std::ranges::for_each(cameras.further, followTrack);
    auto unsaved = unsavedCameras.extract(file);
    onboardEdited = !unsaved.empty();
    const std::string found = FindSavedCameras(vehicle, file);
    if (VehicleCameras saved; onboardEdited) {
        cameras.further = std::move(unsaved.mapped());
    } else if (IsSavedSince(vehicle, found) && saved.ReadFile(found)) {
        TRACE(2, "The onboard cameras of %s are those of %s", vehicle.cameraFile.c_str(), found.c_str());
        cameras.further = std::move(saved.further);
    }
}

void AttachedCameraManager::LoadVehicleCams(const VehicleEntry& vehicle, const VehicleSlot* slot) {
    // The swingman stays where the player has swung it.
    oxaLocalCam& swingman = cameras.named[VehicleCameras::swingman];
    const float radius = swingman.radius;
    const Vec3 swung = swingman.orientationOffset;
    const bool wasRead = !swingman.name.empty();
    TakeCameras(vehicle);
    if (wasRead) swingman.radius = radius, swingman.orientationOffset = swung;
    if (const VehicleGraphics* graphics = GetSlotGraphics(slot)) ApplySentCameraOffsets(*graphics, cameras);
    onboardIndex = std::min(onboardIndex, std::max<size_t>(cameras.further.size(), 1) - 1);
    ResetCamera();

    if (slot) {
        const auto& limits = slot->seatLimits;
        PFFloat &aft = playerFile->seatAdjustmentAft, &up = playerFile->seatAdjustmentUp;
        aft.minimum = limits.aftMinimum, aft.maximum = limits.aftMaximum;
        up.minimum = limits.upMinimum, up.maximum = limits.upMaximum;
    }
    if (const CareerVehicle* stored = career.FindVehicle(vehicle.file)) ApplyStoredCockpit(*stored);
    if (VehicleGraphics* graphics = GetSlotGraphics(slot)) graphics->UpdateCockpitMirrors();
}
