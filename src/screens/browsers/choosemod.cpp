// Switching to another mod.
#include "content/career/career.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "screens/browsers/modcontent.h"
#include "screens/gamemessage.h"

// While a session is loaded, its vehicles use the data of the mod, so that must stay.
bool MayChangeMod() { return game->GetState() <= GameState::Setup; }

bool ChooseMod(int index) {
    const int before = modManager.current;
    if (!MayChangeMod() || !modManager.GetModFile(index)) return false;
    // Saves the career first, since loading another mod drops what was earned since it was last saved.
    if (!playerFile->GetProfileName().empty() && !playerFile->SaveCareerStatus()) {
        ShowGameMessage(TranslateText("The profile cannot be saved"), false);
        return false;
    }
    if (!modManager.SelectMod(index, true)) {
        ShowGameMessage(TranslateText("This series cannot be loaded:") + ' ' + modManager.GetName(index),
                        false);
        modManager.Select(before);
        return false;
    }
    SelectTrackByFile(playerFile->sceneFile.current);
    SetCurrentTrackFiles(*playerFile);
    ListOfferedVehicles();
    if (filteredVehicles.SelectByFile(playerFile->vehicleFile.current))
        SelectVehicleByPath(playerFile->vehicleFile.current);
    return true;
}
