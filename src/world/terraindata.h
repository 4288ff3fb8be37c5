// A track's terrain data file (.tdf): how its surfaces behave and what they give off.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "world/effects/reaction.h"
#include "world/terrainmaterial.h"

struct TerrainData {
    std::vector<TerrainMaterial> materials;  // in the order of the file, then the default
    std::vector<Reaction> reactions;         // no two equal
    int32_t heightFilterMethod = 1, heightFilterPasses = 2;
    float heightFilterMaxOffset = 0.007f;  // m
    SurfaceSoundNames sounds;
    std::string searchPath, archive;  // with meshes and textures of the reactions; may be empty
};

// Reads the sections that apply to the current track, whose properties override the file's variables. None
// when the file cannot be opened; its mistakes go to the trace log.
[[nodiscard]] std::optional<TerrainData> ReadTerrainData(std::string_view fileName,
                                                         std::string_view trackName);

// As `ReadTerrainData`, with those archives open that may hold the current track's file.
[[nodiscard]] std::optional<TerrainData> ReadTrackTerrain(const std::string& fileName);

[[nodiscard]] std::string GetCommonTerrainFileName();  // for tracks that name none of their own

// The render device's number for a word like "SRCALPHA".
[[nodiscard]] uint32_t ParseBlendMode(std::string_view word);
[[nodiscard]] uint32_t ParseHexNumber(std::string_view text);  // the digits that it ends with
