// Constants of nature, and the factors between SI units and those that files and displays use.
// Those that end in F keep arithmetic in single precision.
#pragma once

#include <numbers>

inline constexpr double pi = std::numbers::pi;
inline constexpr double radiansPerDegree = pi / 180, degreesPerRadian = 180 / pi;
inline constexpr double radPerSecPerRpm = pi / 30, rpmPerRadPerSec = 30 / pi;
inline constexpr double gravity = 9.81;        // m/s2
inline constexpr double celsiusZero = 273.15;  // K

inline constexpr float piF = float(pi);
inline constexpr float radiansPerDegreeF = float(radiansPerDegree),
                       degreesPerRadianF = float(degreesPerRadian);
inline constexpr float radPerSecPerRpmF = float(radPerSecPerRpm), rpmPerRadPerSecF = float(rpmPerRadPerSec);
inline constexpr float gravityF = float(gravity);
