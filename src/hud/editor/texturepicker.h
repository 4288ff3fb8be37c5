// Asks for points on the HUD's texture, which it shows in place of the scene. The game goes on meanwhile,
// without the keyboard.
#pragma once

#include <deque>
#include <functional>

#include "hud/drawing/flat.h"

class TexturePicker {
  public:
    struct Question {
        const char* prompt;
        std::function<void(FlatPoint)> take;  // pixels of the texture
    };

    // Asks one question after the other. Space skips one, Escape skips all that are left.
    void Ask(std::deque<Question> wanted);
    void End();
    bool IsAsking() const { return !questions.empty(); }
    void Update();  // every frame while questions are left
    void Draw() const;

  private:
    void Next();
    FlatPoint GetPixelAt(int x, int y) const;

    std::deque<Question> questions;
    OwnedTexture texture;
    OwnedPolygon backdrop, picture;
    float scale = 1;   // pixels of the screen for one of the texture
    float scroll = 0;  // pixels of the screen
    bool pressed = false;
    uint32_t keyboardOwner = 0;  // who gets the keyboard back
};
