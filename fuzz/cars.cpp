// The files of a car, which is then built and driven, and those of the physics editor and the tyre tool.
#include "camera/cameramanager.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "devtools/physicseditor/ptool.h"
#include "devtools/tyretool/tiretool.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "render/colorbatch.h"
#include "screens/garage/setupfiles.h"
#include "smallrace.h"
#include "target.h"
#include "tyre/smalltire.h"
#include "tyre/tiremanager.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/setupselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

// Loads all cars anew, and leaves the track as it is.
bool ReloadCars() {
    dynMan->Post();
    tireManager.ScanBrands();
    // This is cleared before Init, so that the cars are read from their files again and the
    // present field is not kept.
    dynMan->keepCurrentField = false;
    // On failure neither the cars nor the cameras are restarted, so a caller must not drive after
    // false.
    if (!dynMan->Init()) return false;
    dynMan->Restart();
    cameraManager->Restart();
    return true;
}

// Tests the files that decide how a car drives. Most share Drive as their check, which reloads the
// cars and drives; the garage setup has UseSetup, since it is read on its own after the cars.
class CarPhysicsTarget : public FuzzTarget {
  public:
    CarPhysicsTarget() {
        race.Reload();
        // The functions hold this object's address, so the target must stay where it was made. The
        // factory at the end of the file puts it on the heap.
        const auto drive = [this] { return Drive(); };
        const std::vector<std::string> definition = {"vehicledata/definition", "vehicledata/setup",
                                                     "vehicle/prototype"};
        // The text of prototype.hdv goes along as a further input under the name wren.hdv.
        AddFile(carFolder + "wren.hdv", definition, drive, {ReadBytes(carFolder + "prototype.hdv")});
        AddFile(carFolder + "wren_engine.ini", {"vehicledata/definition/vehiclereader_engine"}, drive);
        AddFile(carFolder + "wren_gears.ini", {"vehicledata/definition/geartable"}, drive);
        AddFile(carFolder + "wren_damage.ini",
                {"vehicledata/definition/damage", "world/vehiclegraphics/suspensionarms"}, drive);
        AddFile(carFolder + "wren_head.ini", {"vehicle/highdetail/headmodel"}, drive);
        AddFile(carFolder + "wren.pm", {"physics/model_read"}, drive);
        AddFile(carFolder + "wren.tbc", {"tyre/tirebrand", "tyre/tireslipcurve"}, drive);
        (void)PlayerGarageSetup.WriteFile(GetSetupFilePath("any"), nullptr, true);
        // The line above writes the present garage setup under the name that UseSetup reads, so a
        // real setup file lies at this path before it is registered.
        AddFile(platform::DiskPath(GetSetupFilePath("any")), {"vehicledata/setup/setupfile"},
                [this] { return UseSetup(); });
    }

  private:
    bool Drive() {
        if (!ReloadCars()) return false;
        PlayerGarageSetup.FormatAllValues(), PlayerGarageSetup.UpdateEstimates();
        race.Drive(40);
        return true;
    }
    // The remark's result does not count. The setup is read only once the cars are reloaded, and
    // the slot is restarted after that, before the drive.
    bool UseSetup() {
        (void)RemarkOnSetupFile("any");
        if (!ReloadCars() || !PlayerGarageSetup.ReadFile(GetSetupFilePath("any"))) return false;
        PlayerGarageSetup.FormatAllValues(), PlayerGarageSetup.UpdateEstimates();
        race.Slot().Restart(true, true);
        race.Drive();
        return true;
    }

    SmallRace race;
};

// Tests the files behind what is seen and heard of a car, its crew and its upgrades. A file counts
// as used when its function returns true, which here says that it loaded, not that the picture is
// right.
class CarLooksTarget : public FuzzTarget {
  public:
    CarLooksTarget() {
        // The count is set before Reload, so that the race is loaded without opponents from the
        // start.
        race.SetOpponents(0);
        race.Reload();
        const auto show = [this] { return Show(); };
        AddFile(carFolder + "wren.gen", {"world/vehiclegraphics", "scene/files/scenefile"}, show);
        AddFile(carFolder + "wren_cockpit.ini", {"world/cockpit/cockpitinfo"}, show);
        AddFile(carFolder + "wren.sfx", {"sound/vehicle"}, show);
        AddFile(carFolder + "wren.cam", {"camera/definitions"}, [this] { return UseCameras(); });
        AddFile("Forgeyard/PitCrew/NORMAL/PITCREW.SCR", {"racecontrol/pits/pitcrew"},
                [this] { return UseCrew(); });
        AddFile(carFolder + "wren_upgrades.ini", {"vehicledata/upgrades"}, UseUpgrades);
        // The text gives Larkfield a list and sets Rookmoor equal to it. UseUpgrades asks for
        // Rookmoor, so the lookup depends on the second entry.
        AddFile(carFolder + "trackconfig.ini", {"vehicledata/upgrades"}, UseUpgrades,
                {"\"Larkfield\":\nENGINE=1\nBODY=1\n\n\"Rookmoor\"=\"Larkfield\"\n"});
    }

  private:
    bool Show() {
        if (!ReloadCars()) return false;
        race.DriveInEveryView();
        return true;
    }
    // The cameras read here replace those of the loaded vehicle, so a copy is put back whether the
    // file was accepted or not. The reference is used again after Show has reloaded the cars, so
    // the object must keep its address through a reload.
    bool UseCameras() {
        VehicleCameras& cameras = *GetVehicleCameras(race.Slot().vehicleIndex);
        const VehicleCameras own = cameras;
        const bool shown = cameras.ReadFile(carFolder + "wren.cam") && Show();
        cameras = own;
        return shown;
    }
    // The crew detail is 1 only while the cars load. It returns to 0 before the result is looked
    // at, so a failed load leaves it at 0 too.
    bool UseCrew() {
        playerFile->pitcrewDetail.SetClamped(1);
        const bool loaded = ReloadCars();
        playerFile->pitcrewDetail.SetClamped(0);
        if (!loaded) return false;
        VehiclePitState& pit = *race.Slot().pitState;
        pit.ChooseCrew();
        pit.SetState(PitStatus::stopped);
        pit.StartPitStop(0);
        // The time runs through 0, 1, 2 up to 19, which makes twenty steps of the stop, each
        // followed by an update of the crews with a step of 1.
        for (float now = 0; now < 20; ++now) pit.StepPitStop(now), pit.UpdateCrews(1, now);
        return pit.normalCrew != nullptr;
    }
    // Gathers lists from three sources and puts each through pricing, classing, packing and
    // writing. With three classes and a configuration for Rookmoor there are five lists: the
    // unpacked one, three from the classes and one from the track.
    static bool UseUpgrades() {
        VehicleUpgrades upgrades;
        upgrades.Read(platform::ProgramPath(carFolder) + "wren_upgrades.ini");
        // One empty list exists from the start, because UnpackInstalled fills an element that is
        // already there.
        std::vector<UpgradeList> lists(1);
        UpgradeCode code{0xE6, 0x9B};
        upgrades.UnpackInstalled(code, lists[0]);
        for (const UpgradeClass& package : upgrades.classes) lists.push_back(package.aiList);
        if (const UpgradeConfig* config = upgrades.FindTrackConfig("Rookmoor")) lists.push_back(config->list);
        for (const UpgradeList& list : lists) {
            (void)upgrades.InstalledPrice(list), (void)upgrades.DetermineClass(list);
            upgrades.PackInstalled(code, list);
            upgrades.WriteUpgradedFile("?|upgraded", list, carFolder + "wren_gears.ini");
        }
        return !upgrades.types.empty();
    }

    SmallRace race{SmallRace::withSound};
};

class ToolTarget : public FuzzTarget {
  public:
    ToolTarget() {
        AddFile("pTool/default.ini",
                {"physics", "devtools/physicseditor/modelfile", "devtools/physicseditor/graphicsreps"},
                RunMechanism,
                {SmallRace::ExampleFile("pTool/default.ini"), SmallRace::ExampleFile("pTool/prototype.ini")});
        // The tables of a tyre are long and have a checksum, so only the lines before them are changed.
        const std::string tyre = SmallRace::ExampleFile(carFolder + "wren_front.tgm");
        // The example must contain this heading. Without it `tables` would be npos, and the substr
        // in the function below would throw.
        const size_t tables = tyre.find("[LookupData]");
        // The function copies `tyre` and `tables`, since it outlives the constructor. It joins the
        // unchanged tables to each changed beginning, so RollTyre gets a whole file.
        readers.push_back(
            {"tyre",
             {"tyre/quasistatic/tirefile", "tyre/rigidring"},
             [=](std::string_view text) { return RollTyre(std::string(text) + tyre.substr(tables)); },
             {tyre.substr(0, tables)}});
        AddFile("construction.tgm", {"tyre/quasistatic/tirefile"}, AnalyseTyre,
                {SmallTireText(), SmallTireText() + "[LookupData]\nVersion=1.101\nBin=aaaaaaabc00aaaaa\n"});
    }

  private:
    // Drawing adds to batches that outlive the tool, so they are emptied after each run and do not
    // grow from one to the next.
    static bool RunMechanism() {
        pTool tool;
        ModelStepper stepper;
        for (int step = 0; step < 3; ++step) stepper.Step(tool.model);
        tool.UpdateAndDraw();
        colorBatch.clear(), colorBatchTriangles.clear();
        return !tool.model.IsEmpty() && !tool.model.Format().empty();
    }
    // The result tells only whether the tyre was loaded; the forces from the single step are not
    // judged.
    static bool RollTyre(const std::string& text) {
        WriteBytes("rolled.tgm", text);
        TireTestRig rig;
        rig.Mount("rolled.tgm");
        rig.SetDeflection(0.035), rig.SetForwardVelocity(30), rig.SetSlipRatio(5), rig.SetSlipAngle(4);
        rig.runPhysics = true;
        rig.Step(0.01);
        return rig.tire.IsLoaded();
    }
    static bool AnalyseTyre() {
        constexpr size_t mostPoints = 5000;  // more would be valid, but only take time
        QuasiStaticTireModel model(false);
        if (!model.ReadContents("construction.tgm", nullptr)) return false;
        // The cast makes the whole product 64 bits wide, so large counts from the file do not wrap
        // round to a small one. 100 sections, 2 layers and 25 nodes give 5000 and pass; 26 nodes
        // give 5200 and are refused before Setup.
        if (uint64_t(model.NumSections) * model.NumLayers * model.nodes.size() > mostPoints) return false;
        model.analyse = true;
        model.Setup(true);
        for (const bool newton : {false, true}) model.RelaxStep(false, newton);
        // One call need not finish the job: tyretables repeats it until it returns true. The file
        // is written with whatever there is by then.
        model.GenerateLookupJob(0);
        return model.WriteFile("copy.tgm", false);
    }

    DataRoot root;
};

}  // namespace

// The classes are local to this file, so other files get them only through these functions. They
// are owned through the base class, whose destructor must therefore be virtual.
std::unique_ptr<FuzzTarget> MakeCarPhysicsTarget() { return std::make_unique<CarPhysicsTarget>(); }
std::unique_ptr<FuzzTarget> MakeCarLooksTarget() { return std::make_unique<CarLooksTarget>(); }
std::unique_ptr<FuzzTarget> MakeToolTarget() { return std::make_unique<ToolTarget>(); }
