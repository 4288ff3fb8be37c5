// The exit key while driving, and the small menu over the scene that asks the player what he wants. The menu
// is worked with the mouse, or with the arrow keys and Enter; the exit key closes it.
#pragma once

#include <optional>
#include <vector>

#include "hud/drawing/flat.h"

class ExitMenu {
  public:
    enum Entry { exitToMonitor, tow, restartRace, instantReplay, cancel };

    void CreatePicture();  // without the picture there is no menu, and the key leaves at once
    void DestroyPicture();
    void Update();  // called in every frame of driving
    void Draw();    // called while the menu is open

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
    float GetWidth() const;                // the panel's width, as a fraction of the UI area's
    float GetRowCentre(size_t row) const;  // as a fraction of the UI area's height

    OwnedTexture texture;
    OwnedPolygon panel;
    std::vector<Entry> entries;  // the entries that are offered
    std::optional<size_t> lit;   // the row that the pointer or the arrow keys are on
    std::pair<int, int> pointer;
    float scale = 0;  // of the panel's size; grows to 1 when the menu opens
    bool pausedBefore = false;
    bool buttonWasDown = false;
};
