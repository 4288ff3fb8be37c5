// The planned weather of practice, qualifying and race.
#pragma once

#include <cstdint>

class WeatherSchedule {
  public:
    enum List : int32_t { practice, qualifying, race };
    enum Field : int32_t { rainChange = 3, rainDensity = 4 };  // the first is the chance of rain, in percent

    void SetDefaults();
    [[nodiscard]] int32_t GetNodeValue(int32_t node, int32_t list, Field field) const;  // -1 without the node
};
inline WeatherSchedule weatherSchedule;
