// Answers for what is not built yet: the pieces that stand here are missing.
#include "devtools/puppetmaster.h"

#include "foundation/tracelog.h"

void PuppetMaster::Update() {}
void PuppetMaster::Post() { TRACE(2, "Entered PuppetMaster::Post()"); }
PuppetMaster::BarPosition PuppetMaster::FindFreeBarPosition(int, int) const { return {}; }
