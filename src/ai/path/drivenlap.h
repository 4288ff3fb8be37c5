// How long a lap takes a driver who does not ask all of his car.
#pragma once

class AIDriver;

// s for a lap at the pace that the driver keeps in bends; -1 without a path. The speeds that the path holds
// are not changed.
[[nodiscard]] float EstimateDrivenLapTime(const AIDriver& driver);
