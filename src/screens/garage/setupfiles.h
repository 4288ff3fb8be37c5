// The player's setup files as the garage handles them: by their names in the folder that `setupBrowser`
// shows, and the buttons that load, save and delete them. Whatever fails says so in the message line.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/textinputbox.h"

inline constexpr std::string_view setupFileDrag = "Garage Setting File";  // the payload is the file's name
inline constexpr int longestSaveName = 29;

[[nodiscard]] std::string GetSetupFilePath(std::string_view name);
// What a list says after the file's name: how well the setup suits the player's car. None for a file that
// the list leaves out.
[[nodiscard]] std::optional<std::string> RemarkOnSetupFile(std::string_view name);

bool LoadPlayerSetup(std::string_view name);  // the setup stays as it is when that fails
bool LoadComparisonSetup(std::string_view name);
bool SavePlayerSetup(std::string_view name);
bool DeleteSetupFile(std::string_view name);
bool MakeSetupFileDefault(std::string_view name);
bool CopySetupFile(std::string_view name, std::string_view toFolder);

class OptionsGarageSaveFileTextInput : public Options_TextInputBox {
  public:
    void Initialize() override;
    void OnPageEnter() override { StartEditing(false); }  // the file list may have changed the name meanwhile
};

class Options_ButtonGarageLoadDefault : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_ButtonGarageSaveSetup : public Options_ClickButton {
  public:
    int OnClick() override;  // asks before it overwrites
    void UpdateButton() override;
};

class Options_ButtonGarageSaveSetupConfirm : public Options_ClickButton {
  public:
    int OnClick() override;
};

// Loads a setup file, compares with it, deletes it or makes it the default.
class SetupFileButton : public Options_ClickButton {
  public:
    using Operation = bool (*)(std::string_view name);
    struct Work {
        Operation onClick = nullptr;  // none: only the script's actions
        Operation onDrop = nullptr;   // none: no file can be dropped on the button
        bool changesSetup = false;
    };
    explicit SetupFileButton(const Work& itsWork) : work(itsWork) {}

    int OnClick() override;
    void UpdateButton() override;
    bool CanAcceptDrop(std::string_view kind) override;
    bool AcceptDrop(std::string_view kind, std::string_view payload, int value) override;

  private:
    Work work;
};
