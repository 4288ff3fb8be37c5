// Files that are decoded while they play.
#define AL_ALEXT_PROTOTYPES  // for the files that are compiled with this one
#include <AL/al.h>
#include <AL/alext.h>

#include <algorithm>

#include "platform/audio.h"
#include "platform/audio/decoder.h"

namespace platform {

namespace {

constexpr float blockLength = 0.05f;  // s
constexpr int fewestBlocks = 4;       // enough for when the serving thread comes late

ALint Ask(ALuint source, ALenum what) {
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
}

}  // namespace

AudioStream::AudioStream() {
    alGenSources(1, &source);
    alGenBuffers(ALsizei(buffers.size()), buffers.data());
    alSourcei(source, AL_DIRECT_CHANNELS_SOFT, AL_TRUE);
}

AudioStream::~AudioStream() {
    alDeleteSources(1, &source);
    alDeleteBuffers(ALsizei(buffers.size()), buffers.data());
}

std::unique_ptr<AudioStream> AudioStream::Open(FileImage image) {
    auto decoder = std::make_unique<AudioDecoder>(std::move(image));
    if (!decoder->IsOpen()) return nullptr;
    std::unique_ptr<AudioStream> stream(new AudioStream);
    stream->decoder = std::move(decoder);
    return stream;
}

void AudioStream::SetLevel(float level) { alSourcef(source, AL_GAIN, std::max(level, 0.f)); }

void AudioStream::SetPaused(bool on) {
    paused = on;
    if (on)
        alSourcePause(source);
    else if (Ask(source, AL_SOURCE_STATE) == AL_PAUSED)
        alSourcePlay(source);
}

bool AudioStream::QueueBlock(uint32_t buffer) {
    block.clear();
    if (decoder->ReadStereo(block, size_t(float(decoder->rate) * blockLength) + 1) == 0) return false;
    alBufferData(buffer, AL_FORMAT_STEREO16, block.data(), ALsizei(std::span(block).size_bytes()),
                 decoder->rate);
    alSourceQueueBuffers(source, 1, &buffer);
    return true;
}

bool AudioStream::Feed(float ahead) {
    if (paused) return true;
    // Whether the stream plays is asked before its finished blocks are taken off. Asked afterwards, a stream
    // that ran dry in between would be started again with blocks that have been heard.
    const bool playing = Ask(source, AL_SOURCE_STATE) == AL_PLAYING;
    for (ALint heard = Ask(source, AL_BUFFERS_PROCESSED); heard > 0; --heard) {
        ALuint buffer = 0;
        alSourceUnqueueBuffers(source, 1, &buffer);
    }
    const int wanted = std::clamp(int(ahead / blockLength), fewestBlocks, int(buffers.size()));
    int queued = Ask(source, AL_BUFFERS_QUEUED);
    for (; queued < wanted && QueueBlock(buffers[next]); ++queued) next = (next + 1) % buffers.size();
    if (queued > 0 && !playing) alSourcePlay(source);
    return queued > 0;
}

}  // namespace platform
