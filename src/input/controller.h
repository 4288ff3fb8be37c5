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

    // For the option screens.
    std::string lastLoadedName;       // what Load was given
    bool controlListChanged = false;  // Load raises it
    std::string notedDeviceName;      // of a game controller without a file of its own

    bool IsNeutralConfigured() const;  // a control is assigned to it
    PFAxisZone& AxisZoneOf(int joystick, int axis) { return axisZones[size_t(joystick)][size_t(axis)]; }

    // An assignment is meant for the device that has the number when it is made.
    void NoteDevice(const ControlAssignment& input);
    // For devices that were numbered anew: each keeps its assignments, and those of a missing one get a
    // number that is free, if there is any.
    void FollowDevices();

    // Controls that a set does not name keep their assignments.
    void ApplyDefaultAssignments(int32_t set);
    void ApplyDetectedDefaultAssignments();

    // The current file is the one that Save writes.
    void LoadForProfile(std::string_view folder);
    void LoadCurrentFile();
    bool CreateFile(std::string_view folder, std::string_view name, bool reset);
    bool Save(std::string_view path = {});  // a path becomes the current file

    // From the controller folder; the current file stays.
    bool Load(std::string_view name);
    bool LoadForDevice();  // for the first game controller: the file of its name, or of its kind
    // What a new profile begins with.
    void LoadFirstSet();
    bool firstSetWaits = false;  // until the devices are known

  private:
    bool Read(std::string_view path);
    void SwapNumbers(size_t first, size_t second);
    std::vector<size_t> GetUsedNumbers() const;  // from 0
    // Whether the device in that place has the axes that are assigned on the number, and none is pressed.
    bool IsAtRest(size_t number, size_t place) const;

    std::string currentPath, loadedPath;
    bool resetSinceLoad = false;  // the entries are no longer those of the loaded file
};

inline Controller* controller = nullptr;
