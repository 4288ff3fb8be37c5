// What a driver does at one moment.
#pragma once

struct VehicleControls {
    float steering = 0;  // -1 left to 1 right
    float throttle = 0, frontHandbrake = 0, rearHandbrake = 0, brake = 0, clutch = 0,
          powerDemand = 0;  // all from 0 to 1
    int gear = -2;          // a gear that is chosen directly: -1 reverse, 0 neutral, 1 to 9; -2 for none
    bool shiftUp = false, shiftDown = false, neutral = false;
    bool tractionControlOff = false, launchControl = false;
    bool frontFlap = false, rearFlap = false, temporaryBoost = false;
};
