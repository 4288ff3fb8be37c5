// The lists of setup folders and files. A file can be dragged onto a folder.
#pragma once

#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/textinputbox.h"

// A list that reads its rows anew from time to time. Each row has a picture before its text, and its name as
// data.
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
