/*
 * Turns the live state of the viewed car into lamp states, gauge readings, damage levels and
 * colours. Most public readouts take the step lock and then call helpers in the unnamed namespace,
 * many of which rely on it being held. Because readouts also call one another, as
 * `GetGaugeFraction` does with `GetGaugeRange` and `GetGaugeValue`, a thread may take the lock
 * while it already holds it. In a replay, speed, engine speed and gear come from `frameState`.
 * Temperatures, pressures and aids come from the player's model, whichever car is viewed. Between
 * calls only the last gear is remembered.
 */
#include "hud/readouts/lampsandgauges.h"

#include <cmath>

#include "ai/path/aidatabase.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "game/settings/speedunit.h"
#include "hud/layout/hudlayout.h"
#include "input/controller.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/cockpit/cockpitinfo.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

constexpr float nearLine = 100;  // m

const Vehicle& Car() { return *Viewed().vehicle; }
const VehicleScoring& Score() { return *Viewed().scoring; }
// Compares the addresses of the slots, so it is simply false when there is no player.
bool IsPlayerViewed() { return &Viewed() == dynMan->GetPlayerSlot(); }
float ToFahrenheit(float celsius) { return (celsius + 40) * 1.8f - 40; }
// A car without a tank capacity counts as empty, which avoids a division by zero.
float GetFuelFraction() { return Car().fuelCapacity > 0 ? Car().fuel / Car().fuelCapacity : 0; }
// Whether the car is about to end a lap. That is not so on the grid, although the line is near there, too.
bool IsBeforeLine() {
    return Score().lapTiming != lapNotTimed && Car().GetLapDistance() > aiDatabase->lap_length - nearLine;
}

// Whether a replay moves the vehicle. Then only `frameState`, by which it is drawn, is up to date.
bool IsReplayed(const Vehicle& car) { return car.frameState.controlMode == replayPlayback; }

// From one gear to the next a car is in neutral for an instant, which nobody wants to read at full speed.
int32_t HoldBetweenGears(const Vehicle& car, int32_t gear) {
    constexpr double longestChange = 0.3;  // s
    static struct {
        const Vehicle* car;
        int32_t gear;
        double time;
    } last;
    const double now = vidMan->graphicsTime;
    // Holding the gear leaves `last` untouched, so the time runs from the last moment in gear: a
    // car last seen in third at 10.0 s still reads 3 at 10.2 s and neutral at 10.4 s. The absolute
    // difference also ends the hold when the clock has jumped back.
    if (gear == 0 && &car == last.car && std::fabs(now - last.time) < longestChange) return last.gear;
    last = {&car, gear, now};
    return gear;
}

float GetShownSpeed() {  // m/s
    const StepLock lock;
    return IsReplayed(Car()) ? Car().frameState.velocity.Length() : Car().GetSpeed();
}

// --- lamps ----------------------------------------------------------------------------------------

bool IsFuelLow() {
    constexpr float reserve = 0.05f;  // of the tank, at normal consumption
    // The threshold grows with consumption: at a multiplier of 2 the lamp lights below a tenth of
    // the tank instead of a twentieth.
    return GetFuelFraction() < float(playerFile->Current().fuelConsumptionMultiplier) * reserve;
}

// A yellow flag at the nearest worker on either side lights the lamp steadily. Under a full course
// yellow it blinks for a car that is not yet following the safety car, and is steady for one that
// is, as long as the caution is pending or the safety car is out.
bool IsYellowFlagLit() {
    const float distance = Car().GetTrackDistance();
    if (steward->workers.GetWorkerFlagBefore(distance) == TrackFlag::yellow ||
        steward->workers.GetWorkerFlagAfter(distance) == TrackFlag::yellow)
        return true;
    if (game->GetSessionPhase() != SessionPhase::fullCourseYellow) return false;
    if (!Score().IsFollowingSafetyCar()) return !IsBlinkOn();
    return steward->caution.state == YellowState::pending || safetyCar.deployed;
}

// Cars that share the highest lap count all pass, since only a car with more laps rules the viewed
// one out.
bool HasMostLaps() {
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        if (dynMan->GetSlot(i)->scoring->laps > Score().laps) return false;
    return true;
}

bool IsChequeredFlagLit() {
    if (Score().finishStatus == finishedVehicle) return true;
    const int32_t laps = Score().laps, limit = steward->lapLimit, phase = game->GetSessionPhase();
    const bool over = phase == SessionPhase::over, timeIsUp = vidMan->graphicsTime >= steward->times.phaseEnd;
    // Outside a race the count ends one lap earlier. With a limit of 10 the flag is lit all around
    // the track from 9 laps on, and with 8 laps only near the line.
    if (!game->IsRaceSession())
        return laps >= limit - 1 || ((over || timeIsUp || laps >= limit - 2) && IsBeforeLine());
    // In a race the flag shows only on the approach to the line. When the time has run out it is
    // for cars on the leading lap; the others see it once the session is over or their own laps
    // are up.
    return IsBeforeLine() &&
           (over || laps >= limit - 1 || (timeIsUp && phase >= SessionPhase::green && HasMostLaps()));
}

bool IsWhiteFlagLit() {
    // These are bits of the setting: 2 shows the flag in races, 6 in other sessions as well, and 4
    // alone shows nothing.
    constexpr int32_t withFlag = 2, alsoOutsideRaces = 4;
    const int32_t warning = playerFile->oneLapToGoWarning;
    if (!(warning & withFlag) || (!game->IsRaceSession() && !(warning & alsoOutsideRaces))) return false;
    const int32_t toGo = steward->lapLimit - !game->IsRaceSession() - Score().laps;
    // The flag stays lit across the line. In a race over 10 laps that is the last 100 m of the lap
    // begun with 8 laps done, then the first 100 m with 9 done.
    return (toGo == 1 && Car().GetLapDistance() < nearLine) || (toGo == 2 && IsBeforeLine());
}

bool IsEngineSpeedLampLit(int number) {  // from 1
    // Lamp n lights above n / steps of the scale, so the low lamps are packed closely: lamp 1
    // needs about 2 %, lamp 9 needs 9 / 25 = 36 %, and from lamp 10 on the spacing is an even 1 /
    // 24. A number below 1 would read in front of the table.
    constexpr float firstSteps[] = {54, 47, 41, 36, 32, 29, 27, 26, 25}, laterSteps = 24;
    const float steps = number <= int(std::size(firstSteps)) ? firstSteps[number - 1] : laterSteps;
    GaugeRange range = GetGaugeRange(CockpitInfo::tachometer);
    // The cockpit has no such gauge, so its scale ends at the rev limit.
    if (range.maximum <= 0) range.maximum = Car().revLimit * rpmPerRadPerSecF;
    const float reached = (GetEngineRPM() - range.minimum) / (range.maximum - range.minimum);
    return reached > float(number) / steps;
}

bool IsLit(int32_t kind) {
    switch (kind) {
        case LampKind::EngineOverheating:
            // The oil state belongs to the player's model, so the lamp stays dark while another
            // car is viewed, and also when failures are turned off.
            return IsPlayerVehicleActive() && IsPlayerViewed() && GetPlayerModel().IsOilOverheated() &&
                   playerFile->Current().failureRate != 0;
        case LampKind::SpeedLimiterEngaged:
            return IsReplayed(Car()) ? Car().frameState.pitLimiterOn : Car().IsSpeedLimiterOn();
        case LampKind::LowFuel:
            return playerFile->Current().fuelConsumptionMultiplier > 0 && IsFuelLow();
        case LampKind::DriveThruActive:
            return Score().CountDriveThruPenalties() > 0;
        case LampKind::StopGoActive:
            return Score().CountStopGoPenalties() > 0;
        case LampKind::BlackFlagActive:
            return Score().finishStatus == disqualifiedVehicle;
        case LampKind::YellowFlagActive:
            return IsYellowFlagLit();
        case LampKind::PitsClosed:
            return !Viewed().pitState->CanPitNow();
        case LampKind::BlueFlagActive:
            return Score().blueFlag.shown;
        case LampKind::RearFlapStatus:
            // The lamp is an invitation to open the flap, so it goes out as soon as the flap is
            // open.
            return dynMan->GetRearFlapState(Viewed()) == DynMan::rearFlapMayOpen && !Car().rearFlapOpen;
        case LampKind::CheckeredFlagActive:
            return IsChequeredFlagLit();
        case LampKind::OneLapToGoFlagActive:
            return IsWhiteFlagLit();
        // Whatever has no case above is taken for an engine speed lamp, counted from `SDID_RPM1`
        // as number 1. A new kind of lamp therefore needs its own case.
        default:
            return IsEngineSpeedLampLit(kind - LampKind::SDID_RPM1 + 1);
    }
}

// --- gauges ---------------------------------------------------------------------------------------

// The value in the simulation's units: km/h, RPM, degrees Celsius, kPa, or the share of a full tank.
float GetPlainGaugeValue(int32_t kind) {
    const AdvancedVehicleModelBase& model = GetPlayerModel();
    // clang-format off
    switch (kind) {
        case CockpitInfo::speedometer: return GetSpeedKPH();
        case CockpitInfo::tachometer: return GetEngineRPM();
        case CockpitInfo::waterTemp: return float(model.GetWaterTemperature());
        case CockpitInfo::oilTemp: return float(model.GetOilTemperature());
        case CockpitInfo::oilPressure: return float(model.GetOilGauge());
        case CockpitInfo::fuelPressure: return float(model.GetFuelPressure());
        // The fuel of another car is not given away; its gauge rests at half a tank.
        case CockpitInfo::fuelLevel: return IsPlayerViewed() ? GetFuelFraction() : 0.5f;
        default: return 0;
    }
    // clang-format on
}

// An engine that still runs gives 0, or 1 with overheated oil. A blown one is steadily 2 while any
// failure effect is active, and afterwards takes the blinking state from the caller.
int GetEngineDamageState(int blinking) {
    const AdvancedVehicleModelBase& model = GetPlayerModel();
    if (!model.IsEngineBlown()) return model.IsOilOverheated();
    const bool shows = model.GetEngineFailureEffect1() != 0 || model.GetEngineFailureEffect2() != 0 ||
                       model.GetEngineFailureEffect3() != 0;
    return shows ? 2 : blinking;
}

}  // namespace

// --- small readouts -------------------------------------------------------------------------------

const VehicleSlot& Viewed() { return *dynMan->GetViewedSlot(); }

float GetShownEngineSpeed(const Vehicle& car) {
    return IsReplayed(car) ? car.frameState.engineSpeed : car.engineSpeed;
}

float GetEngineRPM() {
    const StepLock lock;
    return GetShownEngineSpeed(Car()) * rpmPerRadPerSecF;
}

int32_t GetGear() {
    const StepLock lock;
    return HoldBetweenGears(Car(), IsReplayed(Car()) ? Car().frameState.gear : Car().gear);
}

char GetGearChar() { return GetGearChar(GetGear()); }

// One digit is all there is room for, so forward gears must lie between 1 and 9.
char GetGearChar(int32_t gear) { return gear < 0 ? 'R' : gear == 0 ? 'N' : char('0' + gear); }

float GetSpeedKPH() { return GetShownSpeed() * float(kilometersPerHour.perMeterPerSecond); }
float GetSpeedMPH() { return GetShownSpeed() * float(milesPerHour.perMeterPerSecond); }
float GetUserSpeed() { return playerFile->speedUnits ? GetSpeedKPH() : GetSpeedMPH(); }

int GetDriverCount() {
    const StepLock lock;
    return Viewed().driversUsed;
}

int GetTurnsUntilOwnDriver() {
    const StepLock lock;
    const int own = IsNetworkGame() ? netComm->GetMyDriverIndex() : 0, count = GetDriverCount();
    // Adding the count keeps the remainder from going negative: with 3 drivers, number 2 at the
    // wheel and the player as number 0, it is (0 - 2 + 3) % 3 = 1. A result of 0 means that the
    // player is driving now. The range check on `own` also rules out a count of zero before the
    // division.
    return IsPlayerViewed() && own >= 0 && own < count ? (own - Viewed().currentDriver + count) % count : -1;
}

bool IsVehicleStatusActive() {
    const StepLock lock;
    return Viewed().pitState->WantsStop();
}

const VehicleSlot* GetVehicleToFollow() {
    const StepLock lock;
    const bool inFormation =
        game->GetSessionPhase() == SessionPhase::formationLap && steward->startType == StartType::rolling;
    if (!inFormation && !Score().IsFollowingSafetyCar()) return nullptr;
    const VehicleSlot* const followed = trackOrder.GetFollowedSlot(Viewed());
    // A car with nobody ahead of it in the order follows the safety car itself, provided that it
    // is out.
    return !followed && safetyCar.deployed ? &dynMan->GetSafetyCar() : followed;
}

const AdvancedVehicleModelBase& GetPlayerModel() {
    // Static, because callers keep the reference after the return.
    static const AdvancedVehicleModelBase nothing;
    const VehicleSlot* const player = dynMan->GetPlayerSlot();
    return player ? *player->vehicle->model : nothing;
}

bool HasInstrumentModel(const VehicleSlot& slot) {
    constexpr int32_t prototype = 1;
    const StepLock lock;
    return slot.GetControlMode() == localPhysics && slot.vehicle->hasPhysicsModel &&
           slot.physicsType != prototype;
}

float ToUserDegrees(double celsius) {
    return playerFile->UsesImperialUnits() ? ToFahrenheit(float(celsius)) : float(celsius);
}

HudString FormatTemperature(double celsius) {
    // No real temperature lies below this, so such a value is shown as missing.
    if (celsius < -celsiusZero) return Translated("N/A");
    return HudString::Format("%4d %s", RoundToPixel(ToUserDegrees(celsius)),
                             playerFile->UsesImperialUnits() ? "F." : "C.");
}

bool IsBlinkOn() { return vidMan->graphicsTime - std::floor(vidMan->graphicsTime) > 0.5; }

// --- lamps and gauges -----------------------------------------------------------------------------

int GetLampState(int32_t kind) {
    const StepLock lock;
    // The range is checked first, so an unknown kind gives -1 without touching the car, and
    // `IsLampOn` treats that as off.
    return kind < 0 || kind >= LampKind::count ? -1 : IsLit(kind);
}

uint32_t GetShiftLightMask() {
    constexpr uint32_t everyFourth = 0x11111111;
    constexpr int lights = 32, chaseRate = 3;  // number of lights; steps a second
    const StepLock lock;
    // During launch control every fourth light is lit and the pattern moves on by one light three
    // times a second. It repeats after four steps, hence the mask of 3.
    if (IsPlayerViewed() && GetPlayerModel().GetLaunchControlState() != 0)
        return everyFourth << (std::llround(vidMan->graphicsTime * chaseRate) & 3);
    const int lit = std::clamp(RoundToPixel(GetShownEngineSpeed(Car()) / Car().revLimit * lights), 0, lights);
    // The lowest `lit` bits are set: at half the rev limit 16 lights give 0xFFFF. The shift is
    // done in 64 bits because all 32 lights would shift a 32-bit value by its full width, which is
    // undefined.
    return uint32_t((uint64_t(1) << lit) - 1);
}

GaugeRange GetGaugeRange(int32_t kind) {
    const StepLock lock;
    // An empty range, with a maximum of 0, tells callers that the cockpit has no such gauge. The
    // fittings must be tested before the cockpit info is fetched.
    if (kind < 0 || kind >= CockpitInfo::gaugeCount || !Car().graphics->fittings) return {};
    const CockpitInfo& info = Car().graphics->GetCockpitInfo();
    const GaugeInfo& gauge = info.gauges[size_t(kind)];
    const bool toRevLimit = kind == CockpitInfo::tachometer && info.relativeTachometer;
    return {gauge.minimum, toRevLimit ? Car().revLimit * rpmPerRadPerSecF : gauge.maximum};
}

// Converts to the units of the cockpit file, so that the result can be set against
// `GetGaugeRange`: 400 kPa become about 58 psi. Speed, RPM and fuel are alike in both.
float GetGaugeValue(int32_t kind) {
    constexpr float psiPerKilopascal = 0.14503774f;
    const StepLock lock;
    const float value = GetPlainGaugeValue(kind);
    if (kind == CockpitInfo::waterTemp || kind == CockpitInfo::oilTemp) return ToFahrenheit(value);
    if (kind == CockpitInfo::oilPressure || kind == CockpitInfo::fuelPressure)
        return value * psiPerKilopascal;
    return value;
}

float GetGaugeFraction(int32_t kind) {
    const StepLock lock;
    GaugeRange range = GetGaugeRange(kind);
    // Here the tachometer ends at the rev limit, whatever the cockpit file says.
    if (kind == CockpitInfo::tachometer) range.maximum = Car().revLimit * rpmPerRadPerSecF;
    if (range.maximum <= 0) return GetPlainGaugeValue(kind);
    // On a scale from 100 to 300 degrees Fahrenheit, water at 100 degrees Celsius reads (212 -
    // 100) / 200 = 0.56. The result is not clamped, so a value beyond the scale goes below 0 or
    // above 1.
    return range.maximum != range.minimum
               ? (GetGaugeValue(kind) - range.minimum) / (range.maximum - range.minimum)
               : 0;
}

// --- damage, tyres and aids -----------------------------------------------------------------------

int GetDamagePartState(int part) {
    const StepLock lock;
    const int blinking = IsBlinkOn() ? 3 : 2;
    if (part < 0 || part >= DamagePart::count) return 3;
    if (part == DamagePart::middle || part == DamagePart::outline) return 0;
    if (part == DamagePart::frontWing) return VehicleSlotFaultA(Viewed()) ? blinking : 0;
    if (part == DamagePart::rearWing) return VehicleSlotFaultB(Viewed()) ? blinking : 0;
    if (part == DamagePart::engine) return GetEngineDamageState(blinking);
    // The sectors have no entry for the middle, so parts after it move down by one: part 4 reads
    // entry 4, part 6 reads entry 5.
    const int32_t impact = Car().graphics->impactSectors[size_t(part - (part > DamagePart::middle))];
    return impact == 1 || impact == 2 ? impact : 0;
}

// From cold to hot the colour goes from blue over magenta and red to yellow.
uint32_t TemperatureColour(float celsius) {
    // Each channel changes over 40 degrees: red rises from 30 to 70, blue falls from 70 to 110 and
    // green rises from 110 to 150. So 70 is magenta, 110 red and 150 yellow. The clamp keeps a
    // channel within its eight bits.
    const auto rise = [&](float from) {
        constexpr float span = 40;  // degrees
        return std::fmin(std::fmax((celsius - from) / span, 0.0f), 1.0f);
    };
    return fullAlpha | uint32_t(rise(30) * 255) << 16 | uint32_t(rise(110) * 255) << 8 |
           uint32_t((1 - rise(70)) * 255);
}

TyreWear TyreWearColour(int wheel) {
    const StepLock lock;
    const float tread = float(GetPlayerModel().GetTireWear(wheel));
    // The limits themselves belong to the worse colour: a tread of exactly 0.5 is red.
    return {tread > 0.8f ? 0xFF00FF00 : tread > 0.5f ? 0xFFFFFF00 : 0xFFFF0000, tread};
}

// The highest level of an aid gets the brightest green and lower ones darker shades: with 4
// levels, level 3 takes the first shade and level 1 the last. A level from 1 to 3 that the aid
// does not have gives 0, a colour without alpha.
uint32_t GetAidColour(int levels, int level, uint32_t otherwise) {
    constexpr uint32_t off = 0xFF343434, fromHighest[] = {0xFF00FF00, 0xFF00A400, 0xFF007800};
    constexpr int mostLevels = 4;
    if (level == 0) return off;
    if (level < 0 || level >= mostLevels) return otherwise;
    return level < levels && levels <= mostLevels ? fromHighest[levels - 1 - level] : 0;
}

void UpdateAidColours(Polygon& icons) {
    // The order is that of the quads in the polygon. The last quad is left for the reverse aid,
    // which comes from the controller and not from the model.
    constexpr struct {
        DrivingAid aid;
        int levels;
    } shown[aidIconCount - 1] = {{aidInvulnerability, 2}, {aidStabilityControl, 3}, {aidSteeringHelp, 4},
                                 {aidAntilockBrakes, 3},  {aidBrakeHelp, 3},        {aidThrottleControl, 4},
                                 {aidOppositeLock, 2},    {aidShiftMode, 4},        {aidSpinRecovery, 2},
                                 {aidAutoClutch, 2},      {aidAutopit, 2}};
    const StepLock lock;
    // Carries the colour from icon to icon, so an aid whose level is outside 0 to 3 repeats the
    // colour of the icon before it.
    uint32_t colour = 0;
    int icon = 0;
    for (const auto& [aid, levels] : shown)
        SetQuadColor(icons, icon++,
                     colour = GetAidColour(levels, GetPlayerModel().GetDriverAid(aid), colour));
    SetQuadColor(icons, icon, GetAidColour(2, controller->autoReverse, colour));
}
