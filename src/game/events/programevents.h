// What the events carry by which menus, cameras and messages work the program. They stay on this instance.
// Each type has the name of its event, and alone knows its bytes.
#pragma once

#include "game/events/eventpayload.h"

struct SetCamera {
    static constexpr int length = 4;
    static constexpr int8_t unchanged = -1;  // as all negative values
    int8_t slot = unchanged, type = unchanged, freeCamera = unchanged, freeLook = unchanged;

    void Write(GameEvent& event) const {
        event.Put(0, slot), event.Put(1, type), event.Put(2, freeCamera), event.Put(3, freeLook);
    }
    static SetCamera Read(const GameEvent& event) {
        return {event.Get<int8_t>(0), event.Get<int8_t>(1), event.Get<int8_t>(2), event.Get<int8_t>(3)};
    }
};

struct RemoveMessage {
    bool contains = false;  // the text anywhere in a line, not the whole of it
    std::string_view text;

    int GetLength() const { return 1 + int(text.size()); }
    void Write(GameEvent& event) const { event.Put(0, uint8_t(contains)), event.PutText(1, text); }
    static RemoveMessage Read(const GameEvent& event) {
        return {event.Get<uint8_t>(0) != 0, event.GetText(1)};
    }
};

struct ReplayControl {
    static constexpr int length = 1;
    int8_t command = 0;

    void Write(GameEvent& event) const { event.Put(0, command); }
    static ReplayControl Read(const GameEvent& event) { return {event.Get<int8_t>(0)}; }
};

struct ReplayPosition {
    static constexpr int length = 4;
    float position = 0;  // 0 to 1

    void Write(GameEvent& event) const { event.Put(0, position); }
    static ReplayPosition Read(const GameEvent& event) { return {event.Get<float>(0)}; }
};

struct ToggleRTOptions {
    static constexpr int length = 1;
    bool toMenus = false;  // else to driving
    bool abandoning = false;

    void Write(GameEvent& event) const { event.Put(0, uint8_t(toMenus | abandoning << 1)); }
    static ToggleRTOptions Read(const GameEvent& event) {
        const auto flags = event.Get<uint8_t>(0);
        return {(flags & 1) != 0, (flags & 2) != 0};
    }
};
