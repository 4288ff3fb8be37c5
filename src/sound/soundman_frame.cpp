// Which sounds run in each frame, and when all of them fall silent.
#include "ai/editor/waypointeditor.h"
#include "camera/replay/replayman.h"
#include "camera/viewtypes.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "scene/instance.h"
#include "sound/ambient/listenerreverb.h"
#include "sound/ambient/stocksounds.h"
#include "sound/ambientsound.h"
#include "sound/commentary.h"
#include "sound/mixer/mixer.h"
#include "sound/music.h"
#include "sound/soundman.h"
#include "sound/vehiclesound.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/weather/weathersample.h"

namespace {

bool IsReplayShown() { return replayMan->viewActive; }
bool IsReplayStopped() { return IsReplayShown() && replayMan->IsStopped(); }

// Whether the world moves for the listener.
bool IsFrameLive() {
    if (IsReplayShown()) return !IsReplayStopped();
    return !game->IsPaused() && (!options->monitorMode || playerFile->realtimeInMonitor);
}

}  // namespace

void SoundMan::Update() {
    Expect(!physicsThread->IsCurrentThread());
    if (netComm->IsServer()) return;
    // Where the session itself is not heard, nobody else would end the loops that a replay leaves.
    const bool replayEnded = std::exchange(replayHeard, IsReplayShown()) && !replayHeard;
    if (replayEnded || IsReplayStopped()) StopAllSounds();
    if (IsFrameLive())
        UpdateLiveSounds();
    else
        ResetListenerReverb();
    if (!waypointEditor->IsActive()) UpdateCommentary();
    if (options->monitorMode && !IsReplayShown())
        UpdatePitSounds();
    else
        ClosePitSounds();
}

void SoundMan::UpdateLiveSounds() {
    SetVisGroups(VisGroup::notInMirror, true);
    if (!soundSystem) return;
    if (!UpdateListenerReverb()) ResetListenerReverb();
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) slot->vehicle->sound->Update();
    if (dynMan->IsSafetyCarInUse()) dynMan->GetSafetyCar().vehicle->sound->Update();
    UpdateAmbientSounds();
    if (stockSounds) stockSounds->UpdateRain(float(GetShownWeather().GetRainDensity()));
    soundSystem->Update();
}
