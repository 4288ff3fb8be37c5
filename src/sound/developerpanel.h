// The tool bar of the sound system.
#pragma once

void UpdateSoundEditor();  // called in every frame; does nothing while the bar is closed
void OpenSoundEditor();
void CloseSoundEditor();
[[nodiscard]] bool IsSoundEditorOpen();
