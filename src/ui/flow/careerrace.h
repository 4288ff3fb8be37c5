// What leaving a session needs of a season's race; the rest is in ui/sessionflow.h.
#pragma once

void FinishChampionshipRace();  // it is run to its end and counted
