// Replaces the vehicles and the track that the slots and the profile name, but that are not installed any
// more.
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "screens/frontend.h"

void ReleaseUnlistedVehicleSlots() {
    if (!GetVehicleEntry(0)) return;
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (FindVehicleIndex(slot->vehicleFile) < 0) slot->SetVehicle(0);
}

void SelectListedTrack() {
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i)
        if (!track->path.empty() && StartsWithNoCase(playerFile->sceneFile.current, track->path)) return;
    SetCurrentTrackFiles(*playerFile);
}
