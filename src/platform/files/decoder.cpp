#include "platform/files/decoder.h"

#include <dlfcn.h>

#include "platform/error.h"
#include "platform/machine/process.h"

const Decoder& decoder() {
    static const Decoder& loaded = []() -> const Decoder& {
        void* const module = ::dlopen(besideMe("libdecoder.so").c_str(), RTLD_NOW);
        const void* const made = module ? ::dlsym(module, "decoderModule") : nullptr;
        if (!made) throw FormatError(std::string("nothing can be decoded: ") + ::dlerror());
        return *static_cast<const Decoder*>(made);
    }();
    return loaded;
}

MediaInfo readMediaInfo(std::string_view bytes) {
    try {
        return decoder().measure(bytes);
    } catch (const FormatError& error) {
        return {0, 0, error.what()};
    }
}

Samples readSamples(std::string_view bytes) {
    constexpr size_t Longest = 600 * SampleRate * 2;  // ten minutes
    const auto track = decoder().sound(bytes, {});
    Samples all;
    for (FilmSound piece; track->read(piece);) {
        all.insert(all.end(), piece.samples.begin(), piece.samples.end());
        if (all.size() > Longest) throw FormatError("it is too long for a sound");
    }
    if (all.empty()) throw FormatError("it is silent");
    return all;
}
