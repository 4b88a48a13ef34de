// A camera or a TV card as the kernel has it. One thread at a time.
// https://www.kernel.org/doc/html/latest/userspace-api/media/v4l/v4l2.html
#pragma once

#include "platform/devices/DeviceRoles.h"
#include "platform/filters/Ffmpeg.h"

#include <optional>
#include <span>

class VideoCard {
public:
    // Null: it is missing, forbidden or no camera; `errno` says which.
    static std::unique_ptr<VideoCard> Open(const QString& path);
    ~VideoCard();

    QString Name() const;
    const std::vector<int>& Inputs() const { return inputs; } // their kinds, see IAMCrossbar
    const std::vector<int>& SoundInputs() const { return soundInputs; }
    int Standards() const; // bits in the order of AnalogStandardNames
    int Standard() const;  // one of them; 0: none
    bool HasTuner() const;
    bool IsStream() const { return isStream; } // of MPEG, already

    bool ChooseInput(int index);
    bool ChooseSound(int index);
    bool ChooseStandard(int bit);
    bool Tune(int kilohertz);
    int Signal() const; // percent

    // What it sends from now on: the best that it can. Null: it is busy, or speaks nothing that we know.
    const AVStream* Begin();
    void End();

    // Waits a moment for what comes. Null and `isGone`: nothing will come any more.
    PacketPtr Read(bool& isGone);

private:
    struct Format {
        uint32_t code = 0;
        int width = 0, height = 0;
        AVRational frameTime { 0, 1 };
    };
    VideoCard(int file, QString path);
    bool Ask(unsigned long request, void* about) const;
    void ListInputs();
    Format BestFormat() const;
    bool MapBuffers();
    PacketPtr TakePicture(bool& isGone);
    PacketPtr ReadStream(bool& isGone);

    const int file;
    const QString path;
    bool isStream = false;
    std::vector<int> inputs, soundInputs;

    // Between Begin and End.
    struct FreeContext {
        void operator()(AVFormatContext* context) const { avformat_free_context(context); }
    };
    std::unique_ptr<AVFormatContext, FreeContext> context; // only to describe the stream
    std::vector<std::span<uint8_t>> buffers;
    int rowBytes = 0, packedBytes = 0; // of an uncompressed picture
};
