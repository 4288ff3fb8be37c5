// The board beside the track: a texture of its scene, onto which the cars' numbers are written in their
// order.
#pragma once

void LoadScoreboard();     // as the track's properties describe it
void RefreshScoreboard();  // every frame; it writes once a second
void ReleaseScoreboardFont();
