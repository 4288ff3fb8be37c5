// The places of a vehicle's samples. The numbers travel in events and stand in the terrain's materials.
#pragma once

#include <cstdint>

struct SoundSlot {
    enum : int32_t {
        coastEngine = 0,  // seven samples each for coast and power
        powerEngine = 7,
        coastWhine = 14,  // two samples each for coast and power
        powerWhine = 16,
        windNoise = 18,
        brakesLow,
        brakesHigh,
        roadNoise = 21,  // one for each kind of surface
        trackRoadNoise = 27,
        shiftUp = 28,  // three samples each for shifting up, shifting down and backfire
        shiftDown = 31,
        backfire = 34,
        tireScrub = 37,  // one for each wheel
        skid = 41,       // one for each kind of surface: dry road, wet road and so on
        wetSkid,
        dirtyTireLow = 46,
        dirtyTireHigh,
        suspension,
        scraping,
        hitWall = 50,  // five samples each for walls and other cars
        hitOtherCar = 55,
        hitCone = 60,
        trackCollision,
        engineStarter,
        engineStarting,
        speedLimiterToggle,
        launchControlToggle,
        onFire,
        horn,
        tractionControl,
        mirror,
        seat,
        lightRain,
        heavyRain,
        count = 74,

        firstEffect = coastWhine,
    };
};
