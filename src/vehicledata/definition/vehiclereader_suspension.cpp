// Reading the suspension and the four wheel sections.
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "foundation/units.h"
#include "vehicledata/definition/vehiclereader.h"

void SpringDefinition::Read(KeywordFile& file, const std::string& prefix, std::vector<double>& tableEntries) {
    file.Numbers(prefix + "BumpTravel", BumpTravel);
    file.Numbers(prefix + "ReboundTravel", ReboundTravel);
    file.Numbers(prefix + "BumpStopSpring", BumpStopSpring);
    file.Numbers(prefix + "BumpStopRisingSpring", BumpStopRisingSpring);
    file.Numbers(prefix + "BumpStopDamper", BumpStopDamper);
    file.Numbers(prefix + "BumpStopRisingDamper", BumpStopRisingDamper);
    file.Numbers(prefix + "BumpStage2", BumpStage2);
    file.Numbers(prefix + "ReboundStage2", ReboundStage2);
    file.Numbers(prefix + "StiffnessTableParams", StiffnessTableParams);
    if (double entry = 0; file.Plain(prefix + "StiffnessTableEntry", entry)) tableEntries.push_back(entry);
}

void VehicleDefinition::Reader::ReadSuspension() {
    std::vector<double> frontTable, rearTable;
    while (file.NextKeyLine()) {
        if (std::string found = FindNamedFile(file, "PhysicalModelFile", ".PM"); !found.empty())
            car.physicsModelFile = found;
        if (file.Plain("FixInnerSuspHeight", car.FixInnerSuspHeight))
            file.Report(
                "FixInnerSuspHeight used in HDV file. I would suggest using CorrectedInnerSuspHeight instead "
                "which "
                "is immune to CG changes");
        file.Plain("CorrectedInnerSuspHeight", car.CorrectedInnerSuspHeight);
        file.Flags("ApplySlowToFastDampers", setup.ApplySlowToFastDampers);
        file.Flags("LimitFastDampers", setup.LimitFastDampers);
        file.Flags("OldMotionRatio", car.OldMotionRatio);
        file.Flags("AdjustSuspRates", car.AdjustSuspRates);
        file.Flags("AlignWheels", car.AlignWheels);
        file.Flags("CenterWheelsOnBodyX", car.CenterWheelsOnBodyX);
        if (file.Numbers("FrontWheelTrack", car.FrontWheelTrack))
            setup.general[GarageSetup::FrontWheelTrack].ResetTo(car.FrontWheelTrack);
        if (file.Numbers("RearWheelTrack", car.RearWheelTrack))
            setup.general[GarageSetup::RearWheelTrack].ResetTo(car.RearWheelTrack);
        file.Numbers("LeftWheelBase", car.LeftWheelBase);
        file.Numbers("RightWheelBase", car.RightWheelBase);
        if (bool on = false; file.Flags("SpringBasedAntiSway", on)) {
            car.frontAntiSway.springBased = car.rearAntiSway.springBased = on;
            setup.SpringBasedAntiSway = {on, on};
        }
        if (bool on = false; file.Flags("AllowNoAntiSway", on)) {
            car.frontAntiSway.allowNone = car.rearAntiSway.allowNone = on;
            setup.AllowNoAntiSway = {on, on};
        }
        ReadSway(car.frontAntiSway, "Front", 0);
        ReadSway(car.rearAntiSway, "Rear", 1);
        car.front3rd.Read(file, "Front3rd", frontTable);
        car.rear3rd.Read(file, "Rear3rd", rearTable);
        Adjustables({{GarageSetup::FrontWheelTrack, "FrontWheelTrack"},
                     {GarageSetup::RearWheelTrack, "RearWheelTrack"},
                     {GarageSetup::FrontAntiSway, "FrontAntiSway"},
                     {GarageSetup::RearAntiSway, "RearAntiSway"},
                     {GarageSetup::FrontToeIn, "FrontToeIn", radiansPerDegree},
                     {GarageSetup::RearToeIn, "RearToeIn", radiansPerDegree},
                     {GarageSetup::LeftFenderFlare, "LeftFenderFlare"},
                     {GarageSetup::RightFenderFlare, "RightFenderFlare"},
                     {GarageSetup::LeftCaster, "LeftCaster", radiansPerDegree},
                     {GarageSetup::RightCaster, "RightCaster", radiansPerDegree},
                     {GarageSetup::LeftTrackBar, "LeftTrackBar"},
                     {GarageSetup::RightTrackBar, "RightTrackBar"},
                     {GarageSetup::Front3rdPacker, "Front3rdPacker"},
                     {GarageSetup::Front3rdSpring, "Front3rdSpring"},
                     {GarageSetup::Front3rdSlowBump, "Front3rdSlowBump"},
                     {GarageSetup::Front3rdFastBump, "Front3rdFastBump"},
                     {GarageSetup::Front3rdSlowRebound, "Front3rdSlowRebound"},
                     {GarageSetup::Front3rdFastRebound, "Front3rdFastRebound"},
                     {GarageSetup::Rear3rdPacker, "Rear3rdPacker"},
                     {GarageSetup::Rear3rdSpring, "Rear3rdSpring"},
                     {GarageSetup::Rear3rdSlowBump, "Rear3rdSlowBump"},
                     {GarageSetup::Rear3rdFastBump, "Rear3rdFastBump"},
                     {GarageSetup::Rear3rdSlowRebound, "Rear3rdSlowRebound"},
                     {GarageSetup::Rear3rdFastRebound, "Rear3rdFastRebound"}});
    }
    if (!frontTable.empty()) car.front3rd.stiffnessTable = std::move(frontTable);
    if (!rearTable.empty()) car.rear3rd.stiffnessTable = std::move(rearTable);
}

void VehicleDefinition::Reader::ReadSway(AntiSwayDefinition& bar, const std::string& axle, size_t index) {
    if (file.Flags(axle + "AntiSwayParams", bar.springBased, bar.allowNone, bar.onboard)) {
        setup.SpringBasedAntiSway[index] = bar.springBased;
        setup.AllowNoAntiSway[index] = bar.allowNone;
    }
    file.Numbers(axle + "AntiSwayBase", bar.base);
    file.Numbers(axle + "AntiSwayRate", bar.rate);
}

void VehicleDefinition::Reader::ReadWheel(int index) {
    WheelDefinition& wheel = car.wheels[size_t(index)];
    constexpr std::pair<GarageSetup::OfWheel, const char*> adjustables[] = {
        {GarageSetup::Pressure, "Pressure"},
        {GarageSetup::RideHeight, "RideHeight"},
        {GarageSetup::Packer, "Packer"},
        {GarageSetup::Spring, "Spring"},
        {GarageSetup::SpringRubber, "SpringRubber"},
        {GarageSetup::SlowBump, "SlowBump"},
        {GarageSetup::FastBump, "FastBump"},
        {GarageSetup::SlowRebound, "SlowRebound"},
        {GarageSetup::FastRebound, "FastRebound"},
        {GarageSetup::BrakeDisc, "BrakeDisc"},
        {GarageSetup::BrakePad, "BrakePad"}};
    std::vector<double> table;
    int springLine = 0;
    while (file.NextKeyLine()) {
        if (TextEqualNoCase(file.Key(), "SpringRange")) springLine = file.LineNumber();
        wheel.Read(file, "", table);
        file.Numbers("FrictionTorque", wheel.FrictionTorque);
        file.Numbers("BrakeTorque", wheel.BrakeTorque);
        file.Numbers("BrakeTorqueAI", wheel.BrakeTorqueAI);
        file.Numbers("BrakeWearRate", wheel.BrakeWearRate);
        file.Numbers("BrakeFailure", wheel.BrakeFailure);
        if (file.Numbers("BrakeOptimumTemp", wheel.brakeOptimumLow))
            wheel.brakeOptimumHigh = wheel.brakeOptimumLow;
        file.Numbers("BrakeFadeRange", wheel.BrakeFadeRange);
        file.Numbers("BrakeResponseCurve", wheel.brakeCold, wheel.brakeOptimumLow, wheel.brakeOptimumHigh,
                     wheel.brakeHot);
        file.Numbers("BrakeGlow", wheel.BrakeGlow);
        file.Numbers("BrakeDiscInertia", wheel.BrakeDiscInertia);
        file.Numbers("BrakeHeating", wheel.BrakeHeating);
        file.Numbers("BrakeCooling", wheel.BrakeCooling);
        file.Numbers("BrakeDuctCooling", wheel.BrakeDuctCooling);
        file.Positive().Numbers("SpinInertia", wheel.SpinInertia);
        file.Numbers("SpinInertiaAI", wheel.SpinInertiaAI);
        file.Numbers("CGOffsetX", wheel.CGOffsetX);
        file.Numbers("SpringMult", wheel.SpringMult);
        file.Numbers("DamperMult", wheel.DamperMult);
        file.Numbers("PushrodSpindle", wheel.PushrodSpindle);
        file.Numbers("PushrodBody", wheel.PushrodBody);
        auto& parameters = setup.wheels[size_t(index)];
        parameters[GarageSetup::Camber].Read(file, "Camber", radiansPerDegree);
        for (const auto& [k, name] : adjustables) parameters[k].Read(file, name);
    }
    if (!table.empty()) wheel.stiffnessTable = std::move(table);
    if (mode == vehicleFile && springLine > 0) CheckSprings(index, springLine);
}

// Reports springs that are far too soft, as when their range is given in the wrong unit. The player's car
// then stands on its bump stops, but an opponent's sinks below the road and is out.
void VehicleDefinition::Reader::CheckSprings(int wheel, int line) const {
    constexpr double deepest = 0.5;  // m
    const auto third = wheel < 2 ? GarageSetup::Front3rdSpring : GarageSetup::Rear3rdSpring;
    const double stiffest =
        setup.wheels[size_t(wheel)][GarageSetup::Spring].GetMaximum() * car.wheels[size_t(wheel)].SpringMult +
        setup.general[third].GetMaximum() / 2;
    const double sinks = car.Mass / 4 * gravity / stiffest;
    if (stiffest > 0 && sinks > deepest)
        TRACE(1, "On springs of %g N/m the car sinks by %.0f m: is SpringRange given in N/m? (%s, line %d)",
              stiffest, sinks, file.Name().c_str(), line);
}
