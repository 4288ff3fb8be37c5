// How long the living road takes to set up. Its share of a step is among the weather's figures.
#include <stdexcept>

#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "support/figure.h"
#include "support/processortime.h"
#include "support/race.h"
#include "world/road/roadsurface.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weather.h"

namespace {

double MeasureSetup(bool cached) {  // s
    if (!cached) DeleteFileForced(MakePath(Folder::log, "CBash\\Larkfield.rrshd"));
    return TimeOf([] {
        if (weather->gfx->wetRoad->Init() != 0) throw std::runtime_error("the road cannot be set up");
        weather->SetupGripline();
    });
}

}  // namespace

int main() {
    Session session;
    LoadOrThrow(session);
    weather->SetupGripline();  // fills the cache for the session's date
    return RunFigures({
        {"road", "set-up with its shadow cache", "s", 1, false, [] { return MeasureSetup(true); }},
        {"road", "set-up without it", "s", 1, false, [] { return MeasureSetup(false); }},
    });
}
