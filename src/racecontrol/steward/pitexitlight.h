// The authority's part in the light at the pit exit.
#pragma once

void WatchPitExit();
