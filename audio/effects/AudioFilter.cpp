#include "audio/effects/AudioFilter.h"

#include "audio/AudioOptions.h"
#include "audio/SoundOutlets.h"
#include "audio/effects/LevelEffects.h"
#include "audio/speakers/Speakers.h"

#include <cmath>

namespace {

// Null: it is off.
template <class Effect> Effect* Switched(bool isOn, std::optional<Effect>& effect, const TSoundBlock& block)
{
    if (!isOn)
        effect.reset();
    else if (!effect)
        effect.emplace(block.Format());
    return effect ? &*effect : nullptr;
}

// Which of the six levels a speaker has.
std::optional<int> LevelNumber(uint32_t speaker)
{
    using namespace SpeakerBit;
    constexpr uint32_t places[] = { FrontLeft, FrontRight, Centre, Lfe, BackLeft | SideLeft, BackRight | SideRight };
    for (int number = 0; number < int(std::size(places)); number++) {
        if (places[number] & speaker)
            return number;
    }
    return {};
}

bool IsShortOrFloat(const TSoundFormat& format) { return format.Depth == br16BitInteger || format.IsFloat(); }

} // namespace

void TAudioFilter::Reset() { stages.reset(); }

void TAudioFilter::Process(TSoundBlock& block, const TEffectWishes& wishes)
{
    const TSoundFormat format = block.Format();
    if (!stages || stages->Format != format) {
        stages = std::make_unique<TStages>();
        stages->Format = format;
    }
    Amplify(block, wishes);
    LimitBand(block);
    if (options.Audio3DEffect)
        TDCSound3D::Process(block, options.Audio3DVolume);
    if (options.AduioPhaseInvert)
        TDCPhaseInvert::Process(block);
    if (auto* voice = Switched(options.AudioAmpVoice && IsShortOrFloat(format), stages->Voice, block))
        voice->Process(block);
    Compress(block);
    ProcessIn16Bits(block, wishes);
    block.ConvertTo(format.Depth);
    Enhance(block);
    ChangeSpeed(block, wishes);
    Equalize(block);
    if (wishes.MergeRL && (format.Channels != 2 || wishes.RmLeft == wishes.RmRight))
        TDCDownMix::Process(block);
}

void TAudioFilter::Amplify(TSoundBlock& block, const TEffectWishes& wishes)
{
    if (options.AudioUseAC3DTSAmp && wishes.IsAc3OrDts) {
        const int tenthsOfDecibel = std::min<int>(options.AudioAC3DTSAmp, 1000);
        TDCAmplify::Process(block, int(std::lrint(TDCAmplify::unity * std::pow(10, tenthsOfDecibel / 200.0))));
    }
    TDCAmplify::Process(block, options.AudioAmp);
    if (!options.AudioUsingSepaAmp)
        return;
    for (int channel = 0; channel < block.Format().Channels; channel++) {
        if (const auto number = LevelNumber(block.Format().SpeakerOf(channel)))
            TDCAmplify::Process(block, channel, options.AudioAmpSepa[*number]);
    }
}

void TAudioFilter::LimitBand(TSoundBlock& block)
{
    const bool isOn = options.AudioUseBandPass;
    const int highest = options.AudioLowPassCutoff, lowest = options.AudioHighPassCutoff;
    if (auto* lowPass = Switched(isOn && highest < 10000, stages->LowPass, block))
        lowPass->Process(block, highest);
    if (auto* highPass = Switched(isOn && lowest > 1, stages->HighPass, block))
        highPass->Process(block, lowest);
}

void TAudioFilter::Compress(TSoundBlock& block)
{
    auto* compressor = Switched(options.AudioUseDynCompress, stages->Compressor, block);
    if (!compressor)
        return;
    compressor->AttackTime = float(options.AudioDynAttack2) / 1000;
    compressor->DecayTime = float(options.AudioDynDecay2) / 1000;
    compressor->ThresholdDB = float(options.AudioDynThreshold2) / 100;
    compressor->Ratio = float(options.AudioDynRatio2) / 10;
    compressor->GainDB = float(options.AudioDynGain2) / 10;
    compressor->Process(block);
}

// The first of these that is on takes the block to 16 bits.
void TAudioFilter::ProcessIn16Bits(TSoundBlock& block, const TEffectWishes& wishes)
{
    const auto narrowed = [&]() -> TSoundBlock& {
        block.ConvertTo(br16BitInteger);
        return block;
    };
    if (wishes.RmLeft)
        RemoveChannel(narrowed(), TSide::Left);
    if (wishes.RmRight)
        RemoveChannel(narrowed(), TSide::Right);
    if (options.AudioSwapRL)
        SwapChannels(narrowed());
    if (options.AudioUseAutoGain_2)
        ControlGain(narrowed());
    if (auto* crystality = Switched(options.AudioXtalUse, stages->Crystality, block)) {
        crystality->Process(narrowed(),
            { options.AudioXtalfilter_level, options.AudioXtalbext_level, options.AudioXtalecho_level,
                options.AudioXtalstereo_level, options.AudioXtalfeedback_level, options.AudioXtalharmonics_level });
    }
    if (auto* denoise = Switched(options.AudioUseDeNoise, stages->Denoise, block))
        denoise->Process(narrowed(), options.AudioDeNoiseVal);
    if (options.UseAudioPlugIn && wishes.Plugins)
        wishes.Plugins->RunAudioDspPlugins(block);
    if (options.AudioRemoveVoice)
        RemoveVoice(narrowed());
    if (wishes.MergeRL && wishes.RmLeft != wishes.RmRight) // what is left may have changed sides
        CopyChannel(block, wishes.RmLeft != options.AudioSwapRL ? TSide::Left : TSide::Right);
}

void TAudioFilter::ControlGain(TSoundBlock& block)
{
    autoGain.HqMix = options.AudioAGUseHQMix;
    autoGain.Boost = options.AudioAGUseBoost;
    autoGain.SetSmooth(options.AudioAGSmooth);
    autoGain.Target = options.AudioAutoGain;
    autoGain.Type = options.AudioAutoGainType;
    autoGain.Process(block);
}

void TAudioFilter::Enhance(TSoundBlock& block)
{
    if (auto* reverb = Switched(options.AudioFreeverbUse, stages->Reverb, block)) {
        reverb->Process(block,
            { options.AudioFreeverbRoomSize, options.AudioFreeverbDamping, options.AudioFreeverbWetLevel,
                options.AudioFreeverbDryLevel, options.AudioFreeverbWidth, options.AudioFreeverbMode });
    }
    if (auto* bass = Switched(options.AudioUseTrueBass, stages->Bass, block))
        bass->Process(block, options.AudioTrueBass);
    if (auto* treble = Switched(options.AudioUseTrebleEnhance, stages->Treble, block))
        treble->Process(block, options.AudioTrebleEnhance);
}

void TAudioFilter::ChangeSpeed(TSoundBlock& block, const TEffectWishes& wishes)
{
    if (auto* pitchScale = Switched(wishes.Pitch != 1, stages->PitchScale, block))
        pitchScale->Process(block, wishes.Pitch);

    if (std::exchange(stages->Speed, wishes.Speed) != wishes.Speed) {
        stages->Stretcher.emplace<std::monostate>();
        stages->Held = 0;
    }
    const auto stretch = [&]<class Stretcher>(std::type_identity<Stretcher>) {
        if (!std::holds_alternative<Stretcher>(stages->Stretcher)) {
            stages->Stretcher.emplace<Stretcher>(block.Format(), wishes.Speed);
            stages->Held = 0;
        }
        stages->Held += double(block.Frames()) / wishes.Speed;
        std::get<Stretcher>(stages->Stretcher).Process(block);
        stages->Held -= double(block.Frames());
    };
    if (wishes.Speed == 1)
        return;
    if (!options.AudioUseDSPTempo)
        stretch(std::type_identity<TDCPitchShift>());
    else if (options.AudioUseOldTempo)
        stretch(std::type_identity<TDCTempo>());
    else
        stretch(std::type_identity<TPitchSpeedCtrl>());
}

void TAudioFilter::Equalize(TSoundBlock& block)
{
    const auto equalize = [&]<class Equalizer>(std::type_identity<Equalizer>) {
        if (!std::holds_alternative<Equalizer>(stages->Equalizer)) {
            stages->Equalizer.emplace<Equalizer>(block.Format());
            stages->BandsRevision.reset();
        }
        Equalizer& equalizer = std::get<Equalizer>(stages->Equalizer);
        if (stages->BandsRevision != EqualizerRevision()) {
            const TEqualizerTables tables = CurrentEqualizer();
            equalizer.SetBands(tables);
            stages->BandsRevision = tables.Revision;
        }
        equalizer.Process(block);
    };
    const int mode = IsShortOrFloat(block.Format()) ? int(options.EqulizerMode) : 0;
    if (!options.UseEqulizer)
        stages->Equalizer.emplace<std::monostate>();
    else if (mode == 2 && block.Format().Channels <= 2)
        equalize(std::type_identity<TPeakingEqualizer>());
    else if (mode == 1)
        equalize(std::type_identity<TIirEqualizer>());
    else
        equalize(std::type_identity<TDCEqualizer>());
}
