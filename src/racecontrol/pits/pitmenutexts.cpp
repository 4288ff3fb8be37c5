// The names and values of the pit menu as the player reads them.
#include <cmath>

#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "tyre/tirebrand.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

// Bits of a car's `GarageDisplayFlags`.
constexpr uint32_t rearWingByNumber = 0x1, grilleTape = 0x2, flipUps = 0x80;
constexpr int frontDeviceShift = 3, rearDeviceShift = 5;

// The selected value and, in brackets, how far it is from the one that the vehicle has.
template <class Value>
std::string FormatChange(const PitMenuEntry& entry, int decimals, Value getValue, const char* unit = "") {
    const auto shown = [&](int32_t choice) {
        const double value = getValue(choice);
        return decimals ? value : std::round(value) + 0.0;  // adding 0.0 takes the sign off a negative zero
    };
    const double selected = shown(entry.index), change = selected - shown(entry.appliedIndex);
    std::string text = FormatText("%.*f%s", decimals, selected, unit);
    if (entry.IsChanged()) text += FormatText(" (%+.*f%s)", decimals, change, unit);
    return text;
}

std::string FormatScaled(const PitMenuEntry& entry, int decimals, double scale) {
    return FormatChange(entry, decimals, [&](int32_t choice) { return entry.GetValue(choice) * scale; });
}

std::string FormatSettingNumber(const PitMenuEntry& entry) {
    return FormatChange(entry, 0, [](int32_t choice) { return choice + 1; });
}

std::string FormatLength(const PitMenuEntry& entry) {
    constexpr double centimetres = 100, inches = 39.370078740157477;
    return playerFile->UsesImperialUnits() ? FormatScaled(entry, 2, inches)
                                           : FormatScaled(entry, 1, centimetres);
}

std::string FormatPressure(const PitMenuEntry& entry) {
    constexpr double psi = 0.14503773773870307;
    return playerFile->UsesImperialUnits() ? FormatScaled(entry, 1, psi) : FormatScaled(entry, 0, 1);
}

std::string FormatRubber(const PitMenuEntry& entry) {
    constexpr double perMillimetre = 0.001, poundsPerInch = 0.005710147155067049;
    const double scale = playerFile->UsesImperialUnits() ? poundsPerInch : perMillimetre;
    return FormatChange(entry, 0,
                        [&](int32_t choice) { return choice ? entry.GetValue(choice) * scale : 0; });
}

std::string FormatRadiator(const PitMenuEntry& entry, uint32_t flags) {
    if (entry.count == 1) return TranslateText("N/A");
    if (flags & grilleTape) return FormatSettingNumber(entry);
    return FormatChange(
        entry, 0, [&](int32_t choice) { return 100 - entry.GetValue(choice); }, "%");
}

std::string FormatStopGo(const PitMenuEntry& entry, const VehicleScoring& scoring) {
    if (entry.count == 1) return TranslateText("N/A");
    const int laps = scoring.penalties.GetNextInPits().lapsToServe;
    return FormatText("%s (%d %s)", TranslateText(entry.index ? "Yes" : "No").c_str(), laps,
                      TranslateText(laps == 1 ? "Lap" : "Laps").c_str());
}

std::string FormatFuel(const PitMenuEntry& entry, float lapsPerLitre) {
    constexpr double gallons = 0.26417203728418465;
    const double litres = entry.GetValue();
    std::string text = playerFile->relativeFuelStrategy && litres >= 0 ? "+" : "";
    text += playerFile->UsesImperialUnits() ? FormatText("%4.1f", litres * gallons)
                                            : FormatText("%.0f", std::round(litres));
    if (lapsPerLitre != 0) text += FormatText("/%.0f", std::trunc(lapsPerLitre * litres));
    return text;
}

std::string FormatEntry(const VehiclePitState& pit, int n) {
    const PitMenuEntry& entry = pit.menu[size_t(n)];
    if (PitEntry::IsTires(n)) {
        const int compound = pit.GetCompoundChoice(entry.index, n);
        return TranslateText(compound < 0 ? "No Change" : pit.tireBrand->compounds[size_t(compound)].Name);
    }
    switch (n) {
        case PitEntry::stopGo:
            return FormatStopGo(entry, *pit.slot->scoring);
        case PitEntry::fuel:
            return FormatFuel(entry, pit.plan.lapsPerLitre);
        case PitEntry::leftFender:
        case PitEntry::rightFender:
            return pit.displayFlags & flipUps ? FormatSettingNumber(entry) : FormatLength(entry);
        case PitEntry::frontDownforce:
            return FormatSettingNumber(entry);
        case PitEntry::rearDownforce:
            return pit.displayFlags & rearWingByNumber ? FormatSettingNumber(entry)
                                                       : FormatScaled(entry, 0, 1);
        case PitEntry::driver:
            return FormatText("%.11s", pit.slot->drivers[size_t(entry.index)].name.c_str());
        case PitEntry::wedge:
            return FormatText("%.2f %s", entry.GetValue(), TranslateText("turns").c_str());
        case PitEntry::radiator:
            return FormatRadiator(entry, pit.displayFlags);
        case PitEntry::trackBar:
            return FormatLength(entry);
        case PitEntry::damage: {
            constexpr std::string_view repairs[] = {"Do Not Repair", "Repair Body", "Repair All"};
            return TranslateText(entry.count == 1 ? "N/A" : repairs[entry.index]);
        }
        case PitEntry::pitStops:
            return CopyStringN(TranslateText("N/A"), 31);
        default:
            return n < PitEntry::firstRubber ? FormatPressure(entry) : FormatRubber(entry);
    }
}

}  // namespace

std::string_view GetPitMenuEntryName(int entry, uint32_t namingFlags) {
    constexpr std::string_view names[] = {
        "STOP/GO:",   "FUEL:",      "TIRES:",     "F TIRES:",  "R TIRES:",  "LF TIRES:",
        "RT TIRES:",  "FL TIRE:",   "FR TIRE:",   "RL TIRE:",  "RR TIRE:",  "L FENDER:",
        "R FENDER:",  "FRONT DF:",  "REAR DF:",   "DRIVER:",   "WEDGE:",    "RADIATOR:",
        "TRACK BAR:", "FL PRESS:",  "FR PRESS:",  "RL PRESS:", "RR PRESS:", "FL RUBBER:",
        "FR RUBBER:", "RL RUBBER:", "RR RUBBER:", "DAMAGE:",   "PITSTOPS:"};
    static_assert(std::size(names) == PitEntry::count);
    constexpr std::string_view frontDevices[] = {"FRONT DF:", "F WING:", "F SPLITTER:", "F AIR DAM:"};
    constexpr std::string_view rearDevices[] = {"REAR DF:", "R WING:", "R SPOILER:", "REAR DF:"};
    if (entry == PitEntry::leftFender && namingFlags & flipUps) return "L FLIP UP:";
    if (entry == PitEntry::rightFender && namingFlags & flipUps) return "R FLIP UP:";
    if (entry == PitEntry::frontDownforce) return frontDevices[namingFlags >> frontDeviceShift & 3];
    if (entry == PitEntry::rearDownforce) return rearDevices[namingFlags >> rearDeviceShift & 3];
    if (entry == PitEntry::radiator && namingFlags & grilleTape) return "GRILLE:";
    return size_t(entry) < std::size(names) ? names[size_t(entry)] : "ERROR";
}

std::string_view GetPitMenuEntryName(int entry) {
    return GetPitMenuEntryName(entry, PlayerGarageSetup.GarageDisplayFlags);
}

void VehiclePitState::FormatEntryTexts() {
    Expect(HoldsSteps());
    constexpr int longest = 36;
    for (int n = 0; n < PitEntry::count; ++n)
        menu[size_t(n)].valueText = CopyStringN(FormatEntry(*this, n), longest);
}
