// The looks of the menu builder, as the script sets them, and what the builder is doing.
#pragma once

#include <cstdint>

struct BuilderSettings {
    struct MenuColours {
        uint32_t outside, inside, selection;  // RGB
    };
    static constexpr int fewestMenuItems = 6, mostMenuItems = 35;

    MenuColours coloursA{0x333333, 0x553355, 0x445544}, coloursB{0x661155, 0x333333, 0x666666};
    uint32_t highlightedSection = 0x661155;
    int maxMenuItems = 15;
    bool verbose = true;

    bool active = false;           // the builder takes the mouse and the keys
    bool developmentMode = false;  // the builder has been active since the scripts were last written
    bool showFrameRate = false;
};
