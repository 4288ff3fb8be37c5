#include "platform/audio/decoder.h"

#include <sndfile.h>

#include <algorithm>
#include <cmath>
#include <mutex>

namespace platform {

namespace {

constexpr int32_t highestRate = 384000, mostChannels = 8;

int16_t ToWord(float value) {
    return std::isnan(value) ? 0 : int16_t(std::lrint(std::clamp(value * 32768, -32768.f, 32767.f)));
}

}  // namespace

AudioDecoder::AudioDecoder(FileImage file) : image(std::move(file)) {
    SF_VIRTUAL_IO access{};
    access.get_filelen = [](void* self) { return std::ssize(*static_cast<AudioDecoder*>(self)->image); };
    access.tell = [](void* self) { return static_cast<AudioDecoder*>(self)->position; };
    access.seek = [](sf_count_t offset, int origin, void* self) {
        AudioDecoder& decoder = *static_cast<AudioDecoder*>(self);
        const int64_t size = std::ssize(*decoder.image);
        const int64_t base = origin == SEEK_CUR ? decoder.position : origin == SEEK_END ? size : 0;
        return decoder.position = base + std::clamp(offset, -base, size - base);
    };
    access.read = [](void* out, sf_count_t wanted, void* self) {
        AudioDecoder& decoder = *static_cast<AudioDecoder*>(self);
        const int64_t count = std::clamp<int64_t>(wanted, 0, std::ssize(*decoder.image) - decoder.position);
        std::copy_n(decoder.image->begin() + decoder.position, count, static_cast<uint8_t*>(out));
        decoder.position += count;
        return count;
    };

    static std::mutex opening;  // the library keeps the outcome in a global: one file at a time
    const std::lock_guard lock(opening);
    SF_INFO info{};
    handle = sf_open_virtual(&access, SFM_READ, &info, this);
    rate = info.samplerate, channels = info.channels;
    if (handle && (rate < 1 || rate > highestRate || channels < 1 || channels > mostChannels))
        sf_close(std::exchange(handle, nullptr));
}

AudioDecoder::~AudioDecoder() {
    if (handle) sf_close(handle);
}

size_t AudioDecoder::ReadStereo(std::vector<int16_t>& out, size_t frames) {
    const auto stride = size_t(channels), right = std::min<size_t>(1, stride - 1);
    raw.resize(frames * stride);
    const auto count =
        size_t(std::max<sf_count_t>(sf_readf_float(handle, raw.data(), sf_count_t(frames)), 0));
    for (size_t i = 0; i < count; ++i) {
        out.push_back(ToWord(raw[i * stride]));
        out.push_back(ToWord(raw[i * stride + right]));
    }
    return count;
}

}  // namespace platform
