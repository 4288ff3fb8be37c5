// The tool bars with which a maker of cars tunes the head lights of the viewed car, its wipers and the rain
// on its glass. Main thread.
#pragma once

void OpenLightBars();
void CloseLightBars();
[[nodiscard]] bool AreLightBarsOpen();
