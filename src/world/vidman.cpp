// The video manager's life: start-up checks, display mode, the scene of each session.
#include "world/vidman.h"

#include "foundation/tracelog.h"
#include "game/osman.h"

int VidMan::Enter() {
    TRACE(2, "Entered VidMan::Enter()");
    if (!osMan->CreateMainWindow(screenWidth, screenHeight)) {
        ShowMessage("The main window cannot be created: there is no display.", "Startup Error");
        return 1;
    }
    return 0;
}
int VidMan::Init() {
    TRACE(2, "Entered VidMan::Init()");
    return 0;
}
void VidMan::Restart() {
    TRACE(2, "Entered VidMan::Restart()");
    realTimeSinceRestart = 0;
}
void VidMan::Post() {
    TRACE(2, "Entered VidMan::Post()");
    graphicsTime = 0;
}
void VidMan::Exit() { TRACE(2, "Entered VidMan::Exit()"); }
