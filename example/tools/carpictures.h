// The pictures of the car Wren: the liveries of its teams, and what all of them share.
#pragma once

#include <string>

void PaintCarPictures(const std::string& folder);
