// measures subtitles: how long a subtitle file of 50,000 lines takes to load, beside ffmpeg reading it
#include "measure/Table.h"
#include "subtitles/SmiAnalysis.h"

#include <QString>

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

} // namespace

int main()
{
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
            TSmiAnalysis document(lock);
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
}
