// The converters of libsamplerate: https://libsndfile.github.io/libsamplerate/api_full.html
#include "audio/resampler/ResampleEngine.h"

#include "audio/speakers/Fir.h"
#include "filterbase/CodecModule.h"

#include <samplerate.h>

namespace {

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
    ~TLibraryEngine() override { library.Delete(state); }

    void Resample(std::span<const int16_t> in, std::vector<int16_t>& out) override
    {
        constexpr float fullScale = 32768;
        input.resize(in.size());
        std::ranges::transform(in, input.begin(), [](int16_t sample) { return sample / fullScale; });
        SRC_DATA data {};
        data.data_in = input.data();
        data.input_frames = long(in.size() / channels);
        data.output_frames = long(double(data.input_frames) * ratio) + 16;
        data.src_ratio = ratio;
        output.resize(size_t(data.output_frames) * channels);
        data.data_out = output.data();
        while (data.input_frames > 0 && library.Process(state, &data) == 0
            && data.input_frames_used + data.output_frames_gen > 0) {
            for (const float value : std::span(output).first(size_t(data.output_frames_gen) * channels))
                out.push_back(RoundToInt16(value * fullScale));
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
    std::vector<float> input, output;
};

} // namespace

std::unique_ptr<TResampleEngine> LibraryEngine(const TRateChange& change, int converter)
{
    TLibrary library;
    int error = 0;
    SRC_STATE* const state = library.IsThere ? library.New(converter, int(change.Channels), &error) : nullptr;
    return state ? std::make_unique<TLibraryEngine>(std::move(library), state, change) : nullptr;
}
