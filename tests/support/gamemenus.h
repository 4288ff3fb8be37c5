// The game as a person meets it: the real components on the example mod, begun in the real menus, and worked
// with mouse and keys. The test runs the frames itself; they go into a session and back as the program's do.
//
//     GameMenus menus;                          // the example's script, the profile "Player", no window
//     menus.Click("Test day");                  // by name, caption or type, on the page that is shown
//     menus.Click(APP_Button_CircuitSelect);    // the session is loaded: the monitor shows
//     menus.Drive();
//
//     GameMenus own({.script = PageOf(Gizmo("APP_Button_Smart", "NAME=LVL1"))});
#pragma once

#include <functional>
#include <string>

#include "screens/frontend.h"
#include "support/dataroot.h"
#include "support/menuuser.h"
#include "support/pagedivision.h"

struct MenusStart {
    std::string script{};  // replaces the example's script, but may use its pictures and fonts
    std::string commandLine = "+profile Player";
    std::function<void(StartFolder&)> prepare{};     // may change the files before they are read
    bool window = false;                             // of 1280 x 720, with real pictures
    PageDivision division = GetUsualPageDivision();  // of the example's script
};

class GameMenus : public DataRoot, public MenuUser {
  public:
    explicit GameMenus(const MenusStart& start = {});
    ~GameMenus() override;

    Options_Screens& Screens() const override;
    void Frame() override;  // with the simulation's steps; works in the menus and while driving
    bool WaitUntil(const std::function<bool()>& done, float seconds);  // false when the time passes first
    bool IsInSession() const;
    bool HasEnded() const { return ended; }  // the program would have ended

    // --- widgets by their type ---
    using MenuUser::Click;
    using MenuUser::Find;
    template <class Widget = Options_BaseGizmo>
    Widget& Find(WidgetType type) const {
        return Find<Widget>(GetWidgetTypeNames()[type]);
    }
    void Click(WidgetType type) { Click(GetWidgetTypeNames()[type]); }
    void Spin(WidgetType type, int steps = 1);  // clicks a spin box's up arrow; below 0 the down arrow

    // --- short ways ---
    void StartSession();  // with the track and car that are chosen, by the start button
    void Drive();         // goes from the monitor to the car without a click
    void LeaveDriving();  // as when the race is over
    void LeaveSession();  // as when the host ends it

  private:
    void SendKey(uint16_t code) override;
    void SendMouse();
    void BeginMenus();
    void RunMenuFrame();
    void BeginSession();
    void RunSessionFrame();

    bool ended = false;
};

// --- small scripts, of 1280 x 720; in their texts " ; " and " { " end a line ---
// A widget is 200 x 40, unless its keys say otherwise.
std::string Gizmo(std::string_view type, std::string_view keys = {}, MenuPoint at = {100, 100});
std::string PageBlock(std::string_view name, std::string_view gizmos = {});
std::string LayerBlock(std::string_view name, std::string_view content, bool modal = false);
std::string ScriptOf(std::string_view blocks);  // the menus begin on the page KV2_MAIN
std::string PageOf(std::string_view gizmos);    // a script with one page of these widgets
