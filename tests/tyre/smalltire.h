// A construction so coarse that it is analysed in moments: 7 nodes in 12 sections, and one grid point.
#pragma once

#include <string>

#include "foundation/text.h"

inline std::string SmallTireText() {
    std::string text =
        "[QuasiStaticAnalysis]\nNumSections=12\nRimVolume=0.012\nNumNodes=7\n"
        "GaugePressure=150000\nCarcassTemperature=298.15\nRotationSquared=0\n";
    // Half the profile, from one edge to the middle. [MirrorNodesAbove] supplies the other half:
    // the three nodes off the middle come twice and the one at x = 0 once, which makes the 7 of
    // NumNodes.
    constexpr double profile[][2] = {{0.09, -0.18}, {0.105, -0.24}, {0.08, -0.297}, {0, -0.3}};
    for (const auto& [x, y] : profile)
        text += FormatText(
            "[Node]\nGeometry=(%g,%g,0.012)\nBulkMaterial=(298.15,1100,1.5e7,0.4,-1,1500,1)\nTreadDepth=0."
            "004\n"
            "TreadMaterial=(298.15,1100,5e6,0.4,-1,1900,0.3)\nRingAndRim=(%d,%g)\n"
            "PlyParams=(90,0.0005,3)\nPlyMaterial=(298.15,1300,1e9,0.3,-1,1700,0.25)\n"
            "PlyParams=(0,0.0005,3)\nPlyMaterial=(298.15,1300,2e9,0.3,-1,1700,0.25)\n",
            x, y, y<-0.25, y> - 0.2 ? 1e8 : 0);
    // This has to follow the [Node] sections, as it mirrors what stands above it.
    return text + "[MirrorNodesAbove]\n";
}
