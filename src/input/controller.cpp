// The files of the controls, and the keys and axes that are assigned by default.
#include "input/controller.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "content/career/career.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "input/hwinput.h"
#include "platform/system.h"

namespace {

constexpr std::string_view extension = ".ini";

using S = ScanCode;
using J = JoystickElement;

struct DrivingControl {
    Control control;
    int key, element;
};

// Whether the first two axes of the controller are those of a stick. On other controllers they may be
// missing, or be pedals, which would give full throttle at rest.
bool HasCentredStick(size_t index) {
    const JoystickDevice& joystick = hwInput->joysticks[index];
    const auto isCentred = [&](int axis) {
        return std::fabs(joystick.GetFramePosition(axis) - 0.5f) < 0.25f;
    };
    return joystick.IsReady() && isCentred(xAxis) && isCentred(yAxis);
}

constexpr DrivingControl drivingControls[] = {
    {CC_Throttle, S::a, J::LowerHalf(yAxis)},      {CC_Brake, S::z, J::UpperHalf(yAxis)},
    {CC_SteerLeft, S::comma, J::LowerHalf(xAxis)}, {CC_SteerRight, S::period, J::UpperHalf(xAxis)},
    {CC_ShiftUp, S::leftAlt, J::Button(1)},        {CC_ShiftDown, S::rightAlt, J::Button(0)},
};

// The keys that all default sets assign.
constexpr std::pair<Control, int> commonKeys[] = {
    {CC_ClutchIn, S::q},
    {CC_ToggleAIControl, S::i},
    {CC_DisplayMode, S::enter},
    {CC_PitRequest, S::s},
    {CC_PitMenuUp, S::up},
    {CC_PitMenuDown, S::down},
    {CC_PitMenuIncrementValue, S::right},
    {CC_PitMenuDecrementValue, S::left},
    {CC_TCOverride, S::o},
    {CC_LaunchControl, S::slash},
    {CC_SpeedLimiter, S::l},
    {CC_BiasForward, S::leftBracket},
    {CC_BiasRearward, S::rightBracket},
    {CC_LookLeft, S::v},
    {CC_LookRight, S::n},
    {CC_RearLook, S::b},
    {CC_InstantReplay, S::r},
    {CC_Pause, S::p},
    {CC_ToggleFreeLook, S::u},
    {CC_DisplayVehicleLabels, S::tab},
    {CC_Headlights, S::h},
    {CC_Wipers, S::w},
    {CC_Screenshot, S::f12},
    {CC_TimeAcceleration, S::x},
    {CC_Framerate, S::f},
    {CC_CPUTime, S::c},
    {CC_SteeringHelp, S::f1},
    {CC_OppositeLock, S::f2},
    {CC_BrakingHelp, S::f3},
    {CC_StabilityControl, S::f4},
    {CC_SpinRecovery, S::f5},
    {CC_Invulnerability, S::f6},
    {CC_AutoShifting, S::f7},
    {CC_TractionControl, S::f8},
    {CC_AntiLockBrakes, S::f9},
    {CC_AutoPit, S::f10},
    {CC_AutoClutch, S::f11},
    {CC_ToggleMirror, S::n3},
    {CC_ToggleHUDStats, S::n4},
    {CC_ToggleHUDTach, S::n5},
    {CC_ToggleHUDMFD, S::n6},
    {CC_ToggleOverlays, S::n7},
    {CC_RealtimeChat, S::t},
    {CC_QuickChat10, S::n1},
    {CC_QuickChat11, S::n0},
    {CC_QuickChat12, S::n2},
    {CC_ViewNextVehicle, S::padPlus},
    {CC_ViewPrevVehicle, S::padMinus},
    {CC_ViewMyVehicle, S::padEnter},
    {CC_CycleDriving, S::insert},
    {CC_CycleOnboard, S::home},
    {CC_CycleSwingman, S::pageUp},
    {CC_CycleSpectator, S::end},
    {CC_CycleTracking, S::pageDown},
    {CC_SwingmanPitchUp, S::pad8},
    {CC_SwingmanPitchDown, S::pad2},
    {CC_SwingmanYawLeft, S::pad4},
    {CC_SwingmanYawRight, S::pad6},
    {CC_SwingmanDecRadius, S::pad9},
    {CC_SwingmanIncRadius, S::pad7},
    {CC_SwingmanReset, S::pad5},
    {CC_Toggle_HWPlugin, S::g},
};

// Controls that no default set assigns; each pair is the first and the last of a range.
constexpr std::pair<Control, Control> clearedControls[] = {
    {CC_IncrementBoost, CC_PowerDemand},  {CC_MessageHistory, CC_ToggleMFDH},
    {CC_VoiceChat_PTT, CC_VoiceChat_PTT}, {CC_Camera_CamEd_Slow, CC_Camera_ZoomOut},
    {CC_ZeroFreeLook, CC_CameraChange},   {CC_ResetFFB, CC_ResetFFB},
    {CC_RestartRace, CC_RestartRace},     {CC_AlternateEsc, CC_AlternateEsc},
};

constexpr std::string_view padMark = "Gamepad: ";

// The name by which files know the device with that number, also after it was pulled out; "" if there has
// been none.
std::string NameInFile(size_t index) {
    const std::lock_guard held(hwInput->lock);
    const platform::ControllerInfo& info = hwInput->joysticks[index].GetInfo();
    const std::string name = EscapeFileName(info.name);
    return info.kind == platform::ControllerInfo::pad ? std::string(padMark) + name : name;
}

bool IsPad(std::string_view name) { return name.starts_with(padMark); }

// The file stores a device's name for each number. After a "|" comes the name of the device that last took
// its place.
constexpr char standInMark = '|';
std::string_view GetOwnDevice(std::string_view meant) { return meant.substr(0, meant.find(standInMark)); }
bool HasStandIn(std::string_view meant, std::string_view name) {
    const std::string_view own = GetOwnDevice(meant);
    return own != meant && name == meant.substr(own.size() + 1);
}

}  // namespace

// --- which device has which number ----------------------------------------------------------------

void Controller::NoteDevice(const ControlAssignment& input) {
    if (!input.IsOnJoystick()) return;
    const size_t index = size_t(input.device - 1);
    if (const std::string name = NameInFile(index); !name.empty()) devices[index].Set(name);
}

void Controller::SwapNumbers(size_t first, size_t second) {
    std::swap(devices[first].current, devices[second].current);
    for (size_t axis = 0; axis < axisCount; ++axis)
        std::swap(axisZones[first][axis].current, axisZones[second][axis].current);
    const int32_t one = int32_t(first) + 1, other = int32_t(second) + 1;
    for (PFController& entry : assignments)
        if (int32_t& device = entry.current.device; device == one || device == other)
            device = one + other - device;
    const int32_t ignored = ignoreControllers;
    if ((ignored >> first & 1) != (ignored >> second & 1))
        ignoreControllers.SetClamped(ignored ^ (1 << first | 1 << second));
    controlListChanged = true;
}

std::vector<size_t> Controller::GetUsedNumbers() const {
    std::array<bool, joystickCount> isUsed{};
    for (const PFController& entry : assignments)
        if (entry.current.IsOnJoystick()) isUsed[size_t(entry.current.device - 1)] = true;
    std::vector<size_t> numbers;
    for (size_t i = 0; i < isUsed.size(); ++i)
        if (isUsed[i]) numbers.push_back(i);
    return numbers;
}

bool Controller::IsAtRest(size_t number, size_t place) const {
    const JoystickDevice& joystick = hwInput->joysticks[place];
    for (const PFController& entry : assignments) {
        const ControlAssignment& input = entry.current;
        if (!input.IsAxis() || size_t(input.device - 1) != number) continue;
        constexpr float tolerance = 0.25f;
        const int axis = input.element / 2;
        const AxisZone& zone = axisZones[number][size_t(axis)].current;
        const float position = joystick.GetFramePosition(axis);
        const bool isLowerHalf = input.element % 2;
        const float travel = isLowerHalf ? zone.lowerStart - position : position - zone.upperStart;
        if (axis >= joystick.GetInfo().axes || travel > tolerance) return false;
    }
    return joystick.HasDevice();
}

void Controller::FollowDevices() {
    const std::lock_guard held(hwInput->lock);
    std::array<std::string, joystickCount> present;
    for (size_t i = 0; i < present.size(); ++i) present[i] = NameInFile(i);
    std::vector<size_t> used = GetUsedNumbers();

    // Any gamepad can stand in for another. One and the same gamepad may even have two names, one by cable
    // and one by radio.
    const auto canBeMeant = [&](size_t number, const std::string& name) {
        const std::string_view meant = devices[number].current, own = GetOwnDevice(meant);
        if (meant.empty() || name.empty()) return false;
        return name == own || HasStandIn(meant, name) || (IsPad(name) && IsPad(own));
    };
    // When a player who steers with a controller has none of his devices any more, he has replaced them, or
    // an update has changed their names. A device that has the same axes, none of them pressed, then takes
    // the place of the old one. That is only until the old one is back, since it may just have been switched
    // off.
    const auto isThere = [&](size_t number) {
        return std::ranges::any_of(present, [&](const auto& name) { return canBeMeant(number, name); });
    };
    const bool areReplaced =
        assignments[CC_SteerLeft].current.IsAxis() && std::ranges::none_of(used, isThere);
    // How badly the device in a place suits the assignments of a number; 0 is best. For a missing device an
    // empty place suits better than one where another device is.
    const auto getMisfit = [&](size_t number, size_t place) {
        const std::string &meant = devices[number].current, &there = present[place];
        if (meant.empty()) return number == place ? 0 : there.empty() ? 1 : 2;
        if (GetOwnDevice(meant) == there) return 0;
        if (canBeMeant(number, there) || (areReplaced && IsAtRest(number, place))) return 1;
        return there.empty() ? 2 : 4;
    };

    // Tries all ways to number the devices, and takes the one that suits the assignments best. The present
    // numbers stay unless another way is better.
    std::array<size_t, joystickCount> numbers{0, 1, 2, 3}, best = numbers;
    int least = INT_MAX;
    do {
        int misfit = 0;
        for (const size_t number : used) misfit += getMisfit(number, numbers[number]);
        if (misfit < least) least = misfit, best = numbers;
    } while (std::ranges::next_permutation(numbers).found);

    for (size_t i = 0; i < best.size(); ++i)
        while (best[i] != i) {
            const size_t number = best[i];
            SwapNumbers(i, number);
            std::swap(best[i], best[number]);
        }

    // Names are stored only when all devices are there. While the wheel's base is switched off, for example,
    // the pedals may have its number.
    used = GetUsedNumbers();
    if (std::ranges::all_of(used, [&](size_t number) { return IsAtRest(number, number); }))
        for (const size_t number : used) {
            const std::string own(GetOwnDevice(devices[number].current));
            if (own.empty())
                devices[number].Set(NameInFile(number));
            else if (areReplaced)
                devices[number].Set(own + standInMark + NameInFile(number));
        }
}

// --- files ----------------------------------------------------------------------------------------

bool Controller::Read(std::string_view path) {
    SmartFile file;
    if (!file.OpenRead(path)) return false;
    settings.Read(file, path);
    return true;
}

void Controller::LoadForProfile(std::string_view folder) {
    currentPath = std::string(folder) + "Controller" + std::string(extension);
    LoadCurrentFile();
}

void Controller::LoadCurrentFile() {
    if (currentPath == loadedPath && !resetSinceLoad) return;
    loadedPath = currentPath;
    resetSinceLoad = false;
    lastLoadedName.clear();  // the name belonged to another profile's controls
    ApplyDefaultAssignments(HasCentredStick(0) ? firstJoystickSet : keyboardSet);
    for (PFDevice& device : devices) device.Set({});  // older files have no lines for the devices
    Read(currentPath);
    FollowDevices();
}

bool Controller::CreateFile(std::string_view folder, std::string_view name, bool reset) {
    if (folder.empty() || name.empty()) return false;
    MakeDirectoryTree(folder);
    if (reset) {
        settings.RevertAll();
        FollowDevices();  // the devices may have been numbered anew since the settings were read
        ApplyDetectedDefaultAssignments();
        resetSinceLoad = true;
    }
    return Save(std::string(folder) + std::string(name) + std::string(extension));
}

bool Controller::Save(std::string_view path) {
    if (!path.empty()) currentPath = path;
    if (currentPath.empty()) return true;  // no profile yet, so nothing to keep
    platform::MakeWritable(currentPath);
    // A ready-made set names no devices, since it is for any.
    const bool isSet = StartsWithNoCase(currentPath, MakePath(Folder::controllers));
    for (PFDevice& device : devices) device.isWritten = !isSet;
    if (settings.Save(currentPath, "[CONTROLS]")) return true;
    TRACE(1, "Controller file %s cannot be written", currentPath.c_str());
    return false;
}

bool Controller::Load(std::string_view name) {
    std::string path = MakePath(Folder::controllers, name);
    if (name.size() < extension.size() || FindTextNoCase(name, extension) != name.size() - extension.size())
        path += extension;
    if (!Read(path)) return false;
    // The career keeps this setting for each car. The file has the value of the car that was chosen when it
    // was saved.
    if (const CareerVehicle* car = career.FindVehicle(playerFile->vehicleFile.current))
        steeringTorquePerVehicleMult.SetClamped(car->FFBSteeringTorqueMult);
    // A ready-made set is for the devices that are plugged in. If it uses only one, that one is noted; if it
    // uses several, some may still be missing.
    for (PFDevice& device : devices) device.Set({});
    if (const auto used = GetUsedNumbers(); used.size() == 1) devices[used[0]].Set(NameInFile(used[0]));
    FollowDevices();
    lastLoadedName = name;
    controlListChanged = true;
    return true;
}

// --- defaults: from a ready-made file for the device, or a general set ----------------------------

bool Controller::IsNeutralConfigured() const { return IsControlAssigned(CC_Neutral); }

void Controller::ApplyDefaultAssignments(int32_t set) {
    set = basicControls.SetClamped(set);
    if (set == noSet) return;
    for (const auto& [control, key, element] : drivingControls)
        assignments[control].current = {set - keyboardSet, set == keyboardSet ? key : element};
    NoteDevice(assignments[CC_Throttle].current);
    for (const auto& [control, key] : commonKeys) assignments[control].current = {0, key};
    for (const auto& [first, last] : clearedControls)
        for (int control = first; control <= last; ++control) assignments[size_t(control)].current = {};
}

void Controller::ApplyDetectedDefaultAssignments() {
    ApplyDefaultAssignments(HasCentredStick(0)   ? firstJoystickSet
                            : HasCentredStick(1) ? secondJoystickSet
                                                 : keyboardSet);
}

bool Controller::LoadForDevice() {
    const std::optional<std::string> deviceName = hwInput->GetDeviceName(0);
    if (!deviceName) return false;
    // The name is used for a file, but a device may give itself any name, even a path.
    std::string name = *deviceName;
    std::ranges::replace_if(
        name, [](char c) { return c == '\\' || c == '/'; }, '_');
    // In file names that the menus write, a dot is replaced by another character.
    const std::string menuName = SanitizeFileName(name);
    if (!Load(name) && !Load(EscapeFileName(menuName))) {
        constexpr int longestName = 119;
        notedDeviceName = CopyStringN(menuName, longestName);
        using Info = platform::ControllerInfo;
        const Info::Kind kind = hwInput->joysticks[0].GetInfo().kind;
        if (kind == Info::other || !Load(kind == Info::wheel ? "Wheel" : "Gamepad")) return false;
    }
    hwInput->ApplyAxisZones();
    hwInput->SetDefaultControlModes();
    hwInput->SetDefaultKeyModes();
    return true;
}

void Controller::LoadFirstSet() {
    firstSetWaits = !hwInput->AreDevicesKnown();
    if (firstSetWaits) return;
    ApplyDetectedDefaultAssignments();
    if (!LoadForDevice() && basicControls == keyboardSet) Load("Keyboard");
}
