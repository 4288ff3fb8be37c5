// The black bars that close the picture from above and below, and the logos over it.
#pragma once

class LetterboxFade {
  public:
    void LoadLogos();
    void ReleaseLogos();
    void TakeScreenSize();  // and opens the bars
};

inline LetterboxFade letterboxFade;
