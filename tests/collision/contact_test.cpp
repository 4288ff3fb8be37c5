#include "collision/mesh/contact.h"

#include <gtest/gtest.h>

#include <numbers>

#include "terrain.h"

namespace {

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
    const struct {
        double y;
        size_t corners;                             // that touch
    } cases[] = {{0.49, 4}, {0.501, 0}, {0.3, 0}};  // the last one has sunk through the shell
    for (const auto& c : cases) {
        Place(box, {0.3, c.y, 0.4}, {0, 0.2, 0});
        const auto contacts = Collect(track, box);
        size_t corners = 0;
        for (const CollisionContact& contact : contacts) {
            // Its edges and its face touch those of the ground as well.
            const bool isCorner = contact.second.kind == ContactFeature::vertex;
            corners += isCorner;
            EXPECT_NEAR(contact.depth, 0.5 - c.y, 1e-12);
            EXPECT_NEAR(contact.normal.y, 1, 1e-12);
            EXPECT_NEAR(contact.firstPoint.y, 0, 1e-12);
            EXPECT_NEAR(contact.secondPoint.y, -0.5, 1e-12);  // in the box's own frame
        }
        EXPECT_EQ(corners, c.corners) << c.y;
        const auto swapped = Collect(box, track);
        EXPECT_EQ(swapped.size(), contacts.size());
        for (const CollisionContact& contact : swapped) {
            EXPECT_EQ(contact.first.mesh, &box);
            EXPECT_NEAR(contact.normal.y, -1, 1e-12);
        }
    }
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
    const double quarter = std::numbers::pi / 4, reach = std::sqrt(0.5);
    Place(lower, {0, 0, 0}, {quarter, 0, 0});                     // an edge along x at the top
    Place(upper, {0.1, 2 * reach - 0.01, 0.1}, {0, 0, quarter});  // one along z at the bottom
    const auto contacts = Collect(lower, upper);
    ASSERT_EQ(contacts.size(), 1u);
    EXPECT_EQ(contacts[0].first.kind, ContactFeature::edge);
    EXPECT_NEAR(contacts[0].depth, 0.01, 1e-9);
    EXPECT_NEAR(contacts[0].normal.y, 1, 1e-9);
    const Vec3d place = lower.orientation * contacts[0].firstPoint + lower.position;
    EXPECT_NEAR(place.x, 0.1, 1e-3);
    EXPECT_NEAR(place.y, reach, 1e-9);
    EXPECT_NEAR(place.z, 0, 1e-3);
}

}  // namespace
