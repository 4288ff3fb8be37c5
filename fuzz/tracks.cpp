// The files of a track, and of what is shown and heard on it. A race is driven with each.
#include "ai/driver/aidriver.h"
#include "ai/editor/waypointeditor.h"
#include "ai/ringtrack.h"
#include "camera/cameramanager.h"
#include "camera/presentation/cinematicplayer.h"
#include "camera/replay/replayformat.h"
#include "camera/replay/replayman.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/gamedictionary.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "racecontrol/vehiclescoring.h"
#include "smallrace.h"
#include "sound/ambientsound.h"
#include "sound/speech/commentaryscript.h"
#include "support/barhand.h"
#include "target.h"
#include "vehicle/vehicle.h"
#include "world/postfx/hdrprofile.h"
#include "world/road/roadsurface.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weather.h"
#include "world/weather/weatherschedule.h"

namespace {

class TrackTarget : public FuzzTarget {
  public:
    TrackTarget() {
        playerFile->Current().weather.SetClamped(WeatherSetting::tracksPlan);
        const auto reload = [this] { return race.Reload(); };
        const auto reloadWeather = [this] {
            return race.RestartWith([] { weather->Post(), weather->Init(); });
        };
        reload();
        AddFile(trackFolder + "Larkfield.scn", {"scene/files/scenefile"}, reload);
        AddFile("Forgeyard/Locations/terrain.tdf", {"world/terraindata"}, reload);
        AddFile(trackFolder + "Larkfield.wet", {"world/weather/weatherschedule"}, reloadWeather,
                {ReadBytes(trackFolder + "Shower.wet")});
        AddFile("Core/slresources/Settings/example.sky", {"platform/sky", "world/sky"}, reloadWeather);
        AddFile("Forgeyard/UserData/Log/CBash/Larkfield.rrshd", {}, reloadWeather);
        weather->gfx->wetRoad->SaveGripline();
        const std::string rubber = trackFolder + WetRoad::fileName;
        AddFile(
            rubber, {},
            [=] { return reloadWeather() && weather->gfx->wetRoad && weather->gfx->wetRoad->LoadGripline(); },
            {ReadWholeFile(rubber).value()});
        AddFile("Installed/Shared/clear.hdp", {"world/postfx/hdrprofile"}, UseExposure);
    }

  private:
    static bool UseExposure() {
        HDRProfile profile;
        if (!profile.Load("Installed\\Shared\\clear.hdp", true, true)) return false;
        for (const float time : {0.0f, 20000.0f, 43200.0f, 86399.0f}) profile.Evaluate(time, profile.current);
        return profile.InStandardTime().Save("copy.hdp");
    }

    SmallRace race;
};

class PathTarget : public FuzzTarget {
  public:
    PathTarget() {
        race.Reload();
        const auto reload = [this] { return Reload(); };
        (void)aiDatabase->WriteAIW();  // so that the seed has all that the program writes
        const std::string written = ReadBytes(pathFile);
        WriteBytes(pathFile, RingTrack::Text());
        AddFile(pathFile, {"ai/path/aiwfile", "ai/path/pathsettings"}, reload, {written});
        AddFile(
            trackFolder + "Larkfield.ase", {"ai/path/aseimport"},
            [=] {
                std::filesystem::remove(pathFile);
                const bool imported = reload();
                WriteBytes(pathFile, RingTrack::Text());
                return imported;
            },
            {Shape("runstartLOC", 60, 1, 100) + Shape("pace", 0, 120, 100) + Shape("pitlane", 10, 30, 88) +
             Shape("pitpositions", 20, 12, 84) + Shape("startLOC", 100, 1, 100)});
        std::string learned = "size=150\n";
        for (int i = 98; i < 104; ++i) learned += FormatText("lat=(%d,0.5,2)\n", i);
        AddFile(carFolder + "Larkfield.ini", {"ai/driver/tracklearning"}, reload, {learned});
        AddFile(trackFolder + "pits.mtn", {}, [this] { return LoadPitSpots(); },
                {"AICURVE_PITTOSTOP_00\n{\npos=(10, 0, 5)\n}\nAICURVE_PITTOSTOP_01\n{\npos=(20, 0, 5)\n}\n"});
    }

  private:
    // A stretch of the ring, as a shape in the export of a modelling tool.
    static std::string Shape(const char* name, int first, int waypoints, float radius) {
        constexpr int spacing = 4;  // waypoints
        std::string text = FormatText("*NODE_NAME \"%s\"\n*SHAPE_VERTEXCOUNT %d\n", name,
                                      (waypoints + spacing - 1) / spacing);
        for (int i = 0; i < waypoints; i += spacing) {
            const Vec3 point = RingTrack::At(float(first + i), radius);
            text += FormatText("*SHAPE_VERTEX_KNOT %d %.1f %.1f 0\n", i / spacing, point.x, point.z);
        }
        return text + "}\n";
    }
    bool Reload() {
        const auto loadPath = [] {
            aiDatabase->Post(), aiDatabase->Init(), aiDatabase->InitLocationWaypoints();
        };
        if (!race.RestartWith(loadPath)) return false;
        race.HandPlayerToAI();
        race.Drive(40);
        return aiDatabase->IsMainPathComplete();
    }
    // Loads the pit locations in the path editor, which stays open from one input to the next.
    bool LoadPitSpots() {
        const BarHand bar{[this] { race.Run(race.stepsPerFrame * Game::stepLength); }};
        if (!waypointEditor->IsActive()) race.Reload(), bar.Press("Enter AIW Editor");
        aiDatabase->pathState = PathState::saved;
        bar.Press("unsupported/test options", "Load AIW path menu", "Load pit locations from file");
        bar.Press(bar.Entries().at(1));
        return aiDatabase->pathState == PathState::changed;
    }

    static inline const std::string pathFile = trackFolder + "Larkfield.aiw";
    SmallRace race;
};

class PresentationTarget : public FuzzTarget {
  public:
    PresentationTarget() {
        const std::string cameraFile = trackFolder + "Larkfield.cam",
                          cameras = SmallRace::ExampleFile(cameraFile);
        race.Reload();
        AddFile(
            cameraFile, {"camera/definitions", "camera/trackside", "sound/ambient"},
            [this] { return UseCameras(); }, OneOfEachKind(cameras));
        AddFile(trackFolder + "Larkfield.cin",
                {"camera/presentation/cinematicplayer", "camera/presentation/gridwalk"}, PlayPresentation);
        AddFile("Forgeyard/Commentary/Commentary.ini", {"sound/speech/commentaryscript"}, Comment);
        AddFile("Forgeyard/HUD/Ponscreen.ini", {"hud/layout"}, [this] { return ShowDisplay(); });
        AddFile("GAME.DIC", {"game/gamedictionary", "hud", "racecontrol"},
                [this] { return gameDictionary->Load("GAME.DIC") && ShowDisplay(); },
                {"\"Lap\", =, \"Runde %s%n\"\n\"Fuel\", =, \"Sprit, \"voll\"\"\n"});
    }

  private:
    // Of all blocks with the same keyword and number of lines, keeps the first.
    static Seeds OneOfEachKind(const std::string& file) {
        std::map<std::string, std::string> blocks;
        for (size_t start = 0, end; (end = file.find("\n}", start)) != std::string::npos; start = end + 2) {
            const std::string block = file.substr(start, end + 2 - start);
            blocks.emplace(block.substr(0, block.find('=')) + std::to_string(std::ranges::count(block, '\n')),
                           block);
        }
        Seeds seeds;
        for (const auto& [kind, block] : blocks) seeds.push_back(block + '\n');
        return seeds;
    }
    bool UseCameras() {
        cameraManager->Post(), cameraManager->Init(), cameraManager->Restart();
        LoadAmbientEmitters(), ResetAmbientEmitters();
        race.DriveInEveryView();
        return true;
    }
    static bool PlayPresentation() {
        CinematicPlayer player;
        if (!player.LoadTrackScript() || !player.StartPresentation()) return false;
        player.Begin();
        for (int frame = 0; frame < 100 && player.IsRunning(); ++frame) {
            vidMan->graphicsStep = vidMan->frameTime = 1;
            player.Update();
            cameraManager->Update();
        }
        player.Stop();
        return true;
    }
    static bool Comment() {
        CommentaryScript script;
        if (!script.ReadCommentaryScript("Forgeyard\\Commentary\\Commentary.ini")) return false;
        for (const CommentaryEvent& event : script.events)
            for (const double input : {0.0, 3.0, 83.4})
                (void)script.EvaluateCommentaryEvent(event, {input, input, input});
        return !script.events.empty();
    }
    bool ShowDisplay() {
        onScreen->Post(), onScreen->Setup(), onScreen->Init(), onScreen->Restart();
        for (int32_t page = 0; page < MfdPage::count; ++page) SetMFDMode(page), onScreen->DrawFrame();
        race.Drive(race.stepsPerFrame);
        return true;
    }

    SmallRace race{SmallRace::withSound};
};

class ReplayTarget : public FuzzTarget {
  public:
    ReplayTarget() {
        constexpr double shortestSaved = 5;  // s
        constexpr size_t seedSize = 6000;    // bytes
        race.Reload();
        race.Car(1).DetachPart(Vehicle::rearWingPart);
        race.Slot(1).scoring->PostDNF();
        race.Run(shortestSaved);
        race.Unload();
        // A replay that is cut short plays as far as it goes.
        std::filesystem::resize_file(platform::DiskPath(replayMan->lastSavedName), seedSize);
        AddFile(platform::DiskPath(replayMan->lastSavedName), {},
                [this, name = replayMan->lastSavedName] { return Play(name); });
    }

  private:
    bool Play(const std::string& name) {
        // The trial of a file that the game refuses ends here: the game would only load an ordinary session.
        SmartFile file;
        ReplayHeader::Body body;
        if (!file.OpenRead(name) || !ReplayHeader().ReadHeader(file, body).empty()) return false;
        const bool loaded =
            race.Load([&] { replayMan->playbackFile = name, replayMan->state = ReplayMan::playback; });
        const bool plays = loaded && replayMan->replayLoaded;
        if (plays) {
            for (const int32_t mode : {PlaybackMode::forwardScan, PlaybackMode::reverseScanFast})
                replayMan->SetPlaybackMode(mode), race.Run(0.16);
            replayMan->SetPosition(0.7f);
            race.Run(0.04);
        }
        race.Unload();
        return plays;
    }

    SmallRace race;
};

}  // namespace

std::unique_ptr<FuzzTarget> MakeTrackTarget() { return std::make_unique<TrackTarget>(); }
std::unique_ptr<FuzzTarget> MakePathTarget() { return std::make_unique<PathTarget>(); }
std::unique_ptr<FuzzTarget> MakePresentationTarget() { return std::make_unique<PresentationTarget>(); }
std::unique_ptr<FuzzTarget> MakeReplayTarget() { return std::make_unique<ReplayTarget>(); }
