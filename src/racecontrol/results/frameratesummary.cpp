// The plain summary of the last session, for scripts that measure the program.
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "hud/readouts/timing.h"
#include "racecontrol/field.h"
#include "racecontrol/results/results.h"
#include "world/frameratedisplay.h"
#include "world/vidman.h"

namespace {

std::string FormatTimeLine(const VehicleScoring& score) {
    if (!game->IsRaceSession()) {
        if (score.bestLap <= 0) return "Time=--:--.---\n";
        const SplitTime time = SplitMinutes(score.bestLap);
        return FormatText("Time=%2d:%06.3f\n", time.minutes, time.seconds);
    }
    if (score.finishStatus == disqualifiedVehicle) return "Time=DQ\n";
    if (score.finishStatus != finishedVehicle) return "Time=DNF\n";
    const SplitTime time = SplitHours(score.finishTime);
    return FormatText("Time=%2d:%02d:%06.3f\n", time.hours, time.minutes, time.seconds);
}

std::string Describe(const VehicleSlot& slot) {
    const VehicleScoring& score = *slot.scoring;
    std::string text = FormatText("Place=%d\nDriver=%s\nVehicle=%s\nLaps=%d\nPitLaps= ", score.place,
                                  slot.GetDriverName().c_str(), slot.vehicleDescription.c_str(), score.laps);
    for (int i = 0; score.GetPitLap(i) >= 0; ++i) text += FormatText("%d ", score.GetPitLap(i));
    return text + "\n" + FormatTimeLine(score);
}

}  // namespace

void WriteRaceDataFile() {
    if (!HasOption("+racedata")) return;
    const double seconds = vidMan->realTimeSinceRestart;
    std::string text = FormatText("Min FR=%d, Max FR= %d, Avg FR= %d\n", int(frameRateDisplay.GetLowest()),
                                  int(frameRateDisplay.GetHighest()),
                                  seconds > 0 ? int(vidMan->framesSinceRestart / seconds) : 0);
    for (int place = 1; place <= dynMan->GetActiveCount(); ++place)
        for (const VehicleSlot& slot : field::Slots())
            if (slot.scoring->place == place) text += Describe(slot);
    const std::string path = MakePath(Folder::userData, "results0.txt");
    if (!WriteBinaryFile(path, text)) TRACE(1, "could not write %s", path.c_str());
}
