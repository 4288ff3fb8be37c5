// Lines of text that the editors put on the screen for a while. Main thread.
#pragma once

#include <cstdint>
#include <string_view>

// Shows a text at a pixel, for `lifetime` seconds of real time. Colour 0 and scale 0 keep the font's own. The
// tag tells who has put the text there.
void AddScreenMessage(std::string_view text, int x, int y, int32_t tag, uint32_t color, float lifetime,
                      float scale = 0);
void ShowEditorMessage(std::string_view text);  // near the middle for two seconds, and in the log
void DrawScreenMessages();                      // also drops messages whose time is over
void ClearScreenMessages();
[[nodiscard]] size_t CountScreenMessages();

void DrawDebugText(std::string_view text, int x, int y, float scale = 0, uint32_t color = 0);
