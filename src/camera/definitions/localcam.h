// A camera that rides on a vehicle: it sits on a sphere around a pivot and eases after the vehicle's turns.
#pragma once

#include <vector>

#include "camera/definitions/basecam.h"

namespace oxaCam {

class oxaLocalCam : public oxaBaseCam {
  public:
    Kind GetKind() const override { return local; }

    Vec3 positionOffset;      // m, of the pivot in the vehicle's axes
    Vec3 orientationOffset;   // rad, from the vehicle's orientation
    Vec3 orientationRate;     // 1/s; 0: pitch and yaw stay, roll is level
    float radius = 0;         // m from the pivot
    Vec3 currentOrientation;  // rad, in the sense of a vehicle's angles
    // Both limits have no effect and are only kept for the file. Those of the pitch are negated and in rad.
    std::array<float, 2> radiusLimits{}, pitchLimits{-0.01f, -2.95f};

    void Write(SmartFile& file, int indentation = 0) const override;
    void Update(const CameraTarget& target) override;
    void Reset() override { running.snapPending = true; }

    void AdjustOrientationX(bool increase, bool fast, float time);
    void AdjustOrientationY(bool increase, bool fast, float time);
    void AdjustRadius(bool increase, float time);

  private:
    void ReadKey(CameraEntryReader& entry) override;
    void AdjustOrientation(int axis, bool increase, float angle);
    Vec3 GetWantedOrientation(const Vec3& vehicleAngles) const;
};

}  // namespace oxaCam

// The cameras of one vehicle.
struct VehicleCameras {
    static constexpr size_t mostFurther = 64;
    enum Place : size_t { nose, cockpit, tvCockpit, swingman };
    std::array<oxaCam::oxaLocalCam, 4> named;
    std::vector<oxaCam::oxaLocalCam> further;  // the onboard cameras
    size_t sideViewCount = 0;  // how many cameras at the end of `further` are for three screens

    // The file's cameras "NOSECAM", "COCKPIT", "TVCOCKPIT" and "SWINGMAN" replace the named ones, all others
    // are added to `further`, up to 64 in all. False when there is no such file.
    bool ReadFile(std::string_view fileName);
    void SetFarClip(float distance);
};
