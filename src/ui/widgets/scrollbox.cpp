#include "ui/widgets/scrollbox.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int backPair = 0, forwardPair = 2, areaPair = 4, trackPair = 6;

}  // namespace

void Options_ScrollBox::Initialize() {
    backArrow = GetZone(*this, backPair), forwardArrow = GetZone(*this, forwardPair);
    area = GetOffsetRect(areaPair).value_or(GetRect());
    track = GetZone(*this, trackPair);
    currentIndex = 0;
    SetState(scrollState);
    currentHighlight = GetStateSurface(*this, currentHighlightFrame);
    hoverHighlight = GetStateSurface(*this, hoverHighlightFrame);
    thumbSurface = GetStateSurface(*this, thumbFrame);
    ParseLayoutCaption();
    toolTip = {};
}

void Options_ScrollBox::ParseLayoutCaption() {
    std::string_view words = caption2;
    for (int* gap : {&rowGap, &columnGap})
        if (const std::string_view word = TakeWord(words); !word.empty()) *gap = LeadingInt(word);
    alignment = ParseAlignment(TakeWord(words), alignment);
}

void Options_ScrollBox::ClearItems() {
    items.clear();
    hoveredIndex = -1, hovering = false;
}

// --- the layout -----------------------------------------------------------------------------------

void Options_ScrollBox::LayoutItems() {
    const int count = GetItemCount();
    int64_t summedWidth = 0;
    largestWidth = largestHeight = 0;
    for (const auto& item : items) {
        summedWidth += item->GetWidth();
        largestWidth = std::max(largestWidth, item->GetWidth());
        largestHeight = std::max(largestHeight, item->GetHeight());
    }
    const int columnsThatFit = CountSteps(area.Width(), GetColumnPitch());
    int width = area.Width();
    if (vertical) {
        columns = summedWidth < width ? count : std::max(columnsThatFit, 1);
        rows = count > 0 ? (count + columns - 1) / columns : 0;
        maxScrollOffset = (rows - CountSteps(area.Height(), GetRowPitch())) * GetRowPitch();
    } else {
        rows = 1, columns = count;
        // Make room for whole items only.
        if (columnsThatFit > 0) width = columnsThatFit * GetColumnPitch() - columnGap;
        maxScrollOffset = largestWidth > 0 ? count * GetColumnPitch() - columnGap - width : 0;
    }
    maxScrollOffset = std::max(maxScrollOffset, 0);
    if (columns * GetColumnPitch() > width || rows * GetRowPitch() > area.Height()) {
        scrollState = idle;
        SetState(idle);
    }
    ScrollTo(scrollOffset);
}

bool Options_ScrollBox::IsWhollyInside(const Options_BaseMenuItem& item) const {
    return vertical ? item.y >= area.top && item.y + item.GetHeight() <= area.bottom
                    : item.x >= area.left && item.x + item.GetWidth() <= area.right;
}

void Options_ScrollBox::PositionItems() {
    const int pitch = GetColumnPitch();
    const int slack = area.Width() - pitch * std::min(CountSteps(area.Width(), pitch), GetItemCount());
    const int indent = alignment == Justify::centre ? slack / 2 : alignment == Justify::right ? slack : 0;
    for (int index = 0; index < std::min(rows * columns, GetItemCount()); ++index) {
        Options_BaseMenuItem& item = *items[size_t(index)];
        item.x = area.left + indent + pitch * (index % columns) - (vertical ? 0 : scrollOffset);
        item.y = area.top + GetRowPitch() * (index / columns) - (vertical ? scrollOffset : 0);
        item.SetShown(!snap || IsWhollyInside(item));
    }
}

// --- scrolling ------------------------------------------------------------------------------------

void Options_ScrollBox::ScrollTo(int offset) {
    scrollOffset = std::max(std::min(offset, maxScrollOffset), 0);
    PositionItems();
}

int Options_ScrollBox::GetStepLength(int step) const {
    return snap ? GetPitch() * scrollStep : step < 0 ? scrollStep : step;
}

bool Options_ScrollBox::ScrollBack(int step) {
    if (scrollOffset < 1) return false;
    ScrollTo(scrollOffset - GetStepLength(step));
    return true;
}

bool Options_ScrollBox::ScrollForward(int step) {
    if (scrollOffset >= maxScrollOffset) return false;
    ScrollTo(scrollOffset + GetStepLength(step));
    return true;
}

void Options_ScrollBox::OnWheelUp() { ScrollBack(wheelStep); }
void Options_ScrollBox::OnWheelDown() { ScrollForward(wheelStep); }

// --- the mouse ------------------------------------------------------------------------------------

void Options_ScrollBox::TrackPointer() {
    const MenuPoint at = GetPointer();
    hovering = false;
    toolTip.lines[0].clear();
    if (!IsInside(at, area)) return;
    const auto found = std::ranges::find_if(
        items, [&](const auto& item) { return item->shown && item->Contains(at.x, at.y); });
    if (found == items.end()) return;
    hovering = true;
    toolTip.lines[0] = (*found)->GetText();
    if (const int index = int(found - items.begin()); index != hoveredIndex) {
        OnHoverItemChanged(index);
        hoveredIndex = index;
    }
}

void Options_ScrollBox::SelectHoveredItem() {
    if (hovering) SetCurrentItem(hoveredIndex);
}

int Options_ScrollBox::OnMousePress() {
    if (disabled) return refused;
    const MenuPoint at = GetPointer();
    pressed = true;
    repeatClock = 0;
    if (IsInside(at, track)) PressTrack();
    if (scrollState != nothingToScroll) {
        if (IsInside(at, backArrow))
            scrollState = scrollingBack, ScrollBack();
        else if (IsInside(at, forwardArrow))
            scrollState = scrollingForward, ScrollForward();
    }
    TrackPointer();  // the pointer may have arrived in this very frame
    if (IsInside(at, area)) SelectHoveredItem();
    SetState(scrollState);
    return OnPress();
}

int Options_ScrollBox::OnMouseRelease() {
    pressed = false;
    trackMode = TrackMode::none;
    if (scrollState != nothingToScroll) scrollState = idle, SetState(idle);
    return handled;
}

void Options_ScrollBox::OnLostFocus() { hovering = false; }

void Options_ScrollBox::Update() {
    constexpr float repeatInterval = 0.5f;  // s
    if (IsBuilderActive(*this))
        for (const auto& item : items) item->SetShown(true);
    repeatClock += GetFrameTime();
    TrackPointer();
    if (pressed && scrollState != nothingToScroll) {
        const bool mayStep = !snap || repeatClock > repeatInterval;
        if (scrollState == scrollingBack && mayStep) ScrollBack();
        if (scrollState == scrollingForward && mayStep) ScrollForward();
        if (scrollState == idle && trackMode != TrackMode::none) FollowTrack(mayStep);
    }
    AfterUpdate();
}

// --- drawing --------------------------------------------------------------------------------------

void Options_ScrollBox::Draw() {
    if (const auto* item = GetCurrentItem(); item && item->shown)
        DrawHighlight(currentHighlight, item->x, item->y);
    if (const auto* item = GetItemAtPointer(); item && item->shown)
        DrawHighlight(hoverHighlight, item->x, item->y);
    DrawItems();
    DrawThumb();
}

void Options_ScrollBox::DrawHighlight(OptionsSurface* surface, int x, int y) {
    if (drawHighlights && currentHighlight) DrawSprite(surface, x, y);
}

void Options_ScrollBox::DrawItems() {
    for (const auto& item : items) {
        item->clip = area;
        if (item->shown) item->Draw();
    }
}

// --- the scroll bar; places on the track are counted from its start -------------------------------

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
    if (fromThumb <= -1)  // -1, because the thumb is drawn at whole units
        trackMode = TrackMode::pagingBack;
    else if (fromThumb > GetThumbLength())
        trackMode = TrackMode::pagingForward;
    else
        thumbGrab = fromThumb;
    FollowTrack(true);
}

// Scrolls while the track or the thumb is held. Paging stops when the thumb has reached the pointer.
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
