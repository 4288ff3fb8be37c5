// What is fixed about each control: its names and how a key or button triggers it.
#pragma once

#include <span>

#include "input/controls.h"
#include "input/inputelement.h"

struct ControlInfo {
    Control id;
    const char* name;         // by which plug-ins know the control
    const char* displayName;  // shown in the menus, except for quick chats: see `GetQuickChatLabel`
    const char* key;          // its key in controller files
    TriggerMode mode;
};

[[nodiscard]] const ControlInfo& GetControlInfo(Control control);
[[nodiscard]] std::span<const ControlInfo> GetControlsInFileOrder();
