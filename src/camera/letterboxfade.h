// The black bars that close the picture from above and below, and the logos over it.
#pragma once

class LetterboxFade {
  public:
    void LoadLogos();
    void ReleaseLogos();
    void Draw();
    float GetLevel() const;  // 0 clear to 1, where each bar covers a tenth of the screen
    void TakeScreenSize();   // and opens the bars
};

inline LetterboxFade letterboxFade;
