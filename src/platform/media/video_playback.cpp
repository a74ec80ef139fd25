#include "platform/media/video_playback.h"

#include <algorithm>
#include <cmath>

#include "platform/error.h"
#include "platform/media/video_player.h"

// How far the thread decodes ahead, and the tolerated difference between frames and sound.
static constexpr int64_t AudioAhead = SampleRate / 2;  // in samples of one channel
static constexpr int64_t MaxDrift = SampleRate / 10;   // in samples of one channel
static constexpr size_t FramesAhead = 4;

static int64_t toSamples(double seconds) { return std::llround(seconds * SampleRate); }

VideoPlayback::VideoPlayback(std::shared_ptr<const VideoClip> clip) : mClip(std::move(clip)) {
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

// ------------------------------------------------------------------ decoder thread

bool VideoPlayback::needsVideo() const { return !mVideoEnded && mVideoQueue.size() < FramesAhead; }
bool VideoPlayback::needsAudio() const {
    return !mAudioEnded && (mAudioQueue.empty() || mAudioQueue.back().end() < mNow + AudioAhead);
}

/// Queues a chunk. Timestamps in files are coarser than a sample, so a chunk is moved to the end of the previous one if
/// that is near. Otherwise small gaps would be audible.
void VideoPlayback::add(AudioChunk chunk) {
    int64_t begin = toSamples(chunk.time - mClip->startTime);
    if (!mAudioQueue.empty() && std::abs(begin - mAudioQueue.back().end()) < MaxDrift) begin = mAudioQueue.back().end();
    mAudioQueue.push_back({begin, std::move(chunk.samples)});
}

void VideoPlayback::decode(const std::stop_token& stop) {
    const auto video = decoder().openVideo(mClip->bytes, stop);
    const auto audio = decoder().openAudio(mClip->bytes, stop);
    std::unique_lock lock(mLock);
    while (mChanged.wait(lock, stop, [this] { return needsVideo() || needsAudio() || (mVideoEnded && mAudioEnded); })) {
        if (mVideoEnded && mAudioEnded) break;
        const bool isVideo = needsVideo();
        VideoFrame frame;
        AudioChunk chunk;
        bool wasRead = false;
        std::string errorText;
        lock.unlock();
        try {
            wasRead = isVideo ? video->read(frame) : audio->read(chunk);
        } catch (const FormatError& error) {  // ends this track; the other one continues
            errorText = error.what();
        }
        lock.lock();
        if (!errorText.empty()) mError = errorText;
        if (!wasRead)
            (isVideo ? mVideoEnded : mAudioEnded) = true;
        else if (isVideo)
            mVideoQueue.push_back(std::move(frame));
        else
            add(std::move(chunk));
    }
    if (mError.empty() && (video->isDamaged() || audio->isDamaged())) mError = "parts of the file are damaged";
}

// ------------------------------------------------------------------ playback

void VideoPlayback::update(double seconds, VideoTexture& texture) {
    {
        const std::lock_guard lock(mLock);
        mNow = toSamples(seconds);
        while (!mAudioQueue.empty() && mAudioQueue.front().end() < mNow - MaxDrift) mAudioQueue.pop_front();
        const auto isLater = [&](const VideoFrame& frame) { return frame.time - mClip->startTime > seconds; };
        const auto next = std::ranges::find_if(mVideoQueue, isLater);
        if (next != mVideoQueue.begin()) {
            VideoFrame& current = *std::prev(next);
            texture.width = current.width;
            texture.height = current.height;
            texture.pixels.swap(current.pixels);
            ++texture.frameCount;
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
    for (const QueuedAudio& chunk : mAudioQueue) {
        const int64_t from = std::max(chunk.begin, mAudioPosition), to = std::min(chunk.end(), end);
        if (from >= to) continue;
        const auto source = static_cast<size_t>(from - chunk.begin), target = static_cast<size_t>(from - mAudioPosition);
        std::copy_n(&chunk.samples[source * 2], (to - from) * 2, &out[target * 2]);
    }
    mAudioPosition = end;
}
