// The engine's last error: a code and a text, shared by all threads.
#pragma once

#include <string>

// Codes -256, -512 and -768 append the text to the stored one and store -1, -2 and -3, so that the messages
// of one failing call add up; any other code is stored as it is and replaces the text.
[[gnu::format(printf, 2, 3)]] void SetEngineError(int code, const char* format, ...);

struct EngineError {
    int code = 0;
    std::string text;  // at most 4096 characters
};
[[nodiscard]] EngineError GetEngineError();
void ClearEngineError();

// The callback gets stored errors whose code is not below the filter, when `NotifyEngineError` is called.
using EngineErrorCallback = void (*)(int code, const std::string& text);
void SetEngineErrorCallback(EngineErrorCallback callback, int filter);
void NotifyEngineError();

// Base of the render device, textures, shaders, polygons, materials, instances and scenes: making one clears
// the error record.
class EngineObject {
  public:
    EngineObject() { ClearEngineError(); }
    virtual ~EngineObject() = default;
};

// Base of every game component.
class GameComponent {
  public:
    GameComponent() = default;
    GameComponent(const GameComponent&) = delete;
    GameComponent& operator=(const GameComponent&) = delete;
    virtual ~GameComponent() = default;
};
