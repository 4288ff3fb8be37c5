#include "collision/objects/collisionpass.h"

#include "ai/driver/aidriver.h"
#include "camera/viewtypes.h"
#include "collision/mesh/contact.h"
#include "collision/mesh/trianglemeshbuilder.h"
#include "collision/objects/collisionobject.h"
#include "collision/objects/impactsounds.h"
#include "collision/objects/objectposes.h"
#include "collision/objects/searchgrid.h"
#include "collision/objects/wallmarks.h"
#include "collision/trackheight.h"
#include "game/dynman.h"
#include "game/game.h"
#include "physics/contact.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "scene/instance.h"
#include "sound/vehicle/soundslots.h"
#include "vehicle/vehicle.h"
#include "vehicle/vehiclecollision.h"
#include "vehicle/vehiclegeometry.h"
#include "world/specialfx.h"

namespace {

using pTavik::pmRigidBody;

// --- what a contact on the track is -----------------------------------------------------------------

// Whether the present settings show the instance. Being left out of some views (a mirror does not show its
// own car) does not count: such an instance is solid all the same.
bool IsInstanceShown(const Instance& instance) {
    constexpr uint32_t ofViews = VisGroup::notInMirror | VisGroup::tracksideOnly;
    return instance.IsVisible() && (instance.visGroups & ~ofViews & ~GetVisGroups()) == 0;
}

bool IsSolid(const CollisionMesh& mesh, uint32_t triangle) {
    if (!(mesh.triangles[triangle].flags & CollisionTriangleAttributes::hideable)) return true;
    const Instance* const instance = mesh.sources[mesh.triangles[triangle].source].instance;
    return instance && IsInstanceShown(*instance);
}

bool IsAnySolid(const CollisionMesh& mesh, uint32_t vertex) {
    for (uint32_t k = 0; k < mesh.vertices[vertex].triangleCount; ++k)
        if (IsSolid(mesh, mesh.GetVertexTriangle(mesh.vertices[vertex], k))) return true;
    return false;
}

// False for pit doors, tents and the like while race control hides them: they stop nothing then.
bool IsContactFeatureSolid(const ContactFeature& feature) {
    if (feature.kind == ContactFeature::face) return IsSolid(*feature.mesh, feature.a);
    return (feature.kind == ContactFeature::edge && IsAnySolid(*feature.mesh, feature.b)) ||
           IsAnySolid(*feature.mesh, feature.a);
}

// Finds a triangle that the vertex, edge or face belongs to.
const CollisionTriangle& GetFeatureTriangle(const ContactFeature& feature) {
    const CollisionMesh& mesh = *feature.mesh;
    if (feature.kind == ContactFeature::face) return mesh.triangles[feature.a];
    const CollisionVertex& vertex = mesh.vertices[feature.a];
    if (feature.kind == ContactFeature::edge)
        for (uint32_t k = 0; k < vertex.triangleCount; ++k) {
            const CollisionTriangle& triangle = mesh.triangles[mesh.GetVertexTriangle(vertex, k)];
            if (std::find(triangle.vertices, triangle.vertices + 3, feature.b) != triangle.vertices + 3)
                return triangle;
        }
    return mesh.triangles[vertex.firstTriangle];
}

// Null for a triangle without a surface type.
const TerrainMaterial* FindMaterial(const CollisionTriangle& triangle) {
    const size_t surface = triangle.surface;
    return surface < specialFX->materials.size() ? &specialFX->materials[surface] : nullptr;
}

double GetTrackFriction(const CollisionTriangle& triangle) {
    const TerrainMaterial* const material = FindMaterial(triangle);
    return material ? double(material->collisionFriction) : 0;
}

int32_t GetTrackSound(const CollisionTriangle& triangle) {
    const TerrainMaterial* const material = FindMaterial(triangle);
    return material ? material->collisionSound : SoundSlot::hitWall;
}

// --- contacts ---------------------------------------------------------------------------------------

// One side of a contact: a loose object, a part of a vehicle, or the track.
struct Shape {
    CollisionObject* entry = nullptr;
    pmRigidBody* body = nullptr;
    const CollisionMesh* mesh = nullptr;
    double friction = 0;
    CollisionPart* part = nullptr;

    // Turns a point from the mesh's axes into the body's.
    Vec3d GetBodyPoint(const Vec3d& point) const {
        return part ? part->orientation * point + part->position : point;
    }
    // A quick test with the boxes around both shapes' ways in this pass.
    bool MayTouch(const Shape& other) const {
        return !part || (other.part ? part->way.MayTouch(other.part->way) : part->way.MayTouch(*other.mesh));
    }
};

Shape MakeShape(CollisionObject& loose) {
    return {&loose, &loose.loose->body, &loose.loose->mesh, loose.loose->friction, nullptr};
}
Shape MakeShape(CollisionObject& vehicle, CollisionPart& part) {
    return {&vehicle, &vehicle.vehicle->collision->rigidBody, &part.PlaceMesh(), part.contactCoefficient,
            &part};
}

template <class Function>
void ForShapes(CollisionObject& entry, bool CollisionPart::*touching, Function function) {
    if (entry.loose) return function(MakeShape(entry));
    for (CollisionPart& part : entry.vehicle->collision->parts)
        if (part.*touching) function(MakeShape(entry, part));
}

const pmRigidBody& GetBody(const CollisionObject& entry) {
    return entry.loose ? entry.loose->body : entry.vehicle->collision->rigidBody;
}

// Whether the entry could stay caught in the track, or in `other` when there is one. One that moves fast
// against it gets out by itself. Cones, posts and signs never count: they may stay where the track has them.
bool MayBeCaught(const CollisionObject& entry, const CollisionObject* other) {
    constexpr double slow = 10;  // m/s
    const Vec3d speed = GetBody(entry).velocity - (other ? GetBody(*other).velocity : Vec3d());
    return (entry.vehicle || entry.loose->isVehiclePart) && speed.LengthSquared() < slow * slow;
}

// Changes the entry's meshes as if its shapes had just grown from the middle of its body. So they touch even
// what they are deep in already, or what stands between them.
void Grow(CollisionObject& entry, bool CollisionPart::*touching) {
    constexpr double smallest = 0.2;  // share of their size at which they begin: a point would have no sides
    ForShapes(entry, touching, [](const Shape& shape) {
        const Vec3d& middle = shape.body->position;
        CollisionMesh& mesh = shape.part ? shape.part->mesh : shape.entry->loose->mesh;
        for (CollisionVertex& vertex : mesh.vertices)
            vertex.inner = middle + (vertex.surface - middle) * smallest;
        mesh.RefitBounds();
        if (!shape.part) return;
        SweptBox& way = shape.part->way;
        const Vec3d centre = way.after.orientation * way.centre + way.after.position;
        way.before = way.after;
        way.before.position += (middle - centre) * (1 - smallest);
    });
}

class ContactPass {
  public:
    ContactPass() {
        constexpr double infinite = std::numeric_limits<double>::infinity();
        staticWorld.SetName("Static World");
        constexpr size_t pileUp = 512;  // contacts
        contacts.reserve(pileUp), found.reserve(pileUp), slowPairs.reserve(pileUp);
        staticWorld.SetMass(infinite);
        staticWorld.SetInertia({infinite, infinite, infinite});
    }

    struct Contact {
        pTavik::t_pmContact constraint;
        CollisionObject *first, *second;         // `second` is null for the track
        const CollisionTriangle* trackTriangle;  // the triangle that was touched, if it is the track's
    };
    std::vector<Contact> contacts;

    void MeetTrack(const Shape& shape) {
        found.clear();
        CollisionMesh::CollectContacts(*shape.mesh, TrackCollisionMesh, found);
        for (const CollisionContact& contact : found)
            if (IsContactFeatureSolid(contact.second)) AddOfTrack(contact, shape);
    }
    void Meet(const Shape& first, const Shape& second) {
        found.clear();
        CollisionMesh::CollectContacts(*first.mesh, *second.mesh, found);
        for (const CollisionContact& contact : found) Add(contact, first, second);
    }
    // Notes entries that may be caught: in each other, or in the track when there is no second one.
    void NoteSlow(CollisionObject& first, CollisionObject* second = nullptr) {
        if (MayBeCaught(first, second)) slowPairs.push_back({&first, second});
    }
    // A shape that is deeper in something than its shell no longer touches it, and would stay caught there.
    // So it is pushed out, a little in each pass. It must come out completely, because any depth that is left
    // would give it speed.
    void FreeCaught() {
        for (const auto& [first, second] : slowPairs) {
            const auto touching = second ? &CollisionPart::objectContacts : &CollisionPart::trackContacts;
            Grow(*first, touching);
            if (second) Grow(*second, touching);
            const size_t before = contacts.size();
            ForShapes(*first, touching, [&, other = second](const Shape& shape) {
                if (!other) return Free(shape, {.mesh = &TrackCollisionMesh});
                ForShapes(*other, touching, [&](const Shape& otherShape) { Free(shape, otherShape); });
            });
            if (!second || contacts.size() == before) continue;
            // The usual contacts between `first` and `second` would hold them in each other, or press one of
            // them into the road.
            const auto end = contacts.begin() + ptrdiff_t(before);
            contacts.erase(std::remove_if(contacts.begin(), end,
                                          [one = first, other = second](const Contact& contact) {
                                              return contact.first == one && contact.second == other;
                                          }),
                           end);
        }
        slowPairs.clear();
    }
    const std::vector<CollisionContact>& FindTimingLines(const CollisionMesh& mesh) {
        found.clear();
        CollisionMesh::CollectContacts(mesh, TimingLineMesh, found);
        return found;
    }

  private:
    void Free(const Shape& first, const Shape& second) {
        if (!first.MayTouch(second)) return;
        constexpr double shell = TriangleMeshBuilder::defaultThickness, atOnce = 0.05;  // m
        found.clear();
        CollisionMesh::CollectContacts(*first.mesh, *second.mesh, found);
        for (CollisionContact& contact : found) {
            if (contact.depth <= shell) continue;
            if (!second.body &&
                (GetFeatureTriangle(contact.second).IsGround() || !IsContactFeatureSolid(contact.second)))
                continue;
            if (contact.depth > shell + atOnce)
                contact.secondPoint +=
                    second.mesh->orientation.TransposeTimes(contact.normal * (contact.depth - atOnce));
            if (second.body && !TurnAlongRoad(contact.normal, *first.body) &&
                !SlideDown(contact, first, second))
                continue;
            if (!second.body) LetGo(first);
            second.body ? Add(contact, first, second) : AddOfTrack(contact, first);
            contacts.back().constraint.allowance = 0;
        }
    }
    // Turns the direction in which two cars are pushed apart so that it lies along the road: a car that is
    // pressed into the road would be thrown up. False when one car is more above than beside the other.
    static bool TurnAlongRoad(Vec3d& normal, const pmRigidBody& body) {
        constexpr double reach = 1, least = 0.5;  // m; share of the normal's length that must remain
        const GroundHit ground = QueryTrackGroundHeight(body.position, reach);
        if (!ground) return true;
        normal -= ground.normal * Dot(normal, ground.normal);
        if (normal.Length() < least) return false;
        normal = normal.Normalized();
        return true;
    }
    // Changes the contact so that a car that has landed in another one slides down beside it. False when both
    // are at the same height.
    static bool SlideDown(CollisionContact& contact, const Shape& first, const Shape& second) {
        constexpr double landed = 0.15, same = 0.01;  // m between the middles: upwards; along the road
        constexpr double reach = 1, atOnce = 0.05;    // m
        const Vec3d up = QueryTrackGroundHeight(first.body->position, reach).normal;
        const Vec3d between = second.body->position - first.body->position;
        const double height = Dot(between, up);
        if (std::fabs(height) < landed) return false;
        const Vec3d aside = between - up * height;
        contact.normal = aside.Length() > same ? aside.Normalized() : MakeOrthonormalBasis(up).p1;
        const Vec3d point = first.mesh->orientation * contact.firstPoint + first.mesh->position;
        contact.secondPoint =
            second.mesh->orientation.TransposeTimes(point - contact.normal * atOnce - second.mesh->position);
        return true;
    }
    // Drops the contacts with the track that would hold a part on the far side of a thin wall.
    void LetGo(const Shape& caught) {
        std::erase_if(contacts, [&](const Contact& contact) {
            const pTavik::t_pmContact& constraint = contact.constraint;
            return contact.first == caught.entry && !contact.second &&
                   Dot(constraint.normal, caught.body->orientation * constraint.firstPoint) < 0;
        });
    }
    void AddOfTrack(const CollisionContact& contact, const Shape& shape) {
        const CollisionTriangle& triangle = GetFeatureTriangle(contact.second);
        Add(contact, shape, {nullptr, &staticWorld, nullptr, GetTrackFriction(triangle), nullptr}, &triangle);
    }
    void Add(const CollisionContact& contact, const Shape& first, const Shape& second,
             const CollisionTriangle* trackTriangle = nullptr) {
        const auto [slippery, rough] = std::minmax(first.friction, second.friction);
        contacts.push_back({{}, first.entry, second.entry, trackTriangle});
        pTavik::t_pmContact& constraint = contacts.back().constraint;
        constraint.Bind(*first.body, *second.body, LooseObjectBody::passStep);
        constraint.spring = 1e6;
        constraint.damper = 10;
        constraint.allowance = 0.04;
        constraint.friction = -(3 * slippery + rough) / 4;
        constraint.normal = contact.normal;
        constraint.firstPoint = first.GetBodyPoint(contact.firstPoint);
        constraint.secondPoint = second.GetBodyPoint(contact.secondPoint);
        constraint.Prepare();
    }

    pmRigidBody staticWorld;
    std::vector<CollisionContact> found;
    std::vector<std::pair<CollisionObject*, CollisionObject*>> slowPairs;  // the second is null for the track
};
ContactPass pass;
ImpactSounds impactSounds;
WallMarks wallMarks;

// Calls the function for each active entry. The list may change meanwhile, as a vehicle may lose parts or get
// them back.
template <class Function>
void ForActive(Function function) {
    for (size_t i = 0; i < collisionObjects.active.size(); ++i) function(*collisionObjects.active[i]);
}

// --- the first half ---------------------------------------------------------------------------------

// False when the entry needs no more steps.
bool UpdateCollisionObject(CollisionObject& entry, double now) {
    if (entry.vehicle) return true;
    LooseObjectBody& loose = *entry.loose;
    if (!IsFinite(loose.body)) loose.Remove();
    const bool keep = loose.CheckRest(now);
    if (!keep) {
        entry.sphere = loose.Advance();
        PostCollisionObjectState(entry);
    }
    objectPoses.Publish(loose, loose.stateTime);
    return keep;
}

// A body with infinite or undefined values is left out, or it would spread them to all that it touches.
bool IsSound(const CollisionObject& entry) {
    return entry.sphere.centre.IsFinite() && std::isfinite(entry.sphere.radius) &&
           IsFinite(entry.loose ? entry.loose->body : entry.vehicle->collision->rigidBody);
}

void StepCollisionObject(CollisionObject& entry, double time) {
    if (entry.loose) {
        if (entry.loose->IsAwake(time)) entry.loose->RiseToGround();
        entry.sphere = entry.loose->Advance();
    } else {
        Vehicle& vehicle = *entry.vehicle;
        if (vehicle.controlMode == localPhysics)
            vehicle.ClearCollisionForce();
        else
            vehicle.Step(time);
        vehicle.collision->touched = false;
        const Vehicle::Sphere sphere = vehicle.UpdateCollisionGeometry();
        entry.sphere = {sphere.centre, sphere.radius};
    }
    if (IsSound(entry)) searchGrid->AddActive(entry);
}

void MeetVehicle(CollisionObject& entry, CollisionObject& other) {
    VehicleCollision &first = *entry.vehicle->collision, &second = *other.vehicle->collision;
    if (!second.meetsObjects || !first.way.MayTouch(second.way)) return;
    pass.NoteSlow(entry, &other);
    for (CollisionPart& part : first.parts) {
        if (!part.objectContacts || !part.way.MayTouch(second.way)) continue;
        for (CollisionPart& otherPart : second.parts)
            if (otherPart.objectContacts && part.way.MayTouch(otherPart.way))
                pass.Meet(MakeShape(entry, part), MakeShape(other, otherPart));
    }
}

// Whether the vehicle leaves a loose object behind, because it has had it below or just before its nose for
// too long. Otherwise the object would stay caught under it, or be pushed along for good.
bool IsLeftBehind(const Vehicle& vehicle, LooseObjectBody& loose) {
    constexpr int dragged = 25;                  // so many passes in a row are too long
    constexpr double edge = 0.1, outward = 1.2;  // m; share of the extents, so that they reach to the tyres
    constexpr double fast = 10, ahead = 0.5;     // m/s, m
    const pmRigidBody& body = vehicle.collision->rigidBody;
    const Vec3d place = body.orientation.TransposeTimes(loose.body.position - body.position);
    const auto& reach = vehicle.extents;
    const bool isPushed = place.y < 0 && body.velocity.LengthSquared() > fast * fast;
    const bool isBelow = place.z > (isPushed ? -ahead : edge) - double(reach.front) &&
                         place.z < double(reach.rear) - edge && place.x < double(reach.left) * outward &&
                         -place.x < double(reach.right) * outward;
    if (!isBelow) {
        if (loose.below == &vehicle) loose.below = nullptr;
        return false;
    }
    if (std::exchange(loose.below, &vehicle) != &vehicle) loose.passesBelow = 0;
    return ++loose.passesBelow > dragged;
}

void MeetLooseObject(CollisionObject& entry, CollisionObject& other) {
    if (IsLeftBehind(*entry.vehicle, *other.loose)) return;
    for (CollisionPart& part : entry.vehicle->collision->parts)
        if (part.objectContacts && part.way.MayTouch(other.loose->mesh))
            pass.Meet(MakeShape(entry, part), MakeShape(other));
}

void MeetTrack(CollisionObject& entry) {
    VehicleCollision& vehicle = *entry.vehicle->collision;
    if (!vehicle.wayAboveTrack.MayTouch(TrackCollisionMesh)) return;
    pass.NoteSlow(entry);
    for (CollisionPart& part : vehicle.parts)
        if (part.trackContacts && part.way.MayTouch(TrackCollisionMesh))
            pass.MeetTrack(MakeShape(entry, part));
}

void CollectObjectContacts(CollisionObject& entry, CollisionObject& other, double time) {
    if (entry.loose && other.vehicle) return CollectObjectContacts(other, entry, time);
    if (entry.loose) {
        // Two objects at rest need no test against each other.
        if (entry.loose->IsAwake(time) || (other.IsActive() && other.loose->IsAwake(time)))
            pass.Meet(MakeShape(entry), MakeShape(other));
        return;
    }
    if (!entry.vehicle->collision->meetsObjects) return;
    if (other.vehicle)
        MeetVehicle(entry, other);
    else
        MeetLooseObject(entry, other);
}

void CollectTrackContacts(CollisionObject& entry, double time) {
    if (!IsSound(entry)) return;
    searchGrid->FindNeighbours(entry,
                               [&](CollisionObject& other) { CollectObjectContacts(entry, other, time); });
    if (entry.loose) {
        if (entry.loose->IsAwake(time)) pass.MeetTrack(MakeShape(entry)), pass.NoteSlow(entry);
        return;
    }
    const int32_t mode = entry.vehicle->controlMode;
    if (mode == remoteVehicle) return;
    if (mode != aiKinematic || !IsTrackLearningMode()) MeetTrack(entry);
    DetectTimingLineCrossings(entry);
}

// Takes back a car's turn when a contact has turned it too far in this pass. A fast car is deep in a wall
// before the pass sees it. If the push that takes it out turned it as well, its nose would be pressed into
// the road, and the road would throw it up.
void UndoLargeTurn(const CollisionObject& entry) {
    constexpr double largest = 0.03;  // rad in one pass
    if (!entry.vehicle || !entry.vehicle->collision->touched) return;
    pmRigidBody& body = entry.vehicle->collision->rigidBody;
    const Matrix33d before = ConvertMatrix<double>(entry.vehicle->orientation);
    double cosines = 0;  // the sum is 1 + 2 * the cosine of the turn
    for (int axis = 0; axis < 3; ++axis) cosines += Dot(before.Column(axis), body.orientation.Column(axis));
    if ((cosines - 1) / 2 >= std::cos(largest)) return;
    body.SetPose(before, body.position);
    body.UpdateAngularMomentum();
}

// Notes that a vehicle has been touched; wakes a resting object that has been hit.
void Touch(CollisionObject& entry, double time) {
    if (entry.vehicle) {
        entry.vehicle->collision->touched = true;
        return;
    }
    if (entry.IsActive()) return;
    WakeCollisionObject(entry, float(time));
    ActivateCollisionObject(entry);
}

}  // namespace

void DetectTimingLineCrossings(const CollisionObject& entry) {
    constexpr int pitLines[] = {Steward::pitEntryLine, Steward::pitExitLine};
    CollisionPart& body = entry.vehicle->collision->parts[VehicleCollision::body];
    if (!body.way.MayTouch(TimingLineMesh)) return;
    std::array<bool, 5> crossed{};  // each line counts once, though a body touches it in many places
    for (const CollisionContact& contact : pass.FindTimingLines(body.PlaceMesh())) {
        const CollisionTriangle& triangle = GetFeatureTriangle(contact.second);
        const auto& lines = steward->timingObjects;
        const Instance* const instance = TimingLineMesh.sources[triangle.source].instance;
        const size_t line = size_t(std::find(lines.begin(), lines.end(), instance) - lines.begin());
        if (line == lines.size() || std::exchange(crossed[line], true)) continue;
        if (line < std::size(pitLines))
            steward->OnPitLine(entry.index, pitLines[line]);
        else
            steward->OnTimingLine(entry.index, int32_t(line - std::size(pitLines)),
                                  {Vec3(contact.secondPoint), Vec3(contact.normal), float(contact.depth)});
    }
}

void CollisionContactPass(double time) {
    std::vector<CollisionObject*>& active = collisionObjects.active;
    for (size_t i = 0; i < active.size();) {
        if (UpdateCollisionObject(*active[i], time))
            ++i;
        else
            DeactivateCollisionObject(*active[i]);  // the last one takes its place
    }
    searchGrid->EmptyActiveLists();
    ForActive([&](CollisionObject& entry) { StepCollisionObject(entry, time); });

    pass.contacts.clear();
    ForActive([&](CollisionObject& entry) { CollectTrackContacts(entry, time); });
    pass.FreeCaught();
    for (const ContactPass::Contact& contact : pass.contacts) {
        Touch(*contact.first, time);
        if (contact.second) Touch(*contact.second, time);
    }
    constexpr int corrections = 4;
    for (int i = 0; i < corrections; ++i)
        for (ContactPass::Contact& contact : pass.contacts) contact.constraint.CorrectPenetration();
    ForActive([](const CollisionObject& entry) { UndoLargeTurn(entry); });
}

// --- the second half --------------------------------------------------------------------------------

namespace {

// Gives a vehicle the impulse of a contact, turned into the axes of its collision body.
void HandOverImpulse(const CollisionObject* entry, const Vec3d& point, const Vec3d& impulse) {
    if (!entry || !entry->vehicle) return;
    const pmRigidBody& body = entry->vehicle->collision->rigidBody;
    entry->vehicle->AddCollisionImpulse(Vec3(point), Vec3(body.orientation.TransposeTimes(impulse)));
}

// Tells race control what a vehicle runs into.
void ReportContact(const CollisionObject* entry, const CollisionObject* other, const Vec3d& normal) {
    if (!entry || !entry->vehicle) return;
    VehicleScoring& scoring = *entry->vehicle->slot->scoring;
    if (!other)
        scoring.NoteWallContact(Vec3(normal));
    else if (other->vehicle)
        scoring.NoteVehicleContact(*other->vehicle->slot);
}

void AddImpactSound(const CollisionObject* entry, const CollisionObject* other,
                    const ContactPass::Contact& contact) {
    if (!entry || !entry->vehicle) return;
    const int32_t sound = !other           ? GetTrackSound(*contact.trackTriangle)
                          : other->vehicle ? SoundSlot::hitOtherCar
                                           : SoundSlot::hitCone;
    impactSounds.Add(*entry->vehicle->slot, sound,
                     float(std::fabs(Dot(contact.constraint.GetImpulse(), contact.constraint.normal))));
}

void AddWallMark(const ContactPass::Contact& contact) {
    if (!contact.trackTriangle || !contact.first->vehicle || contact.trackTriangle->IsGround()) return;
    const TerrainMaterial* const material = FindMaterial(*contact.trackTriangle);
    if (!material || !material->wallSkids) return;
    const Vec3d& foot = TrackCollisionMesh.GetCorner(*contact.trackTriangle, 0);
    const Vec3d normal = Cross(TrackCollisionMesh.GetCorner(*contact.trackTriangle, 2) - foot,
                               TrackCollisionMesh.GetCorner(*contact.trackTriangle, 1) - foot);
    const pTavik::t_pmContact& constraint = contact.constraint;
    wallMarks.Add(*contact.first->vehicle->slot, Vec3(constraint.secondPoint), Vec3(normal.Normalized()),
                  float(std::fabs(Dot(constraint.GetImpulse(), constraint.normal))));
}

}  // namespace

void CollisionImpulsePass() {
    ForActive([](CollisionObject& entry) {
        if (entry.loose)
            entry.loose->ApplyForces();
        else
            entry.vehicle->PrepareForImpulses();
    });
    for (ContactPass::Contact& contact : pass.contacts) contact.constraint.Update();
    constexpr int iterations = 20;
    for (int i = 0; i < iterations; ++i)
        for (ContactPass::Contact& contact : pass.contacts) contact.constraint.SolveImpulse();

    const auto forVehicles = [](auto function) {
        for (int i = 0; i < dynMan->GetActiveCount(); ++i) function(*dynMan->GetSlot(i)->vehicle);
    };
    forVehicles([](Vehicle& vehicle) { vehicle.collision->damagePending = false; });
    for (const ContactPass::Contact& contact : pass.contacts) {
        const Vec3d impulse = contact.constraint.GetImpulse();
        HandOverImpulse(contact.first, contact.constraint.firstPoint, impulse);
        HandOverImpulse(contact.second, contact.constraint.secondPoint, -impulse);
        ReportContact(contact.first, contact.second, contact.constraint.normal);
        ReportContact(contact.second, contact.first, contact.constraint.normal);
        AddImpactSound(contact.first, contact.second, contact);
        AddImpactSound(contact.second, contact.first, contact);
        AddWallMark(contact);
    }
    impactSounds.Post(game->GetSimTime());
    wallMarks.Post(float(game->GetSimTime()));
    forVehicles([](Vehicle& vehicle) {
        if (vehicle.collision->damagePending) vehicle.ApplyCollisionDamage();
    });
    ForActive([](CollisionObject& entry) {
        if (entry.vehicle) entry.vehicle->ApplyCollisionResult();
    });
    ForgetContacts();
}

void ForgetContacts() { pass.contacts.clear(); }
