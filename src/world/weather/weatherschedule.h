// The planned weather of practice, qualifying and race.
#pragma once

class WeatherSchedule {
  public:
    void SetDefaults();
};
inline WeatherSchedule weatherSchedule;
