/*
 * Defines the constructor and destructor here, below the include of the tyre's header.
 */
#include "vehicle/highdetailwheel.h"

#include "tyre/rigidringtire.h"

HighDetailWheel::HighDetailWheel() = default;
HighDetailWheel::~HighDetailWheel() = default;
