// The editor with which the HUD's layout is changed while one drives. The layout itself is its document: a
// change shows in the next frame, and stays until the file is read again. Main thread.
#pragma once

void OpenHudEditor();  // only on a 4:3 HUD area
void CloseHudEditor();
void UpdateHudEditor();             // every frame
void DrawHudEditor();               // over everything else
[[nodiscard]] bool AskToSaveHud();  // true when all is saved; otherwise asks the user
