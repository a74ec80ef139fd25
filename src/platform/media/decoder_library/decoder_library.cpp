// The shared library `libdecoder.so`: decodes video and audio files with libav. Exports one symbol, `decoderModule`,
// which `decoder()` in decoder.cpp reads.
#include "platform/media/decoder.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstring>
#include <limits>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/channel_layout.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "platform/error.h"

static std::string errorText(int error) {
    // libav writes a generic text for codes it doesn't know, so the array holds a terminated
    // string in that case too.
    char text[AV_ERROR_MAX_STRING_SIZE];
    av_strerror(error, text, sizeof text);
    return text;
}
/// Throws a FormatError if a libav function returned an error.
static void check(int result, const char* message) {
    // libav reports errors as negative numbers. Zero and positive results, such as counts, pass.
    if (result < 0) throw FormatError(std::string(message) + ": " + errorText(result));
}

// ------------------------------------------------------------------ file in memory

namespace {
// libav takes the address of a pointer and sets it to null. Here that is the parameter, a local
// copy.
struct FreeCodec {
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
};
using Codec = std::unique_ptr<AVCodecContext, FreeCodec>;

/// An open video or audio file. Reads from the given bytes, which must outlive it.
class Container {
   public:
    Container(std::string_view bytes, std::stop_token stop) : mBytes(bytes), mStop(std::move(stop)) {
        av_log_set_level(AV_LOG_QUIET);  // errors are reported through `check`, not printed
        constexpr int BufferSize = 1 << 15;
        // libav may replace this buffer by one of another size, so it must come from `av_malloc`,
        // and `close` frees whatever `mInput->buffer` points to by then. `this` is passed on to
        // `read` and `seek`.
        mInput = avio_alloc_context(static_cast<uint8_t*>(av_malloc(BufferSize)), BufferSize, 0, this, &read, nullptr, &seek);
        mFile = avformat_alloc_context();
        // With its own input set before opening, libav reads through the callbacks. The empty file
        // name below is never opened.
        mFile->pb = mInput;
        AVDictionary* options = nullptr;
        // The names are compared with the name lists of libav's demuxers, so one name admits the
        // whole family that shares a demuxer. Other formats fail to open.
        av_dict_set(&options, "format_whitelist", "webm,mp4,flac", 0);
        const int result = avformat_open_input(&mFile, "", nullptr, &options);
        // Opening leaves the options it did not use in the dictionary, which has to be freed on
        // success and failure alike.
        av_dict_free(&options);
        if (result < 0) {
            // The destructor doesn't run when a constructor throws, so the input is released here.
            // A failed opening has already freed `mFile` and set it to null, which `close`
            // tolerates.
            close();
            check(result, "not a WebM, MP4 or FLAC file");
        }
        const bool isAudioFile = mFile->nb_streams == 1 && mFile->streams[0]->codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
        // This reads and decodes some packets in advance. Files with a video stream are spared
        // that cost.
        if (isAudioFile) avformat_find_stream_info(mFile, nullptr);  // some formats have the sample rate after the header
    }
    ~Container() { close(); }
    // The input holds the address of this object, so it must stay where it was made. Deleting the
    // copy constructor also rules out moving.
    Container(const Container&) = delete;
    AVFormatContext* operator->() const { return mFile; }

    /// Returns the index of the best stream of a kind, or -1.
    int selectStream(AVMediaType kind) {
        const int index = av_find_best_stream(mFile, kind, -1, -1, nullptr, 0);
        // libav has several negative codes for a missing stream or decoder; callers test only for
        // a negative index.
        return index < 0 ? -1 : index;
    }
    Codec open(int stream) const {
        const AVCodecParameters& parameters = *mFile->streams[stream]->codecpar;
        const AVCodec* codec = avcodec_find_decoder(parameters.codec_id);
        // Without a decoder the context stays null, so one test below covers both a missing
        // decoder and a failed allocation.
        Codec context(codec ? avcodec_alloc_context3(codec) : nullptr);
        if (!context) throw FormatError(fmt::format("there is no decoder for {}", avcodec_get_name(parameters.codec_id)));
        check(avcodec_parameters_to_context(context.get(), &parameters), "invalid codec parameters");
        // Decodes on the calling thread alone.
        context->thread_count = 1;
        // The unit of the packets' timestamps. The codec needs it to correct the time of a frame
        // when it cuts samples off the start of a sound.
        context->pkt_timebase = mFile->streams[stream]->time_base;
        check(avcodec_open2(context.get(), codec, nullptr), avcodec_get_name(parameters.codec_id));
        return context;
    }

   private:
    void close() {
        // The file goes first, because it still refers to the input. The input's buffer is freed
        // separately, since `avio_context_free` leaves it alone. All pointers end up null.
        avformat_close_input(&mFile);
        if (mInput) av_freep(&mInput->buffer);
        avio_context_free(&mInput);
    }
    static int read(void* self, uint8_t* into, int size) {
        Container& from = *static_cast<Container*>(self);
        // A stop takes effect when libav next asks for bytes. It then sees a read error, which
        // ends the packet loops just like the end of the file.
        if (from.mStop.stop_requested()) return AVERROR_EXIT;
        // `seek` keeps `mAt` within the size, so the subtraction cannot wrap around. With 100
        // bytes left and 32768 wanted, 100 are copied, and the next call reports the end.
        const size_t count = std::min(static_cast<size_t>(size), from.mBytes.size() - from.mAt);
        if (count == 0) return AVERROR_EOF;
        std::memcpy(into, from.mBytes.data() + from.mAt, count);
        from.mAt += count;
        return static_cast<int>(count);
    }
    static int64_t seek(void* self, int64_t to, int from) {
        Container& in = *static_cast<Container*>(self);
        const auto size = static_cast<int64_t>(in.mBytes.size());
        // A question for the size, which must not move the position.
        if (from == AVSEEK_SIZE) return size;
        if (from == SEEK_CUR) to += static_cast<int64_t>(in.mAt);
        if (from == SEEK_END) to += size;
        // The position just behind the last byte is allowed; the next `read` then reports the end
        // of the file.
        if (to < 0 || to > size) return AVERROR(EINVAL);
        in.mAt = static_cast<size_t>(to);
        return to;
    }
    std::string_view mBytes;
    size_t mAt = 0;
    std::stop_token mStop;
    AVIOContext* mInput = nullptr;
    AVFormatContext* mFile = nullptr;
};

// One packet that is filled again and again. Its content has to be released with `av_packet_unref`
// before each new read; the destructor releases what is left.
struct Packet {
    AVPacket* data = av_packet_alloc();
    ~Packet() { av_packet_free(&data); }
};
struct Frame {
    AVFrame* data = av_frame_alloc();
    ~Frame() { av_frame_free(&data); }
};
}  // namespace

/// Determines the length from the timestamps of all packets, because the header's may be missing or wrong.
static MediaInfo readInfo(std::string_view bytes) {
    Container file(bytes, {});
    const int video = file.selectStream(AVMEDIA_TYPE_VIDEO), audio = file.selectStream(AVMEDIA_TYPE_AUDIO);
    if (video < 0 && audio < 0) throw FormatError("the file contains neither video nor sound");
    // The codecs are opened and dropped at once, only so that a file without a usable decoder
    // fails here and not when it is played.
    for (const int stream : {video, audio})
        if (stream >= 0) file.open(stream);
    // Starting from the largest number, the first packet sets `begin`. If there is none, `end`
    // stays below it and the file counts as empty.
    double begin = std::numeric_limits<double>::max(), end = 0;
    // A read error ends the loop like the end of the file, so a truncated file gets the length of
    // what is there. The packet is also released after a `continue`.
    for (Packet packet; av_read_frame(file.operator->(), packet.data) >= 0; av_packet_unref(packet.data)) {
        const int64_t time = packet.data->pts != AV_NOPTS_VALUE ? packet.data->pts : packet.data->dts;
        const int stream = packet.data->stream_index;
        if ((stream != video && stream != audio) || time == AV_NOPTS_VALUE) continue;
        // With a time base of 1/1000, a packet at 2000 that lasts 40 reaches from 2.0 to 2.04
        // seconds.
        const double unit = av_q2d(file->streams[stream]->time_base);
        begin = std::min(begin, static_cast<double>(time) * unit);
        // Packets are stored in decoding order and the streams are interleaved, so the last packet
        // need not be the one that ends last.
        end = std::max(end, static_cast<double>(time + packet.data->duration) * unit);
    }
    if (end <= begin) throw FormatError("the file is empty");
    MediaInfo info{begin, end - begin, {}};
    // The file's own duration is in microseconds, not in a stream's time base.
    const double declared = file->duration == AV_NOPTS_VALUE ? 0 : static_cast<double>(file->duration) / AV_TIME_BASE;
    // Half a second of difference is tolerated: of a declared 10.0 seconds, 9.6 pass and 9.4 give
    // an error. The length found is returned either way.
    if (info.length < declared - 0.5)
        info.error = fmt::format("only {:.1f} of its {:.1f} seconds are there", info.length, declared);
    return info;
}

// ------------------------------------------------------------------ tracks

namespace {
/// Decodes one stream of a file, frame by frame.
class StreamDecoder {
   public:
    // `mStream` is chosen from `mFile`, which must therefore be declared before it. Without a
    // stream of this kind `mCodec` stays null and `next` returns null from the first call on.
    StreamDecoder(AVMediaType kind, std::string_view bytes, std::stop_token stop)
        : mFile(bytes, std::move(stop)), mStream(mFile.selectStream(kind)) {
        if (mStream >= 0) mCodec = mFile.open(mStream);
        // Lets libav skip the packets of the other streams. `feed` still checks the stream of each
        // packet it gets.
        for (unsigned i = 0; i < mFile->nb_streams; ++i)
            if (static_cast<int>(i) != mStream) mFile->streams[i]->discard = AVDISCARD_ALL;
    }
    /// Returns the next frame, which is valid until the next call, or null at the end.
    const AVFrame* next() {
        // Asks the codec first and reads on only when it has no frame ready, because one packet
        // can give no frame or several.
        while (mCodec) {
            const int result = avcodec_receive_frame(mCodec.get(), mFrame.data);
            if (result >= 0) return mFrame.data;
            // EAGAIN means that the codec wants another packet. Other errors mark the track as
            // damaged, and decoding goes on with the next packet.
            if (result != AVERROR(EAGAIN) && result != AVERROR_EOF) isDamaged = true;
            // Tested after the codec was asked, so that the frames it held back at the end of the
            // file still come out.
            if (mIsAtEnd) break;
            feed();
        }
        return nullptr;
    }
    /// The current frame's timestamp in seconds.
    double time() const {
        // Meaningful only after `next` returned a frame. libav derives this timestamp from the
        // packet if the frame has none of its own; without either the time is 0.
        const int64_t time = mFrame.data->best_effort_timestamp;
        return time == AV_NOPTS_VALUE ? 0 : static_cast<double>(time) * av_q2d(mFile->streams[mStream]->time_base);
    }
    // Once set, it stays set for the rest of the track.
    bool isDamaged = false;

   private:
    /// Passes the next packet to the codec, and an empty one at the end of the file, which returns the remaining frames.
    void feed() {
        av_packet_unref(mPacket.data);
        mIsAtEnd = av_read_frame(mFile.operator->(), mPacket.data) < 0;
        // Nothing was sent, so `next` finds the codec still without a frame and calls again.
        if (!mIsAtEnd && mPacket.data->stream_index != mStream) return;
        if (avcodec_send_packet(mCodec.get(), mIsAtEnd ? nullptr : mPacket.data) < 0) isDamaged = true;
    }
    Container mFile;
    int mStream;
    Codec mCodec;
    Packet mPacket;
    Frame mFrame;
    bool mIsAtEnd = false;
};

// The converter is made at the first frame, since size and pixel format are known only then.
class VideoTrack : public Track<VideoFrame> {
   public:
    VideoTrack(std::string_view bytes, std::stop_token stop) : mFrames(AVMEDIA_TYPE_VIDEO, bytes, std::move(stop)) {}
    ~VideoTrack() override { sws_freeContext(mConverter); }
    bool isDamaged() const override { return mFrames.isDamaged; }
    bool read(VideoFrame& next) override;

   private:
    StreamDecoder mFrames;
    SwsContext* mConverter = nullptr;
};

// The converter starts without settings and takes them from the first pair of frames it converts.
class AudioTrack : public Track<AudioChunk> {
   public:
    AudioTrack(std::string_view bytes, std::stop_token stop) : mFrames(AVMEDIA_TYPE_AUDIO, bytes, std::move(stop)) {}
    ~AudioTrack() override { swr_free(&mConverter); }
    bool isDamaged() const override { return mFrames.isDamaged; }
    bool read(AudioChunk& next) override;

   private:
    StreamDecoder mFrames;
    SwrContext* mConverter = swr_alloc();
};
}  // namespace

bool VideoTrack::read(VideoFrame& next) {
    const AVFrame* const frame = mFrames.next();
    if (!frame) return false;
    next.time = mFrames.time();
    next.width = frame->width;
    next.height = frame->height;
    // Keeps the converter while size and format stay the same and replaces it when they change
    // within the file. On failure the old one is already freed, and null is stored in its place.
    mConverter = sws_getCachedContext(mConverter, frame->width, frame->height, static_cast<AVPixelFormat>(frame->format),
                                      frame->width, frame->height, AV_PIX_FMT_RGBA, SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!mConverter) throw FormatError("unsupported pixel format");
    const int* const colors = sws_getCoefficients(frame->colorspace);
    // Set for each frame, because the cached converter isn't chosen by colour space. The output
    // uses the full range from 0 to 255; brightness is 0, and 1 << 16 stands for a contrast and
    // saturation of 1.
    sws_setColorspaceDetails(mConverter, colors, frame->color_range == AVCOL_RANGE_JPEG, colors, 1, 0, 1 << 16, 1 << 16);
    // The converter writes blocks of 64 bytes, also beyond the end of a row, so it needs padded rows.
    const int rowSize = (frame->width * 4 + 63) / 64 * 64;
    // A width of 100 needs 400 bytes a row and gets 448. The 64 extra bytes take what is written
    // beyond the last row.
    std::vector<uint8_t> padded(static_cast<size_t>(rowSize) * static_cast<size_t>(frame->height) + 64);
    uint8_t* const planes[] = {padded.data(), nullptr, nullptr, nullptr};
    const int rowSizes[] = {rowSize, 0, 0, 0};
    sws_scale(mConverter, frame->data, frame->linesize, 0, frame->height, planes, rowSizes);
    next.pixels.resize(static_cast<size_t>(frame->width) * static_cast<size_t>(frame->height) * 4);
    // Drops the padding: at a width of 100, row 2 moves from byte 896 to byte 800.
    for (int y = 0; y < frame->height; ++y)
        std::copy_n(&padded[static_cast<size_t>(y) * static_cast<size_t>(rowSize)], frame->width * 4,
                    &next.pixels[static_cast<size_t>(y) * static_cast<size_t>(frame->width) * 4]);
    return true;
}

bool AudioTrack::read(AudioChunk& next) {
    const AVFrame* const frame = mFrames.next();
    if (!frame) return false;
    next.time = mFrames.time();
    Frame converted;
    // These three fields describe the wanted output. libav allocates the samples itself, as the
    // frame has no buffer yet.
    converted.data->sample_rate = SampleRate;
    converted.data->format = AV_SAMPLE_FMT_S16;
    av_channel_layout_default(&converted.data->ch_layout, 2);
    int result = swr_convert_frame(mConverter, converted.data, frame);
    if (result == AVERROR_INPUT_CHANGED) {  // the format changed within the file
        // Closing discards the settings, so the second attempt takes them from the new frame.
        swr_close(mConverter);
        result = swr_convert_frame(mConverter, converted.data, frame);
    }
    check(result, "cannot convert the sound");
    const auto* const samples = reinterpret_cast<const int16_t*>(converted.data->data[0]);
    // `nb_samples` counts per channel: 1024 of them are 2048 interleaved values. A chunk can be
    // empty while the converter holds samples back; this isn't the end of the track.
    next.samples.assign(samples, samples + converted.data->nb_samples * 2);
    return true;
}

template <class TrackType, class Item>
static std::unique_ptr<Track<Item>> open(std::string_view bytes, std::stop_token stop) {
    return std::make_unique<TrackType>(bytes, std::move(stop));
}
// The order must match the members of `Decoder`. `extern "C"` keeps the plain name that `dlsym`
// looks up and makes the constant visible outside, which a namespace-level `const` otherwise
// isn't.
extern "C" const Decoder decoderModule{readInfo, open<VideoTrack, VideoFrame>, open<AudioTrack, AudioChunk>};
