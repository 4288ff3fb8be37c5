// The development tool bars over the picture.
#pragma once

namespace platform {

[[nodiscard]] bool StartToolBars(void* window);  // false when they cannot be drawn
void SetToolBarArea(int width, int height);      // pixels
void DrawToolBars();
void EndToolBars();  // deletes all bars

}  // namespace platform
