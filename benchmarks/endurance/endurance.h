// Long runs that show that the program lasts: `scripts/endure` starts them. Each prints its figures as it
// goes.
#pragma once

#include <string>

void RaceThroughTheDay(int hours);
void LoadSessionsInARow(int count);
void KillWhileSaving(int kills);

// Prints the claim with "ok" or "FAILED"; after a failure the program ends with 1.
void Demand(bool holds, const std::string& claim);

// What the process takes from the machine.
struct Resources {
    double resident = 0, heap = 0;  // MB; of the heap only what is in use
    int files = 0, threads = 0;

    static Resources Measure();
    std::string Describe() const;
};
