// What the menus show of the cars, their teams and the two series.
#pragma once

#include <string>

class Portrait;

// Needs the car's own pictures in its folder.
void PaintCarCards(const std::string& root, const std::string& carFolder, Portrait& portrait);
