// Answers for what is not built yet: the pieces that stand here are missing.
#include "sound/soundeditor.h"

void UpdateSoundEditor() {}
void OpenSoundEditor() {}
void CloseSoundEditor() {}
bool IsSoundEditorOpen() { return false; }
