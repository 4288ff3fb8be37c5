/*
 * Turns the state of a replay into short texts about the viewed vehicle: its driver, its sector
 * and lap timing, and its motion and engine. Options_ReplayText::Update fetches the viewed slot
 * anew on each call and chooses a describing function by widget type, so the text follows the
 * cameras to another vehicle. DescribeInstantReplay works apart from the widget and compares the
 * session's time with the replay's target time.
 */
#include "screens/replay/replaytexts.h"

#include "camera/replay/checkpoints.h"
#include "camera/replay/replayman.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/speedunit.h"
#include "hud/readouts/lampsandgauges.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

// A place below 1 is left out and the name stands alone, while place 3 gives "(3) " and the name.
std::string DescribeDriver(const VehicleSlot* slot) {
    if (!slot) return "---";
    const int32_t place = slot->scoring->place;
    return place < 1 ? slot->GetDriverName() : FormatText("(%d) %s", place, slot->GetDriverName().c_str());
}

std::string DescribeNumber(std::string_view label, int number) {
    return TranslateText(label) + " " + (number < 0 ? TranslateText("N/A") : std::to_string(number));
}

// How much of a sector or a lap has been run, and how long all of it took.
std::string DescribeProgress(float run, float whole) {
    constexpr float longest = 1e6f;  // s; the times come from a file
    // The negated test also catches NaN, which fails both comparisons, so NaN and negative times
    // give an empty text.
    if (!(run >= 0 && whole >= 0)) return {};
    // The cap keeps both conversions within an int, as 1e6 s make 1e9 ms. The time run is cut to
    // whole seconds and the whole is rounded to milliseconds: 75.9 and 83.456 give "1:15 /
    // 1:23.456".
    const int seconds = int(std::min(run, longest)), ms = RoundFloatToInt(std::min(whole, longest) * 1000);
    return FormatText("%d:%02d / %d:%02d.%03d", seconds / 60, seconds % 60, ms / 60000, ms / 1000 % 60,
                      ms % 1000);
}

std::string DescribeTiming(WidgetType type, const CheckPointInfo& info) {
    constexpr int lastSector = 3;
    switch (type) {
        case APP_TextValue_ReplaySectorNumber:
            // Sector 0 stands for the last one and shows as 3, while a negative sector shows as
            // N/A.
            return DescribeNumber("Sector", info.sector == 0 ? lastSector : info.sector);
        case APP_TextValue_ReplaySectorTime:
            return DescribeProgress(info.timeIntoSegment, info.segmentDuration);
        case APP_TextValue_ReplayLapNumber:
            return DescribeNumber("Lap", info.lap);
        default:
            return DescribeProgress(info.timeIntoLap, info.lapTime);
    }
}

std::string RoundedWithUnit(double value, std::string_view unit) {
    return FormatText("%d %s", RoundFloatToInt(float(value)), TranslateText(unit).c_str());
}

// The slot must be in use, since its vehicle is read without a test; Update checks this before the
// call.
std::string DescribeVehicleState(WidgetType type, const VehicleSlot& slot) {
    // Reads the state that is drawn, since a replay moves nothing else of a vehicle.
    const std::lock_guard lock(slot.vehicle->frameStateLock);
    const FrameState& shown = slot.vehicle->frameState;
    switch (type) {
        case APP_TextValue_ReplaySpeed:
            return RoundedWithUnit(shown.velocity.Length() * GetSpeedUnit().perMeterPerSecond,
                                   GetSpeedUnit().name);
        case APP_TextValue_ReplayGear:
            return FormatText("%s %c", TranslateText("Gear:").c_str(), GetGearChar(shown.gear));
        case APP_TextValue_ReplayRPM:
            return RoundedWithUnit(shown.engineSpeed * rpmPerRadPerSec, "RPM");
        default:
            const UpgradeCode c = slot.GetUpgradeCode();
            return FormatText("%02x%02x%02x%02x %02x%02x%02x%02x", c[0], c[1], c[2], c[3], c[4], c[5], c[6],
                              c[7]);
    }
}

}  // namespace

// Without a slot, the driver shows as dashes, the timing types describe a default CheckPointInfo,
// and the vehicle's state is blank.
void Options_ReplayText::Update() {
    const VehicleSlot* slot = dynMan->GetViewedSlot();
    if (type == APP_TextValue_ReplayCurrentDriver)
        SetText(DescribeDriver(slot));
    else if (IsBetween(type, APP_TextValue_ReplaySectorNumber, APP_TextValue_ReplayLapTime))
        SetText(DescribeTiming(type, slot ? replayMan->GetCheckPointInfo(slot->index) : CheckPointInfo()));
    else
        SetText(slot && slot->IsInUse() ? DescribeVehicleState(type, *slot) : "");
}

std::string DescribeInstantReplay() {
    const int delay = replayMan->IsInstantReplay()
                          ? RoundFloatToInt(float(game->GetSimTime() - replayMan->GetTargetTime()))
                          : 0;
    // A delay that rounds to 0 s counts as live, as does the time outside an instant replay. A
    // target time ahead of the session gives a negative delay, shown as N/A.
    if (delay == 0) return TranslateText("*LIVE*");
    return TranslateText("Tape Delay:") + " " +
           (delay < 0 ? TranslateText("N/A") : RoundedWithUnit(delay, "s"));
}
