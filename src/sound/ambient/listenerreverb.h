// The echo of the walls beside the viewed car, for those who ride with it.
#pragma once

[[nodiscard]] bool UpdateListenerReverb();  // false when no wall is near enough to be heard
void ResetListenerReverb();
