// Reads a sound file that lies in memory, whatever its format.
#pragma once

#include "platform/audio.h"

struct sf_private_tag;

namespace platform {

class AudioDecoder {
  public:
    explicit AudioDecoder(FileImage file);
    AudioDecoder(const AudioDecoder&) = delete;
    ~AudioDecoder();

    bool IsOpen() const { return handle != nullptr; }
    // Appends up to `frames` frames, the left and the right value in turn; returns how many there were.
    size_t ReadStereo(std::vector<int16_t>& out, size_t frames);

    int32_t rate = 0;  // Hz
    int32_t channels = 0;

  private:
    FileImage image;
    int64_t position = 0;
    sf_private_tag* handle = nullptr;
    std::vector<float> raw;
};

}  // namespace platform
