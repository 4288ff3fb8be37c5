// What the program shows in the scene itself: the Wren's instruments, and the mark of the player's grid
// place.
#pragma once

#include <string>
#include <vector>

#include "kit/picture.h"

struct PackedFile;

Picture PaintNeedle();
void SaveArchive(const std::string& path, const std::vector<PackedFile>& files);

// `BuildWrenInstruments` and `BuildGridMarker` write their files below the data root.
void BuildWrenInstruments(const std::string& root);
void BuildGridMarker(const std::string& root);
