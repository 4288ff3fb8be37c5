// Parts that come off a vehicle and go back on.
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

// Only the tyre becomes a loose object: the spindle is hidden.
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

void TakePartStates(VehicleGraphics& graphics, const FrameState& state) {
    for (int i = 0; i < Vehicle::partCount; ++i) {
        VehiclePart& part = graphics.GetPart(i);
        const bool isWheel = i < Vehicle::frontWingPart;
        if (state.partStates[size_t(i)] == Vehicle::partOff && part.attached)
            isWheel ? graphics.DetachWheel(i) : graphics.DetachPart(part);
        if (state.partStates[size_t(i)] == Vehicle::partOn && part.IsDetached())
            isWheel ? graphics.AttachWheel(i) : graphics.ReattachPart(part);
    }
}
