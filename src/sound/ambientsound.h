// The sounds around the track.
#pragma once

class SmartFile;

void TriggerPitHorn(float time);                // s of simulation time
void WriteAmbientSoundBlocks(SmartFile& file);  // into the track's camera file
