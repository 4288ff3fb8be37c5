// Whether the mouse cursor shows.
#include "input/hwinput.h"
#include "world/vidman.h"

void RequestMouseCursor(bool show) {
    vidMan->cursorRequests = std::max(vidMan->cursorRequests + (show ? 1 : -1), 0);
    if (vidMan->cursorRequests > 0)
        ShowMouseCursor();
    else
        HideMouseCursor();
}
