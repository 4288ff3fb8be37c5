// The race surface as it is drawn: groove, marbles and water in its vertices.
#pragma once

class Scene;

class WetRoad {
  public:
    explicit WetRoad(Scene&) {}
    [[nodiscard]] int Init();  // 0, or -1
    void ApplyManualValues();
    void Clear();
};
