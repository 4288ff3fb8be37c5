// The names of a car's aerodynamic parts in the garage.
#pragma once

#include <cstdint>

// The label that the car's file gives to an aerodynamic part. Null for a parameter whose label is the
// script's.
const char* FindAeroLabel(int index, uint32_t flags);
