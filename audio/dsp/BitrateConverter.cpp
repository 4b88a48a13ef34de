#include "audio/dsp/BitrateConverter.h"

#include "audio/dsp/Samples.h"

#include <type_traits>

namespace {

template <class From, class To> void Convert(const From* __restrict from, To* __restrict to, size_t count)
{
    constexpr double factor = To::FullScale / From::FullScale;
    for (size_t i = 0; i < count; i++) {
        if constexpr (std::is_same_v<From, To>)
            to[i] = from[i];
        else if constexpr (std::is_same_v<From, TSampleFloat> && std::is_same_v<To, TSample16>)
            to[i].Value = RoundToInt16(from[i].Value * float(factor));
        else if constexpr (std::is_same_v<To, TSampleFloat>)
            to[i].Value = float(int(from[i].Get())) * float(factor);
        else if constexpr (std::is_same_v<From, TSampleFloat>)
            to[i].Round(from[i].Value * factor);
        else if constexpr (factor > 1)
            to[i].Set(from[i].Get() * int(factor));
        else
            to[i].Set(int(from[i].Get()) / int(1 / factor));
    }
}

} // namespace

size_t TBitrateConverter::Process(
    std::span<const std::byte> input, TBitRate inputDepth, std::vector<std::byte>& output) const
{
    size_t written = 0;
    WithSampleType(inputDepth, [&]<class From>(From) {
        WithSampleType(BitRate, [&]<class To>(To) {
            const size_t count = input.size() / sizeof(From);
            written = count * sizeof(To);
            if (output.size() < written)
                output.resize(written);
            Convert(reinterpret_cast<const From*>(input.data()), reinterpret_cast<To*>(output.data()), count);
        });
    });
    return written;
}
