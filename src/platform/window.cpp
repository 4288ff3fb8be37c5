#include "platform/window.h"

#include <SDL.h>

#include "platform/videostart.h"

namespace platform {

namespace {

SDL_Window* AsWindow(void* window) { return static_cast<SDL_Window*>(window); }

// The part of a monitor where the window's picture can be: below its title and beside the desktop's panels. A
// picture that had to shrink would blur. So the frame's thin sides, and a few lines of the picture at the
// bottom, may lie beyond the edge.
Rect GetRoomInFrame(SDL_Window* window, int32_t monitor) {
    constexpr int unnoticed = 8;  // lines
    SDL_Rect room{};
    int top = 0, bottom = 0;
    SDL_PumpEvents();  // a waiting event tells how high the title is
    SDL_GetDisplayUsableBounds(monitor, &room);
    SDL_GetWindowBordersSize(window, &top, nullptr, &bottom, nullptr);
    if (room.w <= 0 || room.h <= top + bottom) return GetMonitorRect(monitor);
    return {room.x, room.y + top, room.x + room.w, room.y + room.h - bottom + unnoticed};
}

}  // namespace

std::unique_ptr<Window> Window::Create(std::string_view title, const WindowPlacement& placement,
                                       bool visible) {
    if (!StartVideo()) return nullptr;
    const uint32_t flags = SDL_WINDOW_OPENGL | (visible ? SDL_WINDOW_SHOWN : SDL_WINDOW_HIDDEN);
    SDL_Window* handle = SDL_CreateWindow(std::string(title).c_str(), SDL_WINDOWPOS_CENTERED,
                                          SDL_WINDOWPOS_CENTERED, placement.width, placement.height, flags);
    if (!handle) return nullptr;
    std::unique_ptr<Window> window(new Window);
    window->window = handle;
    window->Place(placement);
    return window;
}

std::unique_ptr<Window> Window::CreateSplash(std::string_view picture) {
    if (!StartVideo()) return nullptr;
    SDL_Surface* surface = SDL_LoadBMP_RW(SDL_RWFromConstMem(picture.data(), int(picture.size())), 1);
    if (!surface) return nullptr;
    std::unique_ptr<Window> window(new Window);
    SDL_Window* handle = SDL_CreateWindow("", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, surface->w,
                                          surface->h, SDL_WINDOW_BORDERLESS | SDL_WINDOW_SKIP_TASKBAR);
    window->window = handle;
    const bool shown = handle &&
                       SDL_BlitSurface(surface, nullptr, SDL_GetWindowSurface(handle), nullptr) == 0 &&
                       SDL_UpdateWindowSurface(handle) == 0;
    SDL_FreeSurface(surface);
    return shown ? std::move(window) : nullptr;
}

Window::~Window() {
    if (window) SDL_DestroyWindow(AsWindow(window));
}

void Window::Place(const WindowPlacement& placement) {
    SDL_Window* handle = AsWindow(window);
    SDL_SetWindowFullscreen(handle, 0);
    std::vector<Rect> monitors;
    for (int32_t i = 0; i < SDL_GetNumVideoDisplays(); ++i) monitors.push_back(GetMonitorRect(i));
    Rect place = FindWindowPlace(placement, monitors);
    // On a window over several monitors a frame would push the picture beyond their edges.
    const Rect own = GetMonitorRect(placement.monitor);
    const bool framed = own.Width() == 0 || place.Width() <= own.Width();
    SDL_SetWindowBordered(handle, SDL_bool(framed));
    if (framed && placement.windowed && place != own) {
        for (size_t i = 0; i < monitors.size(); ++i) monitors[i] = GetRoomInFrame(handle, int32_t(i));
        place = FindWindowPlace(placement, monitors);
    }
    SDL_SetWindowSize(handle, place.Width(), place.Height());
    SDL_SetWindowPosition(handle, place.left, place.top);
    // The back buffer has its own size, so the monitor's mode can stay. A window as large as its monitor
    // covers it too: with a frame its last lines would lie below the edge, or behind a panel.
    if (!placement.windowed || place == own) SDL_SetWindowFullscreen(handle, SDL_WINDOW_FULLSCREEN_DESKTOP);
}

void Window::Show() {
    SDL_RestoreWindow(AsWindow(window));
    SDL_ShowWindow(AsWindow(window));
    SDL_RaiseWindow(AsWindow(window));
}
void Window::Hide() { SDL_HideWindow(AsWindow(window)); }

Rect Window::GetClientRect() const {
    int x = 0, y = 0, width = 0, height = 0;
    SDL_GetWindowPosition(AsWindow(window), &x, &y);
    SDL_GetWindowSize(AsWindow(window), &width, &height);
    return {x, y, x + width, y + height};
}

void Window::ConfineCursor(bool on) { SDL_SetWindowMouseGrab(AsWindow(window), SDL_bool(on)); }
void Window::SetCursorPosition(int32_t x, int32_t y) { SDL_WarpMouseInWindow(AsWindow(window), x, y); }

Rect FindWindowPlace(const WindowPlacement& placement, std::span<const Rect> monitors) {
    const int32_t width = placement.width, height = placement.height;
    if (monitors.empty()) return {0, 0, width, height};
    const bool isThere = placement.monitor >= 0 && size_t(placement.monitor) < monitors.size();
    const Rect own = monitors[isThere ? size_t(placement.monitor) : 0];
    // Some desktops show a smaller window that becomes full screen at its old size, in a corner.
    if (!placement.windowed) return own;
    Rect room = own;
    const bool forThreeScreens = int64_t(width) * own.Height() > 2 * int64_t(height) * own.Width();
    for (const Rect& other : monitors) {
        if (!forThreeScreens || other.top >= own.bottom || other.bottom <= own.top) continue;
        room.left = std::min(room.left, other.left), room.right = std::max(room.right, other.right);
    }
    // A window larger than the room would lose its edges, and with them what stands there.
    const double scale = std::min({1.0, double(room.Width()) / width, double(room.Height()) / height});
    Rect place{0, 0, int32_t(std::lround(width * scale)), int32_t(std::lround(height * scale))};
    const int32_t centred = own.left + (own.Width() - place.right) / 2;
    place.left = std::clamp(centred, room.left, room.right - place.right);
    place.top = own.top + (own.Height() - place.bottom) / 2;
    place.right += place.left, place.bottom += place.top;
    return place;
}

Rect GetMonitorRect(int32_t monitor) {
    SDL_Rect bounds{};
    if (!StartVideo() || SDL_GetDisplayBounds(monitor, &bounds) != 0) return {};
    return {bounds.x, bounds.y, bounds.x + bounds.w, bounds.y + bounds.h};
}

void KeepDisplayAwake(bool on) {
    if (!StartVideo()) return;
    if (on)
        SDL_DisableScreenSaver();
    else
        SDL_EnableScreenSaver();
}

}  // namespace platform
