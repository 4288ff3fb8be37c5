// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/builder/optionsbuilder.h"

void OptionsBuilder::OnKeys(KeyCodes) {}
void OptionsBuilder::OnMouseEvent(MouseEvent, Options_BaseGizmo&) {}
void OptionsBuilder::DrawOverlay() {}
void OptionsBuilder::WriteScripts(bool, bool) {}
