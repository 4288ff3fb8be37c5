// Answers for what is not built yet: the pieces that stand here are missing.
#include "hud/onscreen.h"

void UpdateHudEditor() {}
void CloseHudEditor() {}
void OpenHudEditor() {}
