// What is fixed about each control: its names and how a key or button triggers it.
#pragma once

#include <span>

#include "input/controls.h"
#include "input/inputelement.h"

struct ControlInfo {
    Control id;
    const char* name;         // for plug-ins
    const char* displayName;  // for the menus; the quick chats are named after their messages
    const char* key;          // in controller files
    TriggerMode mode;
};

[[nodiscard]] const ControlInfo& GetControlInfo(Control control);
[[nodiscard]] std::span<const ControlInfo> GetControlsInFileOrder();
