// What the cameras lay over the picture: the black bars that close it from above and below, the logos, and
// during an instant replay its progress and keys. Main thread, except where said.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>

class Polygon;
class Texture;

class LetterboxFade {
  public:
    enum Logo { productLogo, aiLogo, pluginLogo, noLogo };

    void LoadLogos();
    void ReleaseLogos();
    void TakeScreenSize();  // also takes the bars away
    void Reset();
    void Draw();  // called in every frame; also moves the bars

    // Any thread, but for `GetLogo`.
    void Fade(float toLevel, float seconds);
    float GetLevel() const { return level; }  // 0: no bars, 1: each bar covers a tenth of the screen
    bool IsShowing() const { return level > 0; }

    Logo GetLogo() const { return logo; }

  private:
    void DrawBars(Texture& screen);
    void DrawProgressBar(Texture& screen) const;
    void DrawLogo(Logo which, float left, float top, float size) const;
    void ChooseLogo(float now);
    void StepLogo();

    std::atomic<float> level{0}, target{0}, speed{1};  // the speed in 1/s
    int32_t width = 0, height = 0;                     // pixels

    struct Picture {
        Texture* texture = nullptr;
        Polygon* polygon = nullptr;
    };
    std::array<Picture, noLogo> pictures;
    Logo logo = noLogo;
    float logoStart = 0, logoEnd = 0;  // s of the graphics' clock
};

inline LetterboxFade letterboxFade;
