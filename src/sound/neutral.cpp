// Answers for what is not built yet: the pieces that stand here are missing.
#include "sound/ambientsound.h"
#include "sound/commentary.h"
#include "sound/soundman.h"
#include "sound/soundsystem.h"
#include "sound/vehiclesound.h"

#include "foundation/tracelog.h"

void SoundMan::ParseCommandLine(std::string_view) {}
void SoundMan::Enter() { TRACE(2, "Entered Sound::Enter()"); }
void SoundMan::Setup() { TRACE(2, "Entered Sound::Setup()"); }
void SoundMan::Init() { TRACE(2, "Entered Sound::Init()"); }
void SoundMan::Restart() { TRACE(2, "Entered Sound::Restart()"); }
void SoundMan::Update() {}
void SoundMan::Post() { TRACE(2, "Entered Sound::Post()"); }
void SoundMan::Exit() { TRACE(2, "Entered Sound::Exit()"); }
void RunSpotter() {}
void PauseAllSounds() {}
void ResumeAllSounds() {}
void PlayStartLightSound(int) {}
void PlayRandomThunder(float) {}
void TriggerPitHorn(float) {}
void VehicleSound::Load(bool) {}
void VehicleSound::Unload() {}
void VehicleSound::StopLoopingSounds() {}
void VehicleSound::UpdateEngineScale() {}
void VehicleSound::UpdateBrakes(float, float) {}
void VehicleSound::UpdateSuspension(const Vec3&, float, float) {}
void VehicleSound::UpdateDirtyTires(float, float, const Vec3&) {}
void VehicleSound::TriggerEffectAt(int, int, float, float, const Vec3&) {}
void VehicleSound::TriggerEffect(int, int, float, float) {}
void VehicleSound::TriggerBackfire() {}
std::unique_ptr<beepSoundSystem::beepSound> LoadSound(std::string_view, float) { return nullptr; }
void TriggerCommentaryEvent(std::string_view, bool, double, double, double) {}
void WriteAmbientSoundBlocks(SmartFile&) {}
void TriggerLaptimeCommentary(const VehicleSlot&) {}
float VehicleSound::GetEffectVolume(int) const { return 0; }
void VehicleSound::SetInside(bool) {}
void SetSoundServiceMode(bool) {}
void FadeOutMusic() {}
void UpdateMusic(double) {}
