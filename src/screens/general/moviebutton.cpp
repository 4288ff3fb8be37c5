// The button that plays a movie on the whole screen.
#include "foundation/folderregistry.h"
#include "input/devices/mouse.h"
#include "screens/general/exitbuttons.h"
#include "world/vidman.h"

int Options_FullScreenBink::OnPress() {
    if (vidMan->PlayMovie(MakePath(Folder::movies, caption2))) ShowMouseCursor();
    return handled;
}
