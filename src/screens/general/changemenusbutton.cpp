// The button that changes to other menus.
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/general/exitbuttons.h"
#include "screens/menustate.h"
#include "ui/menuresult.h"

int Options_ButtonChangeUI::OnClick() {
    const std::string& script = menuState.SelectedUIScript;
    if (game->IsRunning()) return refused;  // new menus reset the display
    if (kind == cycle && (menuResult != MenuResult::stay || script.empty())) return refused;
    playerFile->optionsDir.Set(kind == reset ? "UIDATA\\" : StripToFolder(MakePath(Folder::options, script)));
    playerFile->optionsFile.Set(script.empty() ? "ui.osc" : GetPathFileName(script));
    menuResult = MenuResult::reloadUI;
    return handled;
}
