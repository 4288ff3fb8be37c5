// A camera beside the track that stands still: where it becomes the active one, and the places at which it
// changes its lens.
#pragma once

#include <cfloat>
#include <optional>
#include <vector>

#include "camera/definitions/basecam.h"

struct ActivationZone {
    // The place of a camera that only scripts choose.
    static constexpr Vec3 outOfReach{FLT_MAX, FLT_MAX, FLT_MAX};

    Vec3 location;     // negated, like a camera's position
    float radius = 0;  // m

    bool IsOutOfReach() const { return !std::isfinite(location.LengthSquared()); }
};

// From the moment the target passes here, lens and aim move to these values.
struct CameraTrigger {
    Vec3 position;  // in the world, not negated
    Vec3 targetOffset;
    FieldOfView targetFov;  // an angle of 0: the lens keeps its own
    float rate = 1;         // degrees and metres a second
};

namespace oxaCam {

class oxaStaticCam : public oxaBaseCam {
  public:
    static constexpr float noZone = FLT_MAX;

    Kind GetKind() const override { return fixed; }

    std::vector<ActivationZone> zones;
    std::vector<CameraTrigger> triggers;
    std::optional<Vec3> listenerPosition;
    int32_t groups = 1;  // a sum of 1, 2, 4 and 8
    struct Selection {
        size_t zone = 0, trigger = 0;  // the zone and the trigger that the editor works on
        std::optional<size_t> activeTrigger;
    };
    NotCopied<Selection> current;

    void Write(SmartFile& file, int indentation = 0) const override;
    void Update(const CameraTarget& target) override;
    void Reset() override { current.activeTrigger.reset(); }
    Vec3 GetPosition() const override { return listenerPosition.value_or(position); }

    // How far the target is outside the nearest zone, as a difference of squares in m²: below 0 inside a
    // zone.
    [[nodiscard]] float GetActivationDistance(const Vec3& target) const;
    void AddActivationLocation(const Vec3& location) { zones.push_back({location, 25}); }
    // The functions from `SetActivationLocation` to `CollapseActivationZone` work on the current zone.
    void SetActivationLocation(const Vec3& location);
    bool DeleteActivationLocation();  // the only zone is never deleted
    void CollapseActivationZone();
    // Zone n, or the current one for -1. When there is no such zone: a record that is no camera's zone.
    ActivationZone& GetActivationZone(int32_t n = -1);

  protected:
    void BeginEntry() override;
    void ReadKey(CameraEntryReader& entry) override;
    void WritePlace(const CameraEntryWriter& entry, const FieldOfView& writtenFov) const;
    void WriteListener(const CameraEntryWriter& entry) const;
    // Finds the active trigger, none before the first is reached, and moves the lens toward its values.
    const CameraTrigger* FollowTriggers(const Vec3& target, float step);

  private:
    ActivationZone zoneBeingRead;
};

}  // namespace oxaCam
