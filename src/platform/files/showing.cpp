/*
 * One thread decodes a film into two short queues while `goOn` takes pictures out by the game's
 * time and `read` copies sound into a caller's buffer. One mutex guards the queues, both times,
 * the end flags and the fault; decoding itself runs without it. `goOn` moves the time forward,
 * which makes room in the queues, and then wakes the thread. Pictures and sound end separately, so
 * one half can go on without the other.
 */
#include "platform/files/showing.h"

#include <algorithm>
#include <cmath>

#include "platform/error.h"
#include "platform/files/media.h"

static constexpr int64_t Ahead = SampleRate / 2;   // of sound, in samples
static constexpr int64_t Apart = SampleRate / 10;  // what nobody notices between picture and sound
static constexpr size_t PicturesAhead = 4;

static int64_t toSamples(double seconds) { return std::llround(seconds * SampleRate); }

Showing::Showing(std::shared_ptr<const VideoClip> film) : mFilm(std::move(film)) {
    mThread = std::jthread([this](const std::stop_token& stop) {
        // An exception that left the thread's function would end the whole program, so it is kept
        // as text for `takeFault`.
        try {
            decode(stop);
        } catch (const std::exception& error) {
            const std::lock_guard lock(mLock);
            mFault = error.what();
        }
    });
}

void Showing::stop() {
    // The thread must be over before the queues are cleared, or it could fill them again. The lock
    // is taken only after the join, because the thread needs it to finish.
    mThread.request_stop();
    if (mThread.joinable()) mThread.join();
    const std::lock_guard lock(mLock);
    mPictures.clear();
    mSound.clear();
}

std::string Showing::takeFault() {
    const std::lock_guard lock(mLock);
    return std::exchange(mFault, {});
}

// ------------------------------------------------------------------ on the film's own thread

bool Showing::wantsPicture() const { return !mPicturesEnd && mPictures.size() < PicturesAhead; }
bool Showing::wantsSound() const { return !mSoundEnds && (mSound.empty() || mSound.back().end() < mNow + Ahead); }

/// Files say when a piece begins in steps that are coarser than a sample: pieces that touch stay without a gap.
void Showing::add(FilmSound piece) {
    int64_t begin = toSamples(piece.time - mFilm->begin);
    // If the last piece ends at 1003 and this one would begin at 1000, it begins at 1003. A
    // difference of a tenth of a second or more stays as a real gap.
    if (!mSound.empty() && std::abs(begin - mSound.back().end()) < Apart) begin = mSound.back().end();
    mSound.push_back({begin, std::move(piece.samples)});
}

void Showing::decode(const std::stop_token& stop) {
    const auto pictures = decoder().pictures(mFilm->bytes, stop);
    const auto sound = decoder().sound(mFilm->bytes, stop);
    std::unique_lock lock(mLock);
    while (mChanged.wait(lock, stop, [this] { return wantsPicture() || wantsSound() || (mPicturesEnd && mSoundEnds); })) {
        if (mPicturesEnd && mSoundEnds) break;
        // Pictures go first: sound is decoded when their queue is full or at its end.
        const bool isPicture = wantsPicture();
        FilmPicture picture;
        FilmSound piece;
        bool isThere = false;
        std::string fault;
        // `goOn` and `read` need not wait for the decoder. Only this thread adds to the queues, so
        // there is still room afterwards.
        lock.unlock();
        try {
            isThere = isPicture ? pictures->read(picture) : sound->read(piece);
        } catch (const FormatError& error) {  // the other half goes on
            fault = error.what();
        }
        lock.lock();
        if (!fault.empty()) mFault = fault;
        if (!isThere)
            (isPicture ? mPicturesEnd : mSoundEnds) = true;
        else if (isPicture)
            mPictures.push_back(std::move(picture));
        else
            add(std::move(piece));
    }
    if (mFault.empty() && (pictures->isDamaged() || sound->isDamaged())) mFault = "some of it is damaged";
}

// ------------------------------------------------------------------ what is seen and heard

void Showing::goOn(double seconds, Screen& screen) {
    {
        const std::lock_guard lock(mLock);
        mNow = toSamples(seconds);
        while (!mSound.empty() && mSound.front().end() < mNow - Apart) mSound.pop_front();
        // With pictures at 0, 0.04 and 0.08 and a time of 0.05, `next` is the third: the second is
        // shown and the first is dropped. If none is due, the screen keeps what it has.
        const auto next = std::ranges::find_if(mPictures, [&](const auto& each) { return each.time - mFilm->begin > seconds; });
        if (next != mPictures.begin()) {
            FilmPicture& shown = *std::prev(next);
            screen.width = shown.width;
            screen.height = shown.height;
            screen.pixels.swap(shown.pixels);
            ++screen.shown;
            mPictures.erase(mPictures.begin(), next);
        }
    }
    mChanged.notify_one();
}

void Showing::read(std::span<int16_t> out) {
    const std::lock_guard lock(mLock);
    // The game stands still or is slow: `out` stays untouched and `mHeard` waits.
    if (mHeard > mNow + Apart) return;
    if (mHeard < mNow - Apart) mHeard = mNow;
    const int64_t end = mHeard + static_cast<int64_t>(out.size() / 2);
    for (const Piece& piece : mSound) {
        // With `mHeard` 1000 and 512 values in `out`, `end` is 1256. A piece from 900 to 1100
        // gives 1000 to 1100, which is 200 values from its index 200.
        const int64_t from = std::max(piece.begin, mHeard), to = std::min(piece.end(), end);
        if (from < to) std::copy_n(&piece.samples[static_cast<size_t>(from - piece.begin) * 2], (to - from) * 2, &out[static_cast<size_t>(from - mHeard) * 2]);
    }
    mHeard = end;
}
