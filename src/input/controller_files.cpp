// Controller files: read, written, and found for a profile.

#include "content/career/career.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "platform/system.h"

namespace {

constexpr std::string_view extension = ".ini";

bool IsJoystickReady(size_t index) { return hwInput->joysticks[index].IsReady(); }

}  // namespace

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
    lastLoadedName.clear();  // it told of another profile's controls
    ApplyDefaultAssignments(IsJoystickReady(0) ? firstJoystickSet : keyboardSet);
    Read(currentPath);
}

bool Controller::CreateFile(std::string_view folder, std::string_view name, bool reset) {
    if (folder.empty() || name.empty()) return false;
    MakeDirectoryTree(folder);
    if (reset) {
        settings.RevertAll();
        ApplyDetectedDefaultAssignments();
        resetSinceLoad = true;
    }
    return Save(std::string(folder) + std::string(name) + std::string(extension));
}

bool Controller::Save(std::string_view path) {
    if (!path.empty()) currentPath = path;
    if (currentPath.empty()) return true;  // no profile yet, so nothing to keep
    platform::MakeWritable(currentPath);
    if (settings.Save(currentPath, "[CONTROLS]")) return true;
    TRACE(1, "Controller file %s cannot be written", currentPath.c_str());
    return false;
}

bool Controller::Load(std::string_view name) {
    std::string path = MakePath(Folder::controllers, name);
    if (name.size() < extension.size() || FindTextNoCase(name, extension) != name.size() - extension.size())
        path += extension;
    if (!Read(path)) return false;
    // The career keeps that for each car; the file has it of the one that was chosen when it was saved.
    if (const CareerVehicle* car = career.FindVehicle(playerFile->vehicleFile.current))
        steeringTorquePerVehicleMult.SetClamped(car->FFBSteeringTorqueMult);
    lastLoadedName = name;
    controlListChanged = true;
    return true;
}
