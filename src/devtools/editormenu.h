// Switches between the editors that work within the running game: while none is open, the shared tool bar
// shows the main editor menu. Main thread.
#pragma once

#include "devtools/devtoolbox.h"
#include "foundation/engineerror.h"

class PuppetMaster : public GameComponent {
  public:
    enum EditorMode { waypoints = 0, cameras = 1, hud = 2, mainMenu = 4, sound = 8 };

    void Update();  // called in every frame
    void Post();

    void SelectEditor(EditorMode mode);  // also leaves the editor that was open
    void CloseAllEditors();
    void OpenMainMenu();
    void CloseMainMenu();  // an editor that opens by itself does this before it takes the shared bar

    // A place, in pixels, for a new tool bar: beside the open ones, or in the corner when there is no room.
    struct BarPosition {
        int x = 0, y = 0;
    };
    [[nodiscard]] BarPosition FindFreeBarPosition(int width, int height) const;

  private:
    void ShowMainMenu();

    DevToolBox hub;
    bool menuOpen = false;
    bool menuFolded = true;  // folded to its title, out of the driver's sight; kept while the menu is closed
};

inline PuppetMaster* puppetMaster = nullptr;
