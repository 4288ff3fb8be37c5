// The sound component: it starts the sound system, runs the sounds of every frame, and plays those that
// belong to no object. Main thread. Without a sound system none of it does anything.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "foundation/engineerror.h"

class Music;
class StockSounds;
namespace beepSoundSystem {
class beepStream;
}

struct Notification {
    enum : int32_t { welcome, playerJoined, playerLeft, horn, chatMessage, count = 10 };
};

class SoundMan : public GameComponent {
  public:
    SoundMan();
    ~SoundMan() override;

    void ParseCommandLine(std::string_view text);
    void Enter();  // called again after Exit, it applies changed output settings
    void Setup();
    void Init();
    void Restart();
    void Update();  // called in every frame while the game is in the state `Run`
    void Post();
    void Exit();

    void PlayNotification(int32_t index);

    bool noSound = false;                   // set by "+nosound" on the command line
    float inverseSpeedOfSound = 1.f / 330;  // s/m
    float reverbWetLevel = 0;               // of every voice
    const std::unique_ptr<Music> music;
    std::unique_ptr<StockSounds> stockSounds;  // only in a session with sound

  private:
    void StartSoundSystem();
    void DestroySoundSystem();
    void EndSession();
    void UpdateLiveSounds();
    void OpenPitSounds();
    void UpdatePitSounds();
    void ClosePitSounds();

    std::unique_ptr<beepSoundSystem::beepStream> pitSounds, notifications;
    bool replayHeard = false;  // a replay was shown in the frame before
};

inline SoundMan* soundMan = nullptr;

void RunSpotter();                  // called on the simulation thread, first in every step
void SetSoundServiceMode(bool on);  // on: while a session loads, and between driving and the menus
void StopAllSounds();
void PauseAllSounds();
void ResumeAllSounds();
void PlayNotificationSound(int32_t index);  // `index` is one of `Notification`
void PlayStartLightSound(int lightsLeft);   // 0 stands for the green light
void PlayRandomThunder(float volume);       // 0 to 1

// --- the menus' music ---
void StartMusic();
void StopMusic();
void UpdateMusic(double seconds);  // called in every frame of the menus; 0 stands for the frame's length
void FadeOutMusic();
void SetMusicVolume(float volume);
[[nodiscard]] bool IsMusicPlaying();
