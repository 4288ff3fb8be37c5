// What the options component needs of the end of a race; race control's side is in ui/sessionflow.h.
#pragma once

// At the start of a session: the AI gives back the car that it took over at the chequered flag.
void EndCoolDownLap();
