// The tool bar of the sound system.
#pragma once

void UpdateSoundEditor();  // every frame; nothing while it is closed
void OpenSoundEditor();
void CloseSoundEditor();
[[nodiscard]] bool IsSoundEditorOpen();
