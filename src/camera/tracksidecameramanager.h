// The track's own cameras. The picture comes from that camera of the current group in whose activation zone
// the viewed vehicle is deepest.
#pragma once

#include <span>

#include "camera/basecameramanager.h"
#include "camera/definitions/trackingcam.h"
#include "camera/tracksideshake.h"

class TracksideCameraManager : public BaseCameraManager {
  public:
    static constexpr size_t mostOfAKind = 512;  // how many cameras of one kind a file may have

    std::vector<oxaCam::oxaTrackingCam> trackingCameras;
    std::vector<oxaCam::oxaStaticCam> staticCameras;
    int32_t groupMask = 1;  // the current group: 1, 2, 4 or 8

    bool LoadCamFile(std::string_view name);                      // false without a camera
    [[nodiscard]] bool SaveCamFile(std::string_view name) const;  // with the track's ambient sounds
    void RemoveTrackingCameras(std::span<const size_t> indices);
    void RemoveStaticCameras(std::span<const size_t> indices);

    bool IsEmpty() const { return trackingCameras.empty() && staticCameras.empty(); }
    bool HasGroup(int32_t mask) const;
    // The camera need not be in the lists; false for a null pointer.
    bool SetCamera(oxaCam::oxaBaseCam* camera);
    oxaCam::oxaBaseCam* FindNearestCamera(const Vec3& target);
    // The next tracking camera, or the next static one when there are no tracking cameras.
    oxaCam::oxaBaseCam* NextCamera();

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
    double lastTime = 0;  // s of the session: what the last frame showed
};
