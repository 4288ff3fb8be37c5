// The least that the program needs.
#pragma once

class VideoDriver;

// What to tell the player, none when all is there.
[[nodiscard]] const char* FindLackOfDisplay(const VideoDriver& driver);
