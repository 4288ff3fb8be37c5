// The setup that the player edits in the garage: saved, kept for a while, and its changes taken back.
#include "vehicledata/setup/setupselection.h"

bool SavePlayerSetupAs(std::string_view file) {
    if (!PlayerGarageSetup.WriteFile(file, nullptr, true)) return false;
    setupSelection.CurrentSetupFile = file;
    return true;
}

bool SaveTempGarageSetup() {
    const bool wasModified = PlayerGarageSetup.modified;
    // Some rules depend on the session, which may be another one by now. The car will be loaded by the rules
    // of that one.
    if (setupSelection.ImposedSetupFreeSettings == SetupSelection::everythingFree)
        PlayerGarageSetup.ApplyRules();
    const bool saved = PlayerGarageSetup.WriteFile(setupSelection.TempGarageFile, nullptr, true);
    PlayerGarageSetup.modified = wasModified;
    return saved;
}

void DiscardPlayerSetupChanges() {
    PlayerGarageSetup.RevertPlayerSetup();
    PlayerGarageSetup.ApplyRules();  // the session may not allow the car's own tyres or fuel
    PlayerGarageSetup.modified = false;
    setupSelection.CurrentSetupFile.clear();
    setupSelection.wetTyres.reset();
}
