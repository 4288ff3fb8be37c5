// The graphics engine with the device that draws nothing, for frames without a picture.
#pragma once

#include <stdexcept>

#include "render/engine.h"

struct NullGraphics {
    NullGraphics() {
        EngineStartupSettings settings;
        settings.flags = EngineStartupSettings::withoutDevice;
        if (StartEngine(settings) != 0) throw std::runtime_error("no engine");
    }
    ~NullGraphics() { ShutdownEngine(); }
    NullGraphics(const NullGraphics&) = delete;
};
