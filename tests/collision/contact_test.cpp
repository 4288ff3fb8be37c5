/*
 * Checks which contacts two meshes report and that the quick swept test in front of them loses
 * none. The first tests place simple boxes where depth, normal and points can be worked out by
 * hand. The last moves boxes at random and compares SweptBox::MayTouch with the contacts really
 * found at the end of each move. Placing a mesh by hand needs its world vertices updated and then
 * its bounds refitted before contacts are collected.
 */
#include "collision/mesh/contact.h"

#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "collision/mesh/sweptbox.h"
#include "terrain.h"

namespace {

// The order of the meshes matters to the result: the normal points from the first towards the
// second, and each point is given in the frame of its own mesh.
std::vector<CollisionContact> Collect(const CollisionMesh& first, const CollisionMesh& second) {
    std::vector<CollisionContact> contacts;
    CollisionMesh::CollectContacts(first, second, contacts);
    return contacts;
}

TEST(Contacts, ABoxOnTheGroundTouchesWithItsUnderside) {
    TriangleMeshBuilder ground, shape;
    AddTerrain(ground, 10, 2, [](double, double) { return 0.0; });
    AddBox(shape, {1, 1, 1});
    CollisionMesh track, box;
    MakeGround(track, ground);
    MakeMoving(box, shape);
    // The box reaches 0.5 below its centre, so y = 0.49 is 0.01 deep, while 0.501 leaves a gap of
    // 1 mm.
    const struct {
        double y;
        size_t corners;                             // of the box that touch the ground
    } cases[] = {{0.49, 4}, {0.501, 0}, {0.3, 0}};  // the last one has sunk through the shell
    for (const auto& c : cases) {
        // A turn about y keeps the underside level, but its edges cross those of the ground at a
        // slant and do not lie along them.
        Place(box, {0.3, c.y, 0.4}, {0, 0.2, 0});
        const auto contacts = Collect(track, box);
        size_t corners = 0;
        for (const CollisionContact& contact : contacts) {
            // The box's edges and its face touch those of the ground as well.
            const bool isCorner = contact.second.kind == ContactFeature::vertex;
            corners += isCorner;
            EXPECT_NEAR(contact.depth, 0.5 - c.y, 1e-12);
            EXPECT_NEAR(contact.normal.y, 1, 1e-12);
            EXPECT_NEAR(contact.firstPoint.y, 0, 1e-12);
            EXPECT_NEAR(contact.secondPoint.y, -0.5, 1e-12);  // in the box's own frame
        }
        EXPECT_EQ(corners, c.corners) << c.y;
        // Swapping the meshes must find the same contacts with the normal reversed.
        const auto swapped = Collect(box, track);
        EXPECT_EQ(swapped.size(), contacts.size());
        for (const CollisionContact& contact : swapped) {
            EXPECT_EQ(contact.first.mesh, &box);
            EXPECT_NEAR(contact.normal.y, -1, 1e-12);
        }
    }
    // A place that is no number yields no contacts, and neither does a mesh without triangles.
    Place(box, {std::nan(""), 0.49, 0});
    EXPECT_TRUE(Collect(track, box).empty());
    EXPECT_TRUE(Collect(track, CollisionMesh()).empty());
}

TEST(Contacts, CrossedEdgesTouchOnce) {
    TriangleMeshBuilder shape;
    AddBox(shape, {1, 1, 1});
    CollisionMesh lower, upper;
    MakeMoving(lower, shape);
    upper = lower;
    // Half the diagonal of a unit square, about 0.707: so far an edge lies from the centre once
    // the box is turned by 45 degrees. The upper box's lowest edge is then at reach - 0.01, which
    // is 0.01 below the lower box's top edge.
    const double quarter = std::numbers::pi / 4, reach = std::sqrt(0.5);
    Place(lower, {0, 0, 0}, {quarter, 0, 0});                     // an edge along x at the top
    Place(upper, {0.1, 2 * reach - 0.01, 0.1}, {0, 0, quarter});  // an edge along z at the bottom
    const auto contacts = Collect(lower, upper);
    // Each of the two edges belongs to two triangles, yet their crossing is reported only once.
    ASSERT_EQ(contacts.size(), 1u);
    EXPECT_EQ(contacts[0].first.kind, ContactFeature::edge);
    EXPECT_NEAR(contacts[0].depth, 0.01, 1e-9);
    EXPECT_NEAR(contacts[0].normal.y, 1, 1e-9);
    // Turns the point from the lower box's frame into the world, where the edges cross at x = 0.1,
    // z = 0.
    const Vec3d place = lower.orientation * contacts[0].firstPoint + lower.position;
    EXPECT_NEAR(place.x, 0.1, 1e-3);
    EXPECT_NEAR(place.y, reach, 1e-9);
    EXPECT_NEAR(place.z, 0, 1e-3);
}

// Boxes tumble over hills and past each other, all at a car's speed.
TEST(SweptBox, HidesNoContact) {
    TriangleMeshBuilder ground, shape;
    AddTerrain(ground, 20, 2, Hills);
    AddBox(shape, {2, 1, 4});
    CollisionMesh track, meshes[2];
    MakeGround(track, ground);
    MakeMoving(meshes[0], shape);
    meshes[1] = meshes[0];
    SweptBox ways[2];
    // The root node's box encloses the whole mesh. It is read before the first Place, as later it
    // would enclose the mesh where it was last put.
    for (SweptBox& way : ways) way.SetLocalBounds(meshes[0].nodes[0].box);

    std::mt19937 generator(1);
    const auto random = [&](double x, double y, double z) {
        std::uniform_real_distribution<double> share(-1, 1);
        return Vec3d{x * share(generator), y * share(generator), z * share(generator)};
    };
    const auto move = [&](SweptBox& way, CollisionMesh& mesh) {
        const Vec3d angles = random(0.1, 3, 0.1);
        way.before.position = random(4, 0.3, 4);
        // The centre starts 0.6 to 1.2 above the hill, and the box is 1 high, so some moves end in
        // the ground and others clear of it.
        way.before.position.y += Hills(way.before.position.x, way.before.position.z) + 0.9;
        way.before.orientation.SetEuler(angles);
        way.after.position = way.before.position + Vec3d(0, 0, 1) + random(0.3, 0.3, 0.3);
        way.after.orientation.SetEuler(angles + random(0.05, 0.05, 0.05));
        // The mesh is placed at the start of the way and then moved to its end, where the contacts
        // are sought. The bounds are refitted after the vertices they enclose.
        Place(mesh, way.before.position, angles);
        mesh.position = way.after.position, mesh.orientation = way.after.orientation;
        mesh.UpdateWorldVertices();
        mesh.RefitBounds();
    };
    struct Tally {
        int touching = 0, hidden = 0, spared = 0;
        void Add(bool mayTouch, bool touches) {
            // A hidden contact is one that exists although MayTouch ruled it out. Spared pairs are
            // all those ruled out, touching or not.
            touching += touches, hidden += touches && !mayTouch, spared += !mayTouch;
        }
    } withTrack, withBox;
    constexpr int tries = 3000;
    for (int i = 0; i < tries; ++i) {
        move(ways[0], meshes[0]), move(ways[1], meshes[1]);
        withTrack.Add(ways[0].MayTouch(track), !Collect(meshes[0], track).empty());
        withBox.Add(ways[0].MayTouch(ways[1]), !Collect(meshes[0], meshes[1]).empty());
    }
    // Hiding nothing would be easy for a test that lets every pair through, or if nothing ever
    // touched. The other two counts make sure that both kinds of pairs occurred often.
    for (const Tally& tally : {withTrack, withBox}) {
        EXPECT_EQ(tally.hidden, 0);
        EXPECT_GT(tally.touching, 50);
        EXPECT_GT(tally.spared, 50);
    }
}

}  // namespace
