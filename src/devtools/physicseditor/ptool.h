// The physics editor ("+pTool"): a mechanism is built from bodies and constraints in tool bars, and runs
// live. This is the editor itself; its bars are made in mainbar.cpp and by objectbars.h.
#pragma once

#include <string>

#include "devtools/harness/physicstest.h"
#include "devtools/harness/stepclock.h"
#include "devtools/harness/workfiles.h"
#include "devtools/physicseditor/editormodel.h"
#include "devtools/physicseditor/modelstepper.h"
#include "platform/tweakbar.h"

class BarBuilder;

class pTool final : public PhysicsTest {
  public:
    EditorModel model;
    int32_t rotationUnits = 0;  // in which the bars of all bodies show rotations

    pTool();  // loads the model "default.ini", when there is one
    ~pTool() override;

    void TearDown() override;  // empties the model, after a backup
    void SetUp() override;
    void Step(double seconds) override;
    void UpdateAndDraw() override;
    bool AdjustCameraAngles(float& pitch, float& yaw) override;

    // Call this after every change of the model's lists, of a name or of a group. It also defines the choices
    // "EnumBodies" and "EnumConstraints" anew.
    void BuildMainBar();
    pTavik::pmRigidBody* BodyFromChoice(int32_t choice);
    int32_t ChoiceFromBody(const pTavik::pmRigidBody* body) const;
    pTavik::pmBaseConstraint* ConstraintFromChoice(int32_t choice) const;

  private:
    static constexpr std::string_view mainBarName = "MainBar";

    void LoadModel();
    bool SaveModel(bool backup);  // false, with an error bar, when the saving has failed
    void SetRunPhysics(bool on);
    void RequestSingleStep() { singleStepRequested = true, running = false; }
    void SetSampleRate(double rate);

    // Bodies are selected while their bars are open.
    std::vector<pTavik::pmRigidBody*> GetSelectedBodies() const;
    void SetSelectedCenterOfGravity(int axis, double value);

    // Defined in mainbar.cpp.
    void AddControls(BarBuilder& entries);
    void AddLists(BarBuilder& entries);
    void AddStatistics(BarBuilder& entries);
    void AddEnergies(BarBuilder& entries);
    void AddSelection(BarBuilder& entries);
    void ListObjects(platform::ToolBar& bar);
    void DefineChoices() const;

    std::string systemName = "default.ini";
    std::string lastSaved;  // the model as text
    BackupSlots backups;
    bool running = false, singleStepRequested = false;
    StepClock clock;
    ModelStepper stepper;
    platform::BarRotation cameraOrientation;
    bool cameraOrientationChanged = false;  // the user has turned the ball in the main bar
};
