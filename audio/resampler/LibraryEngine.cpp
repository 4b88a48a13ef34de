// The converters of libsamplerate: https://libsndfile.github.io/libsamplerate/api_full.html
#include "audio/resampler/ResampleEngine.h"

#if __has_include(<samplerate.h>)
#include "filterbase/CodecModule.h"

#include <samplerate.h>

namespace {

// The order of the members matters: IsThere fills the pointers, so it must come after their
// initialisers, which would set them back to null. It is false as soon as one function is missing.
struct TLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder("libsamplerate.so.0");
    decltype(&src_new) New = nullptr;
    decltype(&src_process) Process = nullptr;
    decltype(&src_reset) Reset = nullptr;
    decltype(&src_delete) Delete = nullptr;
    bool IsThere = Module.Bind(New, "src_new") && Module.Bind(Process, "src_process") && Module.Bind(Reset, "src_reset")
        && Module.Bind(Delete, "src_delete");
};

class TLibraryEngine : public TResampleEngine {
public:
    TLibraryEngine(TLibrary library, SRC_STATE* state, const TRateChange& change)
        : library(std::move(library))
        , state(state)
        , channels(change.Channels)
        , ratio(double(change.OutRate) / change.InRate)
    {
    }
    // Runs before the members go, so the library is still held when its function is called.
    ~TLibraryEngine() override { library.Delete(state); }

    void Resample(std::span<const float> in, std::vector<float>& out) override
    {
        // The zeroed end_of_input tells the converter that more blocks will follow.
        SRC_DATA data {};
        data.data_in = in.data();
        data.input_frames = long(in.size() / channels);
        // 480 frames from 44100 to 48000 Hz get room for 522 + 16 = 538.
        data.output_frames = long(double(data.input_frames) * ratio) + 16;
        data.src_ratio = ratio;
        output.resize(size_t(data.output_frames) * channels);
        data.data_out = output.data();
        // One call may leave input over, so this repeats until all is used. It also ends on an
        // error, or when a call neither takes nor makes a frame, which would otherwise loop
        // forever.
        while (data.input_frames > 0 && library.Process(state, &data) == 0
            && data.input_frames_used + data.output_frames_gen > 0) {
            out.insert(out.end(), output.begin(), output.begin() + data.output_frames_gen * ptrdiff_t(channels));
            data.data_in += size_t(data.input_frames_used) * channels;
            data.input_frames -= data.input_frames_used;
        }
    }

    void Flush() override { library.Reset(state); }

private:
    const TLibrary library;
    SRC_STATE* const state;
    const size_t channels;
    const double ratio;
    std::vector<float> output;
};

} // namespace

// Null if the library or one of its functions is missing, or if it refuses the converter or the
// channels; the caller then falls back on the internal engine.
std::unique_ptr<TResampleEngine> LibraryEngine(const TRateChange& change, int converter)
{
    TLibrary library;
    int error = 0;
    SRC_STATE* const state = library.IsThere ? library.New(converter, int(change.Channels), &error) : nullptr;
    return state ? std::make_unique<TLibraryEngine>(std::move(library), state, change) : nullptr;
}

#else // the library was missing when the player was built

std::unique_ptr<TResampleEngine> LibraryEngine(const TRateChange&, int) { return nullptr; }

#endif
