// Opens and closes the tool bars for sky and weather.
#include "world/editor/weatherbars.h"

#include "camera/replay/replayman.h"
#include "devtools/editormenu.h"
#include "foundation/text.h"
#include "input/devices/keyboard.h"
#include "input/scancodes.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"
#include "world/vidman.h"
#include "world/weather/weatherparts.h"

using platform::ToolBar;

namespace {

constexpr const char* tuningBars[] = {timeBarName, windBarName, shadowBarName, wetBarName};

// Whether this player may change the weather: it is made here, and no replay is shown.
bool IsLiveAuthority() { return MakesOwnWeather() && !replayMan->viewActive; }

}  // namespace

ToolBar& NewPlacedBar(std::string_view name, int width, int height, std::string_view definition) {
    platform::DeleteToolBar(name);
    const auto [x, y] = puppetMaster->FindFreeBarPosition(width, height);
    ToolBar& bar = *platform::NewToolBar(name);
    bar.Define("",
               FormatText("position='%d %d' size='%d %d' ", x, y, width, height) + std::string(definition));
    return bar;
}

void WeatherGfx::ShowBars(bool show) {
    if (show) {
        if (sky) sky->CreateBars();
        if (wetRoad || rain) CreateWetBar(*this);
        return;
    }
    for (const char* name : tuningBars) platform::DeleteToolBar(name);
    if (std::exchange(barsShown, false)) RequestMouseCursor(false);
}

bool WeatherGfx::AreBarsOpen() const { return std::ranges::any_of(tuningBars, platform::FindToolBar); }

void HandleWeatherBarsKey(WeatherGfx& gfx) {
    if (!IsLiveAuthority()) return;
    for (const uint16_t key : GetFrameTypedKeys()) {
        if (key != (TypedKey::alt | ScanCode::w)) continue;
        gfx.barsShown = !gfx.barsShown;
        RequestMouseCursor(gfx.barsShown);
    }
}
