// Answers for what is not built yet: the pieces that stand here are missing.
#include "racecontrol/pits/pitman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"

#include "foundation/tracelog.h"


