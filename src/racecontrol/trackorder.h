// The running order behind the safety car and in the formation lap.
#pragma once

class TrackOrder {
  public:
    void BuildFromGrid();
};

inline TrackOrder trackOrder;
