// Selected waypoints are deleted, joined and parted, or get a new one between them.
#include <algorithm>
#include <optional>

#include "ai/editor/editorcommands.h"
#include "ai/editor/selectionedits.h"
#include "ai/path/restructure.h"
#include "hud/editormessages.h"

namespace {

using Pair = std::pair<Waypoint*, Waypoint*>;

// The two selected waypoints, the one with the lower index first; none when not just two are selected.
std::optional<Pair> FindSelectedPair(AIDatabase& path, bool tell) {
    // The pointers lead into the waypoint array and must not be used after it has grown.
    std::vector<Waypoint*> found;
    for (Waypoint& waypoint : SelectedWaypoints(path)) found.push_back(&waypoint);
    if (found.size() == 2) return Pair(found[0], found[1]);
    if (tell) ShowEditorMessage(found.size() > 2 ? "more than two wp selected" : "less than two wp selected");
    return std::nullopt;
}

bool Succeed(const Pair& pair, std::string_view message) {
    // Both are unselected, so the next command starts afresh. Fail keeps the selection, which can
    // then be corrected.
    pair.first->selected = pair.second->selected = false;
    ShowEditorMessage(message);
    return true;
}

bool Fail(std::string_view message) {
    ShowEditorMessage(message);
    return false;
}

// A waypoint with neither prev nor next meets none of these three tests, so JoinSelected refuses
// it.
bool StartsPath(const Waypoint& w) { return !w.prev && w.next; }
bool EndsPath(const Waypoint& w) { return w.prev && !w.next; }
bool IsInsidePath(const Waypoint& w) { return w.prev && w.next; }
bool LeadsTo(const Waypoint& from, const Waypoint& to) { return from.next == &to || from.branch == &to; }

// `other` no longer links to the deleted waypoint, but past it.
void LinkPast(const Waypoint& deleted, Waypoint& other) {
    Waypoint* const after = deleted.IsChainEnd() ? nullptr : deleted.next;
    if (other.next == &deleted) other.SetNext(after);
    if (other.prev == &deleted) {
        Waypoint* const before = deleted.prev;
        const bool startsBranch = deleted.branch == &other;
        // A branch moves to the waypoint before its fork, which has room for just one. If there is
        // no such waypoint, or its branch is taken, the branch is left without a prev.
        if (startsBranch && (!before || before->branch)) {
            ShowEditorMessage("could not reassign branched prev, setting to NULL");
            other.SetPrev(nullptr);
        } else {
            other.SetPrev(before);
            if (startsBranch) before->SetBranch(&other);
        }
    }
    if (other.branch == &deleted) other.SetBranch(after);
}

// A slot for a new waypoint. The array may grow for it.
int32_t FindSpareSlot(AIDatabase& path) {
    constexpr size_t growth = 40;
    // When no slot is free, the index equals the old count, which after growing is the first new
    // slot.
    const auto index =
        int32_t(std::ranges::find(path.waypoints, false, &Waypoint::inUse) - path.waypoints.begin());
    if (index == path.WaypointCount()) GrowWaypoints(path, growth);
    return index;
}

}  // namespace

void DeleteSelected(AIDatabase& path) {
    for (Waypoint& deleted : path.waypoints) {
        if (!deleted.inUse || !deleted.selected) continue;
        deleted.inUse = deleted.selected = false;
        // Links are mended after each deletion, so neighbours may go together: in 1-2-3-4,
        // deleting 2 gives 1-3-4, and deleting 3 then gives 1-4.
        for (Waypoint& other : path.InUse()) LinkPast(deleted, other);
    }
}

bool InsertBetween(AIDatabase& path) {
    const std::optional<Pair> pair = FindSelectedPair(path, false);
    if (!pair) return false;
    const auto areLinked = [](const Waypoint& a, const Waypoint& b) { return LeadsTo(a, b) && b.prev == &a; };
    // Indices are kept instead of pointers, because FindSpareSlot may move the array. The
    // references are taken after that.
    int32_t first = pair->first->index, second = pair->second->index;
    if (!areLinked(*pair->first, *pair->second)) {
        if (!areLinked(*pair->second, *pair->first)) return false;
        std::swap(first, second);
    }

    const int32_t slot = FindSpareSlot(path);
    Waypoint &before = *path.GetWaypoint(first), &after = *path.GetWaypoint(second);
    Waypoint& added = TakeWaypoint(path, slot, after.branchId, (before.position + after.position) / 2);
    added.bitfields = after.bitfields;
    added.pitLane = after.pitLane;
    added.specialEvent = before.specialEvent;
    for (size_t k = 0; k < added.lines.size(); ++k)
        added.lines[k].lateral = (before.lines[k].lateral + after.lines[k].lateral) / 2;
    added.SetPrev(&before);
    added.SetNext(&after);
    // The new waypoint takes over the link that led to the second one, be it the next or the
    // branch.
    before.next == &after ? before.SetNext(&added) : before.SetBranch(&added);
    after.SetPrev(&added);
    before.selected = after.selected = false;
    return true;
}

bool DeleteLink(AIDatabase& path) {
    const std::optional<Pair> pair = FindSelectedPair(path, true);
    if (!pair) return false;
    auto [from, to] = *pair;
    // The pair is ordered by index, but a link may run the other way, as from the last waypoint of
    // a lap to its first.
    if (LeadsTo(*to, *from)) std::swap(from, to);
    if (!LeadsTo(*from, *to)) return Fail("I can't figure out what yer trying to do");
    const bool isBranch = from->branch == to;
    isBranch ? from->SetBranch(nullptr) : from->SetNext(nullptr);
    // Where two paths meet, the waypoint may have its prev on the other path, and that link must
    // stay.
    if (to->prev == from) to->SetPrev(nullptr);
    return Succeed(*pair, isBranch ? "branch deleted" : "joint deleted");
}

bool JoinSelected(AIDatabase& path, bool asBranch) {
    const std::optional<Pair> pair = FindSelectedPair(path, true);
    if (!pair) return false;
    auto [a, b] = *pair;
    if (asBranch) {
        // The waypoint inside a path has to be a. If both are inside, b is neither a start nor an
        // end, and the join fails.
        if (IsInsidePath(*b)) std::swap(a, b);
        if (!IsInsidePath(*a) || !(StartsPath(*b) || EndsPath(*b)))
            return Fail("can't figure out which way to branch");
        // An ending path is led into a, which keeps its own prev. A starting path becomes the
        // branch of a and is linked both ways, replacing any branch that a had.
        if (EndsPath(*b))
            b->SetNext(a);
        else
            a->SetBranch(b), b->SetPrev(a);
    } else {
        // The end must be a and the start b, whichever has the lower index. If they belong to the
        // same path, it becomes a closed lap.
        if (EndsPath(*b)) std::swap(a, b);
        if (!EndsPath(*a) || !StartsPath(*b)) return Fail("failed connect to main");
        a->SetNext(b);
        b->SetPrev(a);
    }
    return Succeed(*pair, "success");
}
