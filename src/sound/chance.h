// The random numbers of sounds. They are drawn apart from the simulation's, so that a race goes the same way
// whatever is heard of it.
#pragma once

#include <cstddef>
#include <random>

namespace chance {

inline std::minstd_rand& Generator() {
    thread_local std::minstd_rand generator(std::random_device{}());
    return generator;
}
inline float Unit() { return std::uniform_real_distribution<float>()(Generator()); }  // 0 to 1
inline float Signed() { return 2 * Unit() - 1; }
inline size_t Below(size_t count) { return Generator()() % count; }

}  // namespace chance
