// What the results say of one driver: the vehicle, the places, every lap, and who drove with which aids.
#include "content/career/sessionpoints.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "racecontrol/results/resultsdocument.h"
#include "racecontrol/steward.h"

namespace {

bool HasLeft(const VehicleSlot& slot) { return slot.index == VehicleSlot::temporary; }

void WriteVehicle(XmlLines& lines, const VehicleSlot& slot) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return;
    const UpgradeCode code = slot.GetUpgradeCode();
    lines.Add("VehFile", GetPathFileName(entry->file));
    lines.Print("<UpgradeCode>%02x%02x%02x%02x %02x%02x%02x%02x</UpgradeCode>\n", code[0], code[1], code[2],
                code[3], code[4], code[5], code[6], code[7]);
    lines.Add("VehName", slot.vehicleDescription);
    lines.Add("CarType", GetCategoryLabel(*entry));
    lines.Add("CarClass", slot.vehicleClasses);
    lines.Add("CarNumber", slot.numberText);
    lines.Add("TeamName", entry->team);
}

bool IsPerson(const VehicleSlot& slot) {
    constexpr int firstNetworkAI = 72;
    return HasLeft(slot) || &slot == field::Player() ||
           (slot.GetControlMode() == remoteVehicle && slot.index < firstNetworkAI);
}

void WritePlaces(XmlLines& lines, const VehicleSlot& slot) {
    int32_t classGrid = 1, classPlace = 1;
    for (const VehicleSlot& other : field::Slots()) {
        if (!TextEqualNoCase(other.vehicleClasses, slot.vehicleClasses)) continue;
        classGrid += other.gridNumber < slot.gridNumber;
        classPlace += other.scoring->place < slot.scoring->place;
    }
    if (game->IsRaceSession()) lines.Add("GridPos", slot.gridNumber);
    lines.Add("Position", slot.scoring->place);
    if (game->IsRaceSession()) lines.Add("ClassGridPos", classGrid);
    lines.Add("ClassPosition", HasLeft(slot) ? -1 : classPlace);
    if (HasLeft(slot)) return;
    lines.Add("Points", FormatDecimal1(ScoringPoints(slot)));
    lines.Add("ClassPoints", FormatDecimal1(ScoringPoints(slot, classPlace)));
}

void WriteLap(XmlLines& lines, int number, const LapRecord& lap) {
    lines.Print("<Lap num=\"%d\" p=\"%d\"", number, lap.place);
    lap.start > 0 ? lines.Print(" et=\"%.4f\"", lap.start) : lines.Print(" et=\"--.---\"");
    if (lap.sector1 > 0) {
        lines.Print(" s1=\"%.4f\"", lap.sector1);
        if (lap.sector2 > 0) lines.Print(" s2=\"%.4f\"", lap.sector2 - lap.sector1);
        if (lap.sector2 > 0 && lap.time > 0) lines.Print(" s3=\"%.4f\"", lap.time - lap.sector2);
    }
    lines.Print(" fuel=\"%.3f\"", steward->rules.fuelInResults ? lap.fuel / 255.0 : -1.0);
    if (lap.pitStop) lines.Print(" pit=\"1\"");
    lap.time > 0 ? lines.Print(">%.4f</Lap>\n", lap.time) : lines.Print(">--.----</Lap>\n");
}

void WriteOutcome(XmlLines& lines, const VehicleSlot& slot) {
    constexpr std::string_view statusNames[] = {"None", "Finished Normally", "DNF", "DQ"};
    const VehicleScoring& score = *slot.scoring;
    // When the end of a heat is simulated, vehicles that sat it out are marked as finished, too.
    const bool satOut = !slot.inSession && !HasLeft(slot) && score.finishStatus == finishedVehicle;
    const int32_t status = satOut ? int32_t(runningVehicle) : score.finishStatus;
    if (score.bestLap > 0) lines.Add("BestLapTime", score.bestLap, 4);
    if (game->IsRaceSession() && status == finishedVehicle) lines.Add("FinishTime", score.finishTime, 4);
    lines.Add("Laps", score.laps);
    lines.Add("Pitstops", score.pitStops);
    lines.Add("FinishStatus", statusNames[size_t(status) % std::size(statusNames)]);
    if (status == retiredVehicle)
        lines.Add("DNFReason", VehicleScoring::GetDNFReasonName(score.retirementReason));
    if (slot.penaltyMass > 0) lines.Add("PenaltyMass", slot.penaltyMass, 1);
}

// The lowest two bits tell who drove. The next ones hold the level of some aids, two bits for each, and then
// whether each of the other aids was on.
std::string DescribeControl(uint32_t bits) {
    constexpr const char* controls[] = {"UnknownControl", "AIControl", "PlayerControl", "MixedControl"};
    std::string text = controls[bits & 3];
    bits >>= 2;
    for (const char* aid : {"TC", "ABS", "Stability", "AutoShift", "Steering", "Braking"}) {
        if (bits & 3) text += FormatText(",%s=%d", aid, int(bits & 3));
        bits >>= 2;
    }
    for (const char* aid :
         {",Clutch", ",Invulnerable", ",Opposite", ",SpinRecovery", ",AutoPit", ",AutoLift", ",AutoBlip"}) {
        if (bits & 1) text += aid;
        bits >>= 1;
    }
    return text;
}

// Calls write(first, last, value) for each run of laps with the same value; laps count from 1.
template <class Value, class Write>
void ForEachRun(std::span<const LapRecord> laps, Value LapRecord::*value, Write write) {
    size_t first = 0;
    for (size_t i = 0; i < laps.size(); ++i) {
        if (i + 1 < laps.size() && laps[i + 1].*value == laps[i].*value) continue;
        write(int(std::exchange(first, i + 1)) + 1, int(i) + 1, laps[i].*value);
    }
}

void WriteSwaps(XmlLines& lines, const VehicleSlot& slot, std::span<const LapRecord> laps) {
    const std::vector<std::string>& names = slot.scoring->driverNames;
    if (names.empty()) return;
    // An instance that has joined later does not know who drove the laps before.
    const bool oneDriver = std::ranges::all_of(
        laps, [](const LapRecord& lap) { return lap.driver == 0 || lap.driver == LapRecord::noDriver; });
    if (oneDriver && names.front() == slot.GetDriverName()) return;
    ForEachRun(laps, &LapRecord::driver, [&](int first, int last, size_t driver) {
        if (driver < names.size())
            lines.Print("<Swap startLap=\"%d\" endLap=\"%d\">%s</Swap>", first, last,
                        EscapeXmlText(names[driver]).c_str());
    });
}

}  // namespace

void WriteDriverRecord(XmlLines& lines, const VehicleSlot& slot, int rank) {
    const VehicleScoring& score = *slot.scoring;
    lines.Print("<Driver>\n");
    lines.Add("Name", slot.GetDriverName());
    lines.Add("Connected", !HasLeft(slot));
    WriteVehicle(lines, slot);
    lines.Add("isPlayer", IsPerson(slot));
    lines.Add("ServerScored", score.serverScored);
    if (score.driverChanges > 0) lines.Add("NumDriverChanges", score.driverChanges);
    WritePlaces(lines, slot);
    lines.Add("LapRankIncludingDiscos", rank);

    const auto laps =
        std::span(score.lapRecords).first(std::min(score.lapRecords.size(), size_t(std::max(score.laps, 0))));
    int number = 0;
    for (const LapRecord& lap : laps) WriteLap(lines, ++number, lap);
    while (number < score.laps) lines.Print("<Lap number=\"%d\"></Lap>\n", ++number);
    WriteOutcome(lines, slot);
    ForEachRun(laps, &LapRecord::controlAndAids, [&](int first, int last, uint32_t bits) {
        lines.Print("<ControlAndAids startLap=\"%d\" endLap=\"%d\">%s</ControlAndAids>\n", first, last,
                    DescribeControl(bits).c_str());
    });
    WriteSwaps(lines, slot, laps);
    lines.Print("</Driver>\n");
}
