// The names of a car's aerodynamic parts in the garage.
#pragma once

#include <cstdint>

// The car's file says what its aerodynamic parts are. None for a parameter whose label is the script's.
const char* FindAeroLabel(int index, uint32_t flags);
