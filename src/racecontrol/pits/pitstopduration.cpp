// The work of a pit stop. Tyres, settings, driver and repairs are done the moment that the stop begins; what
// is worked out here is for how long the vehicle then has to stand.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "ai/driver/aidriver.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/driverchange.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"

namespace {

using Wheels = std::bitset<4>;  // bit 0 front left, then front right, rear left, rear right

Wheels GetWheelsOf(int tireEntry) {
    constexpr uint8_t wheels[] = {0b1111, 0b0011, 0b1100, 0b0101, 0b1010, 0b0001, 0b0010, 0b0100, 0b1000};
    return wheels[tireEntry - PitEntry::allTires];
}

// Adds up the time of the jobs. They run side by side, but for a share of each during which nothing else can
// be done.
class Schedule {
  public:
    Schedule(std::string& text, uint32_t namingFlags) : description(text), naming(namingFlags) {}

    float wait = 0;  // s until the crew is ready

    void AddSerial(int entry, float seconds) {
        serial += seconds;
        if (seconds >= 1) Describe(entry, seconds);
    }
    // `lead` s pass before the job begins.
    void Add(int entry, float seconds, float sideBySide = 1, float lead = 0) {
        AddSerial(entry, (1 - sideBySide) * seconds);
        const float overlapping = sideBySide * seconds;
        NoteCrewWork(overlapping);
        if (wait + lead + overlapping <= longest) return;
        longest = wait + lead + overlapping;
        longestEntry = entry;
    }
    void NoteCrewWork(float seconds) { longestWork = std::max(longestWork, seconds); }
    void DescribeLongestJob() {
        if (longestEntry >= 0 && description.find(GetName(longestEntry)) == std::string::npos)
            Describe(longestEntry, GetDuration());
    }

    float GetDuration() const { return serial + longest; }
    float GetWorkingTime() const { return serial + longestWork; }

  private:
    std::string GetName(int entry) const { return TranslateText(GetPitMenuEntryName(entry, naming)); }
    void Describe(int entry, float seconds) {
        if (!description.empty()) description += ", ";
        description += FormatText("%s %.0f %s", GetName(entry).c_str(), double(std::trunc(seconds)),
                                  TranslateText("sec").c_str());
    }

    std::string& description;
    uint32_t naming;
    float serial = 0, longest = 0, longestWork = 0;  // s
    int longestEntry = -1;
};

class PitService {
  public:
    explicit PitService(VehiclePitState& state) : pit(state) {}

    float Run() {
        stop.description.clear();
        stop.serviced.reset();
        stop.tireWorkStart = stop.tireWorkEnd = stop.start;
        ServeStopGo();
        if (MayWorkOnVehicle()) WorkOnVehicle();
        // Times in a vehicle file that are no numbers must not hold the vehicle for ever.
        const float duration = schedule.GetDuration();
        return std::isfinite(duration) ? std::max(duration, 0.f) : 0;
    }

  private:
    VehiclePitState& pit;
    VehicleSlot& slot = *pit.slot;
    Vehicle& vehicle = *slot.vehicle;
    PitMenu& menu = pit.menu;
    const PitParams& params = pit.params;
    PitStop& stop = pit.stop;
    Schedule schedule{stop.description, pit.displayFlags};
    CrewTimeline timeline;
    bool driverChangeSent = false;

    void ServeStopGo() {
        if (!pit.IsStopGoSelected() || !pit.enteredWithoutCaution) return;
        const auto seconds = float(slot.scoring->RequestServePenalty(stopGoPenalty));
        schedule.AddSerial(PitEntry::stopGo, seconds);
        stop.serviced.set(PitEntry::stopGo);
        if (params.StopGoSimultaneous || !pit.activeCrew) return;
        pit.activeCrew->SetStopGoTimeline(seconds);
        pit.activeCrew->SetStartTime(stop.start);
    }

    // With the option of a smart crew, work is done all the same when the penalty cannot be served now.
    bool MayWorkOnVehicle() const {
        const bool penalty =
            playerFile->smartPitcrew ? stop.serviced[PitEntry::stopGo] : pit.IsStopGoSelected();
        return pit.ArePitStopsAvailable() && (params.StopGoSimultaneous || !penalty);
    }

    void WorkOnVehicle() {
        if (IsDrivenByPlayer(slot)) {
            WaitForCrew();
            TickOffPlannedStop();
        }
        Refuel();
        if (playerFile->smartPitcrew) SelectDamagedTires();
        ChangeTires();
        for (const PitSetting& setting : GetPitSettings()) {
            // The driver changes here, before the wedge is adjusted, because the text names the first of
            // equally long jobs.
            if (setting.entry == PitEntry::wedge) ChangeDriver();
            Adjust(setting);
        }
        Repair();
        CueCrew();
        if (driverChangeSent) AnnounceHandOver();
        if (slot.IsPlayer()) PrepareNextStop();
    }

    void WaitForCrew() {
        const auto [requestLife, preparation, factor, longest] = params.Preparation;
        const float missing = pit.requestTime + preparation - stop.start;
        schedule.wait = timeline.wait = std::max(std::min(missing * factor, longest), 0.f);
    }

    // Marks the planned stop as made. A stop that comes more than a lap early upsets the plan, so all of that
    // is dropped.
    void TickOffPlannedStop() {
        const int32_t lap = slot.scoring->laps + (slot.scoring->sector == 2 ? 1 : 0);
        for (PlannedStops::Stop& planned : pit.plan.stops) {
            if (planned.lap < 0) continue;
            const bool early = lap < planned.lap - 1;
            planned.lap = PlannedStops::made;
            if (!early) return;
            for (PlannedStops::Stop& later : pit.plan.stops) later.lap = PlannedStops::made;
        }
    }

    void Refuel() {
        stop.fuelAtStart = vehicle.fuel;
        stop.fuelTarget = pit.GetFuelAfterStop();
        if (stop.fuelTarget > stop.fuelAtStart) {
            const auto [rate, random, delay, extra, sideBySide] = params.FuelTime;
            stop.serviced.set(PitEntry::fuel);
            timeline.fuel = true;
            timeline.fuelDelay = random * NextRandomUnit();
            timeline.fillTime = rate > 0 ? (stop.fuelTarget - stop.fuelAtStart) / rate : 0;
            schedule.Add(PitEntry::fuel, timeline.fillTime + extra + delay + timeline.fuelDelay, sideBySide);
            stop.fuelFlowStart = stop.start + delay + timeline.fuelDelay + schedule.wait;
        } else if (stop.fuelTarget < stop.fuelAtStart) {
            if (!IsQualifyingSession() && !game->IsRaceSession())
                vehicle.SetFuel(stop.fuelTarget);
            else if (slot.IsPlayer())
                field::ShowMessage("Fuel cannot be removed during qualifying or race");
        }
    }

    // --- tyres ---

    Wheels GetSelectedWheels() const {
        Wheels wheels;
        for (int n = PitEntry::allTires; n <= PitEntry::lastTire; ++n)
            if (menu[size_t(n)].index > 0) wheels |= GetWheelsOf(n);
        return wheels;
    }

    // Selects new tyres for the damaged wheels, each through the menu's entry that changes the fewest others
    // with it.
    void SelectDamagedTires() {
        const Wheels selected = GetSelectedWheels();
        for (int wheel = 0; wheel < 4; ++wheel) {
            if (selected[size_t(wheel)] || !vehicle.NeedsTyreChange(wheel)) continue;
            for (const int n : {PitEntry::firstTire + wheel, PitEntry::frontTires + wheel / 2,
                                PitEntry::leftTires + wheel % 2, int(PitEntry::allTires)}) {
                PitMenuEntry& entry = menu[size_t(n)];
                if (!entry.shown) continue;
                if (entry.index == 0)
                    entry.index = pit.FindCompoundChoice(vehicle.wheels[size_t(wheel)].compound, n);
                break;
            }
        }
    }

    void ChangeTires() {
        const Wheels wheels = GetSelectedWheels();
        if (wheels.none()) return;
        const auto [forTwo, forFour, random, sideBySide] = params.TireTime;
        for (size_t wheel = 0; wheel < 4; ++wheel) {
            if (!wheels[wheel]) continue;
            PitMenuEntry& pressure = menu[PitEntry::firstPressure + wheel];
            pressure.appliedIndex = pressure.index;
            const float fumble = std::asin(NextRandomSigned()) / std::numbers::pi_v<float> + 0.5f;
            timeline.wheelChanged[wheel] = true;
            timeline.wheelTimes[wheel] = random * std::pow(fumble, 4.f);  // seldom a long time
        }
        const float seconds =
            (wheels.count() <= 2 ? forTwo : forFour) + std::ranges::max(timeline.wheelTimes);
        constexpr float jacking = 1;  // s
        schedule.Add(PitEntry::allTires, seconds, sideBySide, jacking);
        stop.tireWorkEnd = stop.start + seconds + schedule.wait;
        for (int n = PitEntry::allTires; n <= PitEntry::lastTire; ++n) FitTires(n);
    }

    void FitTires(int entry) {
        const int compound = pit.GetCompoundChoice(menu[size_t(entry)].index, entry);
        if (compound < 0) return;
        stop.serviced.set(size_t(entry));
        Wheels wheels = GetWheelsOf(entry);
        for (int wheel = 0; wheel < 4; ++wheel)
            if (params.DamagedTiresOnly && !vehicle.NeedsTyreChange(wheel)) wheels.reset(size_t(wheel));
        for (int wheel = 0; wheel < 4; ++wheel) {
            if (!wheels[size_t(wheel)]) continue;
            const bool last = wheels.reset(size_t(wheel)).none();
            vehicle.SetModelWheelSetting(wheel, GarageSetup::Pressure,
                                         menu[size_t(PitEntry::firstPressure + wheel)].GetValue());
            vehicle.SetTyreCompound(wheel, compound, last, true);
        }
    }

    // --- settings, driver and repairs ---

    float GetAdjustingTime(int entry) const {
        if (entry <= PitEntry::rightFender) return params.FenderFlareTime;
        if (entry == PitEntry::frontDownforce) return params.FrontWingTime[0];
        if (entry == PitEntry::rearDownforce) return params.RearWingTime[0];
        if (entry == PitEntry::wedge) return params.WedgeTime;
        if (entry == PitEntry::radiator) return params.RadiatorTime;
        if (entry == PitEntry::trackBar) return params.TrackBarTime;
        return entry < PitEntry::firstRubber ? params.PressureTime : params.SpringRubberTime;
    }

    void Adjust(const PitSetting& setting) {
        PitMenuEntry& entry = menu[size_t(setting.entry)];
        const bool ofWheel = setting.wheel != PitSetting::wholeCar;
        const bool isPressure = ofWheel && setting.kind == GarageSetup::Pressure;
        if (!entry.IsChanged() || (isPressure && !params.PressureOnTheFly)) return;
        stop.serviced.set(size_t(setting.entry));
        entry.appliedIndex = entry.index;
        if (ofWheel)  // choice 0 of a spring rubber means none: the value 0
            vehicle.SetModelWheelSetting(setting.wheel, setting.kind,
                                         isPressure || entry.index > 0 ? entry.GetValue() : 0);
        else
            vehicle.SetModelSetting(setting.kind, entry.GetValue());
        schedule.Add(setting.entry, GetAdjustingTime(setting.entry));
    }

    void ChangeDriver() {
        PitMenuEntry& entry = menu[PitEntry::driver];
        if (!entry.IsChanged()) return;
        driverChangeSent = IsNetworkGame() && netComm->SendDriverChange(entry.index, true);
        // A co-driver who has got out, or has lost the connection, cannot take over.
        if (IsNetworkGame() && !driverChangeSent) {
            DriverChanges::ExplainRefusal(slot);
            return pit.SetDriverEntry(slot.currentDriver);
        }
        stop.serviced.set(PitEntry::driver);
        const auto [fixed, random, whenDamaged, sideBySide] = params.DriverTime;
        const float seconds =
            fixed + random * NextRandomUnit() + whenDamaged * std::clamp(vehicle.GetAeroDamage(), 0.f, 1.f);
        schedule.Add(PitEntry::driver, seconds, sideBySide);
        schedule.NoteCrewWork(seconds);

        if (driverChangeSent) return;
        entry.appliedIndex = entry.index;
        slot.ChangeDriver(entry.index);
        slot.aiDriver->LoadTalent();
        const bool wantsAI = playerFile->aiControlsDriver >> entry.index & 1;
        if (slot.IsPlayer() && wantsAI != (slot.GetControlMode() == aiKinematic)) slot.ToggleAIControl();
        // The AI's new driver must know that the race is on. Otherwise he would take the green light for the
        // start, and leave the crew.
        if (slot.GetControlMode() == aiKinematic) slot.aiDriver->StartRacing();
    }

    void Repair() {
        const int32_t level = menu[PitEntry::damage].index;
        if (level == RepairLevel::none) return;
        stop.serviced.set(PitEntry::damage);
        (void)PostSlotEvent(slot, EventCategory::other,
                            level == RepairLevel::all ? OtherEvent::FixMore : OtherEvent::Fix);
        (void)PostSlotEvent(slot, EventCategory::vfx, VfxEvent::FixDents);

        const auto [body, random, perDamage, sideBySide] = params.DamageTime;
        float seconds = body;
        int job = PitEntry::damage;
        const auto consider = [&](bool needed, float time, int entry) {
            if (needed && time > seconds) seconds = time, job = entry;
        };
        consider(vehicle.IsPartOff(Vehicle::frontWingPart), params.FrontWingTime[1],
                 PitEntry::frontDownforce);
        consider(vehicle.IsPartOff(Vehicle::rearWingPart), params.RearWingTime[1], PitEntry::rearDownforce);
        consider(level == RepairLevel::all, perDamage * vehicle.HasMechanicalDamage(), PitEntry::damage);
        schedule.Add(job, seconds + random * NextRandomUnit(), sideBySide);
    }

    // --- once all is planned ---

    void CueCrew() {
        if (!pit.activeCrew) return;
        timeline.workingTime = schedule.GetWorkingTime();
        pit.activeCrew->SetStopTimeline(timeline);
        pit.activeCrew->SetStartTime(stop.start);
        pit.ShowCrewForStop(true);
    }

    void AnnounceHandOver() {
        constexpr float margin = 0.5f;  // s
        const float time = stop.start + schedule.GetDuration() + margin;
        const int driver = menu[PitEntry::driver].index;
        if (!dynMan->pendingDriverChange.pending && netComm->SendDriverChangeNotify(driver, time))
            dynMan->pendingDriverChange = {true, time, driver};
    }

    void PrepareNextStop() {
        const auto planned = pit.plan.InUse();
        if (!planned.empty())
            pit.SetFuelChoice(
                planned[std::min(size_t(slot.scoring->pitStops + 1), planned.size() - 1)].refill);
        schedule.DescribeLongestJob();
    }
};

}  // namespace

float VehiclePitState::ExecutePitStop() {
    Expect(HoldsSteps());
    const float duration = PitService(*this).Run();
    return slot->GetControlMode() == aiKinematic && slot->aiDriver->IsSessionDone() ? 0 : duration;
}
