// The music of the menus: the files of the music folder, round and round from one that chance picks. Other
// rooms control it through the functions in soundman.h.
#pragma once

#include <string>
#include <vector>

#include "sound/soundsystem.h"

class Music {
  public:
    void BuildMusicList();
    void Start();
    void Stop();
    void Update(float seconds);
    void FadeOut();
    void Release() { stream.reset(); }

    StreamPointer stream;  // none before the first start

  private:
    bool IsOn() const { return enabled && stream; }
    void Fade(float seconds);

    std::vector<std::string> files;
    size_t cursor = 0;
    bool enabled = false;
    float fadeRate = 0;  // of the volume, 1/s; 0: it does not fade
};
