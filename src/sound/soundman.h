// The sound component.
#pragma once

#include <string_view>

#include "foundation/engineerror.h"

class SoundMan : public GameComponent {
  public:
    void ParseCommandLine(std::string_view text);
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void Update();  // main thread, every frame of Run
    void Post();
    void Exit();
};

inline SoundMan* soundMan = nullptr;

void RunSpotter();                  // simulation thread, first in every step
void SetSoundServiceMode(bool on);  // while a session loads
void FadeOutMusic();
void UpdateMusic(double seconds);
void PauseAllSounds();
void ResumeAllSounds();
void PlayStartLightSound(int lightsLeft);  // 0: green
void PlayRandomThunder(float volume);      // 0 to 1
