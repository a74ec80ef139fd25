#include "platform/media/video_playback.h"

#include <algorithm>
#include <cmath>

#include "platform/error.h"
#include "platform/media/media.h"

static constexpr int64_t AudioAhead = SampleRate / 2;   // of sound, in samples
static constexpr int64_t MaxDrift = SampleRate / 10;  // what nobody notices between picture and sound
static constexpr size_t FramesAhead = 4;

static int64_t toSamples(double seconds) { return std::llround(seconds * SampleRate); }

VideoPlayback::VideoPlayback(std::shared_ptr<const VideoClip> film) : mClip(std::move(film)) {
    mThread = std::jthread([this](const std::stop_token& stop) {
        try {
            decode(stop);
        } catch (const std::exception& error) {
            const std::lock_guard lock(mLock);
            mError = error.what();
        }
    });
}

void VideoPlayback::stop() {
    mThread.request_stop();
    if (mThread.joinable()) mThread.join();
    const std::lock_guard lock(mLock);
    mVideoQueue.clear();
    mAudioQueue.clear();
}

std::string VideoPlayback::takeError() {
    const std::lock_guard lock(mLock);
    return std::exchange(mError, {});
}

// ------------------------------------------------------------------ on the film's own thread

bool VideoPlayback::needsVideo() const { return !mVideoEnded && mVideoQueue.size() < FramesAhead; }
bool VideoPlayback::needsAudio() const { return !mAudioEnded && (mAudioQueue.empty() || mAudioQueue.back().end() < mNow + AudioAhead); }

/// Files say when a piece begins in steps that are coarser than a sample: pieces that touch stay without a gap.
void VideoPlayback::add(AudioChunk piece) {
    int64_t begin = toSamples(piece.time - mClip->begin);
    if (!mAudioQueue.empty() && std::abs(begin - mAudioQueue.back().end()) < MaxDrift) begin = mAudioQueue.back().end();
    mAudioQueue.push_back({begin, std::move(piece.samples)});
}

void VideoPlayback::decode(const std::stop_token& stop) {
    const auto pictures = decoder().openVideo(mClip->bytes, stop);
    const auto sound = decoder().openAudio(mClip->bytes, stop);
    std::unique_lock lock(mLock);
    while (mChanged.wait(lock, stop, [this] { return needsVideo() || needsAudio() || (mVideoEnded && mAudioEnded); })) {
        if (mVideoEnded && mAudioEnded) break;
        const bool isPicture = needsVideo();
        VideoFrame picture;
        AudioChunk piece;
        bool isThere = false;
        std::string fault;
        lock.unlock();
        try {
            isThere = isPicture ? pictures->read(picture) : sound->read(piece);
        } catch (const FormatError& error) {  // the other half goes on
            fault = error.what();
        }
        lock.lock();
        if (!fault.empty()) mError = fault;
        if (!isThere)
            (isPicture ? mVideoEnded : mAudioEnded) = true;
        else if (isPicture)
            mVideoQueue.push_back(std::move(picture));
        else
            add(std::move(piece));
    }
    if (mError.empty() && (pictures->isDamaged() || sound->isDamaged())) mError = "some of it is damaged";
}

// ------------------------------------------------------------------ what is seen and heard

void VideoPlayback::update(double seconds, VideoTexture& screen) {
    {
        const std::lock_guard lock(mLock);
        mNow = toSamples(seconds);
        while (!mAudioQueue.empty() && mAudioQueue.front().end() < mNow - MaxDrift) mAudioQueue.pop_front();
        const auto next = std::ranges::find_if(mVideoQueue, [&](const auto& each) { return each.time - mClip->begin > seconds; });
        if (next != mVideoQueue.begin()) {
            VideoFrame& shown = *std::prev(next);
            screen.width = shown.width;
            screen.height = shown.height;
            screen.pixels.swap(shown.pixels);
            ++screen.frameCount;
            mVideoQueue.erase(mVideoQueue.begin(), next);
        }
    }
    mChanged.notify_one();
}

void VideoPlayback::read(std::span<int16_t> out) {
    const std::lock_guard lock(mLock);
    if (mAudioPosition > mNow + MaxDrift) return;
    if (mAudioPosition < mNow - MaxDrift) mAudioPosition = mNow;
    const int64_t end = mAudioPosition + static_cast<int64_t>(out.size() / 2);
    for (const QueuedAudio& piece : mAudioQueue) {
        const int64_t from = std::max(piece.begin, mAudioPosition), to = std::min(piece.end(), end);
        if (from < to) std::copy_n(&piece.samples[static_cast<size_t>(from - piece.begin) * 2], (to - from) * 2, &out[static_cast<size_t>(from - mAudioPosition) * 2]);
    }
    mAudioPosition = end;
}
