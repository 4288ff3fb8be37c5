/*
 * Rebuilds a wheel in place, keeping only its index, since its mutex rules out assigning a fresh
 * one.
 */
#include "vehicle/highdetail/highdetailwheel.h"

#include <memory>

#include "tyre/rigidring/rigidringtire.h"

HighDetailWheel::HighDetailWheel() = default;
HighDetailWheel::~HighDetailWheel() = default;

void HighDetailWheel::Reset() {
    const int index = wheelIndex;
    std::destroy_at(this);
    std::construct_at(this);
    wheelIndex = index;
}
