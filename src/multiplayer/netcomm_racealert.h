// Calls a player back who has turned to something else while he waited for the race. Main thread.
#pragma once

#include "multiplayer/netcomm.h"
#include "sound/soundsystem.h"

struct NetComm::Alert {
    SoundPointer sound;

    void LoadSoundFile();  // called for each track: a change of speakers unloads all sounds
};
