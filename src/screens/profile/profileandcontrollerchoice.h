// Spin boxes that step through the files of a folder: the profiles, and the controller files.
#pragma once

#include "ui/widgets/spinbox.h"

struct ListedFile {
    std::string path;
    std::string name;  // as it is shown: without folder, extension and escapes
};
std::vector<ListedFile> ListProfiles();  // by name

// Its first friend, if it has one, drops down on a press.
class Options_FileSelectBox : public Options_SpinBox {
  public:
    Options_FileSelectBox() : Options_SpinBox(leftPlace) { translateValue = autoRepeat = false; }

    void OnPageEnter() override;
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Update() override;
    void UpdateInput() override;
    void Step(bool up) override;

  protected:
    virtual std::vector<ListedFile> ListFiles() const = 0;
    virtual std::string GetCurrentName() const = 0;
    virtual void Select(const ListedFile& file) = 0;

    std::vector<ListedFile> files;
    int index = -1;  // of the current one

  private:
    void Rescan();
    Options_BaseGizmo* FindDropDown() const;
    void SetOpen(bool on);

    bool open = false;
    std::string shownName;
};

class Options_PlayerProfileSelect : public Options_FileSelectBox {
    std::vector<ListedFile> ListFiles() const override { return ListProfiles(); }
    std::string GetCurrentName() const override;
    void Select(const ListedFile& file) override;
};

// It only names the file: a button loads it.
class Options_ControllerFileSelect : public Options_FileSelectBox {
  public:
    void OnPageEnter() override;

  private:
    std::vector<ListedFile> ListFiles() const override;
    std::string GetCurrentName() const override;
    void Select(const ListedFile& file) override;
};
