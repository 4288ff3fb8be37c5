// How often parts of the cars fail: the profile's "Failure Rate".
#pragma once

#include <cstdint>

enum FailureRate : int32_t {
    noFailures,
    normalFailures,
    timeScaledFailures,  // as many failures in a short race as in one of full length
    scriptedFailures
};
