#include "sound/soundman.h"

#include "ai/editor/waypointeditor.h"
#include "camera/replay/replayman.h"
#include "camera/viewtypes.h"
#include "foundation/folderregistry.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/system.h"
#include "scene/instance.h"
#include "sound/ambient/listenerreverb.h"
#include "sound/ambient/stocksounds.h"
#include "sound/ambientsound.h"
#include "sound/commentary.h"
#include "sound/mixer/mixer.h"
#include "sound/music.h"
#include "sound/samplefiles.h"
#include "sound/vehiclesound.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"
#include "vehicle/vehicle.h"
#include "world/weather/weathersample.h"

namespace {

using beepSoundSystem::beepObject;

bool IsReplayShown() { return replayMan->viewActive; }
bool IsReplayStopped() { return IsReplayShown() && replayMan->IsStopped(); }

// Whether the world moves for the listener.
bool IsFrameLive() {
    if (IsReplayShown()) return !IsReplayStopped();
    return !game->IsPaused() && (!options->monitorMode || playerFile->realtimeInMonitor);
}

// Files of the sound folder.
constexpr std::string_view pitSoundsFile = "Pit\\pitSounds.mp3";

constexpr std::string_view notificationFiles[Notification::count] = {
    "options\\welcome.wav",   "options\\playerJoined.wav",  "options\\playerLeft.wav",
    "Secondary\\Horn.wav",    "options\\chatMessageIn.wav", "ambient\\thunder_1.wav",
    "ambient\\thunder_2.wav", "ambient\\thunder_3.wav",     "click.wav",
    "CoinDrop.wav",
};

}  // namespace

SoundMan::SoundMan() : music(std::make_unique<Music>()) {}

SoundMan::~SoundMan() {
    EndSession();
    DestroySoundSystem();
}

// --- life -----------------------------------------------------------------------------------------

void SoundMan::ParseCommandLine(std::string_view text) {
    if (ContainsNoCase(text, "+nosound")) noSound = true;
}

void SoundMan::Enter() {
    TRACE(2, "Entered Sound::Enter()");
    DestroySoundSystem();
    ForgetSoundFaults();
    if (noSound || netComm->IsServer()) {  // nobody listens to a server
        TRACE(1, "Sound is switched off");
        return;
    }
    StartSoundSystem();
    music->BuildMusicList();
}

void SoundMan::StartSoundSystem() {
    beepObject& system = GetSoundSystem();
    inverseSpeedOfSound = 1 / playerFile->speedOfSound;
    system.SetSampleRate(beepObject::fullRate);
    if (system.Startup() != 0) {
        TRACE(1, "Could not create sound system");
        return;
    }
    system.SetMasterVolume(1);
    system.SetVoiceCount(playerFile->maximumEffects);
    soundSystem = &system;
    ResetListenerReverb();  // also sets how loud sounds are without reverb
}

void SoundMan::DestroySoundSystem() {
    music->Release();
    notifications.reset();
    if (soundSystem) std::exchange(soundSystem, nullptr)->Shutdown();
}

void SoundMan::Setup() {
    TRACE(2, "Entered Sound::Setup()");
    if (!soundSystem || GetSoundSystem().GetOutput()->IsConnected()) return;
    Enter();  // the sound server has been restarted: only a new output is heard
    if (optionsScreens) optionsScreens->ReloadSounds();
}

void SoundMan::Init() {
    TRACE(2, "Entered Sound::Init()");
    if (soundSystem) soundSystem->SetVoiceCount(playerFile->maximumEffects);  // the player may change it
    {
        SampleFolders folders;
        AddAmbientFolders(folders);
        LoadAmbientEmitters();
        if (soundSystem) stockSounds = std::make_unique<StockSounds>();
    }
    InitCommentary();
    OpenPitSounds();
}

void SoundMan::Restart() {
    TRACE(2, "Entered Sound::Restart()");
    StopMusic();
    ClosePitSounds();  // a session that begins paused would only pause them
    ResetAmbientEmitters();
    RestartCommentary();
    if (!soundSystem) return;
    soundSystem->SetRateFactor(1);
    soundSystem->SetListenerGain(1);
}

void SoundMan::Post() {
    TRACE(2, "Entered Sound::Post()");
    ResetListenerReverb();
    EndSession();
}

void SoundMan::EndSession() {
    DeleteAmbientSounds();
    stockSounds.reset();
    EndCommentary();
    pitSounds.reset();
}

void SoundMan::Exit() {
    TRACE(2, "Entered Sound::Exit()");
    StopMusic();
    DestroySoundSystem();
}

// --- for the other components ---------------------------------------------------------------------

void SetSoundServiceMode(bool on) {
    if (soundSystem) soundSystem->Service(on ? beepObject::menuMode : beepObject::drivingMode);
}

void StopAllSounds() {
    if (soundSystem) soundSystem->StopAll();
}

void PauseAllSounds() {
    if (soundSystem) soundSystem->PauseAll();
}

void ResumeAllSounds() {
    if (soundSystem) soundSystem->ResumeAll();
}

void PlayStartLightSound(int lightsLeft) {
    if (soundMan->stockSounds) soundMan->stockSounds->PlayStartLight(lightsLeft);
}

void PlayRandomThunder(float volume) {
    if (soundMan->stockSounds) soundMan->stockSounds->PlayThunder(volume);
}

// --- each frame -----------------------------------------------------------------------------------

void SoundMan::Update() {
    Expect(!physicsThread->IsCurrentThread());
    if (netComm->IsServer()) return;
    // When a replay ends, all sounds stop. If the session behind it stands still, no sounds are updated, and
    // the replay's loops would go on for ever.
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

// --- the pits, while the player sits at the monitor -----------------------------------------------

void SoundMan::OpenPitSounds() {
    if (soundSystem && !pitSounds && platform::FileExists(MakePath(Folder::sounds, pitSoundsFile)))
        pitSounds = soundSystem->CreateStream();
}

void SoundMan::UpdatePitSounds() {
    if (!pitSounds) return;
    // The player can change both volumes on the sound page, which he can open at the monitor.
    pitSounds->SetVolume(playerFile->soundFXVolume * playerFile->pitVolume);
    if (!pitSounds->IsActive()) pitSounds->OpenFile({MakePath(Folder::sounds, pitSoundsFile)});
}

void SoundMan::ClosePitSounds() {
    if (pitSounds) pitSounds->Close();
}

// --- notices --------------------------------------------------------------------------------------

void SoundMan::PlayNotification(int32_t index) {
    if (!soundSystem || index < 0 || index >= Notification::count) return;
    if (!notifications) notifications = soundSystem->CreateStream();
    notifications->OpenFile({MakePath(Folder::sounds, notificationFiles[index])});
}

void PlayNotificationSound(int32_t index) { soundMan->PlayNotification(index); }
