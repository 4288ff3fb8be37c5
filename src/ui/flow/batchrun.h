// "+batch" runs one event after the other, without a person. Each line of "batch.txt" in the user-data folder
// names a file of settings for one event. Without that list, there is one event on every track.
#pragma once

#include "foundation/smartfile.h"

class BatchRun {
  public:
    // Prepares the profile for the next event; false when none is left.
    [[nodiscard]] bool RunBatchStep();

  private:
    bool TakeNextTrack();
    bool TakeNextSettings();

    SmartFile list;
    int stepsDone = 0;
};
