#include "camera/editor/selection.h"

#include "camera/attachedcameramanager.h"
#include "camera/cameramanager.h"
#include "camera/tracksidecameramanager.h"

using oxaCam::oxaBaseCam;

oxaBaseCam* CameraPlace::Find() const {
    const auto in = [this](auto& list) -> oxaBaseCam* {
        return index < list.size() ? &list[index] : nullptr;
    };
    return kind == oxaBaseCam::local   ? in(cameraManager->attached->cameras.further)
           : kind == oxaBaseCam::fixed ? in(cameraManager->trackside->staticCameras)
                                       : in(cameraManager->trackside->trackingCameras);
}

std::vector<ListedCamera> ListEditedCameras() {
    std::vector<ListedCamera> list;
    for (const oxaBaseCam::Kind kind : {oxaBaseCam::local, oxaBaseCam::fixed, oxaBaseCam::tracking})
        for (CameraPlace place{0, kind}; place.index < CameraPlace::mostOfAKind && place.Find();
             ++place.index)
            list.push_back({place, *place.Find(), dynamic_cast<oxaCam::oxaStaticCam*>(place.Find())});
    return list;
}

bool CameraSelection::Toggle(const CameraPlace& place) {
    controlPoints.clear();
    return cameras.erase(place) == 0 && cameras.insert(place).second;
}

std::vector<size_t> CameraSelection::GetIndices(oxaBaseCam::Kind kind) const {
    std::vector<size_t> indices;
    for (const CameraPlace& place : cameras)
        if (place.kind == kind) indices.push_back(place.index);
    return indices;
}

const MovementPath* CameraSelection::GetPath() const {
    const auto* camera = GetFirst<oxaCam::oxaTrackingCam>();
    return cameras.size() == 1 && camera && !camera->path.IsEmpty() ? &camera->path : nullptr;
}
