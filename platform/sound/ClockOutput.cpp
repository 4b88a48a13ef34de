#include "platform/sound/SoundOutput.h"

#include "platform/graph/Formats.h"
#include "platform/text/Files.h"

#include <QtEndian>

#include <thread>

namespace {

// https://learn.microsoft.com/en-us/windows/win32/xaudio2/resource-interchange-file-format--riff-
class WaveFile {
public:
    bool Open(const QString& name, const OutputFormat& format)
    {
        if (!OpenFile(file, name, QIODevice::WriteOnly | QIODevice::Truncate))
            return false;
        if (format.coding != SoundCoding::Floats)
            return true;
        constexpr uint16_t bits = sizeof(float) * 8;
        const auto frameBytes = uint16_t(format.Channels() * sizeof(float));
        const bool namesSpeakers = format.speakers != stereoSpeakers;
        QByteArray header;
        const auto put = [&](auto value) {
            value = qToLittleEndian(value);
            header.append(reinterpret_cast<const char*>(&value), sizeof(value));
        };
        header += QByteArray("RIFF\0\0\0\0WAVEfmt ", 16);
        put(uint32_t(namesSpeakers ? sizeof(WaveFormatExtensible) : 16));
        put(namesSpeakers ? WAVE_FORMAT_EXTENSIBLE : WAVE_FORMAT_IEEE_FLOAT);
        put(uint16_t(format.Channels()));
        put(uint32_t(format.rate));
        put(uint32_t(format.rate * frameBytes));
        put(frameBytes);
        put(bits);
        if (namesSpeakers) {
            put(uint16_t(sizeof(WaveFormatExtensible) - sizeof(WaveFormat)));
            put(bits);
            put(format.speakers);
            header.append(reinterpret_cast<const char*>(&MEDIASUBTYPE_IEEE_FLOAT), sizeof(Guid));
        }
        header += QByteArray("data\0\0\0\0", 8);
        headerBytes = header.size();
        file.write(header);
        return true;
    }

    // The sizes are kept right after every piece, so the file can be read at any time.
    void Append(std::span<const float> samples)
    {
        if (!file.isOpen())
            return;
        file.seek(file.size());
        file.write(reinterpret_cast<const char*>(samples.data()), qint64(samples.size_bytes()));
        if (headerBytes) {
            PutSize(4, file.size() - 8);
            PutSize(headerBytes - 4, file.size() - headerBytes);
        }
        file.flush();
    }

private:
    void PutSize(qint64 at, qint64 size)
    {
        const uint32_t value = qToLittleEndian(uint32_t(std::min<qint64>(size, UINT32_MAX)));
        file.seek(at);
        file.write(reinterpret_cast<const char*>(&value), sizeof(value));
    }

    QFile file;
    qint64 headerBytes = 0; // none: bursts
};

// Takes sound as fast as the machine's clock goes.
class ClockedOutput : public SoundOutput {
public:
    ClockedOutput(const QString& waveFile, const OutputFormat& format, Time from)
        : format(format)
        , origin(from)
    {
        patient = !waveFile.isEmpty() && file.Open(waveFile, format);
    }

    State GetState() const override { return State::Ready; }
    OutputFormat Format() const override { return format; }
    Time HeardAt() override { return origin + written * second / format.rate; }
    bool IsPatient() const override { return patient; }

    int WaitForSpace(Time atMost) override
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::nanoseconds(atMost * 100);
        for (;;) {
            const Time now = MachineTime(), behind = now - HeardAt();
            // The hands were turned back, or so far on that nobody misses what lies between.
            if (behind < -second || (!patient && behind > second)) {
                origin = now;
                written = 0;
            } else if (behind >= clockedPiece) {
                return int(std::min<Time>(behind, second) * format.rate / second);
            }
            const auto left =
                std::chrono::duration_cast<std::chrono::nanoseconds>(end - std::chrono::steady_clock::now());
            if (left.count() <= 0)
                return 0;
            std::this_thread::sleep_for(std::min(left, SleepUntil(HeardAt() + clockedPiece)));
        }
    }

    void Write(std::span<const float> samples) override
    {
        written += int64_t(samples.size() / format.Channels());
        file.Append(samples);
    }

private:
    const OutputFormat format;
    Time origin;
    int64_t written = 0;
    bool patient = false;
    WaveFile file;
};

} // namespace

std::unique_ptr<SoundOutput> ClockOutput(const QString& waveFile, const OutputFormat& format, Time from)
{
    return std::make_unique<ClockedOutput>(waveFile, format, from);
}
