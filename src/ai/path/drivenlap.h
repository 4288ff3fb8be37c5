// How long a lap takes a driver who does not ask all of his car.
#pragma once

class AIDriver;

// s at the pace that he keeps in bends; -1 without a path. The path keeps its speeds.
[[nodiscard]] float EstimateDrivenLapTime(const AIDriver& driver);
