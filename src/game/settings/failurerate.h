// How often parts of the cars fail: the profile's "Failure Rate".
#pragma once

#include <cstdint>

enum FailureRate : int32_t {
    noFailures,
    normalFailures,
    timeScaledFailures,  // a short race sees as many as a whole one
    scriptedFailures
};
