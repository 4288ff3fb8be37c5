// The tyre tool ("+tTool"). It runs the realtime tyre of a file on a rig, and brings the file's construction
// to rest under loads, by hand or in the automated tests that make the file's lookup data.
#pragma once

#include <array>
#include <string>

#include "devtools/harness/physicstest.h"
#include "devtools/harness/workfiles.h"
#include "devtools/tyretool/tiretestrig.h"
#include "tyre/quasistatic/quasistatictiremodel.h"

class BarBuilder;

class TireTool final : public PhysicsTest {
  public:
    TireTestRig rig;
    QuasiStaticTireModel model{true};  // the built-in one until a file is loaded

    TireTool() { SetUp(); }
    ~TireTool() override;

    void TearDown() override { rig.tire.Clear(); }
    void SetUp() override;
    void Step(double seconds) override;
    void UpdateAndDraw() override;
    double GetElapsedTime() const override { return rig.clock.time; }
    std::optional<Vec3> GetFocusPoint() const override;

  private:
    static constexpr std::string_view barName = "TireToolBar";
    enum IterationType : int32_t { forceBased, pointByPoint };

    void ReloadTire() { rig.Mount(GetToolFile(fileName)); }
    void LoadFile();
    void SaveFile();
    void PerformIteration();
    void RunAutomatedTest();

    // Defined in tirebar.cpp.
    void BuildBar();
    void AddRigSwitches(BarBuilder& entries);
    void AddRigSettings(BarBuilder& entries);
    void AddIterations(BarBuilder& entries);
    void AddAutomation(BarBuilder& entries);

    std::string fileName = "something.tgm";
    BackupSlots backups;
    bool display3D = false;  // shows the model in place of the rig
    int32_t iterationType = forceBased;
    uint32_t iterationsPerFrame = 0;
    std::array<uint32_t, 2> iterationCounts{};  // one for each iteration type
    uint32_t symmetricFrames = 0;
    bool runAutomated = false;
    uint32_t automatedTestIndex = 0;
    // The user's factor of the time step, kept while the tests work with a smaller one.
    std::optional<double> userMultiplier;
};
