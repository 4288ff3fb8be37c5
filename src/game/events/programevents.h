// The payloads of events by which menus, cameras and messages operate the program. These events stay on this
// instance. Each type is named after its event, and only it knows its byte layout.
#pragma once

#include "game/events/eventpayload.h"

struct SetCamera {
    static constexpr int length = 4;
    static constexpr int8_t unchanged = -1;  // every other negative value means the same
    int8_t slot = unchanged, type = unchanged, freeCamera = unchanged, freeLook = unchanged;

    void Write(GameEvent& event) const {
        event.Put(0, slot), event.Put(1, type), event.Put(2, freeCamera), event.Put(3, freeLook);
    }
    static SetCamera Read(const GameEvent& event) {
        return {event.Get<int8_t>(0), event.Get<int8_t>(1), event.Get<int8_t>(2), event.Get<int8_t>(3)};
    }
};

struct RemoveMessage {
    bool contains = false;  // removes lines that contain the text, not only those that equal it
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
    bool toMenus = false;  // false: to driving
    bool abandoning = false;

    void Write(GameEvent& event) const { event.Put(0, uint8_t(toMenus | abandoning << 1)); }
    static ToggleRTOptions Read(const GameEvent& event) {
        const auto flags = event.Get<uint8_t>(0);
        return {(flags & 1) != 0, (flags & 2) != 0};
    }
};
