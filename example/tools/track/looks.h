// The materials of the tracks. The terrain file gives them their surfaces by the start of their names.
#pragma once

#include "kit/meshbuilder.h"

// How far before a wall a picture on it stands, in metres. With less, the wall would cover the picture when
// seen from afar.
constexpr float beforeWall = 0.05f;

// For the race surface, whose vertex colours are the game's: they tell of rubber and water.
inline MaterialLook LivingRoad(const char* texture, const char* stains = "PLAIN.TGA") {
    return {.texture = texture,
            .shader = "L2BUMPREFSPECMAPT0XT1MATALPHAVERTEXALPHAADDGROOVE",
            .secondTexture = stains};
}

inline const MaterialTable looks = {
    {"ROAD", LivingRoad("ROAD.TGA", "OLDRUBBER.TGA")},
    {"ROADGRID", LivingRoad("ROADGRID.TGA", "OLDRUBBER.TGA")},
    {"ROADLINE", LivingRoad("ROADLINE.TGA", "OLDRUBBER.TGA")},
    {"PITROAD", LivingRoad("PITROAD.TGA")},
    {"PITROADAPRON", LivingRoad("APRON.TGA")},
    {"KERB", LivingRoad("KERB.TGA")},
    {"GRASS", {.texture = "GRASS.TGA"}},
    {"WALLRAIL", {.texture = "RAIL.TGA", .shader = "L2SPECULART0", .twoSided = true}},
    {"WALLPIT", {.texture = "PITWALL.TGA"}},
    {"WALLTYRES", {.texture = "TYRES.TGA", .twoSided = true}},
    {"BOARDS", {.texture = "BOARDS.TGA"}},
    {"NUMBERS", {.texture = "NUMBERS.TGA"}},
    {"WALLGARAGE", {.texture = "GARAGES.TGA"}},
    // A material with "NIGHT_" in its name shines after sunset.
    {"WALLNIGHT_GLASS", {.texture = "WINDOWS.TGA", .shader = "L2PAINTT0"}},
    {"WALLBAY", {.texture = "BAY.TGA"}},
    {"WALLCONCRETE", {.texture = "APRON.TGA"}},
    {"CROWD", {.texture = "CROWD.TGA"}},
    {"WALLMETAL", {.texture = "METAL.TGA", .twoSided = true}},
    {"LIGHTBOX", {.color = 0x16181A}},
    {"LAMPGLOW", {.shader = "L2NOLIGHTINGT0"}},
    {"TREES", {.texture = "TREES.TGA", .shader = "L2DIFFUSENOSHADOWT0", .cutOut = true, .twoSided = true}},
    {"FOREST", {.texture = "FOREST.TGA", .shader = "L2DIFFUSENOSHADOWT0", .cutOut = true, .twoSided = true}},
    {"HEDGE", {.texture = "HEDGE.TGA", .shader = "L2DIFFUSENOSHADOWT0", .cutOut = true, .twoSided = true}},
    {"HILLS", {.texture = "HILLS.TGA", .shader = "L2DIFFUSENOSHADOWT0"}},
    {"MARKS", {.color = 0xE8C020}},
    {"CONE", {.color = 0xF0500C}},
    {"CONEBAND", {.color = 0xF0F0F0}},
    {"LINE", {.texture = ""}},
};
