#include "smallrace.h"

#include "ai/ringtrack.h"
#include "camera/cameramanager.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "kit/meshbuilder.h"
#include "sound/soundman.h"
#include "support/paths.h"
#include "support/testinput.h"
#include "target.h"
#include "vehicle/vehicle.h"

namespace fs = std::filesystem;

namespace {

const MaterialTable looks{{"ROAD", {.texture = ""}}};

// `SaveGround` and `SaveLine` write a mesh, and return the lines of its instance for the scene file.
std::string SaveGround(const std::string& folder) {
    constexpr float reach = 150, tile = 50;  // m
    MeshBuilder mesh("RACESURFACE");
    mesh.SetMaterial("ROAD");
    const auto corner = [](float x, float z) { return Corner{{x, 0, z}, {}, {}}; };
    for (float x = -reach; x < reach; x += tile)
        for (float z = -reach; z < reach; z += tile)
            mesh.Quad(corner(x, z), corner(x + tile, z), corner(x + tile, z + tile), corner(x, z + tile));
    mesh.Save(folder, looks);
    return "INSTANCE=RACESURFACE {\n  MESHFILE=RACESURFACE.GMT HATTARGET=TRUE COLLTARGET=TRUE\n}\n";
}

std::string SaveLine(const std::string& folder, const std::string& name, float waypoint, float outerRadius) {
    constexpr float innerRadius = 80;  // m
    const auto corner = [=](float radius, float y) {
        return Corner{RingTrack::At(waypoint, radius) + Vec3(0, y, 0), {}, {}};
    };
    MeshBuilder mesh("RING" + name);
    mesh.SetMaterial("ROAD");
    mesh.Quad(corner(outerRadius, -1), corner(innerRadius, -1), corner(innerRadius, 4),
              corner(outerRadius, 4));
    mesh.Save(folder, looks);
    return "INSTANCE=" + name + " {\n  MESHFILE=RING" + name + ".GMT COLLTARGET=TRUE RENDER=FALSE\n}\n";
}

void MakeRing(const StartFolder& start) {
    constexpr float beyondRoad = 110, beyondPitLane = 93;  // m
    const std::string folder = platform::ProgramPath((start.folder / trackFolder).string());
    const std::string whole = start.Read(trackFolder + "Larkfield.scn");
    start.Write(
        trackFolder + "Larkfield.scn",
        whole.substr(0, whole.find("INCLUDEFILE")) + SaveGround(folder) +
            SaveLine(folder, "XFINISH", 101.5, beyondRoad) + SaveLine(folder, "XSECTOR1", 50.5, beyondRoad) +
            SaveLine(folder, "XSECTOR2", 70.5, beyondRoad) + SaveLine(folder, "XPITIN", 15.5, beyondPitLane) +
            SaveLine(folder, "XPITOUT", 35.5, beyondPitLane));
    start.Write(trackFolder + "Larkfield.aiw", RingTrack::Text());
    const std::string cameras = start.Read(trackFolder + "Larkfield.cam");
    start.Write(trackFolder + "Larkfield.cam", cameras.substr(0, cameras.find('}') + 1));
}

// Every part but the hull gets the car's smallest mesh.
void SimplifyCar(const StartFolder& start) {
    std::string text = start.Read(carFolder + "wren.gen");
    for (size_t at = 0; (at = text.find("=WREN_", at)) != std::string::npos; ++at) {
        const size_t length = text.find(' ', at) - at;
        const bool body = text.compare(at, length, "=WREN_BODY.GMT") == 0 ||
                          text.compare(at, length, "=WREN_HULL.GMT") == 0;
        text.replace(at, length, body ? "=WREN_HULL.GMT" : "=WREN_RAINLIGHT.GMT");
    }
    start.Write(carFolder + "wren.gen", text);
    for (const fs::directory_entry& file : fs::directory_iterator(start.folder / carFolder)) {
        const std::string name = UpperCase(file.path().filename().string());
        if (MatchesPattern(name, "WREN_7*") || MatchesPattern(name, "WREN_8*") ||
            MatchesPattern(name, "WREN_9*"))
            fs::remove(file);
    }
}

// Replaces every picture by a tiny one. Readers go by a file's content, so its extension does not matter.
void ShrinkPictures(const StartFolder& start) {
    const std::string tiny = start.Read("Core/slresources/NOCLOUD.DDS");
    for (const std::string& folder : {carFolder, carFolder + "wrenSkins/", std::string("Core/slresources/"),
                                      std::string("Forgeyard/Helmets/")})
        for (const platform::FolderEntry& file : platform::ListFolder(folder))
            if (EndsWithNoCase(file.name, ".DDS") || EndsWithNoCase(file.name, ".TGA"))
                start.Write(folder + file.name, tiny);
}

}  // namespace

void SmallRace::CutDown(StartFolder& folder) {
    MakeRing(folder);
    SimplifyCar(folder);
    ShrinkPictures(folder);
    for (const char* unused :
         {"Forgeyard/Locations/Rookmoor", "Forgeyard/KVN/workshop.kvn", "Forgeyard/Music"})
        fs::remove_all(folder.folder / unused);
    folder.Write("Forgeyard/KVN/example.kvn",
                 "SafetyCarAvailable = 0\n" + folder.Read("Forgeyard/KVN/example.kvn"));
}

SmallRace::SmallRace(Sound sound)
    : Session(1, [=](StartFolder& start) {
          CutDown(start);
          soundMan->noSound = sound == silent;
      }) {
    constexpr int laps = 1000;
    SetUpRace(1, laps);
    playerFile->pitcrewDetail.SetClamped(0);
}

std::string SmallRace::ExampleFile(const std::string& path) {
    const std::string source = SourceFolder() + "/example/content/" + path;
    return ReadBytes(fs::exists(source) ? source : BuildFolder() + "/content/" + path);
}

bool SmallRace::Reload(const std::function<void()>& choose) {
    Unload();
    restarts = 0;
    isReady = Load(choose);
    if (isReady) Drive();
    return isReady;
}

bool SmallRace::RestartWith(const std::function<void()>& reload) {
    // After so many restarts the whole session is loaded anew, since some materials are released only with
    // the track.
    constexpr int mostRestarts = 20;
    if (!isReady || ++restarts > mostRestarts) return Reload();
    game->EndRun();
    reload();
    if (game->Restart() != 0) throw std::runtime_error("the session does not begin:\n" + ReadTrace());
    game->BeginRun();
    Drive();
    return true;
}

void SmallRace::Drive(int count) {
    constexpr float speed = 30;  // m/s
    game->SetSessionPhase(SessionPhase::green);
    for (VehicleSlot& slot : dynMan->slots) {
        if (!slot.IsInUse() || !slot.vehicle->IsLoaded()) continue;
        slot.ResetToStart();
        slot.vehicle->SetHold(false);
        slot.vehicle->SetVelocity(slot.vehicle->orientation * Vec3(0, 0, -speed));
    }
    HoldControl(CC_Throttle, true), HoldControl(CC_SteerLeft, true);
    while (count-- > 0) Step();
}

void SmallRace::DriveInEveryView() {
    for (const int32_t view : {ViewType::trackside1, ViewType::nose, ViewType::tvCockpit, ViewType::swingman,
                               ViewType::onboard, ViewType::cockpit}) {
        cameraManager->SelectView(view, true);
        game->RunPass();
    }
    Drive(stepsPerFrame);
}
