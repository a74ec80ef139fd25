/*
 * Encodes RGBA pictures and optional stereo sound with FFmpeg and interleaves them in one file.
 * The constructor opens the encoders and the file, writes the header and encodes the whole sound;
 * addFrame then converts and encodes one picture at a time, and finish must follow the last one to
 * flush the encoder and write the trailer. Pictures and sound both go through writeFrame, which
 * reuses a single packet. The video stream is created first, so it is stream 0 and the sound is
 * stream 1.
 */
#include "video_renderer/video_writer.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "platform/error.h"

// FFmpeg reports errors as negative numbers; other results pass through unchanged.
static int check(int result, const std::string& what) {
    char reason[AV_ERROR_MAX_STRING_SIZE];
    if (result < 0) throw IoError(what + ": " + av_make_error_string(reason, sizeof reason, result));
    return result;
}

// Owns the FFmpeg objects. The pointers start as null, so the destructor also cleans up after a
// constructor that threw halfway.
struct VideoWriter::Encoder {
    AVFormatContext* file = nullptr;
    AVCodecContext *videoCodec = nullptr, *sound = nullptr;
    SwsContext* converter = nullptr;
    AVFrame* frame = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();

    ~Encoder() {
        av_packet_free(&packet);
        av_frame_free(&frame);
        sws_freeContext(converter);
        avcodec_free_context(&videoCodec);
        avcodec_free_context(&sound);
        // avio_closep sets the pointer to null, so nothing is closed twice after finish.
        if (file) avio_closep(&file->pb);
        avformat_free_context(file);
    }
    AVCodecContext* createCodec(const char* name) const {
        const AVCodec* codec = avcodec_find_encoder_by_name(name);
        if (!codec) throw IoError(std::string("there is no encoder ") + name);
        AVCodecContext* context = avcodec_alloc_context3(codec);
        // Some containers, such as MP4, keep the codec headers in the file header instead of the
        // packets. The flag has to be set before the encoder is opened.
        if (file->oformat->flags & AVFMT_GLOBALHEADER) context->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        return context;
    }
    // Expects a fully configured encoder: opening it fixes the parameters that are then copied to
    // the stream. The order of the calls decides the stream numbers.
    void addStream(AVCodecContext* encoder) const {
        check(avcodec_open2(encoder, nullptr, nullptr), encoder->codec->name);
        AVStream* stream = avformat_new_stream(file, nullptr);
        stream->time_base = encoder->time_base;
        check(avcodec_parameters_from_context(stream->codecpar, encoder), encoder->codec->name);
    }
    /// Encodes a frame and writes the finished packets. Null flushes the frames that the encoder still holds.
    void writeFrame(AVCodecContext* encoder, int stream, const AVFrame* frameOrNull) const {
        check(avcodec_send_frame(encoder, frameOrNull), encoder->codec->name);
        // An encoder may hold frames back, so one frame can yield no packet or several.
        while (avcodec_receive_packet(encoder, packet) >= 0) {
            packet->stream_index = stream;
            if (packet->duration == 0) packet->duration = 1;  // otherwise players skip the last frame
            // Writing the header may change a stream's time base. At 25 frames per second, frame 3
            // becomes 120 in a stream that counts milliseconds.
            av_packet_rescale_ts(packet, encoder->time_base, file->streams[stream]->time_base);
            check(av_interleaved_write_frame(file, packet), file->url);
        }
    }
    // Converts the sound to the encoder's format and rate, and cuts it into pieces of the size the
    // encoder asks for.
    void writeAudio(const Samples& samples) {
        SwrContext* resampler = nullptr;
        AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
        check(swr_alloc_set_opts2(&resampler, &stereo, sound->sample_fmt, sound->sample_rate, &stereo, AV_SAMPLE_FMT_S16,
                                  SampleRate, 0, nullptr), "sound");
        check(swr_init(resampler), "sound");
        auto* input = reinterpret_cast<const uint8_t*>(samples.data());
        int count = static_cast<int>(samples.size() / 2);
        // Time stamps count samples: with a frame size of 1024 the pieces start at 0, 1024, 2048.
        for (int64_t at = 0;; at += sound->frame_size) {  // the resampler keeps samples that do not fit into the frame
            AVFrame* piece = av_frame_alloc();
            piece->format = sound->sample_fmt;
            piece->sample_rate = sound->sample_rate;
            piece->nb_samples = sound->frame_size;
            piece->pts = at;
            av_channel_layout_copy(&piece->ch_layout, &stereo);
            check(av_frame_get_buffer(piece, 0), "sound");
            const int converted = swr_convert(resampler, piece->data, sound->frame_size, &input, count);
            if (converted == sound->frame_size) writeFrame(sound, 1, piece);
            av_frame_free(&piece);
            if (converted < sound->frame_size) break;
            // The first call handed over all the input; later calls only drain what the resampler
            // has buffered.
            input = nullptr;
            count = 0;
        }
        swr_free(&resampler);
        writeFrame(sound, 1, nullptr);
    }
};

VideoWriter::VideoWriter(const std::string& file, int width, int height, int framesPerSecond, const Samples& sound)
    : mEncoder(std::make_unique<Encoder>()) {
    Encoder& encoder = *mEncoder;
    check(avformat_alloc_output_context2(&encoder.file, nullptr, nullptr, file.c_str()), file);
    encoder.file->flags |= AVFMT_FLAG_BITEXACT;  // the same input gives the same file
    encoder.file->max_interleave_delta = 0;      // buffers without a limit, because all audio arrives before the first frame
    const bool isWebm = file.ends_with(".webm");
    AVCodecContext* video = encoder.videoCodec = encoder.createCodec(isWebm ? "libvpx-vp9" : "libx264");
    video->width = width;
    video->height = height;
    video->pix_fmt = AV_PIX_FMT_YUV420P;
    // Matches the coefficients that swscale uses by default, so players turn the colours back
    // correctly.
    video->colorspace = AVCOL_SPC_SMPTE170M;
    // One tick is one frame, which lets addFrame simply count up.
    video->time_base = {1, framesPerSecond};
    video->framerate = {framesPerSecond, 1};
    // At most ten seconds between key frames, 250 frames at 25 per second.
    video->gop_size = 10 * framesPerSecond;
    av_opt_set(video->priv_data, "crf", isWebm ? "34" : "25", 0);
    // Only libvpx knows this option; libx264 rejects it, and the unchecked result lets that pass.
    av_opt_set(video->priv_data, "cpu-used", "2", 0);
    encoder.addStream(video);
    if (!sound.empty()) {
        encoder.sound = encoder.createCodec(isWebm ? "libopus" : "aac");
        encoder.sound->sample_rate = 48000;
        encoder.sound->sample_fmt = encoder.sound->codec->sample_fmts[0];
        encoder.sound->time_base = {1, 48000};
        encoder.sound->bit_rate = 96000;
        av_channel_layout_default(&encoder.sound->ch_layout, 2);
        encoder.addStream(encoder.sound);
    }
    check(avio_open(&encoder.file->pb, file.c_str(), AVIO_FLAG_WRITE), file);
    check(avformat_write_header(encoder.file, nullptr), file);
    if (!sound.empty()) encoder.writeAudio(sound);
    encoder.frame->width = width;
    encoder.frame->height = height;
    encoder.frame->format = AV_PIX_FMT_YUV420P;
    encoder.frame->colorspace = video->colorspace;
    encoder.converter = sws_getContext(width, height, AV_PIX_FMT_RGBA, width, height, AV_PIX_FMT_YUV420P, SWS_BICUBIC, nullptr,
                                       nullptr, nullptr);
}

// Defined here because unique_ptr needs the complete Encoder to delete it.
VideoWriter::~VideoWriter() = default;

void VideoWriter::addFrame(const std::vector<uint8_t>& pixels) {
    AVFrame* const frame = mEncoder->frame;
    // No buffer yet means this is the first picture, with time stamp 0. This must be read before
    // the next line allocates the buffer.
    const int64_t next = frame->data[0] ? frame->pts + 1 : 0;
    if (!frame->data[0]) check(av_frame_get_buffer(frame, 0), "video frame");
    // The encoder may still refer to the previous picture's buffer; in that case this makes a
    // copy, so that picture is not overwritten.
    check(av_frame_make_writable(frame), "video frame");
    const uint8_t* const planes[] = {pixels.data(), nullptr, nullptr, nullptr};
    // Rows are packed without padding: a width of 960 gives 3840 bytes.
    const int strides[] = {frame->width * 4, 0, 0, 0};
    sws_scale(mEncoder->converter, planes, strides, 0, frame->height, frame->data, frame->linesize);
    frame->pts = next;
    mEncoder->writeFrame(mEncoder->videoCodec, 0, frame);
}

// Flushing has to come before the trailer, which completes the file. Closing here rather than in
// the destructor lets a failure be reported.
void VideoWriter::finish() {
    mEncoder->writeFrame(mEncoder->videoCodec, 0, nullptr);
    check(av_write_trailer(mEncoder->file), mEncoder->file->url);
    check(avio_closep(&mEncoder->file->pb), mEncoder->file->url);
}
