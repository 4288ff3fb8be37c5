// Who drives a slot's vehicle: names, nationality and number, and a change of drivers.
#include "ai/driver/aidriver.h"
#include "ai/driver/talent.h"
#include "content/catalogue/nationality.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/results/results.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int longestName = 63, longestNumber = 7;

}  // namespace

// A driver outside 0 to 3 is ignored. The nationality stays as it was if the talent files have no
// entry for the name, or the entry has no Nationality value.
void VehicleSlot::SetDriverName(std::string_view name, int driver, bool takeNationality) {
    Expect(HoldsSteps());
    if (driver < 0 || driver >= driverCount) return;
    drivers[size_t(driver)].name = CopyStringN(name, longestName);
    if (!takeNationality) return;
    constexpr int belowTheirClass = 1;
    const KeyValueNode* talent = talentTree.root.Find(name, belowTheirClass);
    const auto text = talent ? talent->GetValue("Nationality") : std::nullopt;
    if (text) nationality = GetNationalityIndex(*text);
}

void VehicleSlot::ChangeDriver(int driver) {
    Expect(HoldsSteps());
    if (driver < 0 || driver >= driverCount) return;
    const std::string &older = GetDriverName(), &newer = drivers[size_t(driver)].name;
    // Names are compared, not positions: a change between two entries with the same name, or
    // outside a running game, moves currentDriver without a results entry, a count or a restart of
    // the AI driver.
    if (game->IsRunning() && older != newer) {
        AddResultsStreamEntry("DriverChange", {},
                              FormatText("Slot=%d Vehicle=\"%s\" Old=\"%s\" New=\"%s\"", index,
                                         vehicleDescription.c_str(), older.c_str(), newer.c_str()));
        ++scoring->driverChanges;
        aiDriver->Restart(false);
    }
    currentDriver = driver;
}

// The number comes from the shortened text: "12a" gives 12, "abc" gives 0, and "123456789" is cut
// to "1234567". Seven digits always fit into an int.
void VehicleSlot::SetNumberText(std::string_view text) {
    numberText = CopyStringN(text, longestNumber);
    number = std::atoi(numberText.c_str());
}
