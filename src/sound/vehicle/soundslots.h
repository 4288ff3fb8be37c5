// The places of a vehicle's samples. The numbers travel in events and stand in the terrain's materials.
#pragma once

#include <cstdint>

struct SoundSlot {
    enum : int32_t {
        coastEngine = 0,  // seven of each
        powerEngine = 7,
        coastWhine = 14,  // two of each
        powerWhine = 16,
        windNoise = 18,
        brakesLow,
        brakesHigh,
        roadNoise = 21,  // by surface
        trackRoadNoise = 27,
        shiftUp = 28,  // three of each
        shiftDown = 31,
        backfire = 34,
        tireScrub = 37,  // by wheel
        skid = 41,       // by surface: dry, wet and so on
        wetSkid,
        dirtyTireLow = 46,
        dirtyTireHigh,
        suspension,
        scraping,
        hitWall = 50,  // five of each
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
