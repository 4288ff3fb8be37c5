// Answers for what is not built yet: the tool bars of sky and road.
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

void WeatherGfx::AddSessionBars() {}
void WeatherGfx::RemoveBars() {}
void SkyRenderer::RemoveBars() {}
void WeatherGfx::ShowBars(bool) {}
bool WeatherGfx::AreBarsOpen() const { return false; }
