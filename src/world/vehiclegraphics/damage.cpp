// Parts that come off a vehicle and go back on, where it has been hit, and the smoke that others are told of.
#include <numbers>

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/steward.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclefittings.h"

VehiclePart& VehicleGraphics::GetPart(int part) {
    if (part == Vehicle::frontWingPart) return frontWing;
    if (part == Vehicle::rearWingPart) return rearWing;
    return part < Vehicle::frontWingPart ? wheels.at(size_t(part)).tyre
                                         : debris.at(size_t(part - Vehicle::firstBodyPart));
}

bool VehicleGraphics::AnyPartDetached() const {
    return frontWing.IsDetached() || rearWing.IsDetached() ||
           std::ranges::any_of(wheels, &VehiclePart::IsDetached, &WheelGraphics::tyre) ||
           std::ranges::any_of(debris, &VehiclePart::IsDetached);
}

void VehicleGraphics::DetachPart(VehiclePart& part) {
    constexpr int32_t highShadows = 3;
    if (!part.attached) return;
    Instance& instance = *part.instance;
    if (instance.parent) instance.parent->RemoveChild(&instance, playerFile->shadows >= highShadows);
    part.attached = false;
    instance.SetVisibility(1, slot->shown || !steward->rules.privateSession, true);
    for (const auto& mesh : instance.meshes) mesh->SetNoCulling(true);  // its inside can be seen now
    instance.Move({0, -FLT_MAX, 0});  // out of sight until it is placed as a loose object
    SetVehicleViewMode(viewMode, true);
}

void VehicleGraphics::ReattachPart(VehiclePart& part) {
    if (!part.IsDetached()) return;
    body.instance->AddChild(part.instance);
    part.attached = true;
    part.Place();
    SetVehicleViewMode(viewMode, true);
}

void VehicleGraphics::ReattachAllParts() {
    for (int part = 0; part < Vehicle::partCount; ++part) ReattachPart(GetPart(part));
    for (WheelGraphics& wheel : wheels) ReattachPart(wheel.spindle);
}

// Only the tyre goes free.
void VehicleGraphics::DetachWheel(int index) {
    WheelGraphics& wheel = wheels.at(size_t(index));
    DetachPart(wheel.tyre);
    SetWheelBlurFrame(index, 0);
    DetachPart(wheel.spindle);
    if (wheel.spindle.instance) wheel.spindle.instance->Hide();
}

void VehicleGraphics::AttachWheel(int index) {
    WheelGraphics& wheel = wheels.at(size_t(index));
    ReattachPart(wheel.tyre);
    ReattachPart(wheel.spindle);
}

void VehicleGraphics::TrackRadiatorCover(std::string_view name) {
    radiatorCover = -1;
    for (size_t i = 0; i < debris.size(); ++i)
        if (debris[i].instance && TextEqualNoCase(debris[i].instance->name, name))
            radiatorCover = Vehicle::firstBodyPart + int(i);
}

void VehicleGraphics::FindDamageChildren(std::string_view whileWhole, std::string_view onceDamaged) {
    fittings->whileWhole = fittings->onceDamaged = nullptr;
    if (!body.instance) return;
    for (const auto& child : body.instance->children) {
        if (TextEqualNoCase(child->name, whileWhole)) fittings->whileWhole = child.get();
        if (TextEqualNoCase(child->name, onceDamaged)) fittings->onceDamaged = child.get();
    }
    SetVehicleViewMode(viewMode, true);
}

int VehicleGraphics::AddImpact(const Vec3& point, const Vec3& impulse) {
    constexpr float heavySquared = 0.1225f;
    const float eighths =
        std::atan2(point.z - originOffset.z, point.x - originOffset.x) * (4 * std::numbers::inv_pi_v<float>);
    const size_t sector = size_t(RoundFloatToInt(eighths) + 10) % impactSectors.size();
    impactSectors[sector] = std::max(impactSectors[sector], impulse.LengthSquared() > heavySquared ? 2 : 1);
    return int(sector);
}

void VehicleGraphics::SoftenImpacts() {
    for (int32_t& sector : impactSectors) sector = std::min(sector, 1);
}

// Bytes 0-3: the wheels, the last one first. Bytes 4 and 5: their brakes, likewise. Byte 6: the exhaust.
const PackedGraphicsState& VehicleGraphics::PackState(const VehicleEffects& current) {
    const auto steps = [](float level, int most) {
        return level > 0 ? int(std::min(level, 1.f) * float(most) + 0.5f) : 0;
    };
    packedState = {};
    for (size_t i = 0; i < current.wheels.size(); ++i) {
        const VehicleEffects::Wheel& wheel = current.wheels[i];
        const size_t place = 3 - i;
        packedState[place] = uint8_t(steps(wheel.squeal, 7) | steps(wheel.skid, 7) << 3 |
                                     std::clamp(wheel.squealSteps / 8, 0, 3) << 6);
        packedState[4 + place / 2] |= uint8_t(steps(wheel.brakeGlow, 15) << place % 2 * 4);
    }
    const auto& [whiteSmoke, blackSmoke, flames] = current.exhaust;
    packedState[6] = uint8_t(steps(whiteSmoke, 3) | steps(blackSmoke, 7) << 2 | steps(flames, 7) << 5);
    return packedState;
}
