// What the pit crew changes of the car at a stop: tyres and their pressure, wings, wedge, track bar,
// radiator.
#include "vehicle/highdetail/highdetailvehicle.h"

void HighDetailVehicle::SetWheelSetupValue(int wheel, int kind, double value) {
    if (kind == GarageSetup::Pressure) At(wheel).SetPressure(value);
    if (kind == GarageSetup::SpringRubber) At(wheel).SetSpringRubber(value);
}

void HighDetailVehicle::SetTireCompound(int wheel, int compound) {
    (wheel < 2 ? frontCompound : rearCompound) = compound;
    SetupTire(wheel);
}

void HighDetailVehicle::SetSetupValue(int kind, double value) {
    switch (kind) {
        case GarageSetup::Wedge:
            return ApplyWedge(value);
        case GarageSetup::LeftFenderFlare:
            return aero.fenders[0].ApplySetting(value);
        case GarageSetup::RightFenderFlare:
            return aero.fenders[1].ApplySetting(value);
        case GarageSetup::RightTrackBar:
            return SetTrackBarHeight(value);
        case GarageSetup::FW:
            return aero.frontWing.ApplySetting(value);
        case GarageSetup::RW:
            return aero.rearWing.ApplySetting(value);
        case GarageSetup::Radiator:
            aero.SetRadiator(value);
            return condition.SetRadiator(value);
        default:
            return;
    }
}

// Wedge changes the length of the rear left spring's pushrod, by what the vehicle file gives for each unit.
void HighDetailVehicle::ApplyWedge(double value) {
    At(2).springRestLength += wedgePushrodRate * (value - wedge);
    wedge = value;
}

void HighDetailVehicle::SetTrackBarHeight(double value) {
    pmModelBar* const bar = model.FindBar("track_bar");
    if (!bar || !rearAxle || !bar->Connects(chassis, rearAxle)) return;
    pmModelBarLink& link = bar->positiveBody == chassis ? *bar->positiveLink : *bar->negativeLink;
    link.localOffset.y = trackBarHeight + value;
    bar->ResetLength();
    bar->UpdateLinks();
}
