// The control assignments and device settings, kept in a controller file beside the player's profile.
// Main thread; the input component takes over assignments and zones when it is told to.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "input/controllersettings.h"

class Controller : public GameComponent, public ControllerSettings {
  public:
    enum DefaultSet : int32_t { noSet, keyboardSet, firstJoystickSet, secondJoystickSet };

    std::string lastLoadedName;       // the ready-made set last loaded or saved, for the menu
    bool controlListChanged = false;  // asks the menu to list the controls anew
    std::string notedDeviceName;      // the first game controller's name, if there is no file for it

    bool IsNeutralConfigured() const;  // whether a control is assigned to neutral
    PFAxisZone& AxisZoneOf(int joystick, int axis) { return axisZones[size_t(joystick)][size_t(axis)]; }

    // Stores the name of the device that now has the number. The assignment is meant for that device.
    void NoteDevice(const ControlAssignment& input);
    // Call this when the devices were numbered anew: each device keeps its assignments. Those of a missing
    // device move to a free number, if there is one.
    void FollowDevices();

    // Of the controls that a set does not name, some keep their assignments, such as the single gears. The
    // others lose them.
    void ApplyDefaultAssignments(int32_t set);
    void ApplyDetectedDefaultAssignments();

    // `Save` writes to the current file, which is the profile's own.
    void LoadForProfile(std::string_view folder);
    void LoadCurrentFile();
    bool CreateFile(std::string_view folder, std::string_view name, bool reset);
    bool Save(std::string_view path = {});  // with a path, that becomes the current file

    // Reads a file of the controller folder. The current file stays the same.
    bool Load(std::string_view name);
    bool LoadForDevice();  // loads the file for the first game controller: by its name, else by its kind
    // Loads the controls with which a new profile begins.
    void LoadFirstSet();
    bool firstSetWaits = false;  // `LoadFirstSet` has to wait until the devices are known

  private:
    bool Read(std::string_view path);
    void SwapNumbers(size_t first, size_t second);
    std::vector<size_t> GetUsedNumbers() const;  // counted from 0
    // Whether the device at index `place` has all axes that are assigned to `number`, and none of them is
    // pressed.
    bool IsAtRest(size_t number, size_t place) const;

    std::string currentPath, loadedPath;
    bool resetSinceLoad = false;  // the settings have been reset, and differ from the loaded file
};

inline Controller* controller = nullptr;
