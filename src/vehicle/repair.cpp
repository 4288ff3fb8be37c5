// Repairs a damaged vehicle, and tells what is still broken.
#include "collision/objects/looseobjects.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"

void Vehicle::ReattachPart(int part) {
    Expect(HoldsSteps());
    if (!IsPartOff(size_t(part))) return;
    partStates[size_t(part)] = partOn;
    RemoveVehiclePart(slot->index, part);
}

void Vehicle::Repair(bool full) {
    Expect(HoldsSteps());
    ReattachPart(frontWingPart);
    ReattachPart(rearWingPart);
    if (damageState == aeroDamage) damageState = undamaged;
    drag = (drag + baseDrag) / 2;
    downforce = fullDownforce;
    ComputePerformanceTables();
    const bool hasModel = controlMode == localPhysics;
    for (int i = 0; i < frontWingPart && full && (hasModel || controlMode == aiKinematic); ++i) {
        if (!IsPartOff(size_t(i))) continue;
        ReattachPart(i);
        model->ReattachPart(i);
        ClearFailureReason(FailureReason::accident);
        // When nothing else is broken, the AI may drive the car on.
        if (std::ranges::all_of(failureTimers, [](float left) { return left >= 0; })) damageState = undamaged;
    }
    model->Repair(full);  // even while the AI drives: the player may take the car back
    VehiclePitState& pit = *slot->pitState;
    // There is nothing more to stop for, unless the crew could mend damage that is left.
    if (HasMechanicalDamage() == 0 || pit.params.Damage < RepairLevel::all)
        pit.RaiseDamageRepair(RepairLevel::none);
}

float Vehicle::GetAeroDamage() const {
    if (controlMode == localPhysics) return float(model->GetRepairableDamage());
    return drag - baseDrag + fullDownforce - downforce;
}

float Vehicle::HasMechanicalDamage() const {
    for (size_t i = 0; i < wheels.size(); ++i)
        if (IsPartOff(i)) return 1;
    return controlMode == localPhysics ? float(model->GetSuspensionDamage())
                                       : failureTimers[brakeFailure] < 0;
}
