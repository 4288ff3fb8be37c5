#pragma once

#include <string>

// Ten pictures a second of 32 x 16 pixels without compression: a white bar that goes one pixel a frame.
void WriteMovie(const std::string& name, int frames);
