#include "collision/objects/searchgrid.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "loosetrack.h"

namespace {

using testing::ElementsAre;

TEST(SearchGrid, FindsEveryPairOnce) {
    LooseTrack track;
    SearchGrid& grid = *searchGrid;
    track.AddBox("LAND", {}, {80, 1, 80}, false).flags |= Instance::hasCollisionMesh;
    const auto findAll = [&](CollisionObject& entry) {
        std::vector<CollisionObject*> found;
        grid.FindNeighbours(entry, [&](CollisionObject& other) { found.push_back(&other); });
        return found;
    };
    for (const bool laidOut : {false, true}) {  // without the scene's size everything shares a cell
        if (laidOut) grid.Init();
        CollisionObject middle, big, edge, outside, far;
        middle.sphere = {{0, 0, 0}, 1};       // in four cells
        big.sphere = {{3, 0, 3}, 12};         // in many cells
        edge.sphere = {{40, 0, 5}, 3};        // reaches over the grid's edge
        outside.sphere = {{45, 0, 5}, 2.5f};  // lies beyond the edge
        far.sphere = {{0, 90, 0}, 1};         // high above the others
        middle.activeIndex = 0, big.activeIndex = 1, edge.activeIndex = 2;
        for (CollisionObject* entry : {&middle, &big, &edge}) grid.AddActive(*entry);
        for (CollisionObject* entry : {&outside, &far}) grid.AddResting(*entry);
        EXPECT_THAT(findAll(middle), ElementsAre(&big));
        EXPECT_THAT(findAll(big), ElementsAre()) << "the other has found it";
        EXPECT_THAT(findAll(edge), ElementsAre(&outside));
        grid.RemoveResting(outside);
        EXPECT_THAT(findAll(edge), ElementsAre());
        grid.Clear();
    }
}

}  // namespace
