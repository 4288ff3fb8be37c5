/*
 * Lets a user tune the natural speed of engine samples by ear and writes the rev ranges to a file.
 * HandleTuning switches the mode and picks the load, silences the other load, and leaves the rest
 * to TuneRevRanges, which changes the bank itself, plays one sample and shows the state.
 * SaveNowAndThen works apart from this: it writes both banks of the sound it is given, whether or
 * not the mode is on.
 */
#include "sound/vehicle/enginetuning.h"

#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "sound/samplefiles.h"

namespace {

const char* GetLoadName(EngineBank::Load load) { return load == EngineBank::coast ? "Coast" : "Power"; }

void WriteEngineRanges(SmartFile& file, const EngineBank& bank, const char* side) {
    // The last range ends at FLT_MAX after validation; this cap keeps the number in the file
    // readable.
    constexpr float openEnd = 999999;  // RPM
    for (const EngineBank::Load load : {EngineBank::coast, EngineBank::power}) {
        file.Puts(
            "// RPMs need to overlap properly from one sample to the next (maximum of two playing at once).\n"
            "// The first minimum RPM should be above zero but low enough to hear an engine stall.\n");
        for (size_t i = 0; i < bank.sets[load].count; ++i) {
            const RevRange& range = bank.sets[load].ranges[i];
            // The four numbers stand in the order in which the reader of sound files expects them,
            // converted from rad/s to RPM.
            file.Printf("EngRPM%s%s=(%zu,%9.2f,%9.2f,%9.2f)%s\n", GetLoadName(load), side, i,
                        range.minimum / radPerSecPerRpmF, std::min(range.maximum / radPerSecPerRpmF, openEnd),
                        range.GetNaturalRpm(),
                        i > 0
                            ? ""
                            : " // zero-based engine number, minimum RPM, maximum RPM, natural RPM at which "
                              "sample was recorded");
        }
        file.Puts("\n");
    }
}

}  // namespace

bool EngineTuning::HandleTuning(EngineBank& bank, const EngineVoicing& voicing) {
    const bool held = IsKeyDownInFrame(ScanCode::leftCtrl) && IsKeyDownInFrame(ScanCode::y);
    // The exchange stores the present state and returns the previous one, so a long press switches
    // only once. Each switch also returns to the power samples.
    if (!std::exchange(keysHeld, held) && held) on = !on, load = EngineBank::power;
    if (!on) return false;

    if (IsFrameControlActive(CC_QuickChat01))
        load = EngineBank::coast;
    else if (IsFrameControlActive(CC_QuickChat02))
        load = EngineBank::power;
    // Volume 0 stops the samples of the load that is not being tuned; the speed has no effect
    // here.
    bank.PlaySet(load == EngineBank::coast ? EngineBank::power : EngineBank::coast, 1, 0, voicing);
    TuneRevRanges(bank, voicing);
    return true;
}

void EngineTuning::TuneRevRanges(EngineBank& bank, const EngineVoicing& voicing) {
    constexpr int32_t rpmStep = 100, priority = 2;
    constexpr float finestStep = 1.00045137f;  // a 128th of a semitone
    if (IsFrameControlActive(CC_PitMenuUp)) rpm += rpmStep;
    if (IsFrameControlActive(CC_PitMenuDown)) rpm -= rpmStep;
    if (IsFrameControlActive(CC_QuickChat10)) selected = (selected + 1) % RevRangeSet::most;
    const RevRangeSet::Samples samples = bank.GetEngineSamples(load);
    if (!samples[selected] && !samples[0]) return;
    // The choice runs through all seven slots, so with three samples the step from the third lands
    // on an empty slot and goes back to the first.
    if (!samples[selected]) selected = 0;

    RevRange& range = bank.sets[load].ranges[selected];
    // A lower pitch per speed means a higher natural speed, so "increment" divides. It takes 128
    // steps to shift the sound by a semitone. A range without a natural speed holds 0 and stays at
    // 0.
    if (IsFrameControlActive(CC_PitMenuIncrementValue)) range.pitchPerSpeed /= finestStep;
    if (IsFrameControlActive(CC_PitMenuDecrementValue)) range.pitchPerSpeed *= finestStep;
    for (size_t i = 0; i < bank.sets[load].count; ++i)
        if (i == selected)
            samples[i]->Play(priority, voicing.position, voicing.velocity, playerFile->engineVolume / 2,
                             range.pitchPerSpeed * float(rpm) * radPerSecPerRpmF, false);
        else
            samples[i]->Stop();
    ShowState(range);
}

void EngineTuning::ShowState(const RevRange& range) const {
    constexpr int level = 3;
    // Clearing first makes the three lines replace those of the previous frame instead of piling
    // up.
    ClearMessageCenter();
    AddMessageCenterMessage(FormatText("Tune: %d RPM  %s Engine: %d  Natural: %.1f RPM", rpm,
                                       GetLoadName(load), int(selected) + 1, range.GetNaturalRpm()),
                            level);
    AddMessageCenterMessage("chat key 10 -> choose engine     pit menu up/down -> adjust RPM", level);
    AddMessageCenterMessage("pit menu inc/dec -> tune sound     chat keys 1 & 2-> choose loading", level);
}

void EngineTuning::SaveNowAndThen(const VehicleSound& sound) {
    constexpr uint32_t everyFrames = 8;
    // The first call writes, then the ninth, the seventeenth and so on. The counter's range is a
    // multiple of 8, so the rhythm survives its overflow.
    if (frames++ % everyFrames != 0) return;
    const bool written = WriteSafely("engine.sfx", [&sound](SmartFile& file) {
        file.Puts("\n");
        WriteEngineRanges(file, sound.banks[VehicleSound::insideSet], "Inside");
        WriteEngineRanges(file, sound.banks[VehicleSound::outsideSet], "Outside");
        file.Puts("\n");
    });
    if (!written) ReportSoundFault("Could not write \"engine.sfx\"");
}
