/*
 * Builds a track and a car out of the example's files in a start folder, packs each into one
 * archive under new names, and then deletes the originals. The example content must therefore be
 * in the folder first, and the deletion must come last. A new mod file finally selects both by the
 * same filter words that were written into the track's and the car's own files.
 */
#include "support/foreigncontent.h"

#include <regex>

#include "../example/tools/kit/packarchive.h"
#include "ai/path/aidatabase.h"

namespace {

constexpr const char tracks[] = "Forgeyard/Locations/", cars[] = "Forgeyard/Vehicles/";

// `from` must end in a slash, as names are appended to it directly. Sub-folders are not searched.
std::vector<PackedFile> TakeMeshes(const StartFolder& folder, const std::string& from) {
    std::vector<PackedFile> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder.folder / from))
        if (const std::string name = entry.path().filename().string(); EndsWithNoCase(name, ".gmt"))
            files.push_back({name, folder.Read(from + name)});
    return files;
}

std::string MakeScene(const std::vector<PackedFile>& meshes) {
    std::string scene =
        "SEARCHPATH=\"Forgeyard\\Locations\\Shared\"\nVIEW=MAINVIEW {\n  FOV=(75,58)\n  "
        "CLIPPLANES=(0.3,4000)\n  SIZE=(1,1)\n  CENTER=(0.5,0.5)\n  "
        "CLEAR=TRUE\n}\n";
    // The whole file name must match, in capitals at its start. A mesh that fits no pattern is
    // still packed but gets no instance. ROAD3.GMT would become the instance ROAD3, which is a
    // target for both HAT and collisions.
    const std::pair<std::regex, const char*> kinds[] = {
        {std::regex("(ROAD|VERGE|LAND)\\d.*"), "HATTARGET=TRUE COLLTARGET=TRUE"},
        {std::regex("WALL\\d.*"), "COLLTARGET=TRUE"},
        {std::regex("X(FINISH|SECTOR\\d).*"), "COLLTARGET=TRUE RENDER=FALSE"}};
    for (const PackedFile& mesh : meshes)
        for (const auto& [names, flags] : kinds)
            if (std::regex_match(mesh.name, names))
                scene += "INSTANCE=" + mesh.name.substr(0, mesh.name.size() - 4) +
                         " {\n  MESHFILE=" + mesh.name + ' ' + flags + "\n}\n";
    return scene;
}

// Keeps of a path file what the path editor saves after one recorded lap: the waypoints before those of the
// pit lane, and no way into it.
std::string KeepMainPath(const std::string& paths) {
    std::istringstream lines(paths.substr(paths.find("[Waypoint]")));
    std::string kept, waypoint;
    int count = 0;
    // Replaces just the third number: "WP_PTRS=(4,6,90" becomes "WP_PTRS=(4,6,-1".
    const std::regex branch("^(WP_PTRS=\\(-?\\d+,-?\\d+),-?\\d+");
    for (std::string line; std::getline(lines, line) && line != "wp_branchID=(1)";) {
        // A waypoint is held back until the next "wp_pos=" shows that it is complete. The branch
        // number comes after the position, so at the first one of branch 1 the waypoint in hand
        // already belongs to the pit lane and is dropped.
        if (line.starts_with("wp_pos=")) kept += std::exchange(waypoint, ""), ++count;
        if (line.starts_with("lap_length=")) kept += line + '\n';
        if (count > 0) waypoint += std::regex_replace(line, branch, "$1,-1") + '\n';
    }
    // The count includes the dropped waypoint, hence the 1 less: after three on the main path and
    // the start of a fourth, it writes 3. This header replaces the old one, whose lines before the
    // first waypoint are skipped, except the lap length.
    return FormatText("[Waypoint]\ntrackstate=%d\nnumber_waypoints=%d\n",
                      TrackState::corridorsFound | TrackState::mainPathComplete, count - 1) +
           kept;
}

void MakeTrack(const StartFolder& folder) {
    const std::string source = std::string(tracks) + "Larkfield/", name = foreignTrack;
    std::vector<PackedFile> files = TakeMeshes(folder, source);
    // `MakeScene` runs before the new entry is added, so it sees the meshes alone.
    files.push_back({name + ".scn", MakeScene(files)});
    files.push_back({name + ".aiw", KeepMainPath(folder.Read(source + "Larkfield.aiw"))});
    files.push_back({name + ".gdb", name + "\n{\n  Filter Properties = " + name + "\n}\n"});
    folder.Write(tracks + name + ".mas", PackArchive(files));
}

void MakeCar(const StartFolder& folder) {
    const std::string source = std::string(cars) + "Wren/";
    std::vector<PackedFile> files = TakeMeshes(folder, source);
    for (const char* name :
         {"wren.pm", "wren.tbc", "wren.gen", "wren.sfx", "wren_engine.ini", "wren_gears.ini"})
        files.push_back({name, folder.Read(source + name)});
    std::string car = folder.Read(source + "wren.hdv");
    // The first pattern cuts a section from its heading to the next blank line; the shortest match
    // keeps it from swallowing the sections behind it.
    for (const char* optional :
         {"\\[(PITMENU|FRONTWING|REARWING|DIFFUSER)\\][\\s\\S]*?\n\n", "DamageFile=.*\n"})
        car = std::regex_replace(car, std::regex(optional), "");
    // The names of the packed files here must agree with those that "été.veh" refers to.
    files.push_back({"été.hdv", std::regex_replace(car, std::regex("WheelDrive=REAR"), "WheelDrive=FRONT")});
    files.push_back(
        {"été.veh",
         "HDVehicle=\"été.hdv\"\nHeadPhysics=\"été_head.ini\"\nGraphics=\"wren.gen\"\nSounds=\"wren.sfx\"\n"
         "Cameras=\"été.cam\"\nDriver=\"Zoë Bräuer\"\nTeam=\"Écurie d'Été\"\nClasses=\"" +
             std::string(foreignClass) + "\"\n"});
    files.push_back({"été_head.ini", "// as the program has it\n"});
    files.push_back({"été.cam", folder.Read(source + "wren.cam")});
    folder.Write(std::string(cars) + "Été/Été.mas", PackArchive(files));
}

}  // namespace

void UseForeignContent(const StartFolder& folder) {
    MakeTrack(folder);
    MakeCar(folder);
    // "Locations/Shared" stays, because the new scene has it as its search path. Meshes may be
    // links to the sources; remove_all deletes the links and not their targets.
    for (const char* example :
         {"Locations/Larkfield", "Locations/Rookmoor", "Vehicles/Wren", "Talent", "KVN"})
        std::filesystem::remove_all(folder.folder / "Forgeyard" / example);
    folder.Write("Forgeyard/KVN/Été.kvn", std::string("Mod Name = Coupe d'Été\nVehicle Filter = ") +
                                              foreignClass + "\nTrack Filter = " + foreignTrack + '\n');
}
