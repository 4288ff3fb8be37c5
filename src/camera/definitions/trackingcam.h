// A camera beside the track that aims at its target, and may travel along a path meanwhile.
#pragma once

#include "camera/definitions/movementpath.h"
#include "camera/definitions/staticcam.h"

namespace oxaCam {

class oxaTrackingCam : public oxaStaticCam {
  public:
    Kind GetKind() const override { return tracking; }

    float trackingRate = 0;  // 1/s; 0: it aims exactly
    Vec3 positionOffset;     // m in the world, from the target to where it aims
    float movementRate = 0;  // m/s; with the chase flag a multiple of the target's speed
    MovementPath path;

    void Write(SmartFile& file, int indentation = 0) const override;
    void Update(const CameraTarget& target) override;
    void Reset() override;
    float GetPathDistance() const { return travel.distance; }

  private:
    void ReadKey(CameraEntryReader& entry) override;
    void MoveAlongPath(const CameraTarget& target);
    void ZoomToDistance(float distance);
    void AimAlong(const Vec3& direction, float step);

    struct Travel {
        bool started = false;
        float distance = 0;   // m along the path
        float direction = 1;  // 1 forwards along the path, -1 backwards
    };
    NotCopied<Travel> travel;
    struct Aim {
        Vec3 shift;  // m, by which the triggers have moved it from the offset that the file gives
    };
    NotCopied<Aim> triggered;
};

}  // namespace oxaCam
