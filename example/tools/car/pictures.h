// The pictures of the car Wren: the liveries of its teams, and what all of them share.
#pragma once

#include <span>
#include <string>

#include "kit/picture.h"

struct Team {
    const char *name, *fullName;  // on the car, and in the vehicle files
    Paint ground, band, lettering;
    int firstNumber;  // of its two cars
};
std::span<const Team> GetTeams();  // the works team first

inline constexpr float shadeWidth = 2.6f, shadeLength = 4.8f;  // m that the picture of the car's shade covers

// The files' names begin with `name`, followed by the part that each is for.
void PaintCarPictures(const std::string& folder, const std::string& name);
