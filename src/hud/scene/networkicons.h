// The small pictures that tell how a network session fares, and the backdrop of the vehicles' labels.
#pragma once

#include "hud/drawing/flat.h"

enum class StatusBitmap { labelBackdrop, netProblem, nextTrack, nextSession, spinner, count };

void LoadStatusBitmaps();
void ReleaseStatusBitmaps();
// The place is in pixels of the UI area. False when the picture is not loaded.
bool DrawStatusBitmap(StatusBitmap bitmap, int x, int y, int width, int height, uint32_t colour);
void DrawNetworkStatusIcons();
