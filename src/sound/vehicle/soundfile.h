// The sound files of vehicles (.sfx): which sample goes into which slot, and how they are played.
#pragma once

#include "sound/vehiclesound.h"

enum class DistanceClass { engine, shift, other };

[[nodiscard]] bool SlotLoops(size_t slot);
[[nodiscard]] DistanceClass GetDistanceClass(size_t slot);

// What the files of one vehicle say about the samples to be made.
struct SampleChoice {
    std::array<std::array<SoundRequest, SoundSlot::count>, 2> requests;  // by side and slot
    std::array<Attenuation, 3> attenuations{{{.range = 75}, {.range = 70}, {.range = 20}}};  // by class
};

// Adds to the choice what the file says, and what the track and the player's profile say; false when there is
// no such file.
bool ReadVehicleSoundFile(VehicleSound& sound, std::string_view fileName, SampleChoice& choice);
