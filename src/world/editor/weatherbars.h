// The tool bars with which a maker of tracks tunes sky, wind, shadows, road and materials. The objects that
// the functions take must outlive the bars. Main thread.
#pragma once

#include <string_view>

#include "platform/tweakbar.h"

class Scene;
class WeatherGfx;
struct LeafWind;

inline constexpr const char* timeBarName = "TimeBar";
inline constexpr const char* windBarName = "WindBar";
inline constexpr const char* shadowBarName = "ShadowBar";
inline constexpr const char* wetBarName = "WetBar";
inline constexpr const char* materialBarName = "MatProps";

void HandleWeatherBarsKey(WeatherGfx& gfx);  // each frame
void CreateTimeBar(WeatherGfx& gfx);         // its sky must have an atmosphere
void CreateWindBar(bool& useGlobalWind, LeafWind& wind);
void CreateShadowBar(Scene& scene);  // it must have shadow maps
void CreateWetBar(WeatherGfx& gfx);
void CreateMaterialBar();

// Opens a bar where there is room beside the open ones. A bar of that name is replaced.
platform::ToolBar& NewPlacedBar(std::string_view name, int width, int height, std::string_view definition);
