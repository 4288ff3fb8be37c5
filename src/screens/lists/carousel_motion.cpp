// How a carousel moves.
#include <algorithm>
#include <cmath>

#include "screens/lists/carousel.h"
#include "screens/lists/dynamicpictures.h"
#include "screens/menustate.h"
#include "ui/optionsscreens.h"

namespace {
constexpr float mostOwedTime = 0.5f;    // s
constexpr float glideStep = 1 / 60.0f;  // s that a substep takes while the strip glides by itself
}  // namespace

// The number of the current item when it is at rest under the pointer, else -1.
int Options_MouselessScrollBox::GetCentreAtPointer() const {
    const Options_BaseMenuItem* const centre = GetCurrentItem();
    const int x = GetPointer().x;
    const bool rests = substep == 0 || substep == steps;
    return centre && rests && x >= centre->x && x <= centre->x + centre->width ? currentIndex : -1;
}

int Options_MouselessScrollBox::OnMousePress() {
    pressed = true;
    pressedItem = -1;
    pressedCentre = GetCentreAtPointer();
    const int x = GetPointer().x;
    for (int i = 0; !speedMode && i < GetItemCount(); ++i) {
        const Options_BaseMenuItem& item = *GetItem(i);
        if (item.width <= 0 || x < item.x || x > item.x + item.width) continue;
        pressedItem = i, dragOffset = item.x - x;
        if (i == currentIndex) break;  // the current item lies on top of its neighbours
    }
    return handled;
}

int Options_MouselessScrollBox::OnMouseRelease() {
    pressed = false;
    pressedItem = -1;
    const int centre = GetCentreAtPointer();
    if (centre >= 0 && centre == std::exchange(pressedCentre, -1)) RunActions(entryActions);
    return handled;
}

float Options_MouselessScrollBox::PointerSpeed() const {
    const MenuPoint at = GetPointer();
    const int middle = (left + right) / 2;
    if (!pressed || !IsInside(at, GetRect()) || at.x == middle) return 0;
    const auto ratio = [](int part, int whole) {
        return float(std::max(part, 1)) / float(std::max(whole, 1));
    };
    return at.x < middle ? ratio(at.x - left, middle - left) - 1 : 1 - ratio(right - at.x, right - middle);
}

void Options_MouselessScrollBox::AfterUpdate() {
    const float speed = speedMode ? PointerSpeed() : 0;
    const float haste = std::pow(1 + std::min(std::abs(speed), 1.0f), 3.0f);
    const bool moving = speed < -deadZone  ? ScrollBackward(GetFrameTime() * haste)
                        : speed > deadZone ? ScrollOnward(GetFrameTime() * haste)
                        : pressedItem >= 0 ? Drag()
                                           : Glide();
    if (dynamicLoading) LoadNearPictures();
    FollowCentre(haste);
    menuState.CarouselScrolling = moving;
    if (moving)
        PositionItems();
    else if (substep == 0 || substep == steps)
        direction = 0;
}

// True when the strip moves, as for `ScrollOnward`, `Drag` and `Glide`.
bool Options_MouselessScrollBox::ScrollBackward(float time) {
    const bool moving = firstVisible > GetLowestFirst() || substep > 0;
    direction = -1;
    for (backwardTime = std::min(backwardTime + time, mostOwedTime); backwardTime > 0; backwardTime -= step) {
        if (substep > 0)
            --substep;
        else if (firstVisible > GetLowestFirst())
            --firstVisible, substep = steps;
    }
    return moving;
}

bool Options_MouselessScrollBox::ScrollOnward(float time) {
    const auto hasMore = [&] { return firstVisible + GetVisibleCount() / 2 < GetItemCount(); };
    const bool moving = hasMore();
    for (forwardTime = std::min(forwardTime + time, mostOwedTime); forwardTime > 0; forwardTime -= step) {
        if (!hasMore()) continue;
        direction = 1;
        if (substep < steps)
            ++substep;
        else
            ++firstVisible, substep = 0;
    }
    return moving;
}

bool Options_MouselessScrollBox::Drag() {
    const int x = std::max(GetPointer().x + dragOffset, left);
    if (!Holds({x, GetPointer().y})) return false;
    float start = float(left);
    for (int i = 1; i < GetVisibleCount(); ++i) {
        const float width = float(slots[size_t(i)].leftSize * GetUnitWidth()) / 100;
        if (width <= 0 || float(x) > start + width) {
            start += width;
            continue;
        }
        firstVisible = pressedItem - i;
        substep = int((1 - (float(x) - start) / width) * steps);
        const int highestFirst = GetItemCount() - GetVisibleCount() / 2 - 1;
        if (firstVisible > highestFirst) firstVisible = highestFirst, substep = steps;
        if (firstVisible < GetLowestFirst()) firstVisible = GetLowestFirst(), substep = 0;
        return true;
    }
    return false;
}

// Lets the strip go on to the next item in the direction of its last movement.
bool Options_MouselessScrollBox::Glide() {
    const bool glides = speedMode || tabStyle == scrollingScaling;
    if (!glides || direction == 0 || substep <= 0 || substep >= steps) return false;
    if (currentIndex != 0 && currentIndex < GetVisibleCount() / 2 + firstVisible - 1) return false;
    for (glideTime += GetFrameTime(); glideTime >= glideStep && substep > 0 && substep < steps;
         glideTime -= glideStep)
        substep += direction;
    backwardTime = step;
    return true;
}

void Options_MouselessScrollBox::LoadNearPictures() {
    for (int i = 0; i < GetItemCount(); ++i) {
        Item* item = GetItem<Item>(i);
        if (item && item->width > 0 && item->height > 0 && IsNearView(*item, area))
            item->LoadSurfaces(fallbackPicture);
        else if (item)
            item->UnloadSurfaces();
    }
}

void Options_MouselessScrollBox::FollowCentre(float haste) {
    constexpr float plainHaste = 6;  // the haste at which the click sounds at its own pitch
    if (items.empty()) return;
    const int centre = GetVisibleCount() / 2 + firstVisible - (substep > steps / 2 ? 0 : 1);
    const int index = std::clamp(centre, 0, GetItemCount() - 1);
    if (index == currentIndex) return;
    screens->PlayOptionsSound(screens->FindSound("click.wav"), haste / plainHaste);
    SetCurrentItem(index);
}
