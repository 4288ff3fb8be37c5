// Reading how the car is driven and serviced: controls, aids and pit menu.
#include "foundation/units.h"
#include "vehicledata/definition/vehiclereader.h"

void VehicleDefinition::Reader::ReadPitMenu() {
    PitParams& pit = setup.pitParams;
    while (file.NextKeyLine()) {
        file.Flags("StopGo", pit.StopGo);
        file.Flags("Fuel", pit.Fuel);
        file.Flags("AllTires", pit.AllTires);
        file.Flags("FrontRearTires", pit.FrontRearTires);
        file.Flags("LeftRightTires", pit.LeftRightTires);
        file.Flags("IndividualTires", pit.IndividualTires);
        file.Flags("FenderFlare", pit.FenderFlare);
        file.Flags("FrontWing", pit.FrontWing);
        file.Flags("RearWing", pit.RearWing);
        file.Flags("Driver", pit.Driver);
        file.Flags("Wedge", pit.Wedge);
        file.Flags("Radiator", pit.Radiator);
        file.Flags("TrackBar", pit.TrackBar);
        file.Flags("Pressure", pit.Pressure);
        file.Flags("SpringRubber", pit.SpringRubber);
        if (file.Ints("Damage", pit.Damage)) pit.damageEntry = pit.Damage >= 1;
        file.Flags("StopGoSimultaneous", pit.StopGoSimultaneous);
        file.Flags("PressureOnTheFly", pit.PressureOnTheFly);
        file.Flags("DamagedTiresOnly", pit.DamagedTiresOnly);
        file.Ints("CompoundRestrictions", pit.CompoundRestrictions);
        file.Floats("Preparation", pit.Preparation);
        file.Floats("FuelTime", pit.FuelTime);
        file.Floats("TireTime", pit.TireTime);
        file.Floats("FenderFlareTime", pit.FenderFlareTime);
        file.Floats("FrontWingTime", pit.FrontWingTime);
        file.Floats("RearWingTime", pit.RearWingTime);
        file.Floats("DriverTime", pit.DriverTime);
        file.Floats("WedgeTime", pit.WedgeTime);
        file.Floats("RadiatorTime", pit.RadiatorTime);
        file.Floats("TrackBarTime", pit.TrackBarTime);
        file.Floats("PressureTime", pit.PressureTime);
        file.Floats("SpringRubberTime", pit.SpringRubberTime);
        file.Floats("DamageTime", pit.DamageTime);
    }
}

void VehicleDefinition::Reader::ReadAidPenalties() {
    auto& levels = car.aidPenalties.levels;
    constexpr std::pair<AidPenalties::Aid, const char*> twoLevels[] = {
        {AidPenalties::Clutch, "Clutch"},     {AidPenalties::Invulnerable, "Invulnerable"},
        {AidPenalties::Opposite, "Opposite"}, {AidPenalties::SpinRecovery, "SpinRecovery"},
        {AidPenalties::AutoPit, "AutoPit"},   {AidPenalties::AutoLift, "AutoLift"},
        {AidPenalties::AutoBlip, "AutoBlip"}};
    constexpr std::pair<AidPenalties::Aid, const char*> threeLevels[] = {
        {AidPenalties::ABS, "ABS"},
        {AidPenalties::Stability, "Stability"},
        {AidPenalties::Braking, "Braking"}};
    while (file.NextKeyLine()) {
        auto& tc = levels[AidPenalties::TC];
        if (file.Numbers("TC", tc[0], tc[1], tc[3])) tc[2] = (tc[1] + tc[3]) / 2;
        file.Numbers("Autoshift", levels[AidPenalties::Autoshift]);
        file.Numbers("Steering", levels[AidPenalties::Steering]);
        for (const auto& [aid, name] : threeLevels)
            file.Numbers(name, levels[aid][0], levels[aid][1], levels[aid][2]);
        for (const auto& [aid, name] : twoLevels) file.Numbers(name, levels[aid][0], levels[aid][1]);
    }
}

void VehicleDefinition::Reader::ReadControls() {
    while (file.NextKeyLine()) {
        file.Numbers("NominalMaxSteeringTorque", car.NominalMaxSteeringTorque);
        file.Numbers("TurnsLockToLock", car.TurnsLockToLock);
        double speed = car.UpshiftAlgorithm[1] * rpmPerRadPerSec;
        if (file.Numbers("UpshiftAlgorithm", car.UpshiftAlgorithm[0], speed))
            car.UpshiftAlgorithm[1] = speed * radPerSecPerRpm;
        file.Numbers("DownshiftAlgorithm", car.DownshiftAlgorithm);
        file.Numbers("AutoUpshiftGripThresh", car.AutoUpshiftGripThresh);
        file.Numbers("AutoDownshiftGripThresh", car.AutoDownshiftGripThresh);
        file.Numbers("TractionControlGrip", car.TractionControlGrip);
        file.Numbers("TractionControlLevel", car.TractionControlLevel);
        file.Flags("ABS4Wheel", car.ABS4Wheel);
        file.Numbers("ABSGrip", car.ABSGrip);
        file.Numbers("ABSLevel", car.ABSLevel);
        file.Flags("OnboardBrakeBias", car.OnboardBrakeBias);
        file.Numbers("Handfrontbrake4WDRelease", car.Handfrontbrake4WDRelease);
        file.Numbers("Handbrake4WDRelease", car.Handbrake4WDRelease);
        file.Numbers("PitcrewPushForce", car.PitcrewPushForce);
        file.Numbers("MarshalPushForce", car.MarshalPushForce);
        file.Numbers("SeatRangeLongitudinal", car.SeatRangeLongitudinal);
        file.Numbers("SeatRangeVertical", car.SeatRangeVertical);
        Adjustables({{GarageSetup::SteerLock, "SteerLock", radiansPerDegree},
                     {GarageSetup::RearBrake, "RearBrake"},
                     {GarageSetup::BrakePressure, "BrakePressure"},
                     {GarageSetup::HandfrontbrakePress, "HandfrontbrakePress"},
                     {GarageSetup::HandbrakePress, "HandbrakePress"}});
    }
}
