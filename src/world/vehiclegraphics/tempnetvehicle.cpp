/*
 * Keeps a pool of placeholder vehicle models, loaded ahead and hidden until one is needed.
 * FillTempNetVehiclePool loads them, TakeTempNetVehicle marks a free one as taken and shows it,
 * and ReturnTempNetVehicle hides it again for the next taker. The pool holds plain pointers to
 * instances in the track's scene, so emptying it unloads nothing.
 */
#include "world/vehiclegraphics/tempnetvehicle.h"

#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "scene/scene.h"
#include "world/vidman.h"

namespace {

struct PooledVehicle {
    Instance* instance;
    bool taken;
};
std::vector<PooledVehicle> pool;

void PutAside(Instance& instance) {
    // The new name keeps the next load from finding this instance when it looks for TEMPNETVEH in
    // the same scene.
    instance.name = "TEMPNETVEHLOADED";
    instance.SetVisibility(0, 0, true);
}

}  // namespace

Instance* LoadTempNetVehicle() {
    const std::string file =
        MakePath(Folder::vehicles,
                 contentSettings.root.GetValue("MultiplayerTempVehicle").value_or("MultiplayerVehicle.SCN"));
    Scene* scene = vidMan->trackScene;
    if (!scene || !MasOpenFile(file) || scene->LoadSceneFile(file, Scene::keepUnprepared) != 0)
        return nullptr;
    Instance* instance = scene->FindInstance("TEMPNETVEH");
    if (!instance) return nullptr;
    instance->flags |= Instance::moveable;
    PutAside(*instance);
    return instance;
}

void FillTempNetVehiclePool(int count) {
    if (count == 0) pool.clear();
    while (int(pool.size()) < count) {
        Instance* instance = LoadTempNetVehicle();
        // Without this return, a model that can't be loaded would keep the loop running for ever.
        if (!instance) return;
        pool.push_back({instance, false});
    }
}

Instance* TakeTempNetVehicle() {
    const auto free = std::ranges::find(pool, false, &PooledVehicle::taken);
    if (free == pool.end()) return nullptr;
    free->taken = true;
    free->instance->SetVisibility(1, 1, true);
    return free->instance;
}

bool ReturnTempNetVehicle(Instance* instance) {
    const auto entry = std::ranges::find(pool, instance, &PooledVehicle::instance);
    if (entry == pool.end()) return false;
    entry->taken = false;
    PutAside(*instance);
    return true;
}
