#include "ai/path/linkcheck.h"

#include <algorithm>

#include "ai/path/aidatabase.h"
#include "foundation/tracelog.h"

namespace {

struct Link {
    const char* name;
    Waypoint* Waypoint::*pointer;
    int32_t Waypoint::*index;
};
constexpr Link backward{"previous", &Waypoint::prev, &Waypoint::prevIndex};
constexpr Link forward{"next", &Waypoint::next, &Waypoint::nextIndex};
constexpr Link sideways{"branch", &Waypoint::branch, &Waypoint::branchIndex};

struct LinkCheck {
    AIDatabase& path;
    std::string fileName;
    std::span<const int> lines;
    bool mainPathCut = false;
    std::vector<bool> onLap{};

    void Cut(Waypoint& waypoint, const Link& link, const char* fault) {
        TRACE(1, "The %s link of waypoint %d %s and is cut (%s, line %d)", link.name, waypoint.index, fault,
              fileName.c_str(), lines[size_t(waypoint.index)]);
        waypoint.*link.pointer = nullptr;
        waypoint.*link.index = -1;
        mainPathCut |= waypoint.branchId == Waypoint::mainPath && &link != &sideways;
    }

    void CutLooseEnds(const Link& link) {
        for (Waypoint& waypoint : path.InUse()) {
            const Waypoint* const target = path.GetWaypoint(waypoint.*link.index);
            if (waypoint.*link.index != -1 && !(target && target->inUse))
                Cut(waypoint, link, "leads nowhere");
        }
    }

    // Whether a circle of links is the lap: that has a length, and most of the main path lies on it.
    bool IsLap(const Waypoint& start, const Link& link) const {
        constexpr float shortestLap = 10;  // m
        const auto isMain = [](const Waypoint& waypoint) { return waypoint.branchId == Waypoint::mainPath; };
        float length = 0;
        ptrdiff_t onCircle = 0;
        const Waypoint* at = &start;
        do {
            onCircle += isMain(*at);
            length += ((at->*link.pointer)->position - at->position).Length();
            at = at->*link.pointer;
        } while (at != &start);
        return length >= shortestLap && 2 * onCircle > std::ranges::count_if(path.waypoints, isMain);
    }

    // Whether a waypoint's link to itself only marks the end of a chain. Spurs end like that, and, backwards,
    // a path that the editor has cut off at its start.
    bool IsCap(const Waypoint& end, const Link& link) const {
        return &link == &forward ? end.branchId >= path.gridStart : !onLap[size_t(end.index)];
    }

    void MarkLap(const Waypoint* lap) {
        onLap.assign(path.waypoints.size(), false);
        for (const Waypoint* at = lap; at && !onLap[size_t(at->index)]; at = at->next)
            onLap[size_t(at->index)] = true;
    }

    // Cuts the links that close any circle but the lap. Gives a waypoint of the lap, or none.
    const Waypoint* CutCircles(const Link& link) {
        const Waypoint* lap = nullptr;
        std::vector<int32_t> reachedFrom(path.waypoints.size(), -1);
        for (Waypoint& start : path.InUse()) {
            Waypoint *last = nullptr, *at = &start;
            for (; at && reachedFrom[size_t(at->index)] < 0; last = at, at = at->*link.pointer)
                reachedFrom[size_t(at->index)] = start.index;
            if (!at || !last || reachedFrom[size_t(at->index)] != start.index) continue;
            if (at == last && IsCap(*at, link)) continue;
            if (IsLap(*at, link))
                lap = at;
            else
                Cut(*last, link, "closes a circle");
        }
        return lap;
    }

    static bool IsLinkedBack(const Waypoint& lap) {
        const Waypoint* at = &lap;
        while (at->next->prev == at)
            if ((at = at->next) == &lap) return true;
        return false;
    }
};

}  // namespace

void CheckLinks(AIDatabase& path, std::string_view fileName, std::span<const int> lineOfWaypoint) {
    LinkCheck check{path, std::string(fileName), lineOfWaypoint};
    for (const Link* link : {&backward, &forward, &sideways}) check.CutLooseEnds(*link);
    path.RelinkWaypoints();
    const Waypoint* const lap = check.CutCircles(forward);
    check.MarkLap(lap);
    check.CutCircles(backward);
    // Only a cut that breaks the lap matters: a path beside the lap may lose links.
    const bool lapBroken = check.mainPathCut && !(lap && LinkCheck::IsLinkedBack(*lap));
    if (lineOfWaypoint.empty() || lapBroken) path.trackState &= ~TrackState::mainPathComplete;
}
