// A new file that libavformat fills. Every failure throws ECaptureFailure with its name.
#pragma once

#include "codecs/encoders/AudioEncoder.h"

#include <QFile>

class TContainerFile {
public:
    TContainerFile(const QString& wanted, const char* format); // as libavformat calls it
    ~TContainerFile();                                         // a file of which nothing can be played is removed

    QString Name() const { return name; }
    bool WantsGlobalHeader() const;

    AVStream& AddStream(const ParametersPtr& parameters, AVRational timeBase);
    void Begin();                                         // streams may have other time bases from now on
    void Write(PacketPtr packet, const AVStream& stream); // with the stream's times
    void Finish();

    int64_t Size() const { return size; }
    void Check(bool isEncoded) const;

private:
    static int WriteBytes(void* self, WrittenByte* bytes, int count);
    static int64_t Seek(void* self, int64_t position, int whence);
    void CheckResult(int result);

    struct TFree {
        void operator()(AVIOContext* output) const;
    };
    QFile file;
    const QString name;
    std::unique_ptr<AVIOContext, TFree> output;
    std::unique_ptr<AVFormatContext, FfmpegFreePlain<avformat_free_context>> context;
    int64_t size = 0;
    QString failure; // to write; later bytes are lost
    bool hasBegun = false, isOver = false;
};
