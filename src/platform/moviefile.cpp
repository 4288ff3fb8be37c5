/*
 * Opens a movie with FFmpeg and hands out single pictures by number as rows of BGRA pixels. `Open`
 * prepares one video stream and works out its frame rate and count, on which the other methods
 * rely. `ReadFrame` then moves the decoder to the wanted frame, by decoding on or by seeking, and
 * scales the picture to the size of the stream. Decoder, current picture and position are shared
 * by all reads of a movie, so reading in ascending order is cheapest, and two threads must not
 * read from one movie at once.
 */
#include "platform/moviefile.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libswscale/swscale.h>
}

#include "platform/system.h"

namespace platform {
namespace {

// FFmpeg's release functions take the address of a pointer and set it to null. Here that is the
// parameter, a copy, which leaves the `unique_ptr` alone. `sws_freeContext` takes the pointer
// itself and so needs a type of its own.
template <class T, void (*release)(T**)>
struct Releaser {
    void operator()(T* object) const { release(&object); }
};
struct ScalerReleaser {
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};

constexpr int maxSide = 8192;  // pixels

}  // namespace

struct Movie::Decoder {
    std::unique_ptr<AVFormatContext, Releaser<AVFormatContext, avformat_close_input>> file;
    std::unique_ptr<AVCodecContext, Releaser<AVCodecContext, avcodec_free_context>> codec;
    std::unique_ptr<AVFrame, Releaser<AVFrame, av_frame_free>> frame{av_frame_alloc()};
    std::unique_ptr<AVPacket, Releaser<AVPacket, av_packet_free>> packet{av_packet_alloc()};
    std::unique_ptr<SwsContext, ScalerReleaser> scaler;
    std::vector<uint8_t> rows;  // of the picture that is read
    // Belongs to `file` and lives only as long as that.
    AVStream* stream = nullptr;
    double frameRate = 25;  // 1/s
    int frameCount = 0;
    // -1 as long as nothing was decoded since opening or seeking, so that counting on from it
    // gives 0.
    int position = -1;  // the frame decoded last
    // Whether pictures are stored in another order than they are shown. AVI files then give no usable times,
    // so frames are counted from the first.
    bool reordered = false;

    // `number` counts only the video streams, from 0. `failure` is set ahead of each stage, so
    // every early return leaves the fitting reason; after success it means nothing.
    bool Start(const std::string& path, int number, Failure& failure) {
        failure = Failure::file;
        // A movie may name further files. Only local ones are opened: nothing is fetched from the network.
        AVDictionary* options = nullptr;
        av_dict_set(&options, "protocol_whitelist", "file", 0);
        AVFormatContext* opened = nullptr;
        // The prefix keeps a path with a colon in it from being taken for a protocol.
        const int result = avformat_open_input(&opened, ("file:" + path).c_str(), nullptr, &options);
        av_dict_free(&options);
        file.reset(opened);
        if (result < 0 || avformat_find_stream_info(opened, nullptr) < 0) return false;
        // `number` goes down only at video streams, as the type is tested first. In a file with
        // sound, video and video, number 1 finds the third stream.
        for (unsigned i = 0; i < opened->nb_streams && !stream; ++i)
            if (opened->streams[i]->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && number-- == 0)
                stream = opened->streams[i];
        if (!stream) return false;
        failure = Failure::pictures;
        const AVCodec* decoder = avcodec_find_decoder(stream->codecpar->codec_id);
        if (!decoder) return false;
        codec.reset(avcodec_alloc_context3(decoder));
        if (!codec || avcodec_parameters_to_context(codec.get(), stream->codecpar) < 0 ||
            avcodec_open2(codec.get(), decoder, nullptr) < 0 || codec->width <= 0 || codec->height <= 0 ||
            codec->width > maxSide || codec->height > maxSide)
            return false;
        reordered = stream->codecpar->video_delay > 0;
        const AVRational rate = av_guess_frame_rate(opened, stream, nullptr);
        if (rate.num > 0 && rate.den > 0) frameRate = av_q2d(rate);
        double length = 0;  // s
        if (stream->duration > 0)
            length = double(stream->duration) * av_q2d(stream->time_base);
        else if (opened->duration > 0)
            length = double(opened->duration) / AV_TIME_BASE;
        // Not every file states its frame count. Otherwise it is estimated: 10 s at 25 frames a
        // second give 250. At least one frame is assumed, which `GetFrameAt` needs for its limits.
        const int64_t count = stream->nb_frames > 0 ? stream->nb_frames : int64_t(length * frameRate + 0.5);
        frameCount = int(std::clamp<int64_t>(count, 1, INT32_MAX));
        return true;
    }

    int64_t GetStart() const { return stream->start_time == AV_NOPTS_VALUE ? 0 : stream->start_time; }
    // From a frame's number to the stream's own time units: frame 50 at 25 a second is at 2 s, or
    // 2000 units of 1/1000 s after the start. `GetNumber` goes the other way.
    int64_t GetTimeStamp(int number) const {
        return GetStart() + int64_t(std::llround(number / frameRate / av_q2d(stream->time_base)));
    }
    int GetNumber() const {
        const int64_t stamp = frame->best_effort_timestamp;
        // Counting on is right only if `position` is that of the picture before, which is why
        // `GoTo` restarts reordered streams at their beginning.
        if (reordered || stamp == AV_NOPTS_VALUE) return position + 1;
        return int(std::llround(double(stamp - GetStart()) * av_q2d(stream->time_base) * frameRate));
    }

    bool DecodeNext() {
        for (;;) {
            const int received = avcodec_receive_frame(codec.get(), frame.get());
            if (received == 0) return true;
            // EAGAIN means that the decoder wants more data. Anything else is the end of the
            // stream or an error, and there is no further picture.
            if (received != AVERROR(EAGAIN)) return false;
            int read = 0;
            // Packets of sound and other streams are dropped. Each must be released before the
            // next is read into the same place.
            while ((read = av_read_frame(file.get(), packet.get())) >= 0 &&
                   packet->stream_index != stream->index)
                av_packet_unref(packet.get());
            if (read < 0)
                avcodec_send_packet(codec.get(), nullptr);  // asks for the frames still in it
            else
                avcodec_send_packet(codec.get(), packet.get());  // a damaged packet gives no frame
            av_packet_unref(packet.get());
        }
    }

    bool GoTo(int number) {
        if (number == position && frame->data[0]) return true;
        constexpr int farAhead = 25;  // frames: from there on, starting at a key frame is quicker
        // Going back needs a seek, as decoding only runs forward. From frame 10, frame 35 is
        // reached by decoding on and frame 36 by a seek. A reordered stream seeks only to go back,
        // and then to the start.
        if (number <= position || (!reordered && number > position + farAhead)) {
            if (av_seek_frame(file.get(), stream->index, GetTimeStamp(reordered ? 0 : number),
                              AVSEEK_FLAG_BACKWARD) < 0)
                return false;
            // The decoder still holds pictures from the old place, which would otherwise come out
            // as if they belonged to the new one.
            avcodec_flush_buffers(codec.get());
            position = -1;
        }
        bool any = false;
        // The seek lands at a key frame at or before the wanted one, so the pictures between them
        // are decoded and passed over.
        while (DecodeNext()) {
            any = true;
            position = GetNumber();
            if (position >= number) break;
        }
        return any;
    }
};

Movie::Movie() : decoder(std::make_unique<Decoder>()) {}
// Stands here because the `unique_ptr` can delete a `Decoder` only where that type is complete.
Movie::~Movie() = default;

std::unique_ptr<Movie> Movie::Open(std::string_view path, int stream, Failure& failure) {
    failure = Failure::file;
    std::unique_ptr<Movie> movie(new Movie());
    if (!FileExists(path) || !movie->decoder->Start(DiskPath(path), stream, failure)) return nullptr;
    return movie;
}

int Movie::GetWidth() const { return decoder->codec->width; }
int Movie::GetHeight() const { return decoder->codec->height; }
int Movie::GetFrameCount() const { return decoder->frameCount; }
double Movie::GetDuration() const { return decoder->frameCount / decoder->frameRate; }
int Movie::GetFrameAt(double seconds) const {
    // The small addition keeps a time worked out from a frame number from falling to the frame
    // before, as 2.9999999 would become 2. Times outside the movie give its first or last frame.
    return std::clamp(int(seconds * decoder->frameRate + 1e-6), 0, decoder->frameCount - 1);
}

// `pixels` must have room for `GetHeight()` rows of four bytes a pixel, `pitch` bytes apart. After
// a failure they are unchanged.
bool Movie::ReadFrame(int frame, uint8_t* pixels, int pitch) {
    if (frame < 0 || frame >= decoder->frameCount || !decoder->GoTo(frame)) return false;
    const AVFrame& picture = *decoder->frame;
    // The size of the pictures may change within a stream, so each picture asks for a scaler that fits it.
    decoder->scaler.reset(sws_getCachedContext(decoder->scaler.release(), picture.width, picture.height,
                                               AVPixelFormat(picture.format), GetWidth(), GetHeight(),
                                               AV_PIX_FMT_BGRA, SWS_BILINEAR, nullptr, nullptr, nullptr));
    if (!decoder->scaler) return false;
    // The scaler gets rows of our own, as it may write a little past the end of a row.
    constexpr int pixelSize = 4, alignment = 64;
    // Rounds to a multiple of 64 with at least 65 bytes to spare: a width of 100 has 400 bytes and
    // gets 512.
    const int rowSize = GetWidth() * pixelSize, ownPitch = (rowSize / alignment + 2) * alignment;
    decoder->rows.resize(size_t(ownPitch) * size_t(GetHeight()));
    uint8_t* const targets[4] = {decoder->rows.data()};
    const int pitches[4] = {ownPitch};
    if (sws_scale(decoder->scaler.get(), picture.data, picture.linesize, 0, picture.height, targets,
                  pitches) <= 0)
        return false;
    // Copies only the bytes of the pixels, so what the caller keeps between its rows stays. The
    // signed offset also allows a negative pitch, for pictures stored bottom up.
    for (int y = 0; y < GetHeight(); ++y)
        std::memcpy(pixels + ptrdiff_t(y) * pitch, targets[0] + ptrdiff_t(y) * ownPitch, size_t(rowSize));
    return true;
}

}  // namespace platform
