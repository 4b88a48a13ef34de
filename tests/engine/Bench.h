// The engine with everything around it but a window.
#pragma once

#include "core/settings/SettingsStore.h"
#include "engine/EngineHost.h"
#include "engine/GraphReport.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/gpu/Screen.h"
#include "playlist/PlayList.h"
#include "tests/Media.h"

#include <QCoreApplication>
#include <QElapsedTimer>

#include <gtest/gtest.h>

// Twelve key frames a minute, and sound.
inline QString Film(const QString& name, int seconds)
{
    return Media(name,
        QStringLiteral("-f lavfi -i testsrc=s=160x120:r=25:d=%1 -f lavfi -i sine=d=%1 -g 125 -bf 2 -c:v libx264 "
                       "-preset ultrafast -c:a aac")
            .arg(seconds));
}
inline QString Song(const QString& name, int seconds)
{
    return Media(name, QStringLiteral("-f lavfi -i sine=d=%1").arg(seconds));
}
inline QString Text(const QString& name, const QByteArray& content)
{
    QFile file(Folder() + "/" + name);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    return file.fileName();
}

struct BenchPlayer { // stands before the bench listens to it
    TPlayer Player;
};

class Bench : public BenchPlayer, public IEngineHost, TPlayerListener {
public:
    explicit Bench(const std::function<void(TSettingsKey)>& prepare = {})
        : TPlayerListener(Player.Listeners)
        , Settings(SettingsFile)
    {
        for (const char* family : { "MPEG", "AC3", "DTS" }) // all speakers, as the player is shipped
            Settings.OpenArea().WriteInteger(QStringLiteral("Codec%1OutMode").arg(family), 0);
        if (prepare)
            prepare(Settings.OpenArea());
        Player.Settings = &Settings;
        Player.Host = this;
        Player.PlayList = &List;
        Subtitles.emplace(Player, Settings, *this);
        Player.Subtitles = &*Subtitles;
        Renderers.emplace(Player, Settings);
        Renderers->PictureScreen = std::make_shared<Screen>(nullptr);
        Player.Renderers = &*Renderers;
        Playback.emplace(Player, Settings, *this);
        Player.Playback = &*Playback;
        Opening.emplace(Player, Settings, *this);
        Player.Opening = &*Opening;
    }
    ~Bench() override
    {
        Opening.reset();
        Playback.reset();
        EXPECT_TRUE(TOpening::AllGone(60 * second));
    }

    void ShowMessage(const QString& text) override { Messages += text; }
    void ShowTitle(const QString& title) override { Title = title; }
    void ShowProblem(const QString& text) override { Problems += text; }
    void ShowReport(const TGraphReport& report) override { Reports += report.Text(); }
    void InstallSkinFile(const QString& fileName) override { Skins += fileName; }
    void ItemOpened() override { Opened += Player.Now.FileName.section('/', -1); }
    void BecameIdle(bool) override { IdleCount++; }
    void CloseProgram(bool powerOff) override { Closed = powerOff; }

    // The heartbeat runs meanwhile.
    template <class Ready> bool Until(Ready ready, int ms = 60000)
    {
        QElapsedTimer timer;
        timer.start();
        for (int tick = 0; timer.elapsed() < ms; tick++) {
            QCoreApplication::processEvents();
            if (ready())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            Playback->CheckPosition();
            if (tick % 5 == 0) {
                Playback->CheckBuffering();
                Playback->CheckSkippedEnd();
            }
        }
        return false;
    }
    bool Plays(const QString& name)
    {
        return Until([&] { return Player.Now.IsRunning && Player.Now.FileName == name; });
    }
    bool IsAtLeast(Time position)
    {
        return Until([&] { return Playback->GetMediaPosition() >= position; });
    }

private:
    QTemporaryDir settingsFolder;

public:
    const QString SettingsFile = settingsFolder.path() + "/settings.ini";
    TSettingsStore Settings;
    TPlayList List;
    std::optional<TCurrentSubtitles> Subtitles;
    std::optional<TRendererSetup> Renderers;
    std::optional<TPlayback> Playback;
    std::optional<TOpening> Opening;

    QStringList Messages, Problems, Reports, Opened, Skins;
    QString Title;
    int IdleCount = 0;
    std::optional<bool> Closed; // whether the machine was to go down too
};

// Media time runs faster than life while one lives.
struct QuickClock {
    explicit QuickClock(double speed) { SetTestTime(MachineTime(), speed); }
    ~QuickClock() { EndTestTime(); }
};
