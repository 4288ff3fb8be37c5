#include "camera/presentation/rememberedcamera.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"

using oxaCam::oxaBaseCam;

RememberedCamera::RememberedCamera(const oxaBaseCam* camera) {
    if (!camera) return;
    name = camera->name;
    onVehicle = camera->GetKind() == oxaBaseCam::local;
}

oxaBaseCam* RememberedCamera::Find() const {
    if (name.empty() || !cameraManager->attached) return nullptr;
    if (onVehicle) return cameraManager->attached->FindCamera(name);
    return cameraManager->trackside->FindCamera(name);
}
