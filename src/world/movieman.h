// The movies that are open, shared by name. Their pictures are the render device's video streams. Main
// thread.
#pragma once

#include <map>
#include <string>
#include <string_view>

class VideoStream;

class MovieMan {
  public:
    [[nodiscard]] VideoStream* Open(
        std::string_view name);  // null, with a trace line, when it cannot be played
    // Returns 0 when the last holder has closed the movie, -2 while others remain, 1 for a movie that is not
    // open.
    int Close(VideoStream* movie);
    [[nodiscard]] VideoStream* Find(std::string_view name) const;  // with or without ".AVI", in any case

  private:
    std::map<std::string, VideoStream*> movies;
};

inline MovieMan movieMan;

// Plays a file of the movie folder on the whole screen; false when it cannot. Without that folder no movies
// are installed, and none is missed.
bool PlayInstalledMovie(std::string_view name);
