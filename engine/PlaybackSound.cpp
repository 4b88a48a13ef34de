// What is heard of the open item: volume, balance, track and speed.
#include "audio/AudioOptions.h"
#include "audio/output/EncodedVolume.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/StreamFacts.h"
#include "engine/builder/SoundDeviceOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"

#include <QTimer>

#include <cmath>

namespace {

constexpr TMessage speedMsg { "ZogSuttleMsg", "조그셔틀 속도: %d%%" };
constexpr TMessage soundMuteOnMsg { "SoundMuteOnMsg", "소리를 끕니다." };
constexpr TMessage soundMuteOffMsg { "SoundMuteOffMsg", "소리를 켭니다." };

constexpr int silence = -10000; // hundredths of a decibel

int DecibelsOf(int level)
{
    return level <= 0 ? silence : level >= 99 ? 0 : int(std::lround(3000 * std::log10(level / 100.0)));
}

int BalanceInDecibels(int balance)
{
    constexpr double least = 1e-10;
    const auto side = [](double share) { return 10 * std::log10(least + (1 - least) * share); };
    return int(std::lround((side(balance / 100.0) - side(1 - balance / 100.0)) * 100));
}

QString SoundDeviceOf(const TPlayer& player)
{
    auto& devices = player.Options<TSoundDeviceOptions>();
    return devices.IdOf(devices.NumberFor(player.Now.IsDisc));
}

// "UseSysVolume": the player is as loud as the machine, whose volume a keyboard or the desktop may change.
class TMachineVolume : public QObject, TPlayerListener {
public:
    TMachineVolume(TPlayer& player, QObject* owner)
        : QObject(owner)
        , TPlayerListener(player.Listeners)
        , player(player)
    {
    }

    void Take()
    {
        if (!player.Options<TAudioOptions>().UseSysVolume || !player.Playback->Graph())
            return;
        RunInBackground(
            this, [device = SoundDeviceOf(player)] { return AskSpeakerVolume(device); },
            [this, before = int(player.Playback->Options.VolumeLevel)](std::optional<int> level) {
                const int now = std::min(level.value_or(before), 100);
                TOption<int>& shown = player.Playback->Options.VolumeLevel;
                if (shown != before || now == before) // a person has just changed it here, or nobody has
                    return;
                if (now == 0) // M makes it as loud again, and not as loud as long ago
                    player.Playback->Options.OldVolumeLevel.Set(before);
                shown.Set(now);
                player.Listeners.Tell(&TPlayerListener::StatesChanged);
            });
    }

private:
    void ItemOpened() override { Take(); }
    void Heartbeat(bool isSlow) override
    {
        const int level = player.Playback->Options.VolumeLevel;
        if (isSlow && ++beats % 2 && std::exchange(lastLevel, level) == level) // else it is on its way to the machine
            Take();
    }

    TPlayer& player;
    int lastLevel = -1;
    unsigned beats = 0;
};

// It plays compressed sound as fast as its own clock beats.
bool GoesToReceiver(const FilterGraph& graph)
{
    const auto renderer = FindAudioRenderer(graph);
    return renderer && WaveTagOf(InputsOf(*renderer).front()->Type()) == MEDIASUBTYPE_DOLBY_AC3_SPDIF.a;
}

// Another track or device may lead to a receiver, or away from it. The format comes only with the samples.
class TReceiverSpeed : public QObject, TPlayerListener {
public:
    TReceiverSpeed(TPlayer& player, QObject* owner)
        : QObject(owner)
        , TPlayerListener(player.Listeners)
        , player(player)
    {
    }

private:
    void ItemOpened() override { wasThere = false; }
    void Heartbeat(bool isSlow) override
    {
        const auto& graph = player.Playback->Graph();
        if (!isSlow || !graph)
            return;
        const bool isThere = GoesToReceiver(*graph);
        if (std::exchange(wasThere, isThere) != isThere)
            player.Playback->ApplyRate();
    }

    TPlayer& player;
    bool wasThere = false;
};

bool HasTransform(const TPlayer& player) { return player.Renderers && !player.Renderers->Transforms().Audio.empty(); }

} // namespace

// Whoever changes these options needn't tell anybody.
void TPlayback::FollowSoundOptions()
{
    TAudioOptions& audio = player.Options<TAudioOptions>();
    auto* const machine = new TMachineVolume(player, &soundListener);
    new TReceiverSpeed(player, &soundListener);
    audio.OnChange(&soundListener, [this, &audio, machine](const TOptionRow& row) {
        if (&row == &audio.UseSysVolume) {
            ApplySound();
            machine->Take();
        } else if (&row == &audio.FAudioUsePitch || &row == &audio.IgnoreAudioFilter) {
            ApplyRate();
        }
    });
    Options.OnChange(&soundListener, [this](const TOptionRow& row) {
        if (&row == &Options.AudioRmLeft || &row == &Options.AudioRmRight)
            ApplySound();
    });
}

// ---- volume ---------------------------------------------------------------------------------------

void TPlayback::SetVolume(int level)
{
    Options.VolumeLevel.Set(level);
    if (player.Options<TAudioOptions>().UseSysVolume && graph)
        SetLineVolume(SoundLine::Speakers, Options.VolumeLevel, SoundDeviceOf(player));
    ApplySound();
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TPlayback::SetAudioBalance(int balance)
{
    Options.AudioBalance.Set(balance);
    ApplySound();
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TPlayback::RemoveChannels(bool left, bool right)
{
    Options.AudioRmLeft.Set(left);
    Options.AudioRmRight.Set(right);
    Options.AudioMergeRL.Set(false);
    ApplySound();
}

void TPlayback::ToggleMute()
{
    const int level = Options.VolumeLevel;
    if (level > 0)
        Options.OldVolumeLevel.Set(level);
    SetVolume(level > 0 ? 0 : int(Options.OldVolumeLevel));
    host.ShowMessage(level > 0 ? soundMuteOnMsg : soundMuteOffMsg);
}

// One stream is heard, on every device that plays it; others are silent.
void TPlayback::ApplySound()
{
    if (!graph)
        return;
    const auto branches = SoundBranches(*graph);
    int volume = DecibelsOf(Options.VolumeLevel);
    int balance = BalanceInDecibels(Options.AudioBalance);
    if (player.Options<TAudioOptions>().UseSysVolume)
        volume = 0;
    if (Options.AudioRmLeft && !HasTransform(player)) { // the right one stays as loud as it was
        volume += std::min(balance, 0);
        balance = -silence;
    }
    if (Options.AudioRmRight && !HasTransform(player)) {
        volume = Options.AudioRmLeft ? silence : volume - std::max(balance, 0);
        balance = silence;
    }
    for (size_t branch = 0; branch < branches.size(); branch++) {
        for (const auto& filter : branches[branch]) {
            if (const auto encoder = Query<IEncodedVolume>(filter)) // it counts from when it encodes
                encoder->SetEncodedVolume(Options.VolumeLevel / 100.0);
            if (const auto renderer = Query<IBasicAudio>(filter)) {
                (void)renderer->SetVolume(branch == heardBranch ? volume : silence);
                (void)renderer->SetBalance(branch == heardBranch ? balance : 0);
            }
        }
    }
}

// ---- tracks ---------------------------------------------------------------------------------------

std::vector<TSoundTrack> TPlayback::SoundTracks() const
{
    return graph ? ::SoundTracks(*graph, heardBranch) : std::vector<TSoundTrack>();
}

void TPlayback::PlaySoundTrack(int index)
{
    const auto tracks = SoundTracks();
    if (index < 0 || size_t(index) >= tracks.size())
        return;
    ChooseSoundTrack(*graph, tracks[size_t(index)]);
    if (std::exchange(heardBranch, tracks[size_t(index)].Branch) != heardBranch)
        ApplySound();

    constexpr int untilItFlowsMs = 500; // its format comes with its samples
    QTimer::singleShot(untilItFlowsMs, &soundListener, [this] {
        if (!graph)
            return;
        TNowPlaying facts = player.Now;
        ReadStreamFacts(*graph, facts);
        player.Now.Sound = facts.Sound;
        player.Now.Tracks = facts.Tracks;
        player.Listeners.Tell(&TPlayerListener::StatesChanged);
    });
}

// ---- speed ----------------------------------------------------------------------------------------

static bool MovesOnlyPitch(const TPlayer& player)
{
    const TAudioOptions& audio = player.Options<TAudioOptions>();
    return audio.FAudioUsePitch && !audio.IgnoreAudioFilter && HasTransform(player);
}

bool TPlayback::IsStation() const
{
    return transport && IsWebAddress(player.Now.FileName) && !transport->CanSeek() && transport->Duration() == 0;
}

// What is sent now can't be played any faster, and what is played slower has to be left out.
bool TPlayback::HasOneSpeed() const
{
    return (graph && GoesToReceiver(*graph)) || ((player.Now.IsTelevision || IsStation()) && !MovesOnlyPitch(player));
}

void TPlayback::ChangePlaybackRate(int change)
{
    if (HasOneSpeed()) {
        host.ShowMessage(speedMsg.With(normalRate / 10));
        return;
    }
    constexpr int nearNormal = 50;
    int rate = change == 0 ? normalRate : Options.AudioPitch + change;
    if (std::abs(rate - normalRate) < nearNormal)
        rate = normalRate;
    Options.AudioPitch.Set(rate);
    Options.AudioPitch.Hold();
    ApplyRate();
    const int percent = Options.AudioPitch / 10;
    host.ShowMessage(MovesOnlyPitch(player) ? Texts::OSDPitchStr.With(percent) : speedMsg.With(percent));
}

void TPlayback::ApplyRate()
{
    player.Now.Rate = HasOneSpeed() ? normalRate : int(Options.AudioPitch);
    const double rate = MovesOnlyPitch(player) ? 1 : double(player.Now.Rate) / normalRate;
    if (graph && std::exchange(graphRate, rate) != rate)
        (void)graph->SetRate(rate);
}
