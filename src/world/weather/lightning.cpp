// Lightning and thunder: when they come, how all players learn of them, and the lights of the scene that
// flash.
#include "game/events/effectevents.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "world/weather/namedlights.h"
#include "world/weather/weatherparts.h"

std::vector<LightningEvent> MakeLightningScript(int showerStart) {
    using enum LightningEvent::Kind;
    std::vector<LightningEvent> script = {
        {-44.1f, flash, 0.7f}, {-44, flash, 0.5f},   {-40, thunder, 0.7f},  //
        {-13.1f, flash, 1},    {-13, flash, 0.8f},   {-12.5f, thunder, 1},  //
        {15, flash, 0.6f},     {15.1f, flash, 0.8f}, {17, thunder, 0.8f},
    };
    for (LightningEvent& event : script) event.time += float(showerStart);
    return script;
}

void Weather::PlayLightningScript(double now) {
    auto& script = parts->lightningScript;
    if (script.empty() || script.front().time >= now) return;
    const bool flash = script.front().kind == LightningEvent::flash;
    const auto event = eventQueues->stepB.AddEvent();
    FillEvent(*event, flash ? Delivery::reliable : Delivery::repeated, EventCategory::vfx, float(now),
              flash ? VfxEvent::Lightning : VfxEvent::Thunder, StormLevel{script.front().level});
    script.erase(script.begin());
}

void Weather::SetLightning(float level) {
    if (level > 0) parts->lightning.Flash(level);
}

void LightningLights::Update(Scene& scene) {
    if (level == 0) return;
    const bool lit = level > 0;
    ForEachLight(scene, "LIGHTNING", [&](Light& light) {
        if (lit)
            for (int set = 1; set <= 3; ++set) light.SetColor(set, {level, level, level});
        light.SetActive(lit);
    });
    level = lit ? goingOut : 0;
}
