// Answers for what is not built yet: the pieces that stand here are missing.
#include "content/career/career.h"

void Career::Reset() {}
bool Career::Load(std::string_view) { return true; }
bool Career::Save(std::string_view) const { return true; }
void Career::StoreSeasonSettings(const GameModeSettings&) {}
void Career::AwardQualifying() {}
void Career::AwardRaceResult() {}
void Career::RecordCurrentSeasonRace() {}

void Career::UpdateTrackStats() {}
// Null means that the career has no record of the vehicle. `FindRivalFilter` and `FillFirstSlot`
// then go on with an empty upgrade list.
const CareerVehicle* Career::FindVehicle(std::string_view) const { return nullptr; }
// True whatever the entry, as is `MayDrive` below, so neither of the two checks holds a vehicle
// back.
bool Career::HasUnlocked(const VehicleEntry&) const { return true; }
bool Career::MayDrive(const VehicleEntry&) const { return true; }
void Career::SetUpgradedClasses(bool) {}
void Career::CheckVehiclesInCatalogue() {}
void Career::CountRaceStart() {}
void Career::AccumulateRaceStats() {}
float ScoringPoints(const VehicleSlot&, int) { return 0; }
void Career::AwardLap(float) {}
