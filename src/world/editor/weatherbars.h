// The tool bars with which a maker of tracks tunes sky, wind, shadows, road and materials. What they are
// given must outlive them. Main thread.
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
void CreateTimeBar(WeatherGfx& gfx);         // whose sky has an atmosphere
void CreateWindBar(bool& useGlobalWind, LeafWind& wind);
void CreateShadowBar(Scene& scene);  // which has shadow maps
void CreateWetBar(WeatherGfx& gfx);
void CreateMaterialBar();

// In place of one of that name, and beside the open ones.
platform::ToolBar& NewPlacedBar(std::string_view name, int width, int height, std::string_view definition);
