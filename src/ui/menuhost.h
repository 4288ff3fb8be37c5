// The program around the menus, as far as the toolkit needs it: devices, folders and a few settings.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "ui/location.h"

struct MenuMouse {
    MenuPoint position;
    bool left = false, middle = false, right = false;
    int wheel = 0;  // notches since the last frame, forward above 0
};

class MenuHost {
  public:
    virtual ~MenuHost() = default;

    // --- input ---
    virtual float GetFrameTime() const = 0;  // s
    virtual MenuMouse ReadMouse() = 0;
    virtual void SetCursorShape(int index) = 0;
    virtual void TakeFrameInput() = 0;  // called by a loop within a frame before it reads keys
    // The keys that were typed in this frame. During text entry they are text keys, else menu keys.
    virtual std::span<const uint16_t> GetMenuKeys() const = 0;
    virtual std::span<const uint16_t> GetTextKeys() const = 0;
    virtual bool IsTextEntry() const = 0;
    virtual void SetTextEntry(bool on) = 0;
    virtual bool IsKeyDown(int scanCode) const = 0;
    virtual bool WasKeyPressed(int scanCode) const = 0;    // went down in this frame; repeats do not count
    virtual char ScanCodeToChar(uint16_t code) const = 0;  // 0 for none

    // --- the screen ---
    virtual void WaitMenuFrame() = 0;  // presents the frame that has been drawn
    virtual void Pause(int /*milliseconds*/) {}
    virtual void FadeIn(float /*seconds*/) {}
    virtual bool DrawBusyIndicator() { return false; }
    virtual void PurgeChangedShaders() {}  // called before a scene is loaded
    virtual void PlayIntro() {}            // only the first call of a run plays it
    virtual void ShowTitlePicture() {}
    virtual void ShowMessageBox(std::string_view caption, std::string_view text) = 0;
    [[noreturn]] virtual void EndWithError() = 0;

    // --- folders, each with its back-slash, and settings ---
    virtual std::string GetUIFolder() const = 0;
    virtual std::string GetOptionsFolder() const = 0;
    virtual std::string GetLogFolder() const = 0;
    virtual bool ShowsToolTips() const { return true; }
    virtual bool AnimatesBackgrounds() const { return true; }
    virtual int GetTextureFilter() const { return 1; }  // as the profile's "Texture Filter" counts them
    virtual float GetClickVolume() const { return 1; }
    virtual void SetStartMode(bool /*multiplayer*/) {}  // sets the game mode that suits the first page
};

// The host that is built on the game's components.
MenuHost& GetGameMenuHost();
