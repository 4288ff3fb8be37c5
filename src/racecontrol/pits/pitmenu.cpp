// Filling the pit menu from a setup, moving its choices, and the rules for tyre compounds.
#include "racecontrol/pits/pitmenu.h"

#include <algorithm>
#include <cmath>

#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/sessiontypes.h"
#include "racecontrol/vehiclescoring.h"
#include "tyre/tiremanager.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/setupselection.h"
#include "world/weather/weather.h"

namespace {

// Groups of settings that an imposed setup may leave free.
constexpr int32_t freeFuel = 8, freeCompounds = 16, freeFrontWing = 64;
// Bits of `PitParams::CompoundRestrictions`.
constexpr int asInQualifying = 1, sameAllRound = 2;

bool IsFree(int32_t group) { return (setupSelection.ImposedSetupFreeSettings & group) == group; }

void CopySetting(PitMenuEntry& entry, const GarageParameter& setting, bool free) {
    entry.base = setting.min;
    entry.step = setting.step;
    entry.count = setting.choices;
    entry.index = entry.appliedIndex = setting.chosen;
    entry.wraps = false;
    entry.locked = setting.locked || !free;
}

void LoadFuel(PitMenuEntry& entry, const GarageSetup& setup) {
    CopySetting(entry, setup.general[GarageSetup::Fuel], IsFree(freeFuel));
    if (playerFile->relativeFuelStrategy) {
        entry.count =
            std::max(entry.count + ToWhole(std::round(entry.base / std::max(entry.step, 0.001))), 1);
        entry.base = 0;
    }
}

void LoadSettings(PitMenu& menu, const GarageSetup& setup) {
    for (const PitSetting& setting : GetPitSettings()) {
        const GarageParameter& parameter = setting.wheel == PitSetting::wholeCar
                                               ? setup.general[size_t(setting.kind)]
                                               : setup.wheels[size_t(setting.wheel)][size_t(setting.kind)];
        CopySetting(menu[size_t(setting.entry)], parameter,
                    IsFree(setting.entry == PitEntry::frontDownforce ? freeFrontWing
                                                                     : SetupSelection::everythingFree));
    }
}

void ShowEntries(PitMenu& menu, const PitParams& p) {
    auto next = menu.begin();
    const auto show = [&](const auto&... groups) {
        const auto showGroup = [&](const auto& group) {
            if constexpr (requires { group.size(); })
                for (const bool shown : group) next++->shown = shown;
            else
                next++->shown = group;
        };
        (showGroup(groups), ...);
    };
    show(p.StopGo, p.Fuel, p.AllTires, p.FrontRearTires, p.LeftRightTires, p.IndividualTires, p.FenderFlare,
         p.FrontWing, p.RearWing, p.Driver, p.Wedge, p.Radiator, p.TrackBar, p.Pressure, p.SpringRubber,
         p.damageEntry, false);
    Expect(next == menu.end());
}

void SelectSetupCompounds(VehiclePitState& pit, int front, int rear) {
    pit.CountCompoundChoices();
    for (int n = PitEntry::allTires; n <= PitEntry::lastTire; ++n) {
        PitMenuEntry& entry = pit.menu[size_t(n)];
        const bool ofFront =
            n == PitEntry::frontTires || n == PitEntry::firstTire || n == PitEntry::firstTire + 1;
        const int choice = pit.FindCompoundChoice(ofFront ? front : rear, n);
        entry.Select(entry.shown ? std::max(choice, 1) : 0);
    }
}

bool IsWet(const TireBrand* brand, int compound) {
    return brand && size_t(compound) < brand->compounds.size() &&
           brand->compounds[size_t(compound)].WetWeather;
}

// Records the first dry tyres that a driver uses from qualifying on, because the rules may tie him to them.
// The tyres of a remote driver are reported by his own instance.
void RecordCompounds(VehiclePitState& pit, int front, int rear) {
    VehicleScoring& scoring = *pit.slot->scoring;
    bool changed = false;
    for (size_t wheel = 0; wheel < 4; ++wheel) {
        const int compound = wheel < 2 || pit.params.CompoundRestrictions & sameAllRound ? front : rear;
        int32_t& recorded = scoring.qualifyingCompounds[wheel];
        if (recorded != VehicleScoring::noCompound || IsWet(pit.tireBrand, compound)) continue;
        recorded = compound;
        changed = true;
    }
    if (changed && !game->HasAuthority())
        PostSlotEvent(*pit.slot, EventCategory::other, OtherEvent::QualCompounds, 1)
            ->Put(0, scoring.PackQualifyingCompounds());
}

// The laps of the planned stops: each stint lasts as long as the fuel that it begins with.
PlannedStops PlanStops(const GarageSetup& setup, size_t stopsMade) {
    constexpr int32_t endlessStint = 1024;  // laps
    PlannedStops plan;
    plan.count = ToWhole(std::round(setup.GetValue(GarageSetup::NumPitstops)));
    plan.lapsPerLitre = float(setup.lapsPerFuel);
    double fuel = setup.GetValue(GarageSetup::Fuel);
    int32_t lap = 0;
    for (size_t i = 0; i < plan.stops.size(); ++i) {
        const GarageParameter& refill = setup.general[GarageSetup::Pitstop1 + i];
        lap += plan.lapsPerLitre == 0 ? endlessStint
                                      : ToWhole(fuel * plan.lapsPerLitre) - playerFile->raceStintOffset;
        fuel = refill.GetValue();
        plan.stops[i] = {i < stopsMade ? PlannedStops::made : lap, fuel};
    }
    return plan;
}

bool DoesSeriesHavePitStops() {
    const KeyValueNode* const key = FindSeasonKey("PitstopsAvailable");
    constexpr std::string_view refusals[] = {"0", "false", "off", "no"};
    return !key || !key->value || std::ranges::none_of(refusals, [&](std::string_view no) {
        return TextEqualNoCase(*key->value, no);
    });
}

void MoveEntry(VehiclePitState& pit, int entry, int direction) {
    if (entry < 0 || entry >= PitEntry::count) return;
    if (PitEntry::IsTires(entry)) pit.CountCompoundChoices();
    pit.menu[size_t(entry)].Move(direction);
    if (entry == PitEntry::stopGo) pit.ChooseCrew();
}

// The wheel whose compound, as `RecordCompounds` noted it, restricts the choices of an entry.
size_t GetReferenceWheel(int entry) {
    return entry >= PitEntry::firstTire   ? size_t(entry - PitEntry::firstTire)
           : entry == PitEntry::rearTires ? 2
                                          : 0;
}

}  // namespace

std::span<const PitSetting> GetPitSettings() {
    using S = GarageSetup;
    constexpr int car = PitSetting::wholeCar, pressure = PitEntry::firstPressure,
                  rubber = PitEntry::firstRubber;
    static constexpr PitSetting settings[] = {
        {PitEntry::leftFender, car, S::LeftFenderFlare},
        {PitEntry::rightFender, car, S::RightFenderFlare},
        {PitEntry::frontDownforce, car, S::FW},
        {PitEntry::rearDownforce, car, S::RW},
        {PitEntry::wedge, car, S::Wedge},
        {PitEntry::radiator, car, S::Radiator},
        {PitEntry::trackBar, car, S::RightTrackBar},
        {pressure, 0, S::Pressure},
        {pressure + 1, 1, S::Pressure},
        {pressure + 2, 2, S::Pressure},
        {pressure + 3, 3, S::Pressure},
        {rubber, 0, S::SpringRubber},
        {rubber + 1, 1, S::SpringRubber},
        {rubber + 2, 2, S::SpringRubber},
        {rubber + 3, 3, S::SpringRubber},
    };
    return settings;
}

void PitMenuEntry::Move(int direction) {
    if (!locked) Select(wraps ? (index + direction + count) % count : index + direction);
}

// --- filling --------------------------------------------------------------------------------------

void VehiclePitState::LoadPitMenu(const GarageSetup& setup, bool keepCompounds) {
    Expect(HoldsSteps());
    displayFlags = setup.GarageDisplayFlags;
    params = setup.pitParams;
    ShowEntries(menu, params);
    LoadSettings(menu, setup);

    tireBrand = tireManager.FindBrand(setup.tireBrand, setup.tireQualifier);
    const int front = setup.general[GarageSetup::FrontTireCompound].chosen;
    const int rear = setup.general[GarageSetup::RearTireCompound].chosen;
    if (IsQualifyingOrRaceSession() && !keepCompounds && IsDrivenHere(*slot))
        RecordCompounds(*this, front, rear);
    LoadStrategy(setup, 0);

    SetDriverEntry(slot->currentDriver);
    RaiseDamageRepair(RepairLevel::none);
    if (!DoesSeriesHavePitStops())
        for (PitMenuEntry& entry : menu) entry.shown = &entry == &menu[PitEntry::pitStops];

    state = PitStatus::none;
    stateTime = requestTime = 0;
    pitsOpen = enteredWithoutCaution = true;
    stopMade = false;
    for (PitCrew* crew : {normalCrew.get(), tenSecondCrew.get()})
        if (crew) crew->Hide();
    ChooseCrew();
}

void VehiclePitState::LoadStrategy(const GarageSetup& setup, size_t stopsMade) {
    Expect(HoldsSteps());
    LoadFuel(menu[PitEntry::fuel], setup);
    SelectSetupCompounds(*this, setup.general[GarageSetup::FrontTireCompound].chosen,
                         setup.general[GarageSetup::RearTireCompound].chosen);
    plan = PlanStops(setup, stopsMade);
    const size_t last = std::max<size_t>(plan.InUse().size(), 1) - 1;
    SetFuelChoice(plan.stops[std::min(stopsMade, last)].refill);
}

// --- choosing -------------------------------------------------------------------------------------

void VehiclePitState::IncrementEntry(int entry) { MoveEntry(*this, entry, 1); }
void VehiclePitState::DecrementEntry(int entry) { MoveEntry(*this, entry, -1); }

void VehiclePitState::SetStopGoEntry(bool outstanding) {
    Expect(HoldsSteps());
    PitMenuEntry& entry = menu[PitEntry::stopGo];
    const int32_t count = outstanding ? 2 : 1;
    if (std::exchange(entry.count, count) != count) entry.index = entry.appliedIndex = count - 1;
    ChooseCrew();
}

void VehiclePitState::SetDriverEntry(int driver) {
    Expect(HoldsSteps());
    PitMenuEntry& entry = menu[PitEntry::driver];
    entry.count = std::max(slot->driversUsed, 1);
    entry.index = entry.appliedIndex = driver >= 0 && driver < entry.count ? driver : 0;
}

void VehiclePitState::RaiseDamageRepair(int level) {
    Expect(HoldsSteps());
    PitMenuEntry& entry = menu[PitEntry::damage];
    const int most = level > RepairLevel::none && entry.shown
                         ? std::clamp<int>(params.Damage, RepairLevel::none, RepairLevel::all)
                         : RepairLevel::none;
    entry.count = most + 1;
    entry.index = entry.appliedIndex = std::min(std::max(level, entry.index), most);
}

void VehiclePitState::SetFuelChoice(double litres) {
    Expect(HoldsSteps());
    PitMenuEntry& entry = menu[PitEntry::fuel];
    entry.Select(ToWhole(std::round((litres - entry.base) / entry.step)));
}

void VehiclePitState::SetFuelAfterStop(float litres) {
    Expect(HoldsSteps());
    SetFuelChoice(litres - (playerFile->relativeFuelStrategy ? slot->vehicle->fuel : 0));
}

float VehiclePitState::GetFuelAfterStop() const {
    const Vehicle& vehicle = *slot->vehicle;
    const float wanted =
        float(menu[PitEntry::fuel].GetValue()) + (playerFile->relativeFuelStrategy ? vehicle.fuel : 0);
    return std::min(std::max(wanted, 1.f), vehicle.fuelCapacity);
}

// --- compounds ------------------------------------------------------------------------------------

int VehiclePitState::GetCompoundChoice(int choice, int entry) const {
    if (!tireBrand || !PitEntry::IsTires(entry)) return -1;
    const bool anyCompound = !(params.CompoundRestrictions & asInQualifying) && IsFree(freeCompounds);
    const int32_t reference = slot->scoring->qualifyingCompounds[GetReferenceWheel(entry)];
    const int32_t session = game->GetSession();
    const bool wetsAllowed =
        session == SessionNumber::testDay || session >= SessionNumber::warmup || weather->HasRained();
    for (int compound = 0; compound < int(tireBrand->compounds.size()); ++compound) {
        const bool offered =
            anyCompound ||
            (IsWet(tireBrand, compound) ? wetsAllowed
                                        : reference == VehicleScoring::noCompound || reference == compound);
        if (offered && --choice == 0) return compound;
    }
    return -1;
}

int VehiclePitState::FindCompoundChoice(int compound, int entry) const {
    for (int choice = 1;; ++choice) {
        const int offered = GetCompoundChoice(choice, entry);
        if (offered < 0) return 0;
        if (offered == compound) return choice;
    }
}

void VehiclePitState::CountCompoundChoices() {
    Expect(HoldsSteps());
    for (int n = PitEntry::allTires; n <= PitEntry::lastTire; ++n) {
        PitMenuEntry& entry = menu[size_t(n)];
        int count = 1;
        while (GetCompoundChoice(count, n) >= 0) ++count;
        entry.count = count;
        entry.Select(entry.index);
    }
}

int VehiclePitState::LegalizeCompound(int wheel, int compound) const {
    const int entry = PitEntry::firstTire + wheel;
    const int first = GetCompoundChoice(1, entry);
    if (first < 0 || FindCompoundChoice(compound, entry)) return compound;
    for (int choice = 1;; ++choice) {
        const int offered = GetCompoundChoice(choice, entry);
        if (offered < 0) return first;
        if (IsWet(tireBrand, offered) == IsWet(tireBrand, compound)) return offered;
    }
}

void VehiclePitState::ApplyQualCompoundsEvent(const GameEvent& event) {
    Expect(HoldsSteps());
    if (event.payloadLength > 0) slot->scoring->UnpackQualifyingCompounds(event.Get<uint8_t>(0));
}
