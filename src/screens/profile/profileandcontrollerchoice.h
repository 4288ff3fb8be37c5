// Spin boxes that step through the files of a folder: the profiles, and the controller files.
#pragma once

#include "ui/widgets/spinbox.h"

struct ListedFile {
    std::string path;
    std::string name;  // as it is shown: without folder, extension and escapes
};
std::vector<ListedFile> ListProfiles();  // sorted by name

// The widget's first friend, if it has one, is a list that drops down on a press.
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
    int index = -1;  // of the current file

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

// Only names the controller file, which a button then loads.
class Options_ControllerFileSelect : public Options_FileSelectBox {
  public:
    void OnPageEnter() override;

  private:
    std::vector<ListedFile> ListFiles() const override;
    std::string GetCurrentName() const override;
    void Select(const ListedFile& file) override;
};
