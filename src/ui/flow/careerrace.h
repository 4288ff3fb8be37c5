// What the code that leaves a session needs of a season's race; the rest is in ui/sessionflow.h.
#pragma once

void FinishChampionshipRace();  // the race is simulated to its end and counted
