#include "app/MainForm.h"
#include "app/PowerOff.h"
#include "app/Profile.h"
#include "tests/Media.h"
#include "tests/app/Tools.h"

#include <QApplication>
#include <QDialog>
#include <QScreen>

class MainForm : public FreshMachine {
protected:
    std::unique_ptr<TMainForm> Started(const TCommandLine& line = {})
    {
        auto window = std::make_unique<TMainForm>(profile, Settings, translator);
        window->Start(line);
        return window;
    }

private:
    TProfile profile;
    TTranslator translator { Settings };
};

TEST_F(MainForm, ComesBackWhereItWas)
{
    Settings.OpenArea().WriteBool("RestoreSize", true);
    const QRect place(30, 40, 640, 480);
    {
        const auto window = Started();
        window->setGeometry(place);
        // Nobody closes it: the program may be killed a moment later.
        EXPECT_TRUE(Until([&] { return Settings.OpenArea().ReadInteger("LeftPos") == place.x(); }));
    }
    EXPECT_EQ(Started()->geometry(), place);

    // The screen on which it stood is gone.
    Settings.OpenArea().WriteInteger("LeftPos", 9000);
    Settings.OpenArea().WriteInteger("TopPos", -5000);
    const auto window = Started();
    EXPECT_TRUE(window->screen()->availableGeometry().contains(window->geometry()));
    EXPECT_EQ(window->size(), place.size());
}

TEST_F(MainForm, AFilmOpensInTheChosenSize)
{
    TCommandLine line;
    line.Names = QStringList(Media("film.avi", "-f lavfi -i testsrc=s=600x300:d=5"));
    const auto sizeWith = [&](int mode) {
        Settings.OpenArea().WriteInteger("PlayScreenSize", mode);
        const auto window = Started(line);
        const QSize idle = window->size();
        Until([&] { return window->windowTitle().contains("film.avi") && window->size() != idle; }, 3000);
        return window->size();
    };
    const QSize ownSize = sizeWith(TWindowOptions::FilmSize);
    EXPECT_EQ(sizeWith(TWindowOptions::GivenSize) - ownSize, QSize(640 - 600, 480 - 300));
    EXPECT_EQ(sizeWith(TWindowOptions::MaximisedWindow), QGuiApplication::primaryScreen()->availableSize());
}

TEST_F(MainForm, EndsAfterTheListAndSwitchesOff)
{
    const QString song = Media("song.wav", "-f lavfi -i sine=d=1");
    bool isOff = false;
    const auto machine = std::exchange(PowerOffMachine, [&] { isOff = true; });

    TCommandLine line;
    line.Names = QStringList(song);
    line.AtEnd = TCommandLine::PowerOff;
    const auto window = Started(line);
    QDialog* prompt = nullptr;
    EXPECT_TRUE(
        Until([&] { return (prompt = window->findChild<QDialog*>("PromptShutSystemForm")) != nullptr; }, 15000));
    EXPECT_FALSE(isOff);
    if (prompt)
        prompt->accept();
    EXPECT_TRUE(isOff);
    EXPECT_FALSE(window->isVisible());
    EXPECT_EQ(Settings.OpenArea().ReadInteger("AudioCompOperation"), 0); // it was meant for this time only
    PowerOffMachine = machine;
}
