// The keyboard's keys by their scan codes.
#pragma once

[[nodiscard]] bool IsKeyTriggered(int scanCode);  // held down
