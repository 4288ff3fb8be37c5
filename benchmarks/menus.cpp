// What the example's menus cost the processor: the program's start, and the slowest page's first frame. The
// graphics driver does nothing here.
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/game.h"
#include "support/figure.h"
#include "support/gamemenus.h"
#include "support/idledriver.h"
#include "support/processortime.h"

namespace {

double MeasureStart() {  // s
    double laidOut = 0;
    const GameMenus menus({.prepare = [&](StartFolder&) { laidOut = ReadThreadClock(); }, .window = true});
    return ReadThreadClock() - laidOut;
}

double MeasureSlowestPage() {  // ms
    GameMenus menus({.window = true});
    MakeDriverIdle();
    double slowest = 0;
    for (const auto& layer : menus.Screens().layers) {
        if (layer->GetName().starts_with("SESSION")) continue;
        for (const auto& page : layer->pages)
            slowest = std::max(slowest, TimeOf([&] { menus.GoTo(page->GetName()); }));
    }
    return slowest * 1000;
}

// Brings the mod to 500 cars and 100 tracks. Two cars each share a team and its folder.
void AddManyCarsAndTracks(StartFolder& folder) {
    const std::string car = folder.Read("Forgeyard/Vehicles/Wren/wren_84.veh");
    for (int i = 0; i < 480; ++i)
        folder.Write(FormatText("Forgeyard/Vehicles/Wren/Team%d/car%d.veh", i / 2, i),
                     car + FormatText("Team=\"Team %d\"\nDescription=\"Car %d\"\nDriver=\"Driver %d\"\n",
                                      i / 2, i, i));
    for (int i = 0; i < 98; ++i) {
        const std::string stem = FormatText("Forgeyard/Locations/Track%d/Track%d", i, i);
        folder.Write(stem + ".gdb",
                     FormatText("Track%d\n{\nFilter Properties = EXAMPLE\nVenueName = Venue %d\n"
                                "EventName = Event %d\nTrackName = Track %d\n}\n",
                                i, i / 3, i, i));
        for (const char* extension : {".scn", ".aiw"}) folder.Write(stem + extension, "");
    }
}

// The time from reading the files to showing the pages that list them.
double MeasureListing() {  // s
    GameMenus menus({.prepare = AddManyCarsAndTracks});
    const auto list = [&] {
        ClearVehicleCatalogue();
        if (!game->LoadMod("example.kvn") || GetVehicleEntries().size() < 500 || GetTrackCount() < 100)
            throw std::runtime_error("the catalogues are not complete");
        for (const char* page : {"KV2_CAR_LIST", "CAR_TREE", "KV2_TRACK_LIST", "OPPONENTS"}) menus.GoTo(page);
    };
    // All runs read one start folder, which takes longer to lay out than to read.
    std::array<double, 5> times;
    for (double& time : times) time = TimeOf(list);
    std::ranges::sort(times);
    return times[times.size() / 2];
}

}  // namespace

int main() {
    return RunFigures({
        {"screens", "from the start to the main menu", "s", 2, false, MeasureStart},
        {"screens", "entering the slowest page", "ms", 50, false, MeasureSlowestPage},
        {"screens", "listing 500 cars and 100 tracks", "s", 1, false, Once<MeasureListing>},
    });
}
