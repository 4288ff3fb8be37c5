#include "sound/music.h"

#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "game/settings/plrfile.h"
#include "sound/chance.h"
#include "sound/soundman.h"
#include "world/vidman.h"

namespace {

constexpr float fadeOutTime = 1;  // s

beepSoundSystem::beepStream* GetStream() { return soundMan->music->stream.get(); }

}  // namespace

void Music::BuildMusicList() {
    files.clear();
    for (const std::string_view pattern : {"*.wav", "*.mp3"}) {
        DirectoryScan scan;
        scan.Scan(pattern, MakePath(Folder::music), {.archives = false});
        files.insert(files.end(), scan.begin(), scan.end());
    }
    cursor = files.empty() ? 0 : chance::Below(files.size());
}

void Music::Start() {
    if (!stream && soundSystem) stream = soundSystem->CreateStream();
    if (!stream) return;
    enabled = true;
    fadeRate = 0;
    stream->SetVolume(playerFile->musicVolume);
}

void Music::Stop() {
    if (stream) stream->Close();
    enabled = false;
}

void Music::Update(float seconds) {
    if (!IsOn() || stream->GetVolume() <= 0) return;
    if (stream->IsActive()) return Fade(seconds);
    if (files.empty()) return;
    cursor = (cursor + 1) % files.size();
    stream->OpenFile({files[cursor]});
}

void Music::Fade(float seconds) {
    if (fadeRate > 0) stream->SetVolume(std::max(stream->GetVolume() - fadeRate * seconds, 0.f));
}

void Music::FadeOut() {
    if (IsOn()) fadeRate = stream->GetVolume() / fadeOutTime;
}

void StartMusic() { soundMan->music->Start(); }
void StopMusic() { soundMan->music->Stop(); }
void UpdateMusic(double seconds) {
    soundMan->music->Update(float(seconds > 0 ? seconds : vidMan->frameTime));
}
void FadeOutMusic() { soundMan->music->FadeOut(); }
bool IsMusicPlaying() { return GetStream() && GetStream()->IsActive(); }

void SetMusicVolume(float volume) {
    if (GetStream()) GetStream()->SetVolume(volume);
}
