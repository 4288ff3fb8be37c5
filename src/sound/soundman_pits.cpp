// What is heard of the pits while the player sits at the monitor.
#include "foundation/folderregistry.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "sound/mixer/mixer.h"
#include "sound/soundman.h"

namespace {

// Below the sound folder.
constexpr std::string_view pitSoundsFile = "Pit\\pitSounds.mp3";

}  // namespace

void SoundMan::OpenPitSounds() {
    if (soundSystem && !pitSounds && platform::FileExists(MakePath(Folder::sounds, pitSoundsFile)))
        pitSounds = soundSystem->CreateStream();
}

void SoundMan::UpdatePitSounds() {
    if (!pitSounds) return;
    pitSounds->SetVolume(playerFile->soundFXVolume * playerFile->pitVolume);  // the sound page is open here
    if (!pitSounds->IsActive()) pitSounds->OpenFile({MakePath(Folder::sounds, pitSoundsFile)});
}

void SoundMan::ClosePitSounds() {
    if (pitSounds) pitSounds->Close();
}
