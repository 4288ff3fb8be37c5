// Marks on the ground where a car has to stand. What other rooms call is in onscreen.h.
#pragma once

void ForgetGridMarker();  // when its scene is unloaded
