// The camera editor's pages for cameras. Their variables act on the camera at once.
#include <functional>

#include "camera/editor/cameraeditor.h"
#include "camera/editor/editorcommands.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"

using oxaCam::oxaBaseCam;
using oxaCam::oxaStaticCam;
using oxaCam::oxaTrackingCam;
using platform::BarVariable;

namespace {

using Command = CameraCommand;

constexpr const char* groupLabels[] = {"TracksideGroup1", "TracksideGroup2", "TracksideGroup3",
                                       "TracksideGroup4"};

template <class Owner>
struct Number {
    const char* label;
    float& (*field)(Owner&);
    float minimum, maximum, step;

    std::string GetDefinition() const { return FormatText("min=%f max=%f step=%f", minimum, maximum, step); }
};
constexpr float lowest = -99999, highest = 999999;

// clang-format off
constexpr Number<FieldOfView> lensAngles[] = {
    {"Horizontal Fov", [](auto& fov) -> float& { return fov.horizontal; }, 0, 180, 0.1f},
    {"Vertical Fov", [](auto& fov) -> float& { return fov.vertical; }, 0, 180, 0.1f}};
constexpr Number<oxaBaseCam> lensNumbers[] = {
    {"Front Plane Depth", [](auto& c) -> float& { return c.lens.nearClip; }, 0.01f, highest, 0.01f},
    {"Back  Plane Depth", [](auto& c) -> float& { return c.lens.farClip; }, 0, highest, 1},
    {"LOD Multiplier (1 or greater)", [](auto& c) -> float& { return c.lens.lodMultiplier; }, 0.1f, highest, 0.1f},
    {"Mipmap Bias", [](auto& c) -> float& { return c.lens.mipmapLodBias; }, lowest, highest, 0.1f}};
constexpr Number<oxaTrackingCam> trackingNumbers[] = {
    {"Tracking Rate", [](auto& c) -> float& { return c.trackingRate; }, lowest, highest, 0.1f},
    {"Movement Rate", [](auto& c) -> float& { return c.movementRate; }, lowest, highest, 0.01f},
    {"Position Offset X", [](auto& c) -> float& { return c.positionOffset.x; }, lowest, highest, 0.1f},
    {"Position Offset Y", [](auto& c) -> float& { return c.positionOffset.y; }, lowest, highest, 0.1f},
    {"Position Offset Z", [](auto& c) -> float& { return c.positionOffset.z; }, lowest, highest, 0.1f}};
constexpr Number<oxaStaticCam> tracksideNumbers[] = {
    {"Activation Radius", [](auto& c) -> float& { return c.GetActivationZone().radius; }, lowest, highest, 1},
    {"Listener Volume Multiplier", [](auto& c) -> float& { return c.listenerVolume; }, lowest, highest, 0.1f}};
constexpr Number<CameraTrigger> triggerNumbers[] = {
    {"trigger hfov", [](auto& t) -> float& { return t.targetFov.horizontal; }, -1, 180, 0.1f},
    {"trigger vfov", [](auto& t) -> float& { return t.targetFov.vertical; }, -1, 180, 0.1f},
    {"trigger rate", [](auto& t) -> float& { return t.rate; }, 0, 180, 0.1f},
    {"trigger offset X", [](auto& t) -> float& { return t.targetOffset.x; }, -200, 200, 0.1f},
    {"trigger offset Y", [](auto& t) -> float& { return t.targetOffset.y; }, -200, 200, 0.1f},
    {"trigger offset Z", [](auto& t) -> float& { return t.targetOffset.z; }, -200, 200, 0.1f}};
// clang-format on

}  // namespace

template <class Camera, class Get, class Set>
BarVariable CameraEditor::Bind(Get get, Set set) {
    using T = std::decay_t<std::invoke_result_t<Get, Camera&>>;
    return BarVariable::With<T>(
        [this, get] {
            Camera* const camera = selection.GetFirst<Camera>();
            return camera ? get(*camera) : T();
        },
        [this, set](const T& value) {
            if (Camera* const camera = selection.GetFirst<Camera>()) set(*camera, value), NoteChange(*camera);
        });
}

template <class Camera, class Field>
BarVariable CameraEditor::Bind(Field field) {
    return Bind<Camera>(field, [field](Camera& camera, const auto& value) { field(camera) = value; });
}

void CameraEditor::BeginPage(Page next, std::string_view title) {
    SetPage(next);
    flyOptionsShown = false;
    toolBox.Reset(title);
}

void CameraEditor::AddText(std::string_view text) { toolBox.AddItem("", Command::none, text); }

// --- without a selection --------------------------------------------------------------------------

void CameraEditor::ShowMainMenu() {
    BeginPage(Page::mainMenus, "- CAMERA EDITOR MAIN MENU -");
    toolBox.AddItem("", Command::toggleFly, "Toggle Fly");
    toolBox.AddItem("", Command::flyOptions, "Fly Options");
    toolBox.AddItem("", Command::splineMenu, "Spline Menu");
    toolBox.AddItem("", Command::selectCurrent, "Select Current Camera");
    toolBox.AddBoolVar("Auto Switch Camera", autoSwitch);
    toolBox.AddItem("", Command::creationMenu, "New Camera");
    for (int bit = 0; const char* label : groupLabels) toolBox.AddFlagVar(label, groupMask, 1 << bit++);
    toolBox.AddItem("", Command::save, "Save");
    toolBox.AddItem("", Command::soundManager, "Ambient Sound Manager");
    toolBox.AddItem("", Command::closeEditor, "return to Editor Hub");
}

void CameraEditor::ShowFlyOptions() {
    constexpr const char* title = "- CAMERA FLY OPTIONS MENU -";
    constexpr const char* lockLabels[FlyView::axisCount] = {" Pitch Lock Toggle",   " Yaw Lock Toggle",
                                                            " Roll Lock Toggle",    " Right/Left Lock Toggle",
                                                            " Up/Down Lock Toggle", " Fore/Aft Lock Toggle"};
    BeginPage(Page::mainMenus, title);
    flyOptionsShown = true;
    toolBox.AddEnumVar(title, fly.mode, " val='0 {tripod}, 1 {free}, 2 {hybrid}' ");
    for (size_t axis = 0; const char* label : lockLabels) toolBox.AddBoolVar(label, fly.locks[axis++]);
    toolBox.AddItem("", Command::zeroPitch, " Zero Pitch");
    toolBox.AddItem("", Command::zeroYaw, " Zero Yaw");
    toolBox.AddItem("", Command::zeroRoll, " Zero Roll");
    toolBox.AddBoolVar(" Mouse Rotation Mode", playerFile->camedMouseRotationRelative.current,
                       " true='Relative' false='Absolute' ");
    toolBox.AddItem("", Command::mainMenu, "<-- Back");
}

void CameraEditor::ShowSplineMenu() {
    BeginPage(Page::mainMenus, "- CAMERA SPLINE MENU -");
    toolBox.AddItem("", Command::startSpline, " Start Spline Record");
    toolBox.AddItem("", Command::stopSpline, " Stop Spline Record");
    toolBox.AddItem("", Command::playSpline, " Play Recorded Spline");
    toolBox.AddItem("", Command::saveSpline, " Save Recorded Spline");
    toolBox.AddItem("", Command::mainMenu, "<-- Back");
}

void CameraEditor::ShowCreationMenu() {
    BeginPage(Page::mainMenus, "- CAMERA EDITOR CAMERA CREATION MENU -");
    toolBox.AddItem("", Command::createOnboard, "Onboard Camera");
    toolBox.AddItem("", Command::createStatic, "Static Camera");
    toolBox.AddItem("", Command::createTracking, "Tracking Camera");
    toolBox.AddItem("", Command::mainMenu, "<-- Back");
}

void CameraEditor::ShowSaveQuestion() {
    BeginPage(Page::saveQuestion, "save cameras 1st?");
    toolBox.AddItem("", Command::saveAndLeave, "(Y)es");
    toolBox.AddItem("", Command::discardAndLeave, "(N)o");
}

// --- with a selection -----------------------------------------------------------------------------

void CameraEditor::ShowSelectionMenu() {
    BeginPage(Page::selected, "- CAMERA EDITOR SELECTION MENU -");
    const oxaBaseCam* const only = selection.cameras.size() == 1 ? selection.GetFirst() : nullptr;
    AddText("- Num Cams Currently Selected: " + std::to_string(selection.cameras.size()));
    if (only) AddText("- Cam Name: " + only->name);
    toolBox.AddItem("", Command::unselectAll, "Unselect All");
    AddText("--------------");
    if (only) {
        toolBox.AddItem("", Command::viewSelected, "View Selected Cam's Output");
        toolBox.AddItem("", Command::togglePreview, "Toggle Camera Output");
        toolBox.AddItem("", Command::numericValues, "Edit Cam Values");
        toolBox.AddItem("", Command::soundValues, "Edit Sound Values");
        if (const oxaStaticCam* trackside = selection.GetFirst<oxaStaticCam>())
            AddTracksideItems(*trackside);
        else
            toolBox.AddItem("", Command::trackingRate, "Tracking Rate");
        AddText("----------");
    }
    toolBox.AddItem("", Command::deleteSelected, "Delete Selected Camera(s)");
}

void CameraEditor::AddTracksideItems(const oxaStaticCam& camera) {
    const auto addFlag = [this](const char* label, int32_t oxaStaticCam::*bits, int32_t mask) {
        const auto set = [=](oxaStaticCam& c, bool on) { c.*bits = on ? c.*bits | mask : c.*bits & ~mask; };
        toolBox.AddCallbackVar(
            label, Bind<oxaStaticCam>([=](oxaStaticCam& c) { return (c.*bits & mask) != 0; }, set));
    };
    const bool tracks = camera.GetKind() == oxaBaseCam::tracking;
    for (int bit = 0; const char* label : groupLabels) addFlag(label, &oxaStaticCam::groups, 1 << bit++);
    addFlag("Toggle Shake Flag", &oxaBaseCam::flags1, oxaBaseCam::shakeFlag);
    addFlag("Toggle Hand Held Flag", &oxaBaseCam::flags1, oxaBaseCam::handHeldFlag);
    if (tracks) {
        addFlag("Toggle Zoom Flag", &oxaBaseCam::flags1, oxaBaseCam::zoomFlag);
        addFlag("Toggle Chase Flag", &oxaBaseCam::flags1, oxaBaseCam::chaseFlag);
    }
    toolBox.AddItem("", Command::placeZone, "Place Activation Loc At Current Pos");
    toolBox.AddItem("", Command::deleteZone, "Delete Activation Loc");
    size_t& zone = selection.GetFirst<oxaStaticCam>()->current.zone;
    toolBox.AddCallbackVar("Current Activation Loc",
                           BarVariable::With<int32_t>([&zone] { return int32_t(zone); },
                                                      [&zone](int32_t n) { zone = size_t(n); }),
                           FormatText("min=0 max=%d step=1", int(camera.zones.size()) - 1));
    toolBox.AddItem("", Command::addZone, "New Activation Loc At Current Pos");
    if (tracks) toolBox.AddItem("", Command::placeWaypoint, "Place Camera Movement Waypoint");
    AddText(tracks ? "-------------" : "-----------");
    toolBox.AddItem("", Command::tagCinematic, "Tag Cam As Cinematic");
    toolBox.AddBoolVar("Move Camera(T)/Activation(F)", moveCameras);
    if (!selection.GetPath()) return;
    AddText("------------");
    toolBox.AddItem("", Command::editPath, "Waypoint Movement Mode");
    AddText("-----------");
    toolBox.AddItem("", Command::deleteWaypoint, "Delete Camera Movement Waypoint");
    toolBox.AddItem("", Command::deletePath, "Delete All Camera Movement Waypoints");
}

void CameraEditor::ShowNumericValues() {
    BeginPage(Page::numericValues, "- CAMERA NUMERIC VALUES -");
    toolBox.AddReadOnlyEnumVar("Edit Steps (ctrl)", editSteps, " val='0 {x1}, 1 {x10}' ");
    // Sets both the base lens and the current one: the current lens returns to the base lens anyway, and some
    // cameras are saved with the base lens.
    for (const Number<FieldOfView>& number : lensAngles) {
        const auto angle = number.field;
        const auto get = [angle](oxaBaseCam& c) {
            return angle(c.flags1 & oxaBaseCam::zoomFlag ? c.lens.baseFov : c.fov);
        };
        const auto set = [angle](oxaBaseCam& c, float value) {
            angle(c.lens.baseFov) = angle(c.fov) = value;
        };
        toolBox.AddCallbackVar(number.label, Bind<oxaBaseCam>(get, set), number.GetDefinition());
    }
    const auto add = [this]<class Camera>(const Number<Camera>& number) {
        if (selection.GetFirst<Camera>())
            toolBox.AddCallbackVar(number.label, Bind<Camera>(number.field), number.GetDefinition());
    };
    std::ranges::for_each(lensNumbers, add);
    std::ranges::for_each(trackingNumbers, add);
    std::ranges::for_each(tracksideNumbers, add);
    if (const oxaStaticCam* camera = selection.GetFirst<oxaStaticCam>()) AddTriggerItems(*camera);
    toolBox.AddItem("", Command::back, "<-- Back");
    ApplyEditSteps();
}

void CameraEditor::AddTriggerItems(const oxaStaticCam& camera) {
    toolBox.AddItem("", Command::addTrigger, "Add new trigger");
    if (camera.triggers.empty()) return;
    toolBox.AddItem("", Command::nextTrigger, FormatText("current trigger: %d", int(camera.current.trigger)));
    toolBox.AddItem("", Command::moveTrigger, "Move trigger to car");
    toolBox.AddItem("", Command::deleteTrigger, "delete trigger");
    for (const Number<CameraTrigger>& number : triggerNumbers) {
        const auto field = [&number](oxaStaticCam& c) -> float& {
            return number.field(c.triggers[c.current.trigger]);
        };
        toolBox.AddCallbackVar(number.label, Bind<oxaStaticCam>(field), number.GetDefinition());
    }
}

// Some of the values are not on the bar, since this kind of camera lacks them: the bar ignores their
// definitions.
void CameraEditor::ApplyEditSteps() {
    const auto apply = [this](const auto& number) {
        toolBox.Define(FormatText("/'%s'  step=%.2f ", number.label, number.step * (editSteps ? 10 : 1)));
    };
    std::ranges::for_each(lensAngles, apply);
    std::ranges::for_each(lensNumbers, apply);
    std::ranges::for_each(trackingNumbers, apply);
    std::ranges::for_each(tracksideNumbers, apply);
}

void CameraEditor::ShowCameraSoundMenu() {
    BeginPage(Page::selected, "Sound Values");
    AddSoundFileChoice(Bind<oxaBaseCam>([](oxaBaseCam& camera) { return camera.sound.name; },
                                        [](oxaBaseCam& camera, const std::string& name) {
                                            camera.sound = {.name = name, .volume = camera.sound.volume};
                                            camera.StopSound();
                                            camera.StartSound();
                                        }));
    toolBox.AddCallbackVar("Volume", Bind<oxaBaseCam>([](oxaBaseCam& c) -> float& { return c.sound.volume; }),
                           "min=0.01 max=1 step=0.01");
    toolBox.AddItem("", Command::back, "<-- Back");
}

void CameraEditor::ShowMovementMenu() {
    BeginPage(Page::movementPath, "- CAMERA EDITOR MOVEMENT EDITING MENU -");
    toolBox.AddItem("", Command::leavePath, "<-- Back");
}
