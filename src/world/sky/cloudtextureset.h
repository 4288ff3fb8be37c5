// The pictures of the clouds, which the host chooses for everybody.
#pragma once

struct GameEvent;

class CloudTextureSet {
  public:
    void ReceiveCloudMap(const GameEvent& event);
};

inline CloudTextureSet cloudTextureSet;
