// A pit crew.
#pragma once

class PitCrew {};
class ExitWorker {};
