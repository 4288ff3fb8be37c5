// Content beside the example that leaves out all that a maker may leave out.
#pragma once

#include <string>

#include "support/dataroot.h"

// Another layout of Larkfield. `database` holds further lines for its .gdb file.
inline void AddLayout(const StartFolder& folder, const std::string& name, const std::string& database = {}) {
    const std::string place = "Forgeyard/Locations/Larkfield/";
    for (const char* extension : {".scn", ".aiw"})
        folder.Write(place + name + extension, folder.Read(place + "Larkfield" + extension));
    folder.Write(place + name + ".gdb", name + "\n{\n  Filter Properties = EXAMPLE\n" + database + "}\n");
}

// The series "plain": nameless cars, a filter that ends in an exclusion, and two tracks of one event name.
inline void AddPlainSeries(const StartFolder& folder) {
    for (const char* name : {"plain_a", "plain_b", "plain_c"})
        folder.Write(std::string("Forgeyard/Vehicles/Wren/") + name + ".veh",
                     "HDVehicle=\"wren.hdv\"\nHeadPhysics=\"wren_head.ini\"\nGraphics=\"wren.gen\"\n"
                     "Sounds=\"wren.sfx\"\nCameras=\"wren.cam\"\nClasses=\"PLAIN\"\n");
    for (const char* name : {"PlainOne", "PlainTwo"}) AddLayout(folder, name, "  EventName = Grand Prix\n");
    folder.Write("Forgeyard/KVN/plain.kvn",
                 "Vehicle Filter = PLAIN !PROTOTYPE\n"
                 "Season = Plain\n{\n  SceneOrder\n  {\n    PlainTwo\n    PlainOne\n  }\n}\n");
}
