// measures skin: a full repaint of the main window at 1920 x 1080, beside Qt's own drawing of one picture of that size
#include "core/settings/SettingsStore.h"
#include "measure/Table.h"
#include "skin/SkinHost.h"
#include "skin/package/ColorTheme.h"

#include <QApplication>
#include <QPainter>
#include <QTemporaryDir>
#include <QWidget>
#include <QWindow>

namespace {

// Times a full repaint of the skinned window at 1920 x 1080, with nothing open and then with a
// film, beside a widget that draws one QImage. TNobody plays the player: it ignores commands and
// gives fixed answers, so no playback adds to the figures. main puts the skin on a plain QWidget,
// waits until both windows are exposed and repaints them directly. Between the two rows it changes
// Item, which the skin sees through Now.
class TNobody : public ISkinPlayer {
public:
    TNowPlaying Item;
    const TNowPlaying& Now() const override { return Item; }
    void RunCommand(int, const TCommandSender&) override { }
    TCommandState QueryCommand(int) const override { return {}; }
    std::optional<int> Level(int) const override { return 50; }
    void SetLevel(int, int) override { }
    Time SeekTo(Time place, bool) override { return place; }
    void ShowMessage(const QString&) override { }
    QString LabelText(int, bool) const override { return {}; }
};

class TPicture : public QWidget {
public:
    // As large as the window is made below, so it is copied without scaling.
    QImage Image { 1920, 1080, QImage::Format_RGB32 };

private:
    void paintEvent(QPaintEvent*) override { QPainter(this).drawImage(0, 0, Image); }
};

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    QTemporaryDir folder;
    TSettingsStore settings(folder.path() + "/settings.ini");
    settings.OpenArea().WriteString("ColorThemeName", {});
    QWidget window;
    TNobody player;
    TSkinHost skin(window, player, settings);
    skin.Start(false);

    TPicture picture;
    picture.Image.fill(Qt::black);
    for (QWidget* each : { &window, static_cast<QWidget*>(&picture) }) {
        each->resize(1920, 1080);
        each->show();
        // repaint does nothing for a widget that isn't visible, so both windows have to be up
        // before any time is taken.
        while (!each->windowHandle()->isExposed())
            application.processEvents();
    }
    const auto repaint = [](QWidget& widget) {
        widget.repaint();
        // Goes one level deep only. The peer has no children, so for it the loop does nothing.
        for (QWidget* panel : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) // windows of their own
            panel->repaint();
    };

    PrintHeading("full repaint, ms of processor time", "Qt");
    const double peer = ProcessorMs([&] { repaint(picture); }, 31);
    PrintRow("nothing open", ProcessorMs([&] { repaint(window); }, 31), peer);
    player.Item.FileName = "film";
    player.Item.IsFilm = player.Item.HasPicture = true;
    player.Item.Duration = 100 * second;
    skin.UpdateLayout(false);
    // Gets the new layout and the paint events it posted out of the way, so that the first
    // measured repaint doesn't carry them.
    application.processEvents();
    PrintRow("a film", ProcessorMs([&] { repaint(window); }, 31), peer);
    return 0;
}
