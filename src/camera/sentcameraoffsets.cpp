#include "camera/sentcameraoffsets.h"

#include <algorithm>
#include <optional>

#include "camera/basecameramanager.h"
#include "camera/cameramanager.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "scene/view.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr float unitsPerMetre = 2048;
constexpr int16_t noData = INT16_MIN;  // in place of the first number

// In the order of the record; none without a vehicle.
std::optional<std::array<Vec3*, 5>> FindPoints(const VehicleSlot& slot) {
    VehicleGraphics* graphics = GetSlotGraphics(&slot);
    VehicleCameras* cameras = graphics ? GetVehicleCameras(slot.vehicleIndex) : nullptr;
    if (!cameras) return std::nullopt;
    const auto offset = [cameras](VehicleCameras::Place place) {
        return &cameras->named[place].positionOffset;
    };
    return {{offset(VehicleCameras::cockpit), &graphics->eyePoint, offset(VehicleCameras::nose),
             offset(VehicleCameras::tvCockpit), &graphics->tvCameraPosition}};
}

void PutNumber(PackedCameraOffsets& record, size_t n, int16_t value) {
    record[1 + 2 * n] = uint8_t(value), record[2 + 2 * n] = uint8_t(value >> 8);
}

int16_t GetNumber(const PackedCameraOffsets& record, size_t n) {
    return int16_t(record[1 + 2 * n] | record[2 + 2 * n] << 8);
}

}  // namespace

std::array<int16_t, 3> PackVec3ToShorts(const Vec3& point) {
    const auto pack = [](float value) {
        return int16_t(RoundFloatToInt(std::clamp<float>(value * unitsPerMetre, -INT16_MAX, INT16_MAX)));
    };
    return {pack(point.x), pack(point.y), pack(point.z)};
}

PackedCameraOffsets PackViewedCameraOffsets(const VehicleSlot& slot) {
    PackedCameraOffsets record{uint8_t(slot.index)};
    PutNumber(record, 0, noData);
    if (const auto points = FindPoints(slot))
        for (size_t n = 0; const Vec3* point : *points)
            for (const int16_t value : PackVec3ToShorts(*point)) PutNumber(record, n++, value);
    return record;
}

void UnpackViewedCameraOffsets(const PackedCameraOffsets& record) {
    if (GetNumber(record, 0) == noData || record[0] >= VehicleSlot::count) return;
    const auto points = FindPoints(dynMan->slots[record[0]]);
    if (!points) return;
    constexpr float unnoticed = 1.0000001e-6f;  // m²
    bool changed = false;
    for (size_t n = 0; Vec3 * point : *points) {
        Vec3 received;
        for (int axis = 0; axis < 3; ++axis) received[axis] = float(GetNumber(record, n++)) / unitsPerMetre;
        changed |= (received - *point).LengthSquared() > unnoticed;
        *point = received;
    }
    if (changed && record[0] == cameraManager->GetAppliedViewedSlot()) cameraManager->ReloadViewedCameras();
}
