#include "plugins/dsp/AudioDsp.h"

#include "audio/AudioOptions.h"
#include "core/texts/MessageTable.h"
#include "filterbase/PlugInModule.h"

namespace {

constexpr TMessage tooManyFrames { "PlugInTooManyFramesMsg", "너무 긴 소리를 돌려주어 결과를 사용하지 않습니다." };

constexpr size_t mostFrames = 1024; // in one call
constexpr size_t mostGrowth = 4;    // of what comes back

} // namespace

TAudioDsp::TAudioDsp(TSettingsStore& settings)
    : TDspPlugInList(settings)
    , options(settings.Options().Get<TAudioOptions>())
{
}

void TAudioDsp::ProcessAudioDsp(TSoundBlock& block)
{
    if (!IsActive() || (options.UseOnlt2CH && block.Format().Channels > 2))
        return;
    // The modules know whole numbers only. A float has no more than 24 bits.
    if (options.UseOnly16BPS)
        block.ConvertTo(br16BitInteger);
    else if (block.Format().IsFloat())
        block.ConvertTo(br32BitInteger);
    ForEachActive([&](winampDSPModule& module, const QString& fileName) {
        if (!module.ModifySamples || Process(module, block) || std::exchange(failed, &module) == &module)
            return;
        NotePlugInProblem(fileName, tooManyFrames);
    });
}

// False: it broke its word. The block stays as it was.
bool TAudioDsp::Process(winampDSPModule& module, TSoundBlock& block)
{
    const TSoundFormat& format = block.Format();
    const size_t frameBytes = format.FrameBytes();
    size_t length = 0;
    for (std::span<const std::byte> rest = block.Bytes(); !rest.empty();) {
        const auto chunk = rest.first(std::min(rest.size(), mostFrames * frameBytes));
        const size_t most = chunk.size() * mostGrowth;
        processed.resize(std::max(processed.size(), length + most));
        std::ranges::copy(chunk, processed.begin() + ptrdiff_t(length));
        const int32_t frames = module.ModifySamples(&module, processed.data() + length,
            int32_t(chunk.size() / frameBytes), format.Bits(), format.Channels, format.Rate);
        const size_t answered = size_t(std::max(frames, 0)) * frameBytes;
        if (answered > most)
            return false;
        length += answered;
        rest = rest.subspan(chunk.size());
    }
    block.Assign(format, std::span(processed).first(length));
    return true;
}
