#include "tests/app/actions/Actions.h"

#include "audio/AudioOptions.h"
#include "commands/MessageOptions.h"
#include "core/CommandNames.h"
#include "engine/PlaybackOptions.h"
#include "platform/gpu/Screen.h"
#include "platform/sound/HeardSound.h"

#include <QApplication>

#include <complex>
#include <numbers>

constexpr int tones[] = { 60, 200, 440, 1000, 3000, 6000, 12000 };

// ---- scenes ---------------------------------------------------------------------------------------

static QString Tones(int seconds)
{
    const auto sum = [](std::initializer_list<int> frequencies) {
        QStringList waves;
        for (const int frequency : frequencies)
            waves += QStringLiteral("0.08*sin(2*PI*%1*t)").arg(frequency);
        return waves.join('+');
    };
    return QStringLiteral("-f lavfi -i 'aevalsrc=%1|%2:s=48000:d=1,aloop=-1:48000,atrim=0:%3'")
        .arg(sum({ 60, 440, 1000, 6000 }), sum({ 200, 440, 3000, 12000 }))
        .arg(seconds);
}

void TTrial::Enter(TScene scene)
{
    Player.Options<TAudioOptions>().AudioUseAutoGain_2.Use(false); // it would never let the tones rest
    const QString coded = " -c:v libx264 -preset ultrafast -pix_fmt yuv420p -c:a pcm_s16le";
    if (scene == Music) {
        Open(Media("music/tones.wav", Tones(60)));
    } else if (scene == Still) {
        const QString picture = "-f lavfi -i 'testsrc2=s=320x240:r=10:d=0.1,noise=alls=12,loop=600:1' ";
        Open(Media("still/still.mkv", picture + Tones(60) + " -qp 10 -x264-params ipratio=1 -g 1000" + coded));
    } else if (scene == Film) {
        const QString film =
            Media("films/b.mkv", "-f lavfi -i testsrc=s=320x240:r=5:d=120 -f lavfi -i sine=r=8000:d=120 -g 5" + coded);
        const QStringList list = { Folder() + "/films/a.mkv", film, Folder() + "/films/c.mkv" };
        for (const QString& name : list)
            QFile::copy(film, name);
        Player.Queue->Open({ .Names = list, .FirstToPlay = film });
        EXPECT_TRUE(Until([&] { return Player.Now.IsRunning && Player.Now.HasKeyFrames; }));
        Player.Playback->PausePlayback();
        Player.Playback->SeekTo(20 * second, { true, false });
    }
    if (scene == Film || scene == Still) {
        const auto isShown = [&] { return HasSettled() && Player.Renderers->PictureScreen->GetStats().shown > 0; };
        EXPECT_TRUE(Until(isShown));
    }
}

// ---- the trial ------------------------------------------------------------------------------------

TTrial::TTrial(TMainForm& window, const QString& name)
    : Window(window)
    , Player(const_cast<TPlayer&>(window.Player()))
    , Name(name)
{
    Player.Options<TMessageOptions>().ShowStartMsg.Use(false); // it would change the picture by itself
}

static TMenuTree::TRow FindListed(const TMenuNode& menu, const QString& text)
{
    for (const TMenuNode& each : menu.Items) {
        for (const TMenuNode& row : each.List ? each.List() : TMenuNode::TRows()) {
            if (row.Click && (row.Name == text || CaptionOf(row).contains(text)))
                return std::make_shared<TMenuNode>(row);
            if (TMenuTree::TRow inner = FindListed(Menu({}, {}, { Listed([&] { return row.Items; }) }), text))
                return inner;
        }
    }
    return nullptr;
}

void TTrial::Fire(const QString& names)
{
    for (const QString& name : names.split(' ', Qt::SkipEmptyParts)) {
        const QString command = name.section('=', 0, 0);
        TMenuTree::TRow row = Player.Menus->FindFixed(name.section('/', 0, 0));
        if (const TMenuTree::TRow menu = row; menu && name.contains('/')) // a worker may still be listing
            Until([&] { return (row = FindListed(*menu, name.section('/', 1))) != nullptr; });
        if (row)
            EXPECT_TRUE(Player.Menus->Click(*row)) << name.toStdString() << " is disabled";
        else if (Player.Commands->QueryCommand(CommandNumberByName(command)).IsAvailable)
            Player.Commands->Run(command, { {}, name.section('=', 1) });
        else
            ADD_FAILURE() << name.toStdString() << " isn't there, or not available";
    }
}

void TTrial::Open(const QString& file)
{
    Player.Queue->Open({ { file } });
    EXPECT_TRUE(Until([&] { return Player.Now.IsRunning && Player.Now.FileName == file; }));
}

QWidget* TTrial::Shown(const QString& objectName) const
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window != &Window && window->isVisible() && (objectName.isEmpty() || window->objectName() == objectName))
            return window;
    }
    return nullptr;
}

bool TTrial::HasSettled() const { return !Player.Playback->Graph() || Player.Playback->Graph()->Settle(0); }

QImage TTrial::Picture() const { return Player.Renderers->PictureScreen->Grab(); }

static bool AreAlike(const std::vector<double>& first, const std::vector<double>& other, double share)
{
    constexpr double noise = 0.0002;
    return std::ranges::equal(first, other, [&](double a, double b) { return std::abs(a - b) <= noise + share * a; });
}

std::vector<double> TTrial::Sound() const
{
    constexpr int parts = 10; // of a second: whole periods of all tones
    const HeardSound heard = SoundHeardNow(2 * 48'000 / parts);
    const size_t frames = size_t(heard.Rate / parts);
    if (frames == 0 || heard.Samples.size() < 4 * frames)
        return {};
    std::vector<double> strengths[2];
    for (size_t half = 0; half < 2; half++) {
        for (size_t channel = 0; channel < 2; channel++) {
            for (const int tone : tones) {
                const auto turn = std::polar(1.0, 2 * std::numbers::pi * tone / heard.Rate);
                std::complex<double> sum;
                for (size_t i = half * frames; i < (half + 1) * frames; i++)
                    sum = sum * turn + double(heard.Samples[2 * i + channel]);
                strengths[half].push_back(2 * std::abs(sum) / double(frames));
            }
        }
    }
    return AreAlike(strengths[0], strengths[1], 0.005) ? strengths[1] : std::vector<double>();
}

QString TTrial::Outside() const
{
    QFile calls(qEnvironmentVariable("HOME") + "/outside");
    return calls.open(QIODevice::ReadOnly) ? QString::fromUtf8(calls.readAll()) : QString();
}

// ---- demands --------------------------------------------------------------------------------------

TDemand Becomes(std::function<bool(TTrial&)> holds)
{
    return [holds](TTrial& trial) -> TCheck { return [holds, &trial] { return holds(trial); }; };
}

TDemand Rises(std::function<double(TTrial&)> value)
{
    return
        [value](TTrial& trial) -> TCheck { return [value, &trial, was = value(trial)] { return value(trial) > was; }; };
}

TDemand Falls(std::function<double(TTrial&)> value)
{
    return Rises([value](TTrial& trial) { return -value(trial); });
}

TDemand PictureChanges()
{
    return [](TTrial& trial) -> TCheck {
        // What the preparation has set off must be over, and no message may pass for the effect.
        trial.Player.Options<TMessageOptions>().VisibleMessage.Use(false);
        trial.Player.Messages->ShowOsdMessage({});
        QImage was;
        const auto rests = [&] {
            Until([&] { return trial.HasSettled(); });
            was = trial.Picture();
            return !Until([&] { return trial.Picture() != was; }, 250);
        };
        bool isResting = false;
        for (int tries = 0; tries < 50 && !isResting; tries++)
            isResting = rests();
        EXPECT_TRUE(isResting) << "the picture doesn't rest";
        return [&trial, was] { return trial.Picture() != was; };
    };
}

TDemand SoundChanges()
{
    return [](TTrial& trial) -> TCheck {
        // What the preparation has set off must have reached the speakers.
        const double start = Position(trial);
        Until([&] { return Position(trial) > start + 0.5; });
        std::vector<double> was;
        Until([&] { return !was.empty() || !(was = trial.Sound()).empty(); });
        EXPECT_FALSE(was.empty()) << "the sound isn't steady";
        const bool wasHeard = std::ranges::any_of(was, [](double strength) { return strength > 0; });
        return [&trial, was, wasHeard] {
            const std::vector<double> now = trial.Sound();
            const bool isHeard = std::ranges::any_of(now, [](double strength) { return strength > 0; });
            const bool isGap = wasHeard && !isHeard && trial.Player.Playback->Options.VolumeLevel > 0;
            return !now.empty() && !isGap && !AreAlike(was, now, 0.015);
        };
    };
}

TDemand WindowChanges()
{
    return Changes(
        [](TTrial& t) { return std::tuple(t.Window.geometry(), t.Window.windowState(), t.Window.isVisible()); });
}

TDemand OpensWindow(const QString& objectName)
{
    return Becomes([objectName](TTrial& trial) { return trial.Shown(objectName) != nullptr; });
}

TDemand CallsOutside(const QString& part)
{
    return Becomes([part](TTrial& trial) { return !trial.Outside().isEmpty() && trial.Outside().contains(part); });
}

TDemand Says(const QString& part)
{
    return [part](TTrial& trial) -> TCheck {
        TScreenMessages& messages = *trial.Player.Messages;
        messages.ShowOsdMessage({});
        return [part, &messages] { return !messages.Text().isEmpty() && messages.Text().contains(part); };
    };
}

TDemand Stores(const QString& setting)
{
    return Changes([setting](TTrial& trial) {
        TSettingsStore& settings = *trial.Player.Settings;
        return std::pair(settings.OpenArea().ReadString(setting), settings.OpenIdentity().ReadString(setting));
    });
}

TDemand Both(TDemand first, TDemand second)
{
    return [first, second](TTrial& trial) -> TCheck {
        return [one = first(trial), other = second(trial)] { return one() && other(); };
    };
}

TDemand Then(TPreparation step, TDemand demand)
{
    return [step, demand](TTrial& trial) -> TCheck {
        return [step, &trial, check = demand(trial), isAnswered = false]() mutable {
            if (!isAnswered && trial.Shown({})) {
                isAnswered = true;
                step(trial);
            }
            return check();
        };
    };
}

double Position(TTrial& trial) { return double(trial.Player.Playback->GetMediaPosition()) / second; }

TPreparation After(const QString& names)
{
    return [names](TTrial& trial) { trial.Fire(names); };
}
