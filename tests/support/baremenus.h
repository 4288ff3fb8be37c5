// The menu toolkit on a script text, without a game:
//
//     BareMenus menus;
//     menus.AddPicture("up.tga", 80, 20);
//     menus.ReadPage(R"(GIZMO=Generic_CheckBox { NAME=BOX ; POS-W-H=(10,10,80,20) ; })");
//     menus.Click("BOX");
//
// In these texts " ; " and " { " end a line. There is always the picture "back.tga" of 320 x 180, the design
// size of `ReadPage`, and the font "Mono", whose letters are 8 wide and 14 high.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/graphics.h"
#include "support/menuuser.h"

class TempFolder;
struct DrawingDevice;

class BareMenus : public MenuUser {
  public:
    struct ProgramEnded {};  // thrown where the program would end

    BareMenus();
    ~BareMenus() override;

    // --- files, in the folder of the script ---
    const TempFolder& Folder() const;
    void AddPicture(std::string_view name, int width, int height, uint32_t argb = 0xFF808080) const;
    void WriteScript(std::string_view path, std::string_view script) const;
    std::string ReadErrors() const;  // the text of "osc.err"

    // `Read` and `ReadPage` make new menus, and run their first frame.
    bool Read();  // reads "ui.osc" as it is
    bool Read(std::string_view script);
    // Reads a page "MAIN" with these keys and widgets. `definitions` has its fonts and attribute sets.
    bool ReadPage(std::string_view widgets, std::string_view definitions = {});

    Options_Screens& Screens() const override;
    void Frame() override;
    platform::ImageRef TakePicture();  // runs one more frame and returns its picture of 320 x 180 pixels

    // The application's widget types, by their names in upper case.
    std::map<std::string, std::function<GizmoPointer()>> types;
    // The commands that have been run, and the texts of the message boxes that have been shown.
    std::vector<std::string> commands, messageBoxes;
    std::set<int> heldKeys;  // scan codes
    // Called before a widget that runs frames by itself reads their input.
    std::function<void()> beforeOwnInput;
    void SendKey(uint16_t code) override { pendingKeys.push_back(code); }
    void RepeatKey(uint16_t code);  // as if the key were held down

  private:
    class Host;
    class TestScreens;

    std::vector<uint16_t> pendingKeys;
    bool keysAreHeld = false;
    std::unique_ptr<DrawingDevice> device;
    std::unique_ptr<Host> host;
    std::unique_ptr<TestScreens> screens;
};
