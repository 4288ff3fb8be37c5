// A track with loose objects, for the collision pass: a scene, its ground, and the game's components.
#pragma once

#include "../scene/nullscene.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/collisionpass.h"
#include "collision/objects/instancevertices.h"
#include "collision/objects/looseobjects.h"
#include "collision/objects/searchgrid.h"
#include "game/components.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "terrain.h"
#include "world/specialfx.h"
#include "world/vidman.h"

struct LooseTrack {
    Components components;
    NullScene world;
    double time = 0;

    LooseTrack() { vidMan->trackScene = &world.scene; }
    ~LooseTrack() {
        ReleaseCollisionObjects();
        TrackCollisionMesh.Clear();
    }

    // A box with its sides along the axes.
    Instance& AddBox(const std::string& name, const Vec3& place, const Vec3& size, bool moveable = true) {
        Instance& instance = *world.scene.CreateEmptyInstance(name, moveable ? Instance::moveable : 0);
        instance.AddMesh(MakePrimitive(Scene::box))->flags |= Mesh::collisionTarget;
        const FloatBox box = GetVertexBox(instance);
        const float side = box.max[0] - box.min[0];
        ScaleInstanceVertices(instance, size * (1 / side));
        if (moveable)
            instance.SetPosition(place);
        else
            TranslateInstanceVertices(instance, -place);
        return instance;
    }
    // Lays n x n squares of ground around the origin: `height` tells it for x and z. Their surface is rough.
    void SetGround(int n, const std::function<double(double, double)>& height, double spacing = 1) {
        specialFX->materials.assign(1, {});
        specialFX->materials[0].collisionFriction = 0.6f;
        TriangleMeshBuilder builder;
        AddTerrain(builder, n, spacing, height);
        MakeGround(TrackCollisionMesh, builder);
    }
    void Pass() {
        time += LooseObjectBody::passStep;
        CollisionContactPass(time);
        CollisionImpulsePass();
    }
    void Run(double seconds) {
        for (const double end = time + seconds; time < end;) Pass();
    }
    // Puts a loose object at a place and lets go of it there, with the given motion.
    static void Release(CollisionObject& entry, double now, const Vec3d& position, const Vec3d& velocity,
                        const Vec3d& momentum = {}) {
        CollisionObjectState state;
        state.time = float(now);
        state.position = position, state.velocity = velocity, state.angularMomentum = momentum;
        ApplyCollisionObjectState(entry, state);
    }
};
