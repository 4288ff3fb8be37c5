// The exit key while driving, and the small menu over the scene with which it may ask what is meant. It is
// worked with the mouse, or with the arrow keys, Enter and, to drive on, the exit key.
#pragma once

#include <optional>
#include <vector>

#include "hud/drawing/flat.h"

class ExitMenu {
  public:
    enum Entry { exitToMonitor, tow, restartRace, instantReplay, cancel };

    void CreatePicture();  // without one there is no menu, and the key leaves at once
    void DestroyPicture();
    void Update();  // every frame of driving
    void Draw();    // while it is open

    const std::vector<Entry>& GetEntries() const { return entries; }
    FlatRect GetRowRect(size_t row) const;  // pixels of the screen

  private:
    void OnExitKey();
    bool IsWanted() const;
    void Open();
    void Close(Entry chosen);
    void BuildExitMenuEntries();
    void LayoutExitMenu();
    std::optional<size_t> ExitMenuRowAt(std::pair<int, int> pixel) const;
    void LightRow();
    std::optional<Entry> TakeKeyEntry() const;
    std::optional<Entry> ExitMenuClickedEntry();
    float GetWidth() const;  // these two in fractions of the UI area
    float GetRowCentre(size_t row) const;

    OwnedTexture texture;
    OwnedPolygon panel;
    std::vector<Entry> entries;  // that are offered
    std::optional<size_t> lit;   // the row that the pointer or the arrow keys are on
    std::pair<int, int> pointer;
    float scale = 0;  // it grows to 1
    bool pausedBefore = false;
    bool buttonWasDown = false;
};
