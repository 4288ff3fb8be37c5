#include "camera/editor/markers.h"

#include <utility>

#include "camera/editor/cameraeditor.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "scene/scene.h"
#include "world/vidman.h"

using oxaCam::oxaBaseCam;

void CameraMarkers::Load() {
    constexpr const char* files[count] = {"localCAM.GMT",     "localCAMsel.GMT",  "staticCAM.GMT",
                                          "staticCAMsel.GMT", "trackCAM.GMT",     "trackCAMsel.GMT",
                                          "ctrlpoint.GMT",    "ctrlpointsel.GMT", "activation.GMT",
                                          "activation.GMT",   "activationb.GMT"};
    if (!vidMan->trackScene) return;
    const std::string folder = MakePath(Folder::editorModels);
    const bool mounted = MasAddSearchPath(folder) != -1;
    for (size_t set = 0; set < count; ++set) {
        ParticleSystemDesc description;
        description.flags = ParticleSystemDesc::gmt;
        description.name = FormatText("%s%.2d", std::string(StripExtension(files[set])).c_str(), 0);
        description.count = CameraPlace::mostOfAKind;
        description.range = 1e10f;
        description.gmtFile = files[set];
        // A set without a mesh is left out here: the engine would report the missing mesh as an error.
        if (MasOpenFile(files[set])) systems[set] = vidMan->trackScene->CreateParticleSystem(description);
    }
    if (mounted) MasRemoveSearchPath(folder);
}

void CameraMarkers::Unload() {
    for (ParticleSystem* system : std::exchange(systems, {}))
        if (system) vidMan->trackScene->DestroyParticleSystem(system);
}

void CameraMarkers::Hide() {
    for (ParticleSystem* system : systems)
        if (system) system->SetActiveCount(0);
}

void CameraMarkers::Show(const CameraSelection& selection, int32_t groupMask) {
    Hide();
    for (const ListedCamera& listed : ListEditedCameras()) {
        if (!listed.IsInGroups(groupMask)) continue;
        constexpr Set sets[] = {onboard, fixed, tracking};
        constexpr float inTheWay = 4;  // m: nearer markers are left out: a new camera's would hide the scene
        const bool selected = selection.cameras.contains(listed.place);
        if ((listed.camera.position - GetEditorView()->GetPosition()).Length() > inTheWay)
            Add(sets[listed.place.kind] + selected, listed.camera.position, listed.camera.orientation);
        if (listed.trackside) AddZones(*listed.trackside, selected);
    }
    if (const MovementPath* path = selection.GetPath())
        for (size_t i = 0; const ControlPoint& point : path->GetPoints())
            Add(controlPoint + selection.controlPoints.contains(i++), point.position);
}

void CameraMarkers::AddZones(const oxaCam::oxaStaticCam& camera, bool all) {
    const Set ofCurrent = camera.GetKind() == oxaBaseCam::fixed ? fixedZone : trackingZone;
    for (size_t i = 0; const ActivationZone& zone : camera.zones) {
        const bool current = i++ == camera.current.zone;
        if ((current || all) && !zone.IsOutOfReach())
            Add(current ? ofCurrent : otherZone, zone.location, {}, zone.radius);
    }
}

void CameraMarkers::Add(size_t set, const Vec3& viewPosition, const Vec3& viewAngles, float radius) {
    ParticleSystem* const system = systems[set];
    if (!system) return;
    const int particle = system->ActiveCount();
    system->ActivateParticle(particle);
    system->SetParticlePosition(particle, -viewPosition);
    system->SetParticleAngles(particle, -viewAngles);
    system->SetParticleScale(particle, {radius, 1, radius});
}
