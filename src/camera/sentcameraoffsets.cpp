#include "camera/sentcameraoffsets.h"

#include <algorithm>
#include <optional>

#include "camera/basecameramanager.h"
#include "camera/cameramanager.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "scene/view.h"
#include "world/vehiclegraphics/vehiclefittings.h"

namespace {

constexpr float unitsPerMetre = 2048;
constexpr int16_t noData = INT16_MIN;  // as the first number: no vehicle, no points

// The cameras whose offsets are sent, in the order of the record.
constexpr VehicleCameras::Place sentCameras[] = {VehicleCameras::cockpit, VehicleCameras::nose,
                                                 VehicleCameras::tvCockpit};

// The five points in the order of the record; none without a vehicle.
std::optional<std::array<Vec3, 5>> GetPoints(const VehicleSlot& slot) {
    const VehicleGraphics* graphics = GetSlotGraphics(&slot);
    const VehicleEntry* vehicle = graphics ? GetVehicleEntry(slot.vehicleIndex) : nullptr;
    if (!vehicle) return std::nullopt;
    const auto offset = [&](size_t i) {
        return graphics->fittings->sentCameraOffsets ? (*graphics->fittings->sentCameraOffsets)[i]
                                                     : vehicle->cameras.named[sentCameras[i]].positionOffset;
    };
    return {{offset(0), graphics->eyePoint, offset(1), offset(2), graphics->tvCameraPosition}};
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
    if (const auto points = GetPoints(slot))
        for (size_t n = 0; const Vec3& point : *points)
            for (const int16_t value : PackVec3ToShorts(point)) PutNumber(record, n++, value);
    return record;
}

void UnpackViewedCameraOffsets(const PackedCameraOffsets& record) {
    if (GetNumber(record, 0) == noData || record[0] >= VehicleSlot::count) return;
    const VehicleSlot& slot = dynMan->slots[record[0]];
    auto points = GetPoints(slot);
    if (!points) return;
    constexpr float unnoticed = 1.0000001e-6f;  // m²: a smaller difference is not worth an update
    bool changed = false;
    for (size_t n = 0; Vec3 & point : *points) {
        Vec3 received;
        for (int axis = 0; axis < 3; ++axis) received[axis] = float(GetNumber(record, n++)) / unitsPerMetre;
        changed |= (received - point).LengthSquared() > unnoticed;
        point = received;
    }
    VehicleGraphics& graphics = *GetSlotGraphics(&slot);
    graphics.fittings->sentCameraOffsets = {(*points)[0], (*points)[2], (*points)[3]};
    graphics.eyePoint = (*points)[1], graphics.tvCameraPosition = (*points)[4];
    if (changed && record[0] == cameraManager->GetAppliedViewedSlot()) cameraManager->ReloadViewedCameras();
}

void ApplySentCameraOffsets(const VehicleGraphics& graphics, VehicleCameras& cameras) {
    if (graphics.fittings->sentCameraOffsets)
        for (size_t i = 0; const Vec3& offset : *graphics.fittings->sentCameraOffsets)
            cameras.named[sentCameras[i++]].positionOffset = offset;
}
