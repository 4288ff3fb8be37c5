/*
 * Refreshes three labels from the current vehicle, the current track and the mod's settings. Where
 * there is no vehicle entry or no mod name, the label keeps the text it had.
 */
#include "screens/selection/contentnames.h"

#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"

void Options_TextValueCarClass::Update() {
    if (const VehicleEntry* vehicle = GetCurrentVehicleEntry()) SetText(vehicle->description);
}

void Options_TextValueCurrentTrackName::Update() { SetText(TranslateText(UpperCase(GetTrackName()))); }

void Options_TextValueCurrentKVNName::Update() {
    if (const auto modName = contentSettings.root.GetValue("Mod Name")) SetText(*modName);
}
