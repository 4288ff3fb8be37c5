// A movie whose pictures are decoded into a texture, for a texture stage or a panel of the user interface.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/timer.h"

namespace platform {
class Movie;
}
class Texture;

class VideoStream {
  public:
    static constexpr uint32_t placeholder = 0x100;  // a ".BIK" name is taken for a 2 x 2 picture

    VideoStream();
    ~VideoStream();
    VideoStream(const VideoStream&) = delete;
    VideoStream& operator=(const VideoStream&) = delete;

    uint32_t flags = 0;
    int currentFrame = -1;  // before the first one
    int frameCount = 0;
    float duration = 0;  // s
    FrameTimer clock;
    std::string name;  // upper case, without folders and extension
    int references = 0;

    // 0, or -1 with the engine error set.
    [[nodiscard]] int Open(std::string_view fileName, int stream, uint32_t options);
    int Close();
    int GetWidth() const;
    int GetHeight() const;
    // Moves on by one picture, unless the clock is just at that one. Called for each draw of a stage.
    void DecodeFrame(Texture& texture);
    // Shows the picture at the clock's time. True while that is the last one. Called once a frame by a panel.
    bool DecodeFrameAt(Texture& texture);

  private:
    int GetClockFrame();
    void CopyFrame(int frame, Texture& texture);
    void CopyFrameIndirectly(int frame, Texture& texture);
    std::unique_ptr<platform::Movie> movie;
};

// Opens a new stream, with one user, and lists it. None with the engine error set. `MovieMan` shares streams.
[[nodiscard]] VideoStream* CreateVideoStream(std::string_view fileName, int stream = 0, uint32_t options = 0);
int ReleaseVideoStream(VideoStream* stream);  // 0, -1 for none, -2 while it has other users
