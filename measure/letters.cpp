// measures letters: how long two outlined lines of letters that were never drawn before take, beside libass
#include "measure/Table.h"
#include "subtitles/StyledScript.h"
#include "subtitles/SubtitleTrack.h"
#include "subtitles/draw/CaptionComposer.h"

#include <QGuiApplication>

static QString NewLine()
{
    static char16_t next = 0xAC00;
    QString line;
    for (int i = 1; i <= 20; i++)
        line += i % 5 == 0 ? u' ' : next += 7;
    return line;
}

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    PrintHeading("processor, ms", "libass");
    for (const QSize size : { QSize(1920, 1080), QSize(3840, 2160) }) {
        const double ours = ProcessorMs([&] { MakeCaptionBitmap({ NewLine() + u'\r' + NewLine() }, {}, size); });
        const auto script = TStyledScript::OpenSubtitleByMem("[Script Info]\nScriptType: v4.00+\nPlayResX: 1920\n");
        int at = 0;
        const double peers = !script ? 0 : ProcessorMs([&] {
            script->AddSubtitle("0,0,Default,,0,0,0,," + NewLine() + "\\N" + NewLine(), at, at + 1);
            script->Render(at++, { { size, QRect({}, size) }, size, false, TCaptionLook() });
        });
        PrintRow(qPrintable(QString("two lines, %1 wide").arg(size.width())), ours, peers);
    }
}
