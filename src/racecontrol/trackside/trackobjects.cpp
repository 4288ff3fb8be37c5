#include "racecontrol/trackside/trackobjects.h"

#include "scene/animation.h"
#include "scene/scene.h"
#include "world/vidman.h"

Instance* FindTrackObject(std::string_view name) {
    return vidMan->trackScene ? vidMan->trackScene->FindInstance(name) : nullptr;
}

Vec3 GetPlaceOfObject(Instance& object) {
    object.UpdateTransform(nullptr);  // perhaps no frame has been drawn yet, which would have placed it
    return object.meshes.empty() ? object.GetPosition() : object.GetMeshWorldCenter(0);
}

void SwitchAnimation(Animation* from, Animation* to) {
    if (from) from->Stop();
    if (!to) return;
    to->Rewind();
    to->Start();
}
