// Time and chance as the particles know them. Main thread.
#pragma once

[[nodiscard]] double GetEffectsTime();  // s: the replay's while one is shown, else the frame's
[[nodiscard]] float GetEffectsStep();   // s; negative while a replay runs backwards
[[nodiscard]] bool AreEffectsLaid();    // not while a replay is wound back

// These random numbers are apart from the simulation's, so that a race does not depend on how much smoke is
// drawn.
[[nodiscard]] float NextEffectsUnit();    // 0 to 1
[[nodiscard]] float NextEffectsSigned();  // -1 to 1
