// The scroll bar of a box: its handle, and the pointer on it. Places on the track count from its start.
#include <algorithm>
#include <cmath>

#include "ui/widgets/scrollbox.h"

int Options_ScrollBox::GetThumbLength() const {
    return !thumbSurface ? 0 : vertical ? thumbSurface->height : thumbSurface->width;
}

int Options_ScrollBox::GetThumbTravel() const {
    return (vertical ? track.Height() : track.Width()) - GetThumbLength();
}

double Options_ScrollBox::GetThumbPosition() const {
    return maxScrollOffset > 0 ? double(GetThumbTravel()) * scrollOffset / maxScrollOffset : 0;
}

int Options_ScrollBox::GetPointerOnTrack() const {
    return vertical ? GetPointer().y - track.top : GetPointer().x - track.left;
}

int Options_ScrollBox::GetOffsetAt(double thumbPosition) const {
    const double travel = GetThumbTravel();
    if (travel <= 0) return 0;
    return int(std::lround(std::clamp(thumbPosition, 0.0, travel) * maxScrollOffset / travel));
}

void Options_ScrollBox::PressTrack() {
    trackMode = TrackMode::dragging, thumbGrab = 0;
    if (!thumbSurface || maxScrollOffset <= 0) return;
    const double fromThumb = GetPointerOnTrack() - GetThumbPosition();
    if (fromThumb <= -1)  // it is drawn at whole units
        trackMode = TrackMode::pagingBack;
    else if (fromThumb > GetThumbLength())
        trackMode = TrackMode::pagingForward;
    else
        thumbGrab = fromThumb;
    FollowTrack(true);
}

// Paging stops when the thumb has reached the pointer.
void Options_ScrollBox::FollowTrack(bool mayStep) {
    const int at = GetPointerOnTrack(), step = mayStep ? GetStepLength(-1) : 0;
    int offset = GetOffsetAt(at - thumbGrab);
    if (trackMode == TrackMode::pagingBack) offset = std::max(scrollOffset - step, GetOffsetAt(at));
    if (trackMode == TrackMode::pagingForward)
        offset = std::min(scrollOffset + step, GetOffsetAt(at - GetThumbLength()));
    if (snap) offset = CountSteps(offset + GetPitch() / 2, GetPitch()) * GetPitch();
    ScrollTo(offset);
}

void Options_ScrollBox::DrawThumb() {
    if (scrollState == nothingToScroll || maxScrollOffset == 0 || GetThumbTravel() <= 0) return;
    const int along = int(GetThumbPosition());
    DrawSprite(thumbSurface, track.left + (vertical ? 0 : along), track.top + (vertical ? along : 0));
}
