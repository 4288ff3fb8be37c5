// Invented names for AI drivers whose own name is taken.
#include "content/opponentfield.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/dynman.h"

namespace {

// Both tables must hold this many names. A shorter list would still compile, but its last entries
// would be null pointers, and a draw could hand one of them to `FormatText`.
constexpr int namesPerTable = 80;
constexpr const char* firstNames[namesPerTable] = {
    // clang-format off
    "Aldo", "Alma", "Anders", "Anouk", "Arlo", "Basil", "Bea", "Bruno", "Calla", "Casper", "Cleo", "Conrad",
    "Dara", "Dario", "Delia", "Edda", "Elio", "Emeric", "Esme", "Fabian", "Faye", "Felix", "Freya",
    "Gideon", "Greta", "Gus", "Hana", "Hugo", "Ida", "Ilya", "Imre", "Ines", "Ivo", "Janek", "Jonas",
    "Juno", "Kaja", "Kasimir", "Kit", "Lars", "Leda", "Lenny", "Linus", "Lotte", "Mara", "Marek", "Milo",
    "Mira", "Nadia", "Nils", "Noor", "Odile", "Olek", "Orla", "Otto", "Paloma", "Pavel", "Petra", "Quentin",
    "Rafa", "Renke", "Rhea", "Rufus", "Sana", "Selma", "Silas", "Soren", "Tamsin", "Teo", "Thea", "Tobin",
    "Ulla", "Uri", "Vera", "Viggo", "Wanda", "Wim", "Xenia", "Yara", "Zeno",
    // clang-format on
};
constexpr const char* lastNames[namesPerTable] = {
    // clang-format off
    "Aldermoor", "Arvelo", "Ashgrove", "Bellweather", "Birkholm", "Brandvold", "Calloway", "Castellan",
    "Corvane", "Dalgren", "Delacourt", "Dunmarrow", "Eastwick", "Elvstrand", "Everhart", "Fairbrook",
    "Falkenau", "Fernhill", "Galloran", "Giravelli", "Greymarsh", "Halloran", "Hartwell", "Holmqvist",
    "Ibarrola", "Ingledew", "Ironwood", "Jarvala", "Jessamy", "Kaldenbach", "Kestrell", "Kovarik",
    "Lindqvall", "Lockridge", "Lunardo", "Maravic", "Merriden", "Montclair", "Nakamori", "Northcote",
    "Novarro", "Oakhurst", "Orsolini", "Ostrander", "Pellinor", "Penhallow", "Prestwick", "Quarrie",
    "Quintell", "Ravensby", "Redfern", "Rosendal", "Saltmarsh", "Sandoval", "Silvermere", "Stroud",
    "Talvik", "Thornbury", "Torvane", "Underhill", "Urquell", "Valmont", "Varesco", "Vinterberg", "Wexley",
    "Whitlock", "Winterhalt", "Wyndham", "Xavero", "Yardley", "Yelverton", "Zabrel", "Zelenka", "Zorrillo",
    "Amberley", "Brightwater", "Coldstream", "Driftwood", "Ellery", "Foxglove",
    // clang-format on
};

// Only the step from 0 to 1 matters: it decides whether `InventDriverName` gives the fixed name or
// draws one.
int namesGiven = 0;  // since the track was loaded

// Whether the slot's driver has no name and needs one. The player may do without.
bool IsNameless(const VehicleSlot& slot) { return slot.GetDriverName().empty() && !slot.IsPlayer(); }

void Rename(VehicleSlot& slot) { slot.SetDriverName(InventDriverName(), slot.currentDriver, true); }

}  // namespace

std::string InventDriverName() {
    // The first name after a reset is fixed and uses no random numbers. The counter goes up with
    // each call, so the later ones are drawn.
    if (namesGiven++ == 0) return "Robin Hedgerow";
    // Drawn in a statement of its own, since C++ leaves the order open in which the arguments of
    // one call are evaluated. Thus the first random number always picks the first name. The two
    // tables give 80 * 80 = 6400 pairs.
    const char* first = firstNames[RunTimeRandom() % namesPerTable];
    return FormatText("%s %s", first, lastNames[RunTimeRandom() % namesPerTable]);
}

void ResetAIDriverNames() { namesGiven = 0; }

void AssignAIDriverNames() {
    std::set<std::string> taken;
    // Goes through the slots in order, so the first driver with a name keeps it and a later one
    // with the same name is renamed. Of the names A, A, B only the second changes.
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
        VehicleSlot& slot = *dynMan->GetSlot(i);
        if (IsNameless(slot) || taken.contains(slot.GetDriverName())) Rename(slot);
        // Read again after `Rename`, so that the set holds the name the driver now has, not the
        // one he lost.
        taken.insert(slot.GetDriverName());
    }
}

// Handles a single slot and leaves the others as they are, even when one of them has the same
// name: the slot that is passed in gives way.
void AssignAIDriverName(VehicleSlot& slot) {
    bool renamed = IsNameless(slot);
    for (int i = 0; i < dynMan->GetActiveCount() && !renamed; ++i) {
        const VehicleSlot& other = *dynMan->GetSlot(i);
        // Slots are compared by address, because the slot itself may be among the active ones and
        // would otherwise clash with its own name.
        renamed = &other != &slot && other.GetDriverName() == slot.GetDriverName();
    }
    if (renamed) Rename(slot);
}
