// A session on an endless flat place with one wall and one post, whose cars are driven by the test: car 0 is
// the player's on the full model, the others run on the simplified one. Everything but their drivers is the
// game's.
#pragma once

#include <gtest/gtest.h>

#include "../collision/terrain.h"
#include "collision/objects/collisionpass.h"
#include "foundation/smartfile.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "support/session.h"
#include "support/testcar.h"

inline void EditWren(StartFolder& folder, const std::string& file, std::string_view text,
                     std::string_view newText) {
    const std::string path = folder.Path() + "Forgeyard\\Vehicles\\Wren\\" + file;
    std::string content = ReadWholeFile(path).value();
    content.replace(content.find(text), text.size(), newText);
    ASSERT_TRUE(WriteBinaryFile(path, content));
}

class ProvingGround : public Session {
  public:
    static constexpr int full = 0, simplified = 1;  // slots of a car on each model
    static constexpr float wallZ = -2500;           // m; it faces +z, from x = -200 to 200
    static constexpr Vec3 post{-500, 0, 0};

    explicit ProvingGround(const std::function<void(StartFolder&)>& prepare = {}) : Session(1, prepare) {
        for (PFLong* aid :
             {&playerFile->steeringHelp, &playerFile->stabilityControl, &playerFile->invulnerability,
              &playerFile->throttleControl, &playerFile->antilockBrakes})
            aid->SetClamped(0);
        playerFile->holdBrakes.SetClamped(false);
    }

    double wallHeight = 3;  // m, to be set before `Open`

    // Loads the first practice, or with `race` a race, where cars may fail and retire.
    void Open(bool race = false) {
        race ? SetUpRace(2, 5) : SetUpWeekend(2, 5);
        playerFile->Current().damageMultiplier.SetClamped(100);
        playerFile->Current().aiDriverStrength.SetClamped(100);
        playerFile->Current().flagRules.SetClamped(0);
        playerFile->Current().privatePractice.SetClamped(0);
        ASSERT_TRUE(Load()) << ReadTrace();
        if (race) RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);
        BuildGround();
        physicsThread->SetSteps([this] { StepA(); }, [] { game->StepB(); });
        Full().SetControls(&controls);
        for (int i = 0; i < dynMan->GetActiveCount(); ++i) {
            Slot(i).pitState->SetDriving();
            Car(i).SetPitLimiter(false);
            Car(i).ScalePerformance(1);
            Car(i).SetFuel(25);
            Put(i, {1000.f + 50 * float(i), 0, 0});
        }
    }
    // Puts the car with its nose at that place. It looks along -z when the heading is 0.
    void Put(int i, const Vec3& place, float speed = 0, float heading = 0) {
        Car(i).SetReferencePose({0, heading, 0}, place, true);
        Car(i).StopMotion();
        Car(i).StartEngine(true);
        Drive(i, 0, 0, 0);
        if (speed > 0) Car(i).SetForwardSpeed(speed);
    }
    // The angle is that of the front wheels, in radians. The gears are changed for the driver.
    void Drive(int i, double angle, double throttle, double brake) {
        Vehicle& car = Car(i);
        const double lock = i == full ? car.setup->GetValue(GarageSetup::SteerLock) : car.steeringLock;
        const auto steering = float(std::clamp(angle / lock, -1.0, 1.0));
        if (i == full) {
            controls.steering = steering, controls.throttle = float(throttle), controls.brake = float(brake);
            return;
        }
        car.SetSteering(steering), car.SetThrottle(float(throttle)), car.SetBrake(float(brake));
        if (car.shiftTimer > 0) return;
        if (car.gear == 0 ? throttle > 0 : car.engineSpeed >= car.upshiftSpeed && car.gear < car.forwardGears)
            car.ShiftToGear(car.gear + 1);
        else if (car.gear > 1 && car.engineSpeed < car.downshiftSpeeds[size_t(car.gear)])
            car.ShiftToGear(car.gear - 1);
    }
    // Calls the function once in each tick, so that it can drive, until it returns true.
    bool DriveUntil(double seconds, const std::function<bool()>& driver) { return RunUntil(driver, seconds); }
    HighDetailVehicle& Full() const { return static_cast<HighDetailVehicle&>(*Car(full).model); }

    VehicleControls controls;

  private:
    void StepA() const {
        if (game->GetStepCounter() % 8 == 0) CollisionContactPass(Time());
    }
    void BuildGround() const {
        TriangleMeshBuilder builder;
        AddQuad(builder, {-3000, 0, -3000}, 6000, 6000);
        const auto addWall = [&](const Vec3d& foot, const Vec3d& along) {  // a wall along +x faces +z
            const Vec3d up(0, 0.5 + wallHeight, 0);
            CollisionTriangleAttributes wall;
            wall.surface = 0;
            builder.AddTriangle(foot, foot + along + up, foot + along, wall);
            builder.AddTriangle(foot, foot + up, foot + along + up, wall);
        };
        for (double x = -200; x < 200; x += 4) addWall({x, -0.5, wallZ}, {4, 0, 0});
        constexpr double thick = 0.3;  // m
        Vec3d corner = Vec3d(post) + Vec3d(-thick / 2, -0.5, thick / 2);
        for (const Vec3d& side : {Vec3d(thick, 0, 0), {0, 0, -thick}, {-thick, 0, 0}, {0, 0, thick}})
            addWall(corner, side), corner += side;
        TrackCollisionMesh.Clear();
        MakeGround(TrackCollisionMesh, builder);
        TerrainMaterial& asphalt = specialFX->materials.at(0) = {};
        asphalt.dryGrip = 1, asphalt.collisionFriction = 0.5f;
    }
};
