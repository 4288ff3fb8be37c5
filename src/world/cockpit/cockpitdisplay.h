// The instruments of a cockpit: needles, readouts and lights.
#pragma once

struct CockpitInfo;
class Instance;
class VehicleSlot;

class CockpitDisplay {
  public:
    void Setup(const CockpitInfo& info, Instance& body);
    void Update(const VehicleSlot& slot);  // each frame, of the viewed vehicle
    void ResetPeaks();
    void Release();
};
