// Whether the track's collision mesh that was stored still fits its files, and may be used again.
#include "collision/mesh/collisionmesh.h"
#include "platform/system.h"
#include "scene/scene.h"

namespace {

// Whether a file of that time was written after the other one; false when the other one is missing.
bool IsNewer(int64_t time, const std::string& other) {
    const int64_t otherTime = platform::GetFileTimes(other).modification;
    return otherTime >= 0 && time > otherTime;
}

}  // namespace

bool CollisionMesh::LoadFromCache(Scene& scene, const std::string& cacheFile, const TrackFiles& files) {
    const int64_t time = platform::GetFileTimes(cacheFile).modification;
    if (!IsNewer(time, files.scene) || !IsNewer(time, files.terrain) || !ReadCache(cacheFile)) return false;
    if (sourceChecksum != ComputeSceneCollisionChecksum(scene, nullptr, CollisionBuildKind::Track))
        return false;
    for (CollisionSource& source : sources) {
        source.instance = scene.FindInstance(source.instanceName);
        source.mesh = source.instance ? source.instance->FindMesh(source.meshName) : nullptr;
        source.material = GetMaterialLibrary().FindMaterial(source.materialName);
        if (!source.mesh || (!source.material && !source.materialName.empty())) return false;
    }
    return true;
}
