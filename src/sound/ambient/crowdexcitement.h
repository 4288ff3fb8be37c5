// How much the spectators care: little for practice, most for the start and the finish of a race.
#pragma once

struct CrowdExcitement {
    float level = 0;  // 0 to 1
    float timer = 0;  // s until `level` is next updated

    void Update(float seconds);
};
