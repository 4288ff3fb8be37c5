// The tool bar with which the pictures of three screens are corrected, screen by screen.
#pragma once

void ToggleCameraAdjustBar(bool show);
[[nodiscard]] bool IsCameraAdjustBarOpen();
