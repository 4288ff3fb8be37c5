// The keyboard's keys by their scan codes.
#pragma once

#include <cstdint>
#include <span>

[[nodiscard]] bool IsKeyTriggered(int scanCode);  // held down
// Typed since the last step, with 0x1000 added for Ctrl, 0x2000 for Alt, 0x4000 for Num Lock and 0x8000 for
// Shift. Simulation thread; none while text is being entered.
[[nodiscard]] bool IsKeyTyped(uint16_t code);
// The same codes since the last frame, as they were typed: on the main thread.
[[nodiscard]] std::span<const uint16_t> GetFrameTypedKeys();
