// Whole sound files, decoded before they play.
#include <AL/al.h>

#include <algorithm>

#include "platform/audio.h"
#include "platform/audio/decoder.h"

namespace platform {

namespace {

constexpr size_t longestSample = 1 << 26;  // frames

}  // namespace

std::shared_ptr<const AudioSample> AudioSample::Decode(FileImage image) {
    constexpr size_t blockFrames = 8192;
    AudioDecoder decoder(std::move(image));
    if (!decoder.IsOpen()) return nullptr;
    std::vector<int16_t> stereo;
    while (decoder.ReadStereo(stereo, blockFrames) > 0)
        if (stereo.size() / 2 > longestSample) return nullptr;
    if (stereo.empty()) return nullptr;

    auto sample = std::make_shared<AudioSample>();
    sample->rate = decoder.rate;
    sample->frames = int32_t(stereo.size() / 2);
    sample->channels = std::min(decoder.channels, 2);
    alGenBuffers(sample->channels, sample->buffers.data());
    std::vector<int16_t> words(stereo.size() / 2);
    for (size_t channel = 0; channel < size_t(sample->channels); ++channel) {
        for (size_t i = 0; i < words.size(); ++i) words[i] = stereo[2 * i + channel];
        alBufferData(sample->buffers[channel], AL_FORMAT_MONO16, words.data(),
                     ALsizei(std::span(words).size_bytes()), sample->rate);
    }
    return sample;
}

AudioSample::~AudioSample() { alDeleteBuffers(channels, buffers.data()); }

}  // namespace platform
