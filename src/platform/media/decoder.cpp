#include "platform/media/decoder.h"

#include <dlfcn.h>

#include "platform/error.h"
#include "platform/system/process.h"

const Decoder& decoder() {
    static const Decoder& loaded = []() -> const Decoder& {
        void* const module = ::dlopen(pathBesideProgram("libdecoder.so").c_str(), RTLD_NOW);
        const void* const made = module ? ::dlsym(module, "decoderModule") : nullptr;
        if (!made) throw FormatError(std::string("nothing can be decoded: ") + ::dlerror());
        return *static_cast<const Decoder*>(made);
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
    constexpr size_t MaxSamples = 600 * SampleRate * 2;  // ten minutes
    const auto track = decoder().openAudio(bytes, {});
    Samples all;
    for (AudioChunk piece; track->read(piece);) {
        all.insert(all.end(), piece.samples.begin(), piece.samples.end());
        if (all.size() > MaxSamples) throw FormatError("it is too long for a sound");
    }
    if (all.empty()) throw FormatError("it is silent");
    return all;
}
