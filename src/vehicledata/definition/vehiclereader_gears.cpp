// Reading the gears, the clutch and the drive to the wheels.
#include <bitset>

#include "foundation/text.h"
#include "foundation/units.h"
#include "vehicledata/definition/vehiclereader.h"

void VehicleDefinition::Reader::ReadDriveline() {
    std::bitset<mostGears> named;  // gears with a setting in this section
    while (file.NextKeyLine()) {
        file.Flags("AllowReverseAndNeutral", car.AllowReverseAndNeutral);
        std::array<double, 2> rpm{car.ClutchEngineRPM[0] * rpmPerRadPerSec,
                                  car.ClutchEngineRPM[1] * rpmPerRadPerSec};
        if (file.Numbers("ClutchEngineRPM", rpm))
            car.ClutchEngineRPM = {rpm[0] * radPerSecPerRpm, rpm[1] * radPerSecPerRpm};
        file.Numbers("ClutchEngageRate", car.ClutchEngageRate);
        file.Numbers("AIClutchEngageRate", car.AIClutchEngageRate);
        file.Positive().Numbers("ClutchInertia", car.ClutchInertia);
        file.Numbers("ClutchTorque", car.ClutchTorque);
        file.Numbers("ClutchWear", car.ClutchWear);
        file.Numbers("ClutchFriction", car.ClutchFriction);
        file.Numbers("BaulkTorque", car.BaulkTorque);
        file.Flags("AllowManualOverride", car.AllowManualOverride);
        file.Flags("SemiAutomatic", car.SemiAutomatic);
        file.Numbers("UpshiftDelay", car.UpshiftDelay);
        file.Numbers("UpshiftClutchTime", car.UpshiftClutchTime);
        file.Numbers("UpshiftLiftThrottle", car.UpshiftLiftThrottle);
        file.Numbers("DownshiftDelay", car.DownshiftDelay);
        file.Numbers("DownshiftClutchTime", car.DownshiftClutchTime);
        file.Numbers("DownshiftBlipThrottle", car.DownshiftBlipThrottle);
        file.Numbers("DiffPumpTorque", car.DiffPumpTorque);
        file.Numbers("Pump4WDEffect", car.Pump4WDEffect);
        file.Numbers("Power4WDEffect", car.Power4WDEffect);
        file.Numbers("Coast4WDEffect", car.Coast4WDEffect);
        file.Numbers("Preload4WDEffect", car.Preload4WDEffect);
        if (std::string drive; file.Quoted("WheelDrive", drive)) {
            constexpr const char* words[] = {"REAR", "FOUR", "FRONT"};
            const auto word = std::find_if(std::begin(words), std::end(words),
                                           [&](const char* w) { return TextEqualNoCase(drive, w); });
            if (word != std::end(words))
                car.WheelDrive = int(word - std::begin(words));
            else
                file.Report("WheelDrive is REAR, FOUR or FRONT, not \"%s\"", drive.c_str());
        }
        if (std::string found = FindNamedFile(file, "GearFile", ".INI"); !found.empty()) {
            car.gearFile = found;
            if (mode != references) {
                setup.LoadGearFile(found);
                LabelGears();
            }
        }
        if (bool allowed = false; file.Flags("AllowFinalDriveChanges", allowed))
            setup.general[GarageSetup::FinalDrive].locked = !allowed;
        if (bool allowed = false; file.Flags("AllowGearingChanges", allowed))
            for (int k = GarageSetup::Reverse; k <= GarageSetup::Gear9; ++k)
                setup.general[size_t(k)].locked = !allowed;
        if (file.Ints("ForwardGears", car.ForwardGears) &&
            (car.ForwardGears < 1 || car.ForwardGears > mostGears)) {
            file.Report("A car has 1 to %d forward gears", mostGears);
            car.ForwardGears = std::min(car.ForwardGears, mostGears);
        }
        if (mode == references) continue;  // without the gear file there are no ratios to choose from
        for (int g = 0; g < mostGears; ++g) {
            const std::string name = "Gear" + std::to_string(g + 1);
            if (TextEqualNoCase(file.Key(), name + "Setting")) named.set(size_t(g));
            setup.general[size_t(GarageSetup::Gear1 + g)].Read(file, name);
        }
        Adjustables({{GarageSetup::FinalDrive, "FinalDrive"},
                     {GarageSetup::Reverse, "Reverse"},
                     {GarageSetup::RatioSet, "RatioSet"},
                     {GarageSetup::DiffPump, "DiffPump"},
                     {GarageSetup::DiffPower, "DiffPower"},
                     {GarageSetup::DiffCoast, "DiffCoast"},
                     {GarageSetup::DiffPreload, "DiffPreload"},
                     {GarageSetup::RearSplit, "RearSplit"}});
    }
    if (mode == vehicleFile)
        for (int k = GarageSetup::FinalDrive; k <= GarageSetup::Gear9; ++k)
            setup.general[size_t(k)].defaultChoice = setup.general[size_t(k)].chosen;
    for (int g = 0; g < mostGears; ++g)
        setup.general[size_t(GarageSetup::Gear1 + g)].present = g < car.ForwardGears;
    // Only a whole gearbox is spread: an upgrade may name just the gears that it changes.
    const size_t count = named.count();
    if (named == std::bitset<mostGears>((1u << count) - 1)) SpreadGears(int(count));
}

// Every choice of a gear carries its tooth counts.
void VehicleDefinition::Reader::LabelGears() {
    const GearTable& table = setup.gearTable;
    for (int k = GarageSetup::FinalDrive; k <= GarageSetup::Gear9; ++k) {
        GarageParameter& parameter = setup.general[size_t(k)];
        parameter.specials.resize(size_t(parameter.choices));
        for (int i = 0; i < parameter.choices; ++i) {
            const bool finalDrive = k == GarageSetup::FinalDrive;
            const GearPair pair = finalDrive ? table.GetFinalDrive(i) : table.GetGear(i);
            std::string text = FormatText("%d,%d", pair.driving, pair.driven);
            if (finalDrive) text += FormatText(",%d,%d", table.bevel.driving, table.bevel.driven);
            parameter.specials[size_t(i)].SetText(SpecialChoice::valuePart, text);
        }
    }
}
