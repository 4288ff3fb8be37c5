// Cars against a wall and against each other, and what becomes of those that cannot go on.
#include <numbers>

#include "collision/objects/collisionobject.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/locationstate.h"
#include "multiplayer/netcomm.h"
#include "provingground.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/vehiclecollision.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

constexpr int bothModels[] = {ProvingGround::full, ProvingGround::simplified};
constexpr float glancing = 1.3f;  // rad: 15 degrees to the wall

double GetEnergy(const Vehicle& car) {
    const Vec3 &w = car.angularVelocity, &inertia = car.inertia;
    return (car.mass * car.velocity.LengthSquared() + inertia.x * w.x * w.x + inertia.y * w.y * w.y +
            inertia.z * w.z * w.z) /
               2 +
           car.mass * 9.81 * car.position.y;
}

// Makes the car whole again. Whatever is hit hard enough on it is then sure to break.
void Renew(ProvingGround& ground, int i) {
    ASSERT_TRUE(ground.Car(i).Load(true));
    DamageDefinition& damage = ground.Car(i).damage;
    damage.frontWing.Random = damage.rearWing.Random = damage.WheelRandom = 2;
    ground.Full().SetControls(&ground.controls);
    ground.Put(i, {1000.f + 50 * float(i), 0, 0});
}

TEST(Crash, AWallStopsACarAndHarmsItByItsSpeed) {
    ProvingGround ground;
    ground.Open();
    for (const int i : bothModels) Renew(ground, i);
    for (const int i : bothModels)
        for (const float heading : {0.f, glancing}) {
            float lesserDamage = 0;
            for (const float kmh : {50.f, 200.f}) {
                SCOPED_TRACE(testing::Message()
                             << "car " << i << ", heading " << heading << ", " << kmh << " km/h");
                const Vehicle& car = ground.Car(i);
                ground.Put(i, {100, 0, ground.wallZ + 3}, kmh / 3.6f, heading);
                const double energy = GetEnergy(car);
                ground.DriveUntil(1.5, [&] {
                    EXPECT_GT(car.position.z, ground.wallZ + 0.3);
                    EXPECT_LT(GetEnergy(car), 1.01 * energy);
                    return testing::Test::HasFailure();
                });
                if (heading == 0) {
                    EXPECT_LT(GetEnergy(car), 0.1 * energy);
                    EXPECT_TRUE(car.IsPartOff(Vehicle::frontWingPart));
                    EXPECT_TRUE(FindVehiclePart(i, Vehicle::frontWingPart)->IsActive()) << "it flies";
                    EXPECT_EQ(car.HasMechanicalDamage() == 1, kmh == 200) << "a wheel is off";
                } else {
                    EXPECT_GT(car.GetSpeed(), 0.4 * kmh / 3.6);
                }
                EXPECT_GT(car.GetAeroDamage(), std::exchange(lesserDamage, car.GetAeroDamage()));
                Renew(ground, i);
            }
        }
}

TEST(Crash, ALowRailHoldsWhoeverHitsIt) {
    ProvingGround ground;
    ground.wallHeight = 1;
    ground.Open();
    for (const int i : bothModels)
        for (const float heading : {0.f, 0.35f, 0.8f})
            for (const float kmh : {120.f, 200.f, 300.f}) {
                SCOPED_TRACE(testing::Message()
                             << "car " << i << ", heading " << heading << ", " << kmh << " km/h");
                Renew(ground, i);
                const Vehicle& car = ground.Car(i);
                ground.Put(i, {100, 0, ground.wallZ + 10}, kmh / 3.6f, heading);
                ground.DriveUntil(2, [&] {
                    EXPECT_LT(car.position.y, ground.wallHeight);
                    EXPECT_GT(car.position.z, ground.wallZ);
                    return testing::Test::HasFailure();
                });
                EXPECT_LT(-car.velocity.z, 5) << "it does not hang there at speed";
            }
}

TEST(Crash, WhoSlidesIntoARailSidewaysDoesNotRollOverIt) {
    ProvingGround ground;
    ground.wallHeight = 1;
    ground.Open();
    constexpr float speed = 70, sideways = std::numbers::pi_v<float> / 2;
    for (const int i : bothModels)
        for (const float way : {0.8f, 1.05f, 1.3f}) {
            SCOPED_TRACE(testing::Message() << "car " << i << ", way " << way);
            Renew(ground, i);
            ground.Put(i, {100, 0, ground.wallZ + 8}, speed, way - sideways);
            ground.Car(i).SetVelocity(Vec3(-std::sin(way), 0, -std::cos(way)) * speed);
            ground.DriveUntil(2.5, [&] {
                EXPECT_LT(ground.Car(i).position.y, ground.wallHeight);
                EXPECT_GT(ground.Car(i).position.z, ground.wallZ);
                return testing::Test::HasFailure();
            });
        }
}

TEST(Crash, ACarFromBehindPushesTheOtherOn) {
    ProvingGround ground;
    ground.Open();
    for (const int i : {0, 1, 2}) Renew(ground, i);
    for (const auto& [behind, ahead] : {std::pair{0, 1}, {1, 0}, {1, 2}}) {
        float lesserDamage = 0;
        for (const float kmh : {20.f, 50.f, 200.f}) {
            SCOPED_TRACE(testing::Message() << behind << " into " << ahead << ", " << kmh << " km/h faster");
            const Vehicle &first = ground.Car(ahead), &second = ground.Car(behind);
            ground.Put(ahead, {0, 0, -6}, 10);
            ground.Put(behind, {0.1f, 0, 0}, 10 + kmh / 3.6f);
            const auto momentum = [&] {
                return first.velocity.z * first.mass + second.velocity.z * second.mass;
            };
            const double energy = GetEnergy(first) + GetEnergy(second), before = momentum();
            ground.DriveUntil(0.5, [&] {
                EXPECT_GT(second.position.z - first.position.z, 1.5);
                EXPECT_LT(GetEnergy(first) + GetEnergy(second), 1.02 * energy);
                return testing::Test::HasFailure();
            });
            EXPECT_GT(-first.velocity.z, 10 + 0.25 * kmh / 3.6);
            EXPECT_NEAR(momentum(), before, -0.12 * before);
            EXPECT_GT(second.GetAeroDamage(), std::exchange(lesserDamage, second.GetAeroDamage()));
            Renew(ground, ahead), Renew(ground, behind);
        }
    }
}

TEST(Crash, WhatOneCarLosesTheOtherGets) {
    constexpr float speed = 15, across = std::numbers::pi_v<float> / 2;
    ProvingGround ground;
    ground.Open();
    const auto fly = [&](int i, float x, float z, float heading, float byZ) {
        Vehicle& car = ground.Car(i);
        car.SetReferencePose({0, heading, 0}, {x, 30, z}, false);  // in the air, where no tyre takes part
        car.StopMotion();
        car.SetVelocity({0, 0, byZ});
    };
    for (const auto& [moving, standing] : {std::pair{0, 1}, {1, 0}, {1, 2}})
        for (const float heading : {0.f, across}) {
            SCOPED_TRACE(testing::Message() << moving << " into " << standing << ", heading " << heading);
            Renew(ground, moving), Renew(ground, standing);
            const Vehicle &first = ground.Car(moving), &second = ground.Car(standing);
            fly(moving, 0.5f, 0, 0, -speed), fly(standing, 0, -7, heading, 0);
            ground.Run(0.8);
            EXPECT_GT(-second.velocity.z, 0.2 * speed);
            const Vec3 momentum = first.velocity * first.mass + second.velocity * second.mass;
            EXPECT_NEAR(-momentum.z, speed * first.mass, 0.03 * speed * first.mass);
            EXPECT_NEAR(momentum.x, 0, 0.03 * speed * first.mass);
        }
}

TEST(Crash, ACarThatAnotherPersonDrivesIsNoWall) {
    constexpr float speed = 15;
    ProvingGround ground;
    ground.Open();
    Vehicle &player = ground.Car(ProvingGround::full), &friends = ground.Car(2);
    ground.Put(2, {0, 0, -6});
    ground.Put(ProvingGround::full, {0.1f, 0, 0}, speed);
    friends.slot->playerControl = true;
    friends.SetControlMode(remoteVehicle);
    LocationState standing;
    standing.position = friends.position;
    const bool met = ground.DriveUntil(1, [&] {
        GameEvent news;
        news.Init(Delivery::repeated, EventCategory::location, float(ground.Time()), LocationEvent::ZipLocN,
                  LocationState::size, 2);
        standing.Write(news);
        netComm->StoreRemoteLocation(2, news);
        return player.collision->touched;
    });
    EXPECT_TRUE(met);
    EXPECT_GT(-friends.velocity.z, 0.1 * speed);
}

TEST(Crash, WhatACarOnlyLeansOnLeavesItsTyresOnTheRoad) {
    ProvingGround ground;
    ground.Open();
    playerFile->oldTireModel.SetClamped(false);
    ground.Put(ProvingGround::full, {0, 0, 0});
    ground.Run(1);
    Vehicle& car = ground.Car(ProvingGround::full);
    const auto getDeflection = [&] { return car.model->GetTireRingPose(0).position.Length(); };
    const double loaded = getDeflection();
    EXPECT_GT(loaded, 1e-5);
    for (const double shift : {0.0, 0.05}) {
        const Vec3d before = car.model->GetReferencePointWorld();
        car.SyncCollisionBody();
        car.collision->touched = true;
        car.collision->rigidBody.position.x += shift;
        car.ApplyCollisionResult();
        EXPECT_EQ(getDeflection(), shift == 0 ? loaded : 0) << shift;
        EXPECT_NEAR(car.model->GetReferencePointWorld().x - before.x, shift, 1e-5);
    }
}

TEST(Crash, WhatHasComeToLieInAWallOrInAnotherCarComesOutSlowly) {
    constexpr float deep = 1, hardlyDeep = 0.4f, slow = 1.5f;  // m, m, m/s
    ProvingGround ground;
    ground.Open();
    for (const int i : bothModels) {
        SCOPED_TRACE(testing::Message() << "car " << i);
        const Vehicle &car = ground.Car(i), &other = ground.Car(2);
        const auto comeOut = [&] {
            float fastest = 0;
            ground.DriveUntil(2, [&] {
                fastest = std::max({fastest, car.GetSpeed(), other.GetSpeed()});
                return false;
            });
            EXPECT_LT(fastest, slow);
        };
        ground.Put(i, {100, 0, ground.wallZ - deep});
        comeOut();
        EXPECT_GT(car.GetReferencePosition().z, ground.wallZ);

        const float length = car.extents.front + car.extents.rear;
        ground.Put(i, {0, 0, 0});
        ground.Put(2, {0, 0, deep - length});
        comeOut();
        EXPECT_GT((car.position - other.position).Length(), length - hardlyDeep);
    }
}

TEST(Crash, WhatStandsBetweenACarsWheelAndItsBodyDoesNotHoldIt) {
    constexpr Vec3 betweenWheelAndNose(0.45f, 0, -0.8f);  // m, in the car's axes
    constexpr float hooked = 1.5f, free = 1.6f;           // m from middle to middle
    ProvingGround ground;
    ground.Open();
    for (const int i : bothModels) {
        SCOPED_TRACE(testing::Message() << "car " << i);
        const Vehicle &car = ground.Car(i), &other = ground.Car(2);
        ground.Put(i, {});
        const Vec3 middle = car.position;
        ground.Put(i, ground.post - betweenWheelAndNose - Vec3(middle.x, 0, middle.z));
        ground.Run(1);
        const Vec3 post = car.orientation.TransposeTimes(ground.post - car.position);
        EXPECT_GT(std::max(std::fabs(post.x), -post.z), 1.5) << "it stands outside of the wheels";

        for (const float speed : {0, 40}) {
            ground.Put(i, {}, speed);
            ground.Put(2, {hooked, 0, -hooked / 2}, speed);
            ground.Run(1);
            EXPECT_GT(other.position.x - car.position.x, free) << speed;
        }
    }
}

TEST(Crash, CarsInEachOtherAndInAWallAreNotThrownUp) {
    struct Place {
        float x, z, heading;  // m, z from the wall; rad
    };
    constexpr struct {
        float speed;  // m/s along the wall
        Place cars[3];
    } heaps[] = {
        {8, {{-1.2774f, 1.6883f, 1.9906f}, {-0.8275f, 1.5474f, 2.1310f}, {-1.3507f, 1.1981f, 1.8691f}}},
        {40, {{0.8925f, 1.4038f, 1.9606f}, {1.4535f, 1.0143f, 1.4914f}, {-0.7100f, 0.8836f, 1.4431f}}},
        {40, {{-0.4342f, 1.5303f, 1.3655f}, {1.2582f, 0.5370f, 1.1247f}, {-1.8247f, 0.7453f, 1.4951f}}},
    };
    ProvingGround ground;
    ground.wallHeight = 1;
    ground.Open();
    for (const auto& heap : heaps) {
        SCOPED_TRACE(&heap - heaps);
        for (int i = 0; i < 3; ++i) {
            Renew(ground, i);
            const Place& place = heap.cars[i];
            ground.Put(i, {place.x, 0, ground.wallZ + place.z}, 0, place.heading);
            ground.Car(i).SetVelocity({-heap.speed, 0, 0});
        }
        float highest = 0, lowest = 1;
        ground.DriveUntil(1.5, [&] {
            for (int i = 0; i < 3; ++i) {
                highest = std::max(highest, ground.Car(i).position.y);
                lowest = std::min(lowest, ground.Car(i).position.y);
            }
            return false;
        });
        EXPECT_LT(highest, 1.5);
        EXPECT_GT(lowest, 0);
    }
}

TEST(Crash, CarsThatStandInEachOtherComeApartOnTheRoad) {
    struct Place {
        float x, z, heading;
    };
    constexpr Place pairs[][2] = {
        {{-1.1669f, 0.4452f, 2.0459f}, {1.5080f, 0.7834f, 3.2699f}},
        {{-0.3884f, -0.0461f, -0.0772f}, {-0.5052f, -0.0150f, 1.0241f}},
    };
    ProvingGround ground;
    ground.Open();
    for (const auto& pair : pairs) {
        SCOPED_TRACE(&pair - pairs);
        for (const int i : bothModels) ground.Put(i, {pair[i].x, 0, pair[i].z}, 0, pair[i].heading);
        const float height = ground.Car(ProvingGround::full).position.y;
        ground.DriveUntil(2, [&] {
            for (const int i : bothModels) EXPECT_NEAR(ground.Car(i).position.y, height, 0.04f);
            return testing::Test::HasFailure();
        });
    }
}

TEST(Crash, WhoHasLandedInAnotherCarSlidesDownBesideIt) {
    constexpr float aside = 0.1f, onWheels = 0.2f;  // m to the side; m above the other car
    ProvingGround ground;
    ground.Open();
    Vehicle &upper = ground.Car(ProvingGround::full), &lower = ground.Car(2);
    // In metres: the upper car's floor is still below the lower one's top.
    for (const float above : {0.4f, 0.5f, 0.6f}) {
        Renew(ground, ProvingGround::full), Renew(ground, 2);
        ground.Put(2, {});
        ground.Put(ProvingGround::full, {});
        upper.SetReferencePose({}, lower.GetReferencePosition() + Vec3(aside, above, 0), false);
        ground.Run(2);
        EXPECT_LT(upper.position.y, lower.position.y + onWheels) << above;
    }
}

TEST(Placing, ACarSetToASpeedAfterABendRollsOn) {
    ProvingGround ground;
    ground.Open();
    playerFile->oldTireModel.SetClamped(false);
    Renew(ground, ProvingGround::full);
    Vehicle& car = ground.Car(ProvingGround::full);
    constexpr float speed = 25;
    for (const double side : {-1, 1, -1}) {
        ground.Put(ProvingGround::full, {0, 0, 0}, speed);
        ground.Run(0.05);
        EXPECT_GT(car.GetSpeed(), 0.9f * speed);
        for (int i = 0; i < 60; ++i)
            ground.Drive(ProvingGround::full, side * 0.0031 * i, 0.5, 0), ground.Run(0.05);
    }
}

std::vector<GameEvent> TakeEffects(int type) {
    std::vector<GameEvent> events;
    int position = 0;
    while (const GameEvent* event = eventQueues->stepB.ReadNext(position))
        if (event->Is(EventCategory::vfx, type)) events.push_back(*event);
    eventQueues->stepB.Clear();
    return events;
}

TEST(Crash, WhatACarRunsOverStaysBehind) {
    ProvingGround ground;
    ground.Open();
    CollisionObject& cone = collisionObjects.kinds[size_t(ObjectKind::cone)].entries.back();
    pTavik::pmRigidBody& body = cone.loose->body;
    for (const int car : {ground.full, ground.simplified})
        for (const double aside : {-0.2, 0.0, 0.2}) {  // m: where a cone gets into the bodywork
            body.SetPose({}, {aside, 0.3, -14});
            body.velocity = body.angularVelocity = {};
            body.UpdateAngularMomentum();
            WakeCollisionObject(cone, float(ground.Time()));
            if (!cone.IsActive()) ActivateCollisionObject(cone);
            ground.Put(car, {}, 28);
            ground.Drive(car, 0, 0.3, 0);
            ground.Run(8);  // the cone may fly ahead first
            EXPECT_GT((ground.Car(car).position - Vec3(body.position)).Length(), 20) << aside;
            ground.Put(car, {1000.f + 50 * float(car), 0, 0});
        }
}

TEST(Crash, WhoScrapesAlongAWallLeavesMarksThere) {
    ProvingGround ground;
    ground.Open();
    specialFX->materials.at(0).wallSkids = true;
    Vehicle& car = ground.Car(ProvingGround::simplified);
    for (const float threshold : {50.f, 1e6f}) {
        car.damage.WallSkidThresh = threshold;
        ground.Put(ProvingGround::simplified, {100, 0, ground.wallZ + 2}, 40, glancing);
        std::vector<Vec3> marks;
        for (double time = ground.Time(), end = time + 1; time < end; time += LooseObjectBody::passStep) {
            CollisionContactPass(time);
            CollisionImpulsePass();
            for (const GameEvent& event : TakeEffects(VfxEvent::WallSkid)) {
                const Vec3 place = UnpackPosition({event.Get<uint32_t>(0), event.Get<uint32_t>(4)});
                EXPECT_NEAR(place.z, ground.wallZ, 0.1);
                EXPECT_EQ(event.GetSignedUnits(8), Vec3(0, 0, 1));
                EXPECT_GT(event.Get<uint8_t>(11), 100);
                EXPECT_TRUE(marks.empty() || (place - marks.back()).Length() > 0.7);
                marks.push_back(place);
            }
        }
        EXPECT_EQ(marks.size() > 3, threshold == 50) << marks.size();
        Renew(ground, ProvingGround::simplified);
    }
}

TEST(Crash, OnlyWheelsThatAreThereLeaveTracks) {
    ProvingGround ground;
    ground.Open();
    for (const int i : bothModels) {
        const Vehicle& car = ground.Car(i);
        ground.Put(i, {0, 0, 0}, 30);
        ground.Car(i).DetachPart(0);
        ground.Drive(i, 0, 0, 1);
        ground.Run(1);
        const auto& wheels = car.frameState.effects.wheels;
        EXPECT_FALSE(wheels[0].surface) << i;
        EXPECT_EQ(wheels[0].skid + wheels[0].squeal, 0) << i;
        EXPECT_TRUE(wheels[1].surface) << i;
    }
}

TEST(Crash, WithoutAWheelACarLeansOnThatCornerAndBrakesWorse) {
    ProvingGround ground;
    ground.Open();
    for (const int i : bothModels) {
        const Vehicle& car = ground.Car(i);
        const auto brakeFor = [&](double seconds) {
            ground.Put(i, {0, 0, 0}, 40);
            ground.Drive(i, 0, 0, 1);
            ground.Run(seconds);
            return car.GetSpeed();
        };
        const float whole = brakeFor(1);
        ground.Car(i).DetachPart(2);
        EXPECT_GT(brakeFor(1), whole + 2) << i;
        ground.Run(5);
        EXPECT_LT(car.GetSpeed(), 0.05) << i;
        EXPECT_LT(car.angles.z, -0.015) << i;
    }
}

TEST(Crash, MarshalsPushAStrandedCarWhereItsDriverWantsToGo) {
    ProvingGround ground;
    ground.Open();
    Vehicle& car = ground.Car(ProvingGround::full);
    ground.Put(ProvingGround::full, {0, 0, 0}, 0.5f);
    car.StopEngine();
    car.pushTimer = -20, car.pushLevel = 3000;
    ground.Drive(ProvingGround::full, 0, 1, 0);
    ground.Run(2);
    EXPECT_GT(car.GetForwardSpeed(), 2);
    EXPECT_LT(car.GetForwardSpeed(), 7);

    eventQueues->stepB.Clear();
    car.model->Step(game->GetSimTime() + Game::stepLength, true);
    EXPECT_EQ(TakeEffects(VfxEvent::AddMessage).size(), 1u) << "however often it computes its forces";
}

TEST(Crash, SomeAreSparedAndTheOthersRepaired) {
    ProvingGround ground;
    ground.Open();
    const auto hitWing = [&](int i) {
        Vehicle& car = ground.Car(i);
        for (int tries = 0; tries < 4; ++tries) {
            car.collision->damagePending = false;
            car.AddCollisionImpulse(car.damage.frontWing.Pos + Vec3(0.6f, 0, 0), {0, 0, 2000});
            car.ApplyCollisionDamage();
        }
        return car.IsPartOff(Vehicle::frontWingPart);
    };
    playerFile->invulnerability.SetClamped(1);
    ground.Full().ApplyDriverAids();
    EXPECT_FALSE(hitWing(0));
    ground.Car(2).SetControlMode(remoteVehicle);
    EXPECT_FALSE(hitWing(2));
    VehicleSlot* const player = dynMan->GetPlayerSlot();
    dynMan->SetPlayerSlot(&ground.Slot(2));
    EXPECT_FALSE(hitWing(2)) << "the player only rides along";
    dynMan->SetPlayerSlot(player);
    playerFile->Current().damageMultiplier.SetClamped(0);
    EXPECT_FALSE(hitWing(1));
    EXPECT_EQ(ground.Car(1).lastImpact.impulse.z, 2000);
    Vehicle& car = ground.Car(1);
    const auto& shown = car.graphics->impactSectors;
    EXPECT_EQ(std::ranges::count(shown, 0), 8);
    EXPECT_TRUE(TakeEffects(VfxEvent::DentBody).empty());

    playerFile->Current().damageMultiplier.SetClamped(100);
    const auto cornerSpeed = [&] { return car.EstimateCornerSpeed({0, -9.81f, 0}, 0, 0.005f, 1); };
    const float whole = cornerSpeed();
    EXPECT_TRUE(hitWing(1));
    EXPECT_LT(cornerSpeed(), whole - 1) << "its driver knows";
    EXPECT_EQ(shown[0], 1) << "in front";
    EXPECT_EQ(std::ranges::count(shown, 0), 7);
    const std::vector<GameEvent> dents = TakeEffects(VfxEvent::DentBody);
    ASSERT_EQ(dents.size(), 1u) << "the others need to hear no more";
    ground.Car(2).graphics->ClearImpacts();
    GameEvent elsewhere = dents[0];
    elsewhere.SetHeader(EventCategory::vfx, 0, Delivery::reliable, 2, VfxEvent::DentBody, 6);
    DispatchEvent(elsewhere);
    EXPECT_EQ(ground.Car(2).graphics->impactSectors, shown);
    car.DetachPart(2);
    EXPECT_EQ(ground.Slot(1).scoring->retirementReason, RetirementReason::accident);
    const float addedDrag = car.drag - car.baseDrag;
    car.Repair(false);
    EXPECT_FALSE(car.IsPartOff(Vehicle::frontWingPart));
    EXPECT_EQ(car.downforce, car.fullDownforce);
    EXPECT_FLOAT_EQ(car.drag - car.baseDrag, addedDrag / 2);
    EXPECT_TRUE(car.IsPartOff(2));
    EXPECT_EQ(car.damageState, Vehicle::majorDamage);
    car.Repair(true);
    EXPECT_EQ(car.HasMechanicalDamage(), 0);
    EXPECT_EQ(car.damageState, Vehicle::undamaged) << "it can go on";

    ground.Full().SetWheelDamage(1, 1);
    ground.Slot().ToggleAIControl();
    ground.Car().Repair(true);
    ground.Slot().ToggleAIControl();
    EXPECT_EQ(ground.Car().HasMechanicalDamage(), 0) << "repaired while the AI had it";

    ground.Slot().ToggleAIControl();
    ground.Car().DamageZone(Vehicle::Zone::front, 1);
    ground.Slot().ToggleAIControl();
    EXPECT_GT(ground.Car().GetAeroDamage(), 0) << "the AI has bent it";

    ground.Full().SetWheelDamage(1, 1);
    const PitMenuEntry& repair = ground.Slot().pitState->menu[PitEntry::damage];
    EXPECT_EQ(repair.index, RepairLevel::all);
    ground.Slot().pitState->params.Damage = RepairLevel::body;  // the crew can mend no more than the body
    ground.Slot().pitState->menu[PitEntry::damage].index = RepairLevel::none;
    ground.Slot().pitState->RaiseDamageRepair(RepairLevel::body);
    EXPECT_EQ(repair.index, RepairLevel::body);
    ground.Car().Repair(false);
    EXPECT_GT(ground.Car().HasMechanicalDamage(), 0);
    EXPECT_EQ(repair.index, RepairLevel::none);
}

TEST(Recovery, ACarWhoseStateIsNoNumberIsStoppedAndSpreadsNothing) {
    ProvingGround ground;
    ground.Open();
    const std::function<void()> accidents[] = {
        [&] { ground.Car(1).velocity.x = NAN; },
        [&] { ground.Car(1).position.y = INFINITY; },
        [&] { ground.Car(1).wheels[2].spinSpeed = NAN; },
        [&] { ground.Car(1).SetSteering(NAN); },
        [&] {
            ground.Car(1).angularVelocity = {1e20f, 0, 0};
        },
        [&] {
            ground.Full().SetVelocity({NAN, 0, 0});
        },
    };
    for (const auto& accident : accidents) {
        SCOPED_TRACE(&accident - accidents);
        for (int i = 0; i < 3; ++i) ground.Put(i, {1.75f * float(i), 0, 0}, 5);  // wheel to wheel
        ground.Run(0.1);
        accident();
        ground.Run(1);
        for (int i = 0; i < 3; ++i) {
            const Vehicle& car = ground.Car(i);
            EXPECT_LT(car.frameState.position.Length(), 10) << i;
            EXPECT_LT(car.GetSpeed(), 6) << i;
            EXPECT_TRUE(
                std::isfinite(car.mass + car.wheels[2].grip + car.wheels[2].brakeTemperature + car.odometer))
                << i;
        }
    }
    EXPECT_NE(ground.ReadTrace().find("Vehicle 1 lost its state"), std::string::npos);
}

TEST(Recovery, MarshalsPutACarBackOnItsWheels) {
    ProvingGround ground;
    playerFile->Current().crashRecovery.SetClamped(2);
    ground.Open();
    constexpr float onItsRoof = std::numbers::pi_v<float>, onItsSide = onItsRoof / 2;
    for (const int i : bothModels)
        for (const float roll : {onItsRoof, onItsSide}) {
            SCOPED_TRACE(testing::Message() << "car " << i << ", rolled by " << roll);
            Vehicle& car = ground.Car(i);
            car.SetReferencePose({0, 0, roll}, {20.f * float(i), 1.1f, 0}, false);
            ground.Run(3.5);
            EXPECT_LT(car.orientation[1][1], 0);
            EXPECT_EQ(car.flipDirection, 0);
            ground.Run(4);
            EXPECT_GT(car.orientation[1][1], 0.99);
            EXPECT_NEAR(car.GetReferencePosition().y, 0, 0.05);
        }
}

TEST(Recovery, WhoFallsOffTheWorldOrIsStuckLeavesTheRace) {
    ProvingGround ground;
    playerFile->vehicleRemoval.SetClamped(5);
    ground.Open(true);
    playerFile->Current().crashRecovery.SetClamped(1);
    ground.Put(2, {3100, 0, 0});
    ground.Run(3);
    EXPECT_EQ(ground.Slot(2).scoring->finishStatus, retiredVehicle);
    EXPECT_EQ(ground.Slot(1).scoring->finishStatus, runningVehicle);
    EXPECT_LT(ground.Car(2).position.x, 1000);
    ground.Run(3);
    EXPECT_EQ(ground.Slot(1).scoring->finishStatus, retiredVehicle);
    EXPECT_EQ(ground.Slot(0).scoring->finishStatus, runningVehicle)
        << "on its wheels, with its engine running";
}

TEST(Recovery, WhoIsStuckAfterHisFinishMakesRoomForThoseWhoStillRace) {
    ProvingGround ground;
    ground.Open(true);
    ground.Put(1, {2000, 0, 0});
    ground.Slot(1).scoring->finishStatus = finishedVehicle;
    ground.Run(14);
    EXPECT_GT(ground.Car(1).position.x, 1900);
    ground.Run(2);
    EXPECT_LT(ground.Car(1).position.x, 1000);
    EXPECT_EQ(ground.Slot(1).scoring->finishStatus, finishedVehicle);
}

TEST(Floor, ScrapesAtEveryLandingAndNotOnlyAtTheHardest) {
    ProvingGround ground;
    ASSERT_NO_FATAL_FAILURE(ground.Open());
    specialFX->materials.at(0).scraping = true;
    const Vehicle& car = ground.Car(ProvingGround::full);
    bool heard = false;
    ground.beforeStep = [&] {
        heard |= std::ranges::count(car.frameState.cues, SoundSlot::scraping, &SoundCue::kind) > 0;
    };
    for (const double height : {0.8, 0.4, 0.0}) {
        ground.Put(ProvingGround::full, {0, 0, 0}, 20);
        ground.Full().MoveBy({0, height, 0}, {});
        heard = false;
        ground.Run(1.5);
        EXPECT_EQ(heard, height > 0) << height;
    }
}

}  // namespace
