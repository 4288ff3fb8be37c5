// Switches between the editors that work within the running game: while none is open, the shared tool bar
// shows the main editor menu. Main thread.
#pragma once

#include "devtools/devtoolbox.h"
#include "foundation/engineerror.h"

class PuppetMaster : public GameComponent {
  public:
    enum EditorMode { waypoints = 0, cameras = 1, hud = 2, mainMenu = 4, sound = 8 };

    void Update();  // every frame
    void Post();

    void SelectEditor(EditorMode mode);  // and leaves the others
    void CloseAllEditors();
    void OpenMainMenu();
    void CloseMainMenu();  // an editor that opens by itself does this before it takes the shared bar

    // Where a new tool bar of that size covers none of the open ones; in pixels.
    struct BarPosition {
        int x = 0, y = 0;
    };
    [[nodiscard]] BarPosition FindFreeBarPosition(int width, int height) const;

  private:
    void ShowMainMenu();

    DevToolBox hub;
    bool menuOpen = false;
    bool menuFolded = true;  // to its title, out of the driver's sight; it comes back as it was left
};

inline PuppetMaster* puppetMaster = nullptr;
