// What the options component needs of the lap after the finish; race control's side is in ui/sessionflow.h.
#pragma once

// Called at the start of a session: the AI gives back the car that it took over at the chequered flag.
void EndCoolDownLap();
