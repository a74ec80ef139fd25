/*
 * Hands out the decoder library's function table, loaded once, and turns its errors into
 * `MediaInfo::error` or gathers a whole sound into one list of samples.
 */
#include "platform/media/decoder.h"

#include <dlfcn.h>

#include "platform/error.h"
#include "platform/system/process.h"

const Decoder& decoder() {
    // An exception leaves the static uninitialised, so the next call tries to load again.
    static const Decoder& loaded = []() -> const Decoder& {
        void* const library = ::dlopen(pathBesideProgram("libdecoder.so").c_str(), RTLD_NOW);
        const void* const functions = library ? ::dlsym(library, "decoderModule") : nullptr;
        if (!functions) throw FormatError(std::string("cannot load the decoder library: ") + ::dlerror());
        return *static_cast<const Decoder*>(functions);
    }();
    return loaded;
}

MediaInfo readMediaInfo(std::string_view bytes) {
    try {
        return decoder().readInfo(bytes);
    } catch (const FormatError& error) {
        return {0, 0, error.what()};
    }
}

Samples decodeSamples(std::string_view bytes) {
    // The empty stop token never requests a stop, so the loop below runs to the track's end.
    const auto track = decoder().openAudio(bytes, {});
    Samples samples;
    for (AudioChunk chunk; track->read(chunk);) samples.insert(samples.end(), chunk.samples.begin(), chunk.samples.end());
    if (samples.empty()) throw FormatError("the file contains no sound");
    return samples;
}
