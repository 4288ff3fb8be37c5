// Loose objects: how they are found, fall, are hit, come to rest and are drawn.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "camera/replay/replayman.h"
#include "camera/viewtypes.h"
#include "foundation/keyvalue.h"
#include "game/dynman.h"
#include "loosetrack.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicledata/definition/damagedefinition.h"

namespace {

using testing::ElementsAre;

// The result of Find is used unchecked, so the cone must have been loaded before.
CollisionObject& Cone(int i) { return *collisionObjects.Find(ObjectKind::cone, i); }

// Copies the waiting events and empties the queue, so a second call sees only what was posted in
// between. Tests also call it just to drop the events of their preparations.
std::vector<GameEvent> TakePosted() {
    std::vector<GameEvent> events;
    int position = 0;
    while (const GameEvent* event = eventQueues->stepB.ReadNext(position)) events.push_back(*event);
    eventQueues->stepB.Clear();
    return events;
}

TEST(LooseObjects, AreNumberedAsTheSceneFileNamesThem) {
    LooseTrack track;
    track.world.folder.Write("track.scn",
                             "Instance=CONE_B\n{\n}\nInstance=cone_a\n{\n}\nINSTANCE=CONE_C\n{\n}\n"
                             "Instance=Wheel1\n{\n}\nInstance=TREE\n{\n}\n");
    Instance& a = track.AddBox("CONE_A", {}, {1, 1, 1});
    Instance& later = track.AddBox("CONE_LATER", {}, {1, 1, 1});
    Instance& b = track.AddBox("CONE_B", {}, {1, 1, 1});
    track.AddBox("TREE", {}, {1, 1, 1});
    // The file gives the numbers: CONE_B is 0, CONE_A is 1 although its case differs, and CONE_C
    // keeps number 2 with no instance, so that the others do not move up. CONE_LATER is not in the
    // file and follows behind. TREE is no kind of loose object.
    const LooseInstances found = FindLooseInstances(track.world.scene, "track.scn");
    EXPECT_THAT(found[size_t(ObjectKind::cone)], ElementsAre(&b, &a, nullptr, &later));
    EXPECT_THAT(found[size_t(ObjectKind::wheel)], ElementsAre(nullptr));
}

TEST(LooseObjects, TakePropertiesFromTheMod) {
    KeyValueTree keys;
    keys.ReadText("CONE1=(-3, 0, 0.5)\nCON=(-2)\nCONE2=(1)\ncone=2\nPOST=(1)\n", "");
    LooseObjectBody loose;
    loose.body.SetMass(2.5);
    loose.friction = 0.8;
    ApplyNamedProperties(loose, "CONE1", keys.root);
    // Keys that begin the object's name count, here CONE1 and CON, while CONE2 and POST do not
    // fit. A negative mass is a factor: 2.5 * 3 * 2 = 15. The plain cone=2 without brackets has no
    // effect.
    EXPECT_DOUBLE_EQ(loose.body.mass, 15);
    // The 0 in the list leaves its value as it was, and 0.5 becomes the inertia about y. No
    // friction is given, so 0.8 stays.
    EXPECT_EQ(loose.body.inertia, Vec3d(1, 0.5, 1));
    EXPECT_EQ(loose.friction, 0.8);
}

// Physics says: what falls ends on the ground, still, and never has more energy than it began with.
TEST(LooseObjects, FallAndComeToRest) {
    LooseTrack track;
    track.SetGround(20, [](double x, double) { return 0.05 * x; });
    track.AddBox("CONE1", {0, 3, 0}, {0.4f, 0.7f, 0.4f});
    track.AddBox("SIGN1", {3, 3, 3}, {1, 1.5f, 0.1f});
    LoadCollisionObjects();
    EXPECT_TRUE(collisionObjects.active.empty());
    CollisionObject* const objects[] = {&Cone(0), collisionObjects.Find(ObjectKind::sign, 0)};
    // Both start with a push along x and some angular momentum, so they land tilted and must lose
    // sliding and turning energy as well as height.
    for (CollisionObject* entry : objects)
        track.Release(*entry, 0, entry->loose->position, {0.5, 0, 0}, {0.1, 0.05, 0.2});
    // A body's velocity is half a step ahead of its position, so the height is taken at that time, too.
    const auto getEnergy = [](const CollisionObject& entry) {
        const pTavik::pmRigidBody& body = entry.loose->body;
        const double height = body.position.y + body.velocity.y * LooseObjectBody::passStep / 2;
        return body.KineticEnergy() + body.mass * 9.81 * height;
    };
    const double before[] = {getEnergy(*objects[0]), getEnergy(*objects[1])};
    for (int i = 0; i < 500; ++i) {
        track.Pass();
        // The energy is compared with the start, not with the pass before, so small gains cannot
        // add up unnoticed over the 500 passes.
        for (int k = 0; k < 2; ++k) ASSERT_LT(getEnergy(*objects[k]), before[k] + 0.01) << i;
    }
    for (const CollisionObject* entry : objects) {
        const pTavik::pmRigidBody& body = entry->loose->body;
        EXPECT_LT(body.velocity.Length(), 0.05);
        EXPECT_LT(body.angularVelocity.Length(), 0.1);
        // Looks for the corner closest to the ground below it. An object at rest may sit slightly
        // in the ground: between 6 cm below and 2 cm above the surface passes.
        double lowest = 9;
        for (const CollisionVertex& vertex : entry->loose->mesh.vertices)
            lowest =
                std::min(lowest, vertex.surface.y - TrackCollisionMesh.FindGround(vertex.surface, 1).height);
        EXPECT_NEAR(lowest, -0.02, 0.04);
    }
}

TEST(LooseObjects, ASignOfOneSheetComesToRestOnEitherSide) {
    LooseTrack track;
    track.SetGround(20, [](double x, double z) { return 0.05 * x + 0.03 * std::sin(3 * z); });
    for (const char* name : {"SIGN1", "SIGN2"}) {
        Instance& sign = *track.world.scene.CreateEmptyInstance(name, Instance::moveable);
        sign.AddMesh(MakePrimitive(Scene::quad))->flags |= Mesh::collisionTarget;
        // The fifth letter of the name is its number, which puts the first sign at x = -3 and the
        // second at 3, clear of each other.
        sign.SetPosition({name[4] == '1' ? -3.f : 3.f, 1.5f, 0});
    }
    LoadCollisionObjects();
    for (int i = 0; i < 2; ++i) {
        CollisionObject& sign = *collisionObjects.Find(ObjectKind::sign, i);
        // Opposite angular momentum about x tips the two signs over to different sides, so one
        // lies on its front and the other on its back.
        track.Release(sign, 0, sign.loose->position, {}, {i == 0 ? 0.5f : -0.5f, 0, 0});
    }
    // They get 5 s to fall and settle. After that a speed of 0.3 in any pass would mean that a
    // sign still jumps about.
    track.Run(5);
    for (int i = 0; i < 500; ++i) {
        track.Pass();
        for (int k = 0; k < 2; ++k)
            ASSERT_LT(collisionObjects.Find(ObjectKind::sign, k)->loose->body.velocity.Length(), 0.3) << i;
    }
}

// A car can press an object into the ground, below the shell that carries it.
TEST(LooseObjects, ComeUpFromUnderTheGround) {
    LooseTrack track;
    track.SetGround(20, [](double x, double) { return 0.05 * x; });
    track.AddBox("CONE1", {0, 3, 0}, {0.4f, 0.7f, 0.4f});
    LoadCollisionObjects();
    const pTavik::pmRigidBody& body = Cone(0).loose->body;
    // The cone is 0.7 high. With its centre at -0.45 even its top is 0.1 below the ground, and it
    // must still come up. At -4 it is too deep and keeps falling.
    for (const auto& [height, rises] : {std::pair{-0.1, true}, {-0.45, true}, {-4.0, false}}) {
        track.Release(Cone(0), track.time, {0, height, 0}, {0, -5, 0}, {0.1, 0, 0.1});
        track.Pass();
        // One pass must not throw it out: it starts at -5 m/s and is to be lifted gently.
        EXPECT_LT(body.position.y, 0.6) << "it does not leap";
        track.Run(2);
        EXPECT_EQ(body.position.y > 0.1, rises) << height << ": a road may lead over another";
    }
}

TEST(LooseObjects, WakeWhenHitAndRestAgain) {
    LooseTrack track;
    track.SetGround(20, [](double, double) { return 0.0; });
    track.AddBox("CONE1", {-3, 0.5f, 0}, {1, 1, 1});
    track.AddBox("CONE2", {0, 0.5f, 0}, {1, 1, 1});
    track.AddBox("CONE3", {6, 0.5f, 0}, {1, 1, 1});
    LoadCollisionObjects();
    // The clock starts far from 0, so that the state 5 s before the hit also has a time above 0.
    track.time = 100;
    // The faces are 2 m apart, so at 9 m/s the first cone arrives after about 0.2 s. The loop's
    // limit of 1 s ends the test if it misses. The third cone stands out of the way and must stay
    // asleep.
    track.Release(Cone(0), track.time, {-3, 0.5, 0}, {9, 0, 0});
    TakePosted();
    while (!Cone(1).IsActive() && track.time < 101) track.Pass();
    EXPECT_THAT(collisionObjects.active, ElementsAre(&Cone(0), &Cone(1)));
    const std::vector<GameEvent> posted = TakePosted();
    ASSERT_EQ(posted.size(), 2u) << "still, then about to move";
    EXPECT_NEAR(posted[0].time, track.time - 5, 1e-3);
    EXPECT_NEAR(posted[1].time, track.time - 0.01, 1e-3);
    // Contact only woke the second cone; the next pass gives it its speed.
    track.Pass();
    EXPECT_GT(Cone(1).loose->body.velocity.x, 1);
    // The second cone wakes at about 100.2. After 20 s it has come to rest, and after 60 s it is
    // past the 25 + 30 s it can stay in the list. Being held still must not shift it from the
    // place noted here.
    track.Run(20);
    const Vec3d place = Cone(1).loose->body.position;
    EXPECT_GT(place.x, 0.3);
    track.Run(40);  // an object is awake for 25 s, and then held still for 30 s
    EXPECT_TRUE(collisionObjects.active.empty());
    EXPECT_LT((Cone(1).loose->body.position - place).Length(), 0.02);

    UpdateObjectGraphics(track.time);
    EXPECT_GT(Cone(1).loose->instance->GetPosition().x, 0.3f);
    // Puts body and drawn instance back where the scene had them.
    PlaceCollisionObjects();
    EXPECT_LT((Cone(1).loose->body.position - Vec3d(0, 0.5, 0)).Length(), 1e-6);
    EXPECT_LT((Cone(1).loose->instance->GetPosition() - Vec3(0, 0.5f, 0)).Length(), 1e-6f);

    // A new session has begun, and its clock at 0. Times of the last session must not count in it.
    TakePosted();
    // Time 7 lies far before the states of the last session, which ended at about 160. The object
    // still counts as newly woken, so the state at rest is posted first, at 7 - 5 = 2.
    track.Release(Cone(1), 7, {0, 0.5, 0}, {});
    const std::vector<GameEvent> again = TakePosted();
    ASSERT_EQ(again.size(), 2u);
    EXPECT_EQ(again[0].time, 2);
}

// The collision body of a person's car is a hundred times as heavy as the car itself, to which its impulses
// are handed on.
TEST(CollisionPass, APersonsCarIsNotThrownBack) {
    constexpr double mass = 1100, speed = 2;
    // One square per face or 25 give very different numbers of contacts. The impulse must not grow
    // with that number.
    for (const int squares : {1, 5}) {
        LooseTrack track;
        track.SetGround(
            4, [](double, double) { return 0.0; }, 5);
        LoadCollisionObjects();
        VehicleSlot& slot = dynMan->slots[0];
        slot.playerControl = true;
        slot.vehicle->controlMode = localPhysics;
        CollisionPart& part = slot.vehicle->collision->parts[VehicleCollision::body];
        TriangleMeshBuilder box;
        AddBox(box, {2, 1, 4}, squares);
        MakeMoving(part.mesh, box);
        part.MeasureMesh();
        part.trackContacts = true;
        pTavik::pmRigidBody& body = slot.vehicle->collision->rigidBody;
        body.SetMass(100 * mass);
        body.SetInertia({2e5, 2e5, 2e5});
        // The box is 1 high, so its underside starts 1 mm inside the ground.
        slot.vehicle->position = {0.3f, 0.499f, 0.2f};
        slot.vehicle->velocity = {0, -speed, 0};
        slot.vehicle->mass = mass, slot.vehicle->inertia = {2e3, 2e3, 2e3};
        // Carries the vehicle's place and speed over to the collision body. The mesh is placed
        // from that body, so this has to come first.
        slot.vehicle->SyncCollisionBody();
        Place(part.mesh, body.position);
        ActivateVehicleEntry(0);
        track.Pass();
        // The heavy body's change of speed times its mass is the impulse. Divided by the car's own
        // mass it is what the car would feel: coming to a stop from 2 m/s is a change of 2, and
        // the upper limit of 2.1 allows hardly any bounce.
        const double change = (body.velocity.y + speed) * body.mass / mass;
        EXPECT_GT(change, 0.2 * speed) << squares;
        EXPECT_LT(change, 1.05 * speed) << squares;
        // The slots outlive the round, so the entry is taken out before the next one fills slot 0
        // again.
        DeactivateVehicleEntry(0);
    }
}

TEST(LooseObjects, HiddenObjectsOfTheTrackStopNothing) {
    LooseTrack track;
    Instance& door = track.AddBox("DOOR", {0, 0, 0}, {4, 1, 4}, false);
    constexpr uint32_t session = 0x40;
    door.visGroups = session | VisGroup::notInMirror;
    // The track's mesh is built before the cone is added, so the door is in it and the cone is
    // not.
    TrackCollisionMesh.BuildFromScene(track.world.scene, CollisionBuildKind::Track);
    track.AddBox("CONE1", {0, 1.05f, 0}, {1, 1, 1});
    LoadCollisionObjects();
    track.Release(Cone(0), 0, {0, 1.05, 0}, {});
    // Switching off one of the door's two groups, as for a mirror, leaves the other on, so the
    // door still carries the cone: its top is at 0.5 and the cone's centre at 1. Only hiding the
    // door itself opens the way down.
    SetVisGroups(VisGroup::notInMirror, false);
    track.Run(0.5);
    EXPECT_NEAR(Cone(0).loose->body.position.y, 1, 0.06) << "while a mirror is drawn";
    SetVisGroups(VisGroup::notInMirror, true);
    door.Hide();
    track.Run(0.5);
    EXPECT_LT(Cone(0).loose->body.position.y, 0.5);
}

TEST(LooseObjects, ABrokenStateStaysAlone) {
    LooseTrack track;
    track.SetGround(20, [](double, double) { return 0.0; });
    for (const char* name : {"CONE1", "CONE2", "CONE3"}) track.AddBox(name, {0, 0.5f, 0}, {1, 1, 1});
    LoadCollisionObjects();
    track.Release(Cone(0), 0, {0, 0.5, 0}, {0, std::nan(""), 0});
    EXPECT_FALSE(Cone(0).IsActive()) << "refused";
    track.Release(Cone(0), 0, {0, 0.5, 0}, {});
    // The first two cones overlap by 0.05, so they are in contact from the first pass.
    track.Release(Cone(1), 0, {0.95, 0.5, 0}, {});
    track.Release(Cone(2), 0, {1e7, 0.5, 0}, {});  // off the map: it falls
    track.Pass();
    // Release refuses such a speed, so it is written straight into the body. The neighbour touches
    // this cone, and the bad number must not reach it through their contact.
    Cone(0).loose->body.velocity.x = std::nan("");
    track.Run(13);
    EXPECT_TRUE(IsFinite(Cone(0).loose->body));
    EXPECT_TRUE(IsFinite(Cone(1).loose->body));
    EXPECT_LT(Cone(1).loose->body.position.Length(), 3);
    // Falling freely for 13 s it would be far faster than 1 m/s downwards.
    EXPECT_GT(Cone(2).loose->body.velocity.y, -1) << "stopped";
}

TEST(LooseObjects, AreDrawnAtTheFramesTime) {
    LooseTrack track;
    Instance& cone = track.AddBox("CONE1", {0, 50, 0}, {1, 1, 1});
    LoadCollisionObjects();
    track.Release(Cone(0), 10, {0, 50, 0}, {2, 0, 0}, Vec3d(0, 0.2, 0));  // 1 rad/s
    // The drawn place is the state carried on by its velocity: 2 m/s * 0.05 s = 0.1, and 1 rad/s
    // likewise gives 0.05.
    UpdateObjectGraphics(10.05);
    EXPECT_NEAR(cone.GetPosition().x, 0.1, 1e-6);
    EXPECT_NEAR(cone.GetOrientation().y, 0.05, 1e-6);
    UpdateObjectGraphics(10.2);  // over 0.1 s after its state the cone is moved for the last time
    UpdateObjectGraphics(10.3);
    // At 10.2 the cone was drawn at 0.4. Carried on to 10.3 it would stand at 0.6, so 0.4 shows
    // that it stayed.
    EXPECT_NEAR(cone.GetPosition().x, 0.4, 1e-5);

    // A replay shows the cone at another place. Afterwards it is shown where it really is.
    Cone(0).loose->body.position = {7, 50, 0};
    PostCollisionObjectState(Cone(0));
    const GameEvent recorded = TakePosted().back();
    // The body is moved away from the recorded place, so the two can be told apart: 7 comes from
    // the event, 1 from the body.
    Cone(0).loose->body.position = {1, 50, 0};
    replayMan->viewActive = true;
    ApplyRecordedObjectState(recorded);
    UpdateObjectGraphics(10.3);
    EXPECT_EQ(cone.GetPosition().x, 7);
    replayMan->viewActive = false;
    // Takes the drawn state from the body again once the replay is over. Drawing at the state's
    // own time adds no motion to it.
    ExtrapolateObjectsForReplay();
    UpdateObjectGraphics(Cone(0).loose->stateTime);
    EXPECT_EQ(cone.GetPosition().x, 1);
}

TEST(LooseObjects, StatesTravelAsEvents) {
    LooseTrack track;
    track.AddBox("CONE1", {0, 50, 0}, {1, 1, 1});
    LoadCollisionObjects();
    track.Release(Cone(0), 3, {10.5, 50.25, -8}, {2, -4, 0.5}, {0.5, -300, 0.25});
    TakePosted();
    // The states are due only while a replay is being recorded, so this first call posts nothing.
    PostCollisionObjectStates();
    EXPECT_TRUE(TakePosted().empty()) << "nothing is recorded";
    replayMan->state = ReplayMan::recording;
    game->SetSimTime(3.5);
    PostCollisionObjectStates();
    const std::vector<GameEvent> posted = TakePosted();
    ASSERT_EQ(posted.size(), 1u);
    GameEvent event = posted[0];
    EXPECT_TRUE(event.Is(EventCategory::location, 0));
    // The low 8 bits hold 255 for no slot and the size stands above them: 24 * 256 + 255 = 6399.
    EXPECT_EQ(event.code & 0x1FFFF, 6399u) << "24 bytes of no slot";
    // An angular momentum of -300 is too large for the 16 bits it travels in, so it is held at the
    // lowest value and does not wrap round to a positive one.
    EXPECT_EQ(event.Get<int16_t>(20), -32767);

    // Moves the cone away at time 4. The received state replaces that although its time, 3, is
    // earlier.
    track.Release(Cone(0), 4, {}, {});
    ApplyReceivedObjectState(event);
    const pTavik::pmRigidBody& body = Cone(0).loose->body;
    EXPECT_EQ(body.position, Vec3d(10.5, 50.25, -8));
    // The velocity is rounded to travel in fewer bits, so it returns only roughly. The position
    // and the 0.5 of angular momentum come back exactly.
    EXPECT_NEAR((body.velocity - Vec3d(2, -4, 0.5)).Length(), 0, 0.1);
    EXPECT_EQ(body.angularMomentum.x, 0.5);
    EXPECT_EQ(Cone(0).loose->stateTime, 3);
    // The first two bytes are the object's number. A number past the end, or a negative one, must
    // be passed over without touching any object.
    event.Put(0, int16_t(1));  // there is no such cone
    ApplyReceivedObjectState(event);
    event.Put(0, int16_t(-1));
    ApplyRecordedObjectState(event);
}

TEST(LooseObjects, PartsComeOffVehicles) {
    LooseTrack track;
    track.SetGround(20, [](double, double) { return 0.0; });
    Instance& wing = track.AddBox("FWING", {0, -900, 0}, {2, 0.1f, 0.5f});
    LoadCollisionObjects();
    constexpr int slot = 3, frontWing = 4;
    PartMassInertia properties;
    properties.mass = 4;
    // No instances are attached to the slot yet, so the call does nothing.
    SpawnVehiclePart(slot, frontWing, properties, {});
    EXPECT_TRUE(collisionObjects.active.empty()) << "nothing to be seen of it";

    VehiclePartInstances instances{};
    instances[frontWing] = &wing;
    AttachVehiclePartInstances(slot, instances);
    track.time = 3;
    // The part starts from a full state: time 3, 2 m up, rising at 5 m/s and turning about y at 1
    // rad/s.
    SpawnVehiclePart(slot, frontWing, properties, {3, {0, 2, 0}, {0, 5, 0}, {}, {0, 1, 0}});
    // Each slot has two numbers for wings, so the front wing of slot 3 is object 6.
    CollisionObject& entry = *collisionObjects.Find(ObjectKind::wing, 2 * slot);
    EXPECT_TRUE(entry.IsActive());
    EXPECT_EQ(entry.loose->body.mass, 4);
    EXPECT_NEAR(entry.loose->body.angularVelocity.y, 1, 1e-12);
    PostCollisionObjectStates();
    const std::vector<GameEvent> posted = TakePosted();
    ASSERT_EQ(posted.size(), 1u) << "to everybody, once";
    EXPECT_EQ(posted[0].delivery, Delivery::reliable);
    // The state went out with the first call. Repeating it would send the same part again.
    PostCollisionObjectStates();
    EXPECT_TRUE(TakePosted().empty());

    track.Run(5);
    // The wing is 0.1 thick, so lying flat its centre rests 0.05 above the ground.
    EXPECT_NEAR(entry.loose->body.position.y, 0.05, 0.05);
    RemoveVehiclePart(slot, frontWing);
    EXPECT_TRUE(collisionObjects.active.empty());
    TakePosted();
    // A received state wakes the part without an earlier state at rest being posted, unlike a cone
    // that is hit. It is flying up at 5 m/s again.
    ApplyReceivedObjectState(posted[0]);  // the same state, from another player
    EXPECT_TRUE(TakePosted().empty()) << "it stood nowhere before";
    EXPECT_NEAR(entry.loose->body.velocity.y, 5, 0.1);
    RemoveVehiclePart(slot, frontWing);
    // The same state with a time of 2000 arrives after the part came off here at time 3. Counted
    // from then, its time awake would be long over and the pass would drop it.
    GameEvent later = posted[0];
    track.time = 2000, later.time = 2000;
    ApplyReceivedObjectState(later);
    track.Pass();
    EXPECT_TRUE(entry.IsActive()) << "its time is not that of the part that came off here";
    // Attaching an empty set takes the slot's instances away, and parts still moving leave the
    // active list with them.
    AttachVehiclePartInstances(slot, {});
    EXPECT_TRUE(collisionObjects.active.empty());
}

}  // namespace
