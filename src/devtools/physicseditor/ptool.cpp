#include "devtools/physicseditor/ptool.h"

#include "devtools/physicseditor/objectbars.h"
#include "platform/system.h"

using pTavik::pmRigidBody;

pTool::pTool() {
    if (platform::FileExists(GetToolFile(systemName))) LoadModel();
    SetUp();
}

pTool::~pTool() {
    if (model.Format() != lastSaved) (void)SaveModel(true);
    DeleteObjectBars();
    platform::DeleteToolBar(mainBarName);
}

void pTool::TearDown() {
    const bool kept = SaveModel(true);
    DeleteObjectBars();
    platform::DeleteToolBar(mainBarName);
    if (!kept) return;
    model.Clear();
    running = singleStepRequested = cameraOrientationChanged = false;
    clock = {};
    stepper = {};
}

void pTool::SetUp() {
    running = false;
    clock = {};
    BuildMainBar();
}

// --- running --------------------------------------------------------------------------------------

void pTool::SetRunPhysics(bool on) {
    if (on) (void)SaveModel(true);
    running = on;
}

void pTool::SetSampleRate(double rate) {
    clock.time *= model.parameters.SampleRate / rate;  // keeps the number of steps that have passed
    model.SetSampleRate(rate);
}

void pTool::Step(double seconds) {
    const double rate = model.parameters.SampleRate;
    if (std::exchange(singleStepRequested, false))
        seconds = 1 / rate;
    else if (!running)
        return;
    clock.Run(seconds, rate, [this] { stepper.Step(model); });
    if (!model.HasFlownApart()) return;
    running = false;
    ShowErrorBar("The system has flown apart: load it again, or one of its backups");
}

// --- the selection --------------------------------------------------------------------------------

std::vector<pmRigidBody*> pTool::GetSelectedBodies() const {
    std::vector<pmRigidBody*> selected;
    for (const auto& edited : model.bodies)
        if (FindBodyBar(NameOf(*edited))) selected.push_back(&edited->body);
    return selected;
}

void pTool::SetSelectedCenterOfGravity(int axis, double value) {
    const std::vector<pmRigidBody*> selected = GetSelectedBodies();
    Vec3d shift;
    shift[axis] = value - SumMasses(selected).centre[axis];
    for (pmRigidBody* body : selected) model.MoveBody(*body, body->orientation, body->position + shift);
}

// --- the picture ----------------------------------------------------------------------------------

// The ball in the main bar shows the camera's angles. When the user turns the ball, the camera follows it,
// but never rolls.
bool pTool::AdjustCameraAngles(float& pitch, float& yaw) {
    if (cameraOrientationChanged) {
        const auto [x, y, z, w] = cameraOrientation;
        const Vec3 angles = QuaternionToEuler({float(w), float(-x), float(y), float(z)});
        pitch = angles.x, yaw = angles.y;
    }
    const Quaternion q = EulerToQuaternion(pitch, yaw, 0);
    cameraOrientation = {-q.x, q.y, q.z, q.w};
    return std::exchange(cameraOrientationChanged, false);
}
