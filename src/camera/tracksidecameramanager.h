// The track's own cameras. Of the current group, the one shows in whose activation zone the viewed vehicle is
// deepest.
#pragma once

#include <span>

#include "camera/basecameramanager.h"
#include "camera/definitions/trackingcam.h"
#include "camera/tracksideshake.h"

class TracksideCameraManager : public BaseCameraManager {
  public:
    static constexpr size_t mostOfAKind = 512;  // in a file

    std::vector<oxaCam::oxaTrackingCam> trackingCameras;
    std::vector<oxaCam::oxaStaticCam> staticCameras;
    int32_t groupMask = 1;  // the current group: 1, 2, 4 or 8

    bool LoadCamFile(std::string_view name);                      // false without a camera
    [[nodiscard]] bool SaveCamFile(std::string_view name) const;  // with the track's ambient sounds
    void RemoveTrackingCameras(std::span<const size_t> indices);
    void RemoveStaticCameras(std::span<const size_t> indices);

    bool IsEmpty() const { return trackingCameras.empty() && staticCameras.empty(); }
    bool HasGroup(int32_t mask) const;
    bool SetCamera(oxaCam::oxaBaseCam* camera);  // also one that is not its own; false for none
    oxaCam::oxaBaseCam* FindNearestCamera(const Vec3& target);
    oxaCam::oxaBaseCam* NextCamera();  // of the tracking ones; the first after any other

    void Update() override;
    void ResetCamera() override;
    oxaCam::oxaBaseCam* GetActiveCamera() override { return current; }
    oxaCam::oxaBaseCam* FindCamera(std::string_view name) override;

  private:
    void ChooseCamera(const Vec3& target);
    void Shake(float step);
    void PlaceTracksideView(const VehicleGraphics& vehicle);

    oxaCam::oxaBaseCam* current = nullptr;
    CameraShake shake;
    double lastTime = 0;  // s, shown in the last frame
};
