// The air's forces and the two axles of the simplified model.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

struct DraftingParams;

// Coefficients in N s2/m2.
struct SimplifiedAero {
    float drag = 0, baseDrag = 0;  // as damaged, and undamaged
    float downforce = 0, fullDownforce = 0, winglessDownforce = 0;
    float sideDrag = 0, verticalDrag = 0;
    std::array<float, 2> wingDrag{};                 // front and rear: lost together with the wing
    float dragPerHeight = 0, dragPerRake = 0;        // for each m of the floor's clearance
    float heightDrag = 0;                            // the part of `baseDrag` that is due to height and rake
    float dragCentreHeight = 0, pressureCentre = 0;  // m: y and z from the centre of mass
    const DraftingParams* draftingParams = nullptr;
};

struct SimplifiedAxles {
    struct Brake {
        // `torque` and `friction` are in N m for each wheel: at full pedal, and without the pedal.
        float bias = 0, torque = 0, friction = 0;
        float heating = 0, coolingBase = 0, coolingSpeed = 0;
    } frontBrake, rearBrake;

    struct Axle {
        float antiRoll = 0;                          // N/m
        float packerGap = 0;                         // m of height below which the bump stops carry
        float bumpStopRate = 0, bumpStopRising = 0;  // N/m, N/m2
        float unloadedHeight = 0;                    // m of the floor at the axle, with the wheels hanging
        std::array<float, 4> heights{};              // the height in the last passes, under load
        float floorFactor = 0;                       // where its end of the floor is: 0 rear, 1 front axle
        float clearance = 0;                         // m of air under the floor's end at this axle

        float GetHeight() const { return (heights[0] + heights[1] + heights[2] + heights[3]) / 4; }
    } frontAxle, rearAxle;
    uint8_t heightIndex = 0;        // the place in `heights` for the present pass
    bool springsCarryPart = false;  // the rest of the load is put on the wheels directly
    float wheelInertia = 0;         // kg m2, of all four

    const Brake& GetBrake(size_t wheel) const { return wheel < 2 ? frontBrake : rearBrake; }
};
