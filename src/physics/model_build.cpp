// Prepares a model whose bodies and records are known: links, order of the rows, solver.
#include "physics/model.h"
#include "physics/sparsesolver.h"

void pmModel::OrderConstraints() {
    // Rows that share a body should lie close together: that keeps the general solver's factor small. Records
    // are moved by single places as long as it helps.
    struct Item {
        pmModelRecord* record;
        int rows;
    };
    std::vector<Item> items;
    ForEachRecord([&](pmModelRecord& record, int count) { items.push_back({&record, count}); });
    const int count = int(items.size());

    // Only pairs of records that share a body, on whichever side, count in the cost.
    std::vector<std::pair<int, int>> coupled;
    for (int a = 0; a < count; ++a)
        for (int b = a + 1; b < count; ++b) {
            const pmModelRecord &x = *items[size_t(a)].record, &y = *items[size_t(b)].record;
            if (x.positiveBody == y.positiveBody || x.positiveBody == y.negativeBody ||
                x.negativeBody == y.positiveBody || x.negativeBody == y.negativeBody)
                coupled.emplace_back(a, b);
        }

    std::vector<int> order(items.size());  // the item at each place
    for (int i = 0; i < count; ++i) order[size_t(i)] = i;
    // Numbers the rows while it measures an order. Joint, hinge, bar start at rows 0, 3 and 5; if
    // only joint and bar share a body, the sum is 25. With the bar before the hinge it starts at
    // 3, and the sum is 9.
    const auto cost = [&] {
        rowCount = 0;
        for (int item : order) {
            items[size_t(item)].record->firstRow = rowCount;
            rowCount += items[size_t(item)].rows;
        }
        int64_t sum = 0;
        for (const auto& [a, b] : coupled) {
            const int64_t distance = items[size_t(a)].record->firstRow - items[size_t(b)].record->firstRow;
            sum += distance * distance;
        }
        return sum;
    };

    int64_t best = cost();
    for (bool improved = true; improved;) {
        improved = false;
        for (int item = 0; item < count; ++item)
            for (int direction : {-1, 1})
                while (true) {
                    const auto place = std::find(order.begin(), order.end(), item);
                    const int target = int(place - order.begin()) + direction;
                    if (target < 0 || target >= count) break;
                    std::swap(*place, order[size_t(target)]);
                    const int64_t now = cost();
                    // An equal sum is undone too. So each swap that stays lowers a whole number
                    // that cannot go below 0, and the search ends.
                    if (now >= best) {
                        std::swap(*place, order[size_t(target)]);
                        break;
                    }
                    best = now;
                    improved = true;
                }
    }
    // The last trial may have been a rejected one, whose numbering would otherwise stay in the
    // records.
    cost();  // numbers the rows in the final order
}

// Marks where entries can stand, not their values, in both triangles. `ownRows` must already point
// into `storage`.
void pmModel::MarkPattern() {
    std::fill(storage.begin(), storage.end(), 0.0);
    for (const pmModelBody& body : bodies)
        body.ForEachCoupledPair([this](int a, int b) { ownRows[size_t(a)][b] = ownRows[size_t(b)][a] = 1; });
}

// Adds a link to both bodies of each record. The records get their pointers only when all links are there,
// since the lists move while they grow.
template <class Record, class Link>
void pmModel::AddLinks(std::vector<Record>& records, std::vector<Link> pmModelBody::*links) {
    // Old links go first, so that Build can run again without doubling them.
    for (pmModelBody& body : bodies) (body.*links).clear();
    std::vector<std::pair<size_t, size_t>> places;
    for (Record& record : records) {
        const auto add = [&](pmModelBody& body, bool positive) {
            Link& link = (body.*links).emplace_back();
            // Both links of a record carry the same first row, copied here, so the rows must be
            // numbered before.
            link.firstRow = record.firstRow;
            link.positive = positive;
            return (body.*links).size() - 1;
        };
        const size_t positivePlace = add(*record.positiveBody, true);
        places.emplace_back(positivePlace, add(*record.negativeBody, false));
    }
    for (size_t i = 0; i < records.size(); ++i) {
        records[i].positiveLink = &(records[i].positiveBody->*links)[places[i].first];
        records[i].negativeLink = &(records[i].negativeBody->*links)[places[i].second];
    }
}

void pmModel::ResetLinks() {
    const auto local = [](const pmModelBody& body, const Vec3d& point) {
        // The transpose of a rotation is its inverse, so this brings a world point into the body's
        // own frame.
        return body.orientation.TransposeTimes(point - body.position);
    };
    for (pmModelJoint& joint : joints) {
        joint.positiveLink->localOffset = local(*joint.positiveBody, joint.point);
        joint.negativeLink->localOffset = local(*joint.negativeBody, joint.point);
    }
    for (pmModelHinge& hinge : hinges)
        for (const auto& [body, link] : {std::pair(hinge.positiveBody, hinge.positiveLink),
                                         std::pair(hinge.negativeBody, hinge.negativeLink)}) {
            // Both links take the same world axis, each in its own body's frame, so the two agree
            // at this moment. UpdateLinks then replaces the negative link's perpendiculars.
            const OrthonormalBasis basis = MakeOrthonormalBasis(body->orientation.TransposeTimes(hinge.axis));
            link->axis = basis.u, link->perpendicular1 = basis.p1, link->perpendicular2 = basis.p2;
        }
    for (pmModelBar& bar : bars) {
        bar.positiveLink->localOffset = local(*bar.positiveBody, bar.positiveEnd);
        bar.negativeLink->localOffset = local(*bar.negativeBody, bar.negativeEnd);
        // Reads the local offsets set just above.
        bar.ResetLength();
    }
    UpdateLinks();
}

// The steps build on each other: links copy the row numbers, ResetLinks needs the records' link
// pointers, and the pattern needs the row count. The lists of bodies and records must not grow
// afterwards, since pointers into them are kept.
void pmModel::Build(bool useFixedSolver) {
    OrderConstraints();

    AddLinks(joints, &pmModelBody::jointLinks);
    AddLinks(hinges, &pmModelBody::hingeLinks);
    AddLinks(bars, &pmModelBody::barLinks);
    for (pmModelHinge& hinge : hinges) hinge.positiveLink->hinge = hinge.negativeLink->hinge = &hinge;
    ResetLinks();
    for (pmModelBody& body : bodies) body.PrepareRows();

    storage.assign(size_t(rowCount) * size_t(rowCount), 0.0);
    ownRows.clear();
    // Row pointers are taken once `storage` has its size, as resizing could move it. With 6 rows,
    // row 2 starts at element 12.
    for (int i = 0; i < rowCount; ++i) ownRows.push_back(storage.data() + size_t(i) * size_t(rowCount));
    MarkPattern();
    fixedSolver = nullptr;
    // The first solver whose pattern matches is taken and ends the loop.
    for (int type = 0; useFixedSolver && type < 3 && !fixedSolver; ++type)
        if (pmModelSolver* solver = GetModelSolver(type); solver->MatchesPattern(ownRows.data(), rowCount))
            fixedSolver = solver;
    if (fixedSolver) {
        // The fixed solver brings its own rows, so the model's matrix is given up once the
        // matching is done.
        storage.clear(), storage.shrink_to_fit();
        ownRows.clear();
        rows = fixedSolver->GetRows();
        vector = fixedSolver->GetVector();
    } else {
        generalSolver.Analyse(ownRows.data(), rowCount);
        ownVector.assign(size_t(rowCount), 0.0);
        rows = ownRows.data();
        vector = ownVector.data();
    }
}
