#include "audio/effects/AudioFilter.h"

#include "audio/AudioOptions.h"
#include "audio/SoundOutlets.h"
#include "audio/effects/AudioCrystality.h"
#include "audio/effects/AudioDenoise.h"
#include "audio/effects/Compressor.h"
#include "audio/effects/Equalizers.h"
#include "audio/effects/LevelEffects.h"
#include "audio/effects/Reverb.h"
#include "audio/effects/ToneFilters.h"
#include "audio/speakers/Speakers.h"
#include "audio/speed/PitchScale.h"
#include "audio/speed/PitchSpeedCtrl.h"
#include "audio/speed/Tempo.h"
#include "platform/sound/PeakLimiter.h"

#include <cmath>
#include <variant>

namespace {

// Which of the six levels a speaker has.
std::optional<size_t> LevelNumber(uint32_t speaker)
{
    using namespace SpeakerBit;
    constexpr uint32_t places[] = { FrontLeft, FrontRight, Centre, Lfe, BackLeft | SideLeft, BackRight | SideRight };
    for (size_t number = 0; number < std::size(places); number++) {
        if (places[number] & speaker)
            return number;
    }
    return {};
}

bool IsShortOrFloat(const TSoundFormat& format) { return format.Depth == br16BitInteger || format.IsFloat(); }

// The first of the effects that need it takes the block there.
TSoundBlock& In16Bits(TSoundBlock& block)
{
    block.ConvertTo(br16BitInteger);
    return block;
}

} // namespace

// ---- the stages -----------------------------------------------------------------------------------

class TAudioFilter::TStages {
public:
    TStages(const TSoundFormat& format, const TAudioOptions& options, TAutoGainControl& autoGain)
        : Format(format)
        , AutoGain(&autoGain)
        , options(options)
    {
    }
    const TSoundFormat Format;
    TAutoGainControl* AutoGain;
    double Held = 0;

    void Process(TSoundBlock& block, const TEffectWishes& wishes);

private:
    template <class Work> void WithHeadroom(bool isNeeded, PeakLimiter& limiter, TSoundBlock& block, Work work);
    template <class Run, class Change> void Switch(TSoundBlock& block, Run run, Change change);
    template <class Setting, class Run> void Follow(TSoundBlock& block, Setting& now, Setting wanted, Run run);
    template <class Effect, class Run>
    void Apply(bool isOn, std::optional<Effect>& effect, TSoundBlock& block, Run run);

    void Amplify(TSoundBlock& block, const TEffectWishes& wishes);
    void LimitBand(TSoundBlock& block);
    void Compress(TSoundBlock& block);
    void ProcessIn16Bits(TSoundBlock& block, const TEffectWishes& wishes);
    void ControlGain(TSoundBlock& block);
    void Enhance(TSoundBlock& block);
    void ChangeSpeed(TSoundBlock& block, const TEffectWishes& wishes);
    void MakeEqualizer(size_t kind);
    void SetBands();
    void Equalize(TSoundBlock& block);

    const TAudioOptions& options;
    bool isFresh = true; // nothing was heard through it yet
    TSoundBlock old;     // the same sound, as it was before a change
    PeakLimiter amplified, enhanced, equalized;

    // What the effects without a memory did last.
    struct TLevels {
        int OfAc3OrDts = TAmplify::unity, All = TAmplify::unity;
        std::optional<std::array<int, 6>> OfSpeakers = {};
        bool operator==(const TLevels&) const = default;
    } levels;
    struct TSides {
        bool RmLeft = false, RmRight = false, Swap = false;
        bool operator==(const TSides&) const = default;
    } sides;
    std::optional<int> width;
    std::optional<TSide> copiedTo;
    bool invertsPhase = false, controlsGain = false, removesVoice = false, mixesDown = false;

    std::optional<TLowpass> lowPass;
    std::optional<THighpass> highPass;
    std::optional<TVoiceBand> voice;
    std::optional<TCompressor> compressor;
    std::optional<TAudioCrystality> crystality;
    std::optional<TAudioDenoise> denoise;
    std::optional<TReverb> reverb;
    std::optional<TTrueBass> bass;
    std::optional<TTrebleEnhancer> treble;
    std::optional<TPitchScale> pitchScale;
    std::variant<std::monostate, TPitchSpeedCtrl, TTempo, TPitchShift> stretcher;
    double speed = 1;
    std::variant<std::monostate, TEqualizer, TIirEqualizer, TPeakingEqualizer> equalizer;
    unsigned bandsRevision = 0;
};

// Effects that may make the sound louder than its depth can hold work in floats, and all of it is turned down then.
// Those with a memory still need it for the block in which they go.
template <class Work>
void TAudioFilter::TStages::WithHeadroom(bool isNeeded, PeakLimiter& limiter, TSoundBlock& block, Work work)
{
    if (!isNeeded && !limiter.IsAtWork())
        return work();
    const TBitRate depth = block.Format().Depth;
    block.ConvertTo(br32BitFloat);
    work();
    limiter.Process(block.Samples<float>(), size_t(Format.Channels), Format.Rate);
    block.ConvertTo(depth);
}

// `change` makes `run` do something else. The old sound fades away, and the new one fades in before it is worked on: so
// what comes late, like an echo, begins softly too.
template <class Run, class Change> void TAudioFilter::TStages::Switch(TSoundBlock& block, Run run, Change change)
{
    if (!isFresh && block.Frames() == 0) // the next one will do
        return;
    if (isFresh) {
        change();
        return run(block);
    }
    old.Assign(block.Format(), block.Bytes());
    run(old);
    Fade(old, TFade::Out);
    change();
    Fade(block, TFade::In);
    run(block);
    Add(block, old);
}

// For effects without a memory: `now` says what `run` does.
template <class Setting, class Run>
void TAudioFilter::TStages::Follow(TSoundBlock& block, Setting& now, Setting wanted, Run run)
{
    if (now == wanted)
        return run(block, now);
    Switch(
        block, [&](TSoundBlock& sound) { run(sound, now); }, [&] { now = wanted; });
}

template <class Effect, class Run>
void TAudioFilter::TStages::Apply(bool isOn, std::optional<Effect>& effect, TSoundBlock& block, Run run)
{
    const auto runIfThere = [&](TSoundBlock& sound) {
        if (effect)
            run(*effect, sound);
    };
    if (isOn == effect.has_value())
        return runIfThere(block);
    Switch(block, runIfThere, [&] {
        if (isOn)
            effect.emplace(Format);
        else
            effect.reset();
    });
}

void TAudioFilter::TStages::Process(TSoundBlock& block, const TEffectWishes& wishes)
{
    Amplify(block, wishes);
    LimitBand(block);
    Follow(block, width, options.Audio3DEffect ? std::optional<int>(options.Audio3DVolume) : std::nullopt,
        [](TSoundBlock& sound, std::optional<int> volume) {
            if (volume)
                TSound3D::Process(sound, *volume);
        });
    Follow(block, invertsPhase, bool(options.AduioPhaseInvert), [](TSoundBlock& sound, bool isOn) {
        if (isOn)
            TPhaseInvert::Process(sound);
    });
    Apply(options.AudioAmpVoice, voice, block, [](TVoiceBand& effect, TSoundBlock& sound) { effect.Process(sound); });
    Compress(block);
    ProcessIn16Bits(block, wishes);
    block.ConvertTo(Format.Depth);
    const bool enhances = options.AudioFreeverbUse || options.AudioUseTrueBass || options.AudioUseTrebleEnhance;
    WithHeadroom(enhances || reverb || bass || treble, enhanced, block, [&] { Enhance(block); });
    ChangeSpeed(block, wishes);
    WithHeadroom(options.UseEqulizer || equalizer.index() > 0, equalized, block, [&] { Equalize(block); });
    Follow(block, mixesDown, wishes.MergeRL && (Format.Channels != 2 || wishes.RmLeft == wishes.RmRight),
        [](TSoundBlock& sound, bool isOn) {
            if (isOn)
                TDownMix::Process(sound);
        });
    isFresh &= block.Frames() == 0;
}

void TAudioFilter::TStages::Amplify(TSoundBlock& block, const TEffectWishes& wishes)
{
    TLevels wanted { .All = options.AudioAmp };
    if (options.AudioUseAC3DTSAmp && wishes.IsAc3OrDts) {
        const int tenthsOfDecibel = std::min<int>(options.AudioAC3DTSAmp, 1000);
        wanted.OfAc3OrDts = int(std::lrint(TAmplify::unity * std::pow(10, tenthsOfDecibel / 200.0)));
    }
    if (options.AudioUsingSepaAmp) {
        wanted.OfSpeakers.emplace();
        for (int number = 0; int& level : *wanted.OfSpeakers)
            level = options.AudioAmpSepa[number++];
    }
    const auto run = [](TSoundBlock& sound, const TLevels& now) {
        TAmplify::Process(sound, now.OfAc3OrDts);
        TAmplify::Process(sound, now.All);
        for (int channel = 0; now.OfSpeakers && channel < sound.Format().Channels; channel++) {
            if (const auto number = LevelNumber(sound.Format().SpeakerOf(channel)))
                TAmplify::Process(sound, channel, (*now.OfSpeakers)[*number]);
        }
    };
    WithHeadroom(
        levels != TLevels() || wanted != TLevels(), amplified, block, [&] { Follow(block, levels, wanted, run); });
}

void TAudioFilter::TStages::LimitBand(TSoundBlock& block)
{
    const bool isOn = options.AudioUseBandPass;
    const int highest = options.AudioLowPassCutoff, lowest = options.AudioHighPassCutoff;
    const auto run = [](int cutoff) {
        return [cutoff](auto& effect, TSoundBlock& sound) { effect.Process(sound, cutoff); };
    };
    Apply(isOn && highest < 10000, lowPass, block, run(highest));
    Apply(isOn && lowest > 1, highPass, block, run(lowest));
}

void TAudioFilter::TStages::Compress(TSoundBlock& block)
{
    Apply(options.AudioUseDynCompress, compressor, block, [&](TCompressor& effect, TSoundBlock& sound) {
        effect.AttackTime = float(options.AudioDynAttack2) / 1000;
        effect.DecayTime = float(options.AudioDynDecay2) / 1000;
        effect.ThresholdDB = float(options.AudioDynThreshold2) / 100;
        effect.Ratio = float(options.AudioDynRatio2) / 10;
        effect.GainDB = float(options.AudioDynGain2) / 10;
        effect.Process(sound);
    });
}

void TAudioFilter::TStages::ProcessIn16Bits(TSoundBlock& block, const TEffectWishes& wishes)
{
    const auto onlyIf = [](auto work) {
        return [work](TSoundBlock& sound, bool isOn) {
            if (isOn)
                work(In16Bits(sound));
        };
    };
    Follow(block, sides, { wishes.RmLeft, wishes.RmRight, options.AudioSwapRL },
        [&](TSoundBlock& sound, const TSides& now) {
            onlyIf([](TSoundBlock& in) { RemoveChannel(in, TSide::Left); })(sound, now.RmLeft);
            onlyIf([](TSoundBlock& in) { RemoveChannel(in, TSide::Right); })(sound, now.RmRight);
            onlyIf(SwapChannels)(sound, now.Swap);
        });
    Follow(block, controlsGain, bool(options.AudioUseAutoGain_2), onlyIf([this](TSoundBlock& in) { ControlGain(in); }));
    Apply(options.AudioXtalUse, crystality, block, [&](TAudioCrystality& effect, TSoundBlock& sound) {
        effect.Process(In16Bits(sound),
            { options.AudioXtalfilter_level, options.AudioXtalbext_level, options.AudioXtalecho_level,
                options.AudioXtalstereo_level, options.AudioXtalfeedback_level, options.AudioXtalharmonics_level });
    });
    Apply(options.AudioUseDeNoise, denoise, block,
        [&](TAudioDenoise& effect, TSoundBlock& sound) { effect.Process(In16Bits(sound), options.AudioDeNoiseVal); });
    if (options.UseAudioPlugIn && wishes.Plugins)
        wishes.Plugins->RunAudioDspPlugins(block);
    Follow(block, removesVoice, bool(options.AudioRemoveVoice), onlyIf(RemoveVoice));

    std::optional<TSide> emptySide; // what is left may have changed sides
    if (wishes.MergeRL && wishes.RmLeft != wishes.RmRight)
        emptySide = wishes.RmLeft != options.AudioSwapRL ? TSide::Left : TSide::Right;
    Follow(block, copiedTo, emptySide, [](TSoundBlock& sound, std::optional<TSide> to) {
        if (to)
            CopyChannel(In16Bits(sound), *to);
    });
}

void TAudioFilter::TStages::ControlGain(TSoundBlock& block)
{
    AutoGain->HqMix = options.AudioAGUseHQMix;
    AutoGain->Boost = options.AudioAGUseBoost;
    AutoGain->SetSmooth(options.AudioAGSmooth);
    AutoGain->Target = options.AudioAutoGain;
    AutoGain->Type = options.AudioAutoGainType;
    AutoGain->Process(block);
}

void TAudioFilter::TStages::Enhance(TSoundBlock& block)
{
    Apply(options.AudioFreeverbUse, reverb, block, [&](TReverb& effect, TSoundBlock& sound) {
        effect.Process(sound,
            { options.AudioFreeverbRoomSize, options.AudioFreeverbDamping, options.AudioFreeverbWetLevel,
                options.AudioFreeverbDryLevel, options.AudioFreeverbWidth, options.AudioFreeverbMode });
    });
    Apply(options.AudioUseTrueBass, bass, block,
        [&](TTrueBass& effect, TSoundBlock& sound) { effect.Process(sound, options.AudioTrueBass); });
    Apply(options.AudioUseTrebleEnhance, treble, block,
        [&](TTrebleEnhancer& effect, TSoundBlock& sound) { effect.Process(sound, options.AudioTrebleEnhance); });
}

void TAudioFilter::TStages::ChangeSpeed(TSoundBlock& block, const TEffectWishes& wishes)
{
    Apply(wishes.Pitch != 1, pitchScale, block,
        [&](TPitchScale& effect, TSoundBlock& sound) { effect.Process(sound, wishes.Pitch); });

    if (std::exchange(speed, wishes.Speed) != wishes.Speed) {
        stretcher.emplace<std::monostate>();
        Held = 0;
    }
    const auto stretch = [&]<class Stretcher>(std::type_identity<Stretcher>) {
        if (!std::holds_alternative<Stretcher>(stretcher)) {
            stretcher.emplace<Stretcher>(Format, speed);
            Held = 0;
        }
        Held += double(block.Frames()) / speed;
        std::get<Stretcher>(stretcher).Process(block);
        Held -= double(block.Frames());
    };
    if (speed == 1)
        return;
    if (!options.AudioUseDSPTempo)
        stretch(std::type_identity<TPitchShift>());
    else if (options.AudioUseOldTempo)
        stretch(std::type_identity<TTempo>());
    else
        stretch(std::type_identity<TPitchSpeedCtrl>());
}

void TAudioFilter::TStages::MakeEqualizer(size_t kind)
{
    switch (kind) {
    case 1:
        equalizer.emplace<TEqualizer>(Format);
        break;
    case 2:
        equalizer.emplace<TIirEqualizer>(Format);
        break;
    case 3:
        equalizer.emplace<TPeakingEqualizer>(Format);
        break;
    default:
        equalizer.emplace<std::monostate>();
    }
    SetBands();
}

void TAudioFilter::TStages::SetBands()
{
    const TEqualizerTables tables = CurrentEqualizer();
    bandsRevision = tables.Revision;
    std::visit(
        [&]<class Equalizer>(Equalizer& effect) {
            if constexpr (!std::is_same_v<Equalizer, std::monostate>)
                effect.SetBands(tables);
        },
        equalizer);
}

void TAudioFilter::TStages::Equalize(TSoundBlock& block)
{
    enum TKind : size_t { None, InFrequencies, InTime, Peaking }; // as the variant has them
    const int mode = IsShortOrFloat(Format) ? int(options.EqulizerMode) : 0;
    const TKind wanted = !options.UseEqulizer ? None
        : mode == 2 && Format.Channels <= 2   ? Peaking
        : mode == 1                           ? InTime
                                              : InFrequencies;
    const auto run = [](auto& kind, TSoundBlock& sound) {
        std::visit(
            [&]<class Equalizer>(Equalizer& effect) {
                if constexpr (!std::is_same_v<Equalizer, std::monostate>)
                    effect.Process(sound);
            },
            kind);
    };
    if (wanted != equalizer.index())
        return Switch(
            block, [&](TSoundBlock& sound) { run(equalizer, sound); }, [&] { MakeEqualizer(wanted); });
    if (wanted == None || bandsRevision == EqualizerRevision() || block.Frames() == 0)
        return run(equalizer, block);

    // Other bands: the sound fades over, and the new ones go on with what the old ones remember.
    auto before = equalizer;
    old.Assign(block.Format(), block.Bytes());
    run(before, old);
    Fade(old, TFade::Out);
    SetBands();
    run(equalizer, block);
    Fade(block, TFade::In);
    Add(block, old);
}

// ---- the filter -----------------------------------------------------------------------------------

TAudioFilter::TAudioFilter(const TAudioOptions& options)
    : options(options)
{
}

TAudioFilter::~TAudioFilter() = default;

double TAudioFilter::HeldFrames() const { return stages ? stages->Held : 0; }

void TAudioFilter::Reset() { stages.reset(); }

void TAudioFilter::GoOnFrom(TAudioFilter& ended)
{
    stages = std::move(ended.stages);
    if (stages)
        stages->AutoGain = &autoGain;
}

void TAudioFilter::Process(TSoundBlock& block, const TEffectWishes& wishes)
{
    if (!stages || stages->Format != block.Format())
        stages = std::make_unique<TStages>(block.Format(), options, autoGain);
    stages->Process(block, wishes);
}
