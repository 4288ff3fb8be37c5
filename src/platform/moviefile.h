// Pictures of video files.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace platform {

class Movie {
  public:
    enum class Failure { file, pictures };  // what could not be read
    // Opens the n-th video stream of a file, given by its program path; none when it cannot be played.
    static std::unique_ptr<Movie> Open(std::string_view path, int stream, Failure& failure);
    ~Movie();
    Movie(const Movie&) = delete;
    Movie& operator=(const Movie&) = delete;

    int GetWidth() const;  // pixels
    int GetHeight() const;
    int GetFrameCount() const;
    double GetDuration() const;            // s
    int GetFrameAt(double seconds) const;  // the one that shows at that time
    // Decodes a frame to rows of 0xAARRGGBB words, the top one first, `pitch` bytes apart. False when there
    // is none.
    [[nodiscard]] bool ReadFrame(int frame, uint8_t* pixels, int pitch);

  private:
    Movie();
    struct Decoder;
    std::unique_ptr<Decoder> decoder;
};

}  // namespace platform
