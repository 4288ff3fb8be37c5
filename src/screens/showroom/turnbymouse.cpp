#include "screens/showroom/turnbymouse.h"

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "scene/scene.h"
#include "screens/menustate.h"
#include "ui/optionsscreens.h"

namespace {
enum CursorShape { normalCursor, busyCursor };
}

Options_3DSpinner::Options_3DSpinner() {
    menuState.ShowroomReloadDelay = -1;
    turntable = {.angle = turntable.angle};
    vehicle = nullptr;
    EndDrag();
}

// --- the pointer ----------------------------------------------------------------------------------

int Options_3DSpinner::OnMousePress() {
    leftDrag = true;
    return handled;
}

int Options_3DSpinner::OnRightPress() {
    rightDrag = true;
    return handled;
}

int Options_3DSpinner::EndDrag() {
    leftDrag = rightDrag = false;
    return handled;
}

// Ends a drag when the page is left: a key may leave it while a mouse button is held, whose release then
// never arrives.
void Options_3DSpinner::Apply() {
    screens->SetCursor(normalCursor);
    EndDrag();
}

ShowroomDrag Options_3DSpinner::ReadDrag() const {
    const MenuPoint pointer = GetPointer();
    return {leftDrag, rightDrag, {pointer.x - previousPointer.x, pointer.y - previousPointer.y}};
}

// --- the scene ------------------------------------------------------------------------------------

void Options_3DSpinner::Initialize() {
    Options_SceneDisplay::Initialize();
    camera.pitch = settings.pitch.value;
}

void Options_3DSpinner::ReleaseScene() {
    Options_SceneDisplay::ReleaseScene();
    vehicle = nullptr;
}

void Options_3DSpinner::ReadViewSettings() {
    settings = {};
    const std::string name = std::string(StripExtension(playerFile->showroom.current)) + ".ini";
    const auto file = MasOpenFile(MakePath(Folder::showroom, name), {.allowLoose = true});
    if (!file) {
        TRACE(1, "No Showroom ini file found.  Enjoy your static showroom.");
        return;
    }
    for (std::string line; MasGets(*file, line);) settings.ReadLine(line);
}

void Options_3DSpinner::LoadScene() {
    constexpr float firstSpinSpeed = 0.25f;
    menuState.ShowroomReloadDelay = -1;
    ReadViewSettings();
    Options_SceneDisplay::LoadScene();
    camera.yaw = settings.yaw.value;
    if (settings.rotate) turntable.spinSpeed = firstSpinSpeed;
    CameraStep();
    TurntableStep();
}

// --- each frame -----------------------------------------------------------------------------------

void Options_3DSpinner::Update() {
    if (float& delay = menuState.ShowroomReloadDelay; delay >= 0 && (delay -= GetFrameTime()) < 0) {
        screens->SetCursor(busyCursor);
        LoadScene();
        screens->SetCursor(normalCursor);
    }
    CameraStep();
    TurntableStep();
    UpdateScene();
}

void Options_3DSpinner::CameraStep() {
    constexpr float shiftPerPixel = 0.0075f;  // m
    if (!view) return;
    ShowroomDrag drag = ReadDrag();
    const bool unlimited = playerFile->miscellaneous != 0;
    if (unlimited && drag.left && drag.right) {
        if (vehicle) vehicle->Move(Vec3(float(drag.moved.x), 0, float(-drag.moved.y)) * shiftPerPixel);
        drag = {};
    }
    camera.Step(settings, drag, unlimited);
    view->SetPositionAndOrientation(camera.GetViewPosition(settings.distance.value),
                                    {camera.pitch, camera.yaw, view->GetOrientation().z});
    previousPointer.y = GetPointer().y;
}

void Options_3DSpinner::TurntableStep() {
    if (!vehicle) return;
    if (turntable.Step(ReadDrag(), GetFrameTime())) previousPointer = GetPointer();
    if (!settings.rotate) return;
    Vec3 angles = vehicle->GetOrientation();
    angles.y = turntable.angle;
    vehicle->SetOrientation(angles);
    if (Instance* floor = scene->FindInstance("SHWFLOOR")) floor->SetOrientation(angles);
}
