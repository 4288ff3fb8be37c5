#include "devtools/tyretool/tiretool.h"

#include "devtools/tyretool/tirepictures.h"
#include "foundation/text.h"
#include "platform/system.h"
#include "platform/tweakbar.h"
#include "world/vidman.h"

namespace {

// Whether a file holds the same tyre construction as the model. Lookup data belongs to one construction: in
// the file of another it would be refused, or give a wrong tyre.
bool HasConstructionOf(const std::string& path, const QuasiStaticTireModel& model) {
    QuasiStaticTireModel stored(false);
    if (!platform::FileExists(path) || !stored.ReadContents(path, nullptr) ||
        stored.results.GridPointCount() != model.results.GridPointCount() ||
        stored.nodes.size() != model.nodes.size())
        return false;
    // The analysis has moved a lopsided tyre along the axle, until its ring's centre lay at 0.
    const double shift = model.nodes.empty() ? 0 : model.nodes[0].outer.x - stored.nodes[0].outer.x;
    const auto isSameNode = [shift](const TireNode& a, const TireNode& b) {
        constexpr double rounding = 1e-9;  // m
        return std::abs(a.outer.x + shift - b.outer.x) < rounding && a.outer.y == b.outer.y &&
               a.thickness == b.thickness;
    };
    return std::ranges::equal(stored.nodes, model.nodes, isSameNode);
}

}  // namespace

TireTool::~TireTool() { platform::DeleteToolBar(barName); }

void TireTool::SetUp() {
    if (!platform::FindToolBar(barName)) BuildBar();
    rig.rim.position.x = rig.rim.position.z = 0;
    ReloadTire();
    model.WriteFile("model_full.tgm", false);
}

// --- files ----------------------------------------------------------------------------------------

void TireTool::LoadFile() {
    const std::string path = GetToolFile(fileName);
    if (!platform::FileExists(path))  // a misspelt name must not replace the tyre
        return ShowErrorBar("Could not open file " + path);
    ReloadTire();
    automatedTestIndex = 0;  // this file's tests begin anew
    if (!model.ReadFile(path)) ShowErrorBar("Could not open file " + path);
}

void TireTool::SaveFile() {
    CreateToolFolders();
    const std::string path = GetToolFile(fileName);
    if (model.nodes.empty()) return ShowErrorBar("There is no tyre to save");
    if (platform::FileExists(path) && !HasConstructionOf(path, model))
        return ShowErrorBar(path + " holds another tyre: load it first");
    if (!model.WriteFile(path, true)) return ShowErrorBar("Could not write file " + path);
    const std::string backup = backups.NextPath(fileName);
    if (!model.WriteFile(backup, HasConstructionOf(backup, model)))
        ShowErrorBar("Could not write file " + backup);
}

// --- running --------------------------------------------------------------------------------------

void TireTool::Step(double seconds) {
    const FrameWork work;
    if (runAutomated)
        RunAutomatedTest();
    else
        for (uint32_t i = 0; i < iterationsPerFrame && work.HasTimeLeft(); ++i) PerformIteration();

    if (!runAutomated && userMultiplier)
        model.solver.timeStepMultiplier = *std::exchange(userMultiplier, std::nullopt);

    // The symmetric test works on one section. Leaving it for a moment copies that section all around, so
    // that the whole tyre shows the solution.
    constexpr uint32_t framesPerCopy = 8;
    if (model.solver.oneSection && ++symmetricFrames % framesPerCopy == 0) {
        model.SetOneSectionMode(false, false);
        model.SetOneSectionMode(true, false);
    }
    rig.Step(seconds);
}

void TireTool::PerformIteration() {
    model.RelaxStep(model.solver.oneSection, iterationType == pointByPoint);
    ++iterationCounts[size_t(iterationType)];
}

void TireTool::RunAutomatedTest() {
    if (model.GenerateLookupJob(automatedTestIndex)) ++automatedTestIndex;
    if (automatedTestIndex >= model.LookupJobCount()) {
        automatedTestIndex = 0;
        runAutomated = false;
    } else if (std::isnan(model.ConvergencePercent())) {
        constexpr double smallestMultiplier = 0.1;
        model.generation.job.reset();  // the next try begins with a fresh mesh
        if (!userMultiplier) userMultiplier = model.solver.timeStepMultiplier;
        model.solver.timeStepMultiplier /= 2;
        if (model.solver.timeStepMultiplier >= smallestMultiplier) return;
        runAutomated = false;
        ShowErrorBar(FormatText("Test %u finds no rest, even with a User DT Multiplier of %g",
                                automatedTestIndex, 2 * model.solver.timeStepMultiplier));
    }
}

// --- the picture ----------------------------------------------------------------------------------

void TireTool::UpdateAndDraw() {
    if (display3D)
        DrawTireModel(model);
    else
        DrawTireRig(rig);
    DrawCrossSection(model, vidMan->screenWidth - 1, vidMan->screenHeight * (display3D ? 4.0 / 9 : 1.0 / 3));
}

std::optional<Vec3> TireTool::GetFocusPoint() const {
    return display3D ? Vec3() : Vec3(rig.tire.ring.position);
}
