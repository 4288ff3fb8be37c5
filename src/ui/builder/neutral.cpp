// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/builder/optionsbuilder.h"
#include "ui/builder/prompts.h"

void OptionsBuilder::OnKeys(KeyCodes) {}
void OptionsBuilder::OnMouseEvent(MouseEvent, Options_BaseGizmo&) {}
void OptionsBuilder::DrawOverlay() {}
void OptionsBuilder::WriteScripts(bool, bool) {}
std::string PromptForText(std::string_view, std::string_view, size_t) { return ""; }
int RunMenu(std::span<const std::string>, int) { return -1; }
