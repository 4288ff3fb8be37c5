#include "platform/videostart.h"

#include <SDL.h>
#include <X11/Xlib.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "platform/window.h"

namespace platform {

namespace {

// The library would call `exit`, which takes down what the program's threads are still using.
int EndWithoutDisplay(Display*) {
    std::fputs("The program ends: it has lost its display.\n", stderr);
    _exit(EXIT_FAILURE);
}

// The library asks the program to end, as a closed window does, at SIGTERM and Ctrl-C. A closed terminal is
// to do the same. It sends SIGHUP twice, and a second request would drop what an editor has not saved.
void EndWithTerminal(int) {
    std::signal(SIGHUP, SIG_IGN);
    std::raise(SIGTERM);
}

// The drivers of old cards and of many virtual machines cannot.
bool CanDriverDraw() {
    SDL_Window* window = SDL_CreateWindow("", 0, 0, 16, 16, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    const SDL_GLContext context = SDL_GL_CreateContext(window);
    SDL_GL_DeleteContext(context);
    SDL_DestroyWindow(window);
    return context != nullptr;
}

}  // namespace

bool StartVideo() {
    static bool missing = false;  // each further try would complain on the terminal again
    if (SDL_WasInit(SDL_INIT_VIDEO)) return true;
    if (std::exchange(missing, true)) return false;
    SDL_SetHint(SDL_HINT_VIDEO_MINIMIZE_ON_FOCUS_LOSS, "0");
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    // Newer versions of the library prefer Wayland, where nobody but the desktop places windows.
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland,kmsdrm,offscreen");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    // Without a display the library draws into memory: a person would wait for a window that never comes.
    if (!IsUnattended() && !std::getenv("SDL_VIDEODRIVER") && SDL_GetCurrentVideoDriver() &&
        std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen") {
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return false;
    }
    XSetIOErrorHandler(EndWithoutDisplay);
    // Started with nohup, the program ignores a closed terminal, and goes on doing so.
    if (std::signal(SIGHUP, EndWithTerminal) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
    // The device draws into targets of its own and copies finished frames to the window. So the window
    // needs no depth buffer.
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    missing = false;
    if (std::getenv("LIBGL_ALWAYS_SOFTWARE") || CanDriverDraw()) return true;
    std::fputs("The graphics driver lacks OpenGL 4.5: software draws instead, slowly.\n", stderr);
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);  // which reads the variable when it starts
    return StartVideo();
}

}  // namespace platform
