// measures subtitles: how long a subtitle file of 50,000 lines takes to load, to list and to edit, beside ffmpeg
// reading it
#include "app/MainForm.h"
#include "app/start/Profile.h"
#include "forms/subtitles/CaptionExplorerForm.h"
#include "forms/subtitles/CaptionList.h"
#include "forms/subtitles/SubtitleTools.h"
#include "measure/Table.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTemporaryDir>
#include <QWindow>

extern "C" {
#include <libavformat/avformat.h>
}

#include <fstream>

namespace {

std::string Clock(int ms, char point)
{
    char text[32];
    std::snprintf(
        text, sizeof text, "%02d:%02d:%02d%c%03d", ms / 3'600'000, ms / 60'000 % 60, ms / 1000 % 60, point, ms % 1000);
    return text;
}

void WriteSubRip(const char* name, int lines)
{
    std::ofstream file(name);
    for (int i = 0; i < lines / 4; i++) {
        file << i + 1 << '\n'
             << Clock(i * 3000, ',') << " --> " << Clock(i * 3000 + 2500, ',') << '\n'
             << "<i>그래서</i> 우리는 거기로 " << i << "번 갔다.\n\n";
    }
}

void WriteSami(const char* name, int lines)
{
    std::ofstream file(name);
    file << "<SAMI>\n<BODY>\n";
    for (int i = 0; i < lines / 2; i++)
        file << "<SYNC Start=" << i * 3000
             << "><P Class=KRCC>\n<font color=yellow>그래서</font> 우리는<br>거기로 갔다.\n";
}

int ReadByFfmpeg(const char* name)
{
    AVFormatContext* context = nullptr;
    int packets = 0;
    if (avformat_open_input(&context, name, nullptr, nullptr) < 0)
        return 0;
    AVPacket* packet = av_packet_alloc();
    for (; av_read_frame(context, packet) >= 0; packets++)
        av_packet_unref(packet);
    av_packet_free(&packet);
    avformat_close_input(&context);
    return packets;
}

// Two languages of 25,000 lines each, in one list.
void MeasureExplorer(const QString& folder)
{
    const std::string name = (folder + "/lines.smi").toStdString();
    {
        std::ofstream file(name);
        file << "<SAMI>\n<BODY>\n";
        for (int i = 0; i < 50'000; i++)
            file << "<SYNC Start=" << i * 1500 << "><P Class=" << (i % 2 ? "ENCC" : "KRCC")
                 << "><font color=yellow>그래서</font> 우리는<br>거기로 갔다.\n";
    }
    const double peers = ProcessorMs([&] { ReadByFfmpeg(name.c_str()); });

    SetFoldersForTests(QCoreApplication::applicationDirPath(), folder);
    const TProfile profile;
    TSettingsStore settings(folder + "/settings.ini");
    profile.WriteOptions(settings);
    settings.OpenArea().WriteBool("CaptionExpEditVisble", true);
    TTranslator translator(settings);
    translator.LoadLanguage();
    TMainForm window(profile, settings, translator);
    window.Start(TCommandLine::Parse({}, "/"));
    const TPlayer& player = window.Player();
    player.Subtitles->Change([&](TSubtitleSet& set) { set.Current().LoadSubtitle(QString::fromStdString(name)); });
    QCoreApplication::processEvents();

    const auto open = [&] {
        player.SubtitleTools->ToggleExplorer();
        do
            QCoreApplication::processEvents();
        while (!player.SubtitleTools->Explorer()->windowHandle()->isExposed());
        player.SubtitleTools->Explorer()->repaint();
    };
    PrintRow("the explorer stands, 50,000 lines", ProcessorMs(open, 1), peers); // the first time costs most

    TCaptionExplorerForm& explorer = *player.SubtitleTools->Explorer();
    auto& list = *static_cast<TCaptionList*>(explorer.findChild<QTableView*>("ListBox1"));
    list.Select({ { 0, 20'000 } });
    const auto type = [&] {
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_X, {}, "x");
        QCoreApplication::sendEvent(explorer.findChild<QPlainTextEdit*>("Memo1"), &letter);
        explorer.repaint();
    };
    PrintRow("a typed letter is taken, 50,000 lines", ProcessorMs(type), peers);
    if (list.RowCount() != 50'000 || !list.TextOf(list.RowOfPlace({ 0, 20'000 })).endsWith("xxx"))
        std::abort();
}

} // namespace

int main(int argc, char** argv)
{
    if (!qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    const struct {
        const char* What;
        const char* File;
        void (*Write)(const char* name, int lines);
    } files[] = {
        { "SubRip, 50,000 lines", "/tmp/measure-subtitles.srt", WriteSubRip },
        { "SAMI, 50,000 lines", "/tmp/measure-subtitles.smi", WriteSami },
    };
    PrintHeading("ms of processor time", "ffmpeg");
    for (const auto& [what, file, write] : files) {
        write(file, 50'000);
        std::recursive_mutex lock;
        const double ours = ProcessorMs([&] {
            TSubtitleTrack document(lock);
            if (!document.LoadSubtitle(file))
                std::abort();
        });
        const double peers = ProcessorMs([&] {
            if (!ReadByFfmpeg(file))
                std::abort();
        });
        PrintRow(what, ours, peers);
        std::remove(file);
    }
    MeasureExplorer(QTemporaryDir().path());
}
