// The player's pit menu as a list with its selection outlined, from a place down to the target's lower edge.
#pragma once

#include "hud/drawing/alignedtext.h"
#include "racecontrol/pits/pitmenu.h"

void DrawPitPanel(float x, float y, const TextPen& pen);                  // on the HUD, at fractions
void DrawPitMenuList(int x, int y, uint32_t colour, const TextPen& pen);  // in the cockpit, at pixels

// The entry at the top of a list of so many rows. It changes from `first` only as far as is needed to show
// the selected entry.
[[nodiscard]] int32_t ScrollPitMenu(const PitMenu& menu, int32_t first, int32_t selected, int rows);
