// The pages of the path editor on which the talent files are edited. Main thread.
#pragma once

#include <cstdint>
#include <list>
#include <string_view>

class DevToolBox;
class KeyValueNode;

class DriverEdit {
  public:
    // Values of the buttons. For each key that can be added there is one from `addDriverKey` on and one from
    // `addTrackKey` on, in the order of the keys.
    enum Command : int32_t {
        save = 15,
        createDriver,
        addTrackOverrides,
        showTrackOverrides,
        sendToDriver,
        loadCurrentDriver,
        editDriverStats = 49,
        addDriverKey = 72,
        addTrackKey = 86,
        back = 110,  // the path editor answers it
    };

    explicit DriverEdit(DevToolBox& shared) : toolBox(shared) {}
    void Reset();  // before the talent files are read anew; the tool box must show another page

    void ApplyChanges();                      // called in every frame, before `Run`
    [[nodiscard]] bool Run(int32_t command);  // false for a command of another page

    void SelectViewedDriver();
    void ShowMenu();
    void ShowTrackMenu();
    void AddKey(int32_t key, bool forTrack);  // `key` is counted from the first command that adds one
    bool Save();
    void SendToDriver() const;
    void CreateDriver();

  private:
    // A value that the tool bar changes, until it is written into its leaf of the talent tree.
    struct Field {
        enum Kind { count, number, line } kind;
        KeyValueNode* leaf;
        int32_t whole = 0, appliedWhole = 0;
        float value = 0, appliedValue = 0;
    };

    void BeginPage();
    void AddDriverChoice();
    Field* AddField(KeyValueNode& section, std::string_view key, Field::Kind kind);  // none without the key
    bool AddNumber(KeyValueNode& section, std::string_view key, float least, float most,
                   std::string_view group);
    void AddAbilities(KeyValueNode& section, bool forTrack);
    void AddSteps(KeyValueNode& section, bool forTrack);
    void AddDrivingLine(KeyValueNode& section, bool forTrack);
    void AddTrackValues();

    DevToolBox& toolBox;
    KeyValueNode* selected = nullptr;  // a driver's section, or its class's "default"
    std::list<Field> fields;           // of the page that is shown
};
