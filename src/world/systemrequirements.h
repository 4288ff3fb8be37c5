// The least that the program needs.
#pragma once

class VideoDriver;

// The message for the player when the display lacks something; null when it lacks nothing.
[[nodiscard]] const char* FindLackOfDisplay(const VideoDriver& driver);
