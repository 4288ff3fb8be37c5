// The lists of setup folders and files, and the buttons that act on the file that is selected or dropped.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/textinputbox.h"

// It reads its rows anew from time to time, and has a picture before each, which hold their names as data.
class SetupBrowserList : public Options_ScrollingSelect {
  public:
    void OnPageEnter() override { Refresh(true); }
    void Update() override;
    void Draw() override;

  protected:
    SetupBrowserList(const char* picture, const char* selectedPicture) : pictures{picture, selectedPicture} {
        translateItems = false;
    }
    virtual void Rebuild(bool entering) = 0;
    void Refresh(bool entering);
    void AddRow(std::string_view rowName, std::string_view remark);
    int FindRow(std::string_view rowName) const;  // -1 for none

  private:
    const char* pictures[2];
    float refreshTimer = 0;  // s
};

class Options_GarageSettingsFolderList : public SetupBrowserList {
  public:
    Options_GarageSettingsFolderList() : SetupBrowserList("G_Folder0000.bmp", "G_Folder0100.bmp") {}

    void Draw() override;
    int OnPress() override;
    bool CanAcceptDrop(std::string_view kind) override;
    bool AcceptDrop(std::string_view kind, std::string_view payload, int value) override;

  private:
    void Rebuild(bool entering) override;
    void DrawDropMarker(int row) const;

    bool dropHovers = false;
};

class Options_GarageSettingsFileList : public SetupBrowserList {
  public:
    Options_GarageSettingsFileList() : SetupBrowserList("G_File0000.bmp", "G_File0100.bmp") {}

    void Update() override;
    void BeginDrag() override;
    void Apply() override;

  private:
    void Rebuild(bool entering) override;

    int scanSeen = -1;
};

class OptionsGarageSaveFileTextInput : public Options_TextInputBox {
  public:
    void Initialize() override;
    void OnPageEnter() override { StartEditing(false); }  // the list has changed the name meanwhile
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

// Loads, compares, deletes or prefers.
class SetupFileButton : public Options_ClickButton {
  public:
    using Operation = bool (*)(std::string_view name);
    struct Work {
        Operation onClick = nullptr;  // none: only the script's actions
        Operation onDrop = nullptr;   // none: it takes no file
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
