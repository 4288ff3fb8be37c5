#include "ai/editor/markers.h"

#include <algorithm>
#include <utility>

#include "ai/path/aidatabase.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "scene/scene.h"
#include "world/vidman.h"

namespace {

void Destroy(ParticleSystem*& system) {
    if (!system) return;
    system->SetActiveCount(0);
    vidMan->trackScene->DestroyParticleSystem(std::exchange(system, nullptr));
}

void Place(ParticleSystem* system, int index, const Vec3& position, bool shown) {
    constexpr float size = 1.2f;  // m
    if (!system) return;
    if (!shown) return system->DeactivateParticle(index);
    system->ActivateParticle(index);
    system->SetParticleScale(index, {size, size, size});
    system->SetParticlePosition(index, position);
}

}  // namespace

void WaypointMarkers::CreateMarkerSystem(const char* name, const char* texture, size_t count,
                                         ParticleSystem*& system) {
    constexpr size_t mostMarkers = 0x10000 / 4;  // their corners are numbered in 16 bits
    Destroy(system);
    if (!vidMan->trackScene || count == 0) return;
    if (!folderMounted) folderMounted = MasAddSearchPath(MakePath(Folder::editorModels)) != -1;
    ParticleSystemDesc description;
    description.flags = ParticleSystemDesc::plane | ParticleSystemDesc::faceCamera;
    description.name = name;
    description.count = int32_t(std::min(count, mostMarkers));
    description.materialFlags = Material::blended;
    description.texture = texture;
    system = vidMan->trackScene->CreateParticleSystem(description);
}

void WaypointMarkers::CreateWaypointMarkers() {
    waypointCount = aiDatabase->waypoints.size();
    CreateMarkerSystem("Uwp", "WP1.TGA", waypointCount, unselected);
    CreateMarkerSystem("Swp", "WP2.TGA", waypointCount, selected);
}

void WaypointMarkers::RefreshMarkers(const EditorDisplay& display) {
    if (waypointCount != aiDatabase->waypoints.size()) CreateWaypointMarkers();
    edition = aiDatabase->editCounter;
    for (int i = 0; const Waypoint& waypoint : aiDatabase->waypoints) {
        const bool shown = display.Shows(waypoint);
        Place(unselected, i, waypoint.position, shown && !waypoint.selected);
        Place(selected, i++, waypoint.position, shown && waypoint.selected);
    }
}

bool WaypointMarkers::AreOutdated() const { return edition != aiDatabase->editCounter; }

void WaypointMarkers::ShowRecording(const std::vector<Vec3>& points) {
    constexpr size_t firstCapacity = 5000;
    if (points.empty()) {
        recordingCapacity = 0;
        return Destroy(recorded);
    }
    if (points.size() > recordingCapacity) {
        recordingCapacity = std::max({firstCapacity, 2 * recordingCapacity, points.size()});
        CreateMarkerSystem("Twp", "WP3.TGA", recordingCapacity, recorded);
    }
    for (int i = recorded ? recorded->ActiveCount() : 0; i < std::ssize(points); ++i)
        Place(recorded, i, points[size_t(i)], true);
}

void WaypointMarkers::DestroyMarkers() {
    for (ParticleSystem** system : {&unselected, &selected, &recorded}) Destroy(*system);
    if (folderMounted) MasRemoveSearchPath(MakePath(Folder::editorModels));
    *this = {};
}
