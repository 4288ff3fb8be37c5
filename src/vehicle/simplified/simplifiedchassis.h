// The air's forces and the two axles of the simplified model.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct DraftingParams;

// Coefficients in N s2/m2.
struct SimplifiedAero {
    float drag = 0, baseDrag = 0;  // with and without damage
    float downforce = 0, fullDownforce = 0, winglessDownforce = 0;
    float sideDrag = 0, verticalDrag = 0;
    std::array<float, 2> wingDrag{};                 // front and rear: it goes with the wing
    float dragPerHeight = 0, dragPerRake = 0;        // for each m of the floor's clearance
    float heightDrag = 0;                            // what `baseDrag` holds of these two
    float dragCentreHeight = 0, pressureCentre = 0;  // m: y and z from the centre of mass
    const DraftingParams* draftingParams = nullptr;
};

struct SimplifiedAxles {
    struct Brake {
        float bias = 0, torque = 0, friction = 0;  // for each wheel: N m at full pedal, N m without
        float heating = 0, coolingBase = 0, coolingSpeed = 0;
    } frontBrake, rearBrake;

    struct Axle {
        float antiRoll = 0;                          // N/m
        float packerGap = 0;                         // m of height below which the bump stops carry
        float bumpStopRate = 0, bumpStopRising = 0;  // N/m, N/m2
        float unloadedHeight = 0;                    // m of the floor at the axle, with the wheels hanging
        std::array<float, 4> heights{};              // the same in the last passes, as loaded
        float floorFactor = 0;                       // where its end of the floor is: 0 rear, 1 front axle
        float clearance = 0;                         // m under that end

        float GetHeight() const { return (heights[0] + heights[1] + heights[2] + heights[3]) / 4; }
    } frontAxle, rearAxle;
    uint8_t heightIndex = 0;        // of the next pass
    bool springsCarryPart = false;  // the rest of the load comes to the wheels directly
    float wheelInertia = 0;         // kg m2, of all four

    const Brake& GetBrake(size_t wheel) const { return wheel < 2 ? frontBrake : rearBrake; }
};
