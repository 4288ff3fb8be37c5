// The sounds around the track.
#pragma once

void TriggerPitHorn(float time);  // s of simulation time
