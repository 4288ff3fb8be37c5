// Prepares a model whose bodies and records are known: links, order of the rows, solver.
#include "physics/model.h"
#include "physics/modelsolver.h"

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

    std::vector<std::pair<int, int>> coupled;
    for (int a = 0; a < count; ++a)
        for (int b = a + 1; b < count; ++b) {
            const pmModelRecord &x = *items[size_t(a)].record, &y = *items[size_t(b)].record;
            if (x.positiveBody == y.positiveBody || x.positiveBody == y.negativeBody ||
                x.negativeBody == y.positiveBody || x.negativeBody == y.negativeBody)
                coupled.emplace_back(a, b);
        }

    std::vector<int> order(items.size());  // place to item
    for (int i = 0; i < count; ++i) order[size_t(i)] = i;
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
                    if (now >= best) {
                        std::swap(*place, order[size_t(target)]);
                        break;
                    }
                    best = now;
                    improved = true;
                }
    }
    cost();  // numbers the rows in the final order
}

void pmModel::MarkPattern() {
    std::fill(storage.begin(), storage.end(), 0.0);
    for (const pmModelBody& body : bodies)
        body.ForEachCoupledPair([this](int a, int b) { ownRows[size_t(a)][b] = ownRows[size_t(b)][a] = 1; });
}

void pmModel::Build(bool useFixedSolver) {
    OrderConstraints();

    // All links first: the records keep pointers to them.
    const auto addLinks = [](auto& records, auto links, auto make) {
        for (auto& record : records)
            for (bool positive : {true, false}) {
                pmModelBody& body = positive ? *record.positiveBody : *record.negativeBody;
                auto link = make(record, body, positive);
                link.firstRow = record.firstRow;
                link.positive = positive;
                (body.*links).push_back(link);
            }
        std::map<const pmModelBody*, size_t> used;
        for (auto& record : records) {
            record.positiveLink = &(record.positiveBody->*links)[used[record.positiveBody]++];
            record.negativeLink = &(record.negativeBody->*links)[used[record.negativeBody]++];
        }
    };
    const auto offset = [](const pmModelBody& body, const Vec3d& point) {
        return body.orientation.TransposeTimes(point - body.position);
    };
    for (pmModelBody& body : bodies) body.jointLinks.clear(), body.hingeLinks.clear(), body.barLinks.clear();
    addLinks(joints, &pmModelBody::jointLinks, [&](const pmModelJoint& joint, const pmModelBody& body, bool) {
        pmModelJointLink link;
        link.localOffset = offset(body, joint.point);
        return link;
    });
    addLinks(hinges, &pmModelBody::hingeLinks, [&](const pmModelHinge& hinge, const pmModelBody& body, bool) {
        const OrthonormalBasis basis = MakeOrthonormalBasis(body.orientation.TransposeTimes(hinge.axis));
        pmModelHingeLink link;
        link.axis = basis.u, link.perpendicular1 = basis.p1, link.perpendicular2 = basis.p2;
        link.hinge = &hinge;
        return link;
    });
    addLinks(bars, &pmModelBody::barLinks,
             [&](const pmModelBar& bar, const pmModelBody& body, bool positive) {
                 pmModelBarLink link;
                 link.localOffset = offset(body, positive ? bar.positiveEnd : bar.negativeEnd);
                 link.restLength = (bar.positiveEnd - bar.negativeEnd).Length();
                 return link;
             });
    UpdateLinks();
    for (pmModelBody& body : bodies) body.PrepareRows();

    storage.assign(size_t(rowCount) * size_t(rowCount), 0.0);
    ownRows.clear();
    for (int i = 0; i < rowCount; ++i) ownRows.push_back(storage.data() + size_t(i) * size_t(rowCount));
    MarkPattern();
    fixedSolver = nullptr;
    for (int type = 0; useFixedSolver && type < 3 && !fixedSolver; ++type)
        if (pmModelSolver* solver = GetModelSolver(type); solver->MatchesPattern(ownRows.data(), rowCount))
            fixedSolver = solver;
    if (fixedSolver) {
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
