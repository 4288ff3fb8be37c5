// The helicopter that circles over some tracks.
#pragma once

class Instance;

class TrackHelicopter {
  public:
    void Init(Instance& instance);
    void RandomisePhase();
    void Update(float time);  // s of simulation or replay time
};
