#include "capture/recording/Writers.h"

#include "capture/CaptureFiles.h"
#include "capture/recording/ShownTimes.h"
#include "codecs/encoders/LibavcodecEncoder.h"
#include "core/texts/Placeholders.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <future>
#include <ranges>
#include <set>

namespace {

// ---- sound ----------------------------------------------------------------------------------------

class TSoundWriter : public IRecordingWriter {
public:
    TSoundWriter(const QString& fileName, TSoundEncoding encoding)
        : fileName(fileName)
        , encoding(encoding)
    {
    }

    void Begin() override
    {
        constexpr const char* formats[] = { "wav", "mp3", "ogg", "adts", "ac3" };
        file.emplace(fileName, formats[encoding.Codec]);
    }

    void WriteSound(TSoundBlock block, Time) override
    {
        if (!sound) {
            sound.emplace(*file, encoding, block.Format(), false);
            file->Begin();
        }
        sound->Write(sound->Convert(std::move(block)));
    }

    void End(bool) override
    {
        if (sound)
            sound->Finish();
        file->Finish();
        if (!sound)
            file.reset();
    }

    TRecordingProgress Progress() const override
    {
        if (!file)
            return {};
        return { file->Name(), sound ? sound->Frames() * second / sound->Rate() : 0, 0, 0, file->Size(), {} };
    }

private:
    const QString fileName;
    const TSoundEncoding encoding;
    std::optional<TContainerFile> file;
    std::optional<TEncodedSound> sound;
};

// In a file that somebody else's encoder makes.
class TPlugInSoundWriter : public IRecordingWriter {
public:
    TPlugInSoundWriter(const QString& wanted, const TEncoderData& encoder)
        : wanted(wanted)
        , encoder(encoder)
    {
    }
    ~TPlugInSoundWriter() override
    {
        if (size == 0 && !name.isEmpty())
            RemoveFile(name);
    }

    void Begin() override { name = CreateNewFile(file, wanted); }

    void WriteSound(TSoundBlock block, Time) override
    {
        if (!sound) {
            sound.emplace(block.Format().Rate, std::min(block.Format().Channels, 2));
            encoding.emplace(encoder, sound->Channels, sound->Rate);
        }
        const std::vector<int16_t> samples = sound->Convert(std::move(block));
        Check(*encoding && encoding->Encode(std::as_bytes(std::span(samples)), write));
        frames += int64_t(samples.size()) / sound->Channels;
    }

    void End(bool) override
    {
        if (!encoding)
            return;
        Check(*encoding && encoding->EncodeRest(write));
        file.close();
        encoding->Finish(name);
    }

    TRecordingProgress Progress() const override
    {
        return size > 0 ? TRecordingProgress { name, frames * second / sound->Rate, 0, 0, size, {} }
                        : TRecordingProgress {};
    }

private:
    void Check(bool isEncoded) const
    {
        if (file.error() != QFile::NoError)
            throw ECaptureFailure::OfFile(name, file.errorString());
        if (!isEncoded)
            throw ECaptureFailure::OfEncoder(name);
    }

    const TPlugInEncoding::TWrite write = [this](std::span<const std::byte> bytes) {
        size += int64_t(bytes.size());
        return WriteAll(file, { bytes.data(), qsizetype(bytes.size()) });
    };
    const QString wanted;
    QString name; // once there is a file
    const TEncoderData encoder;
    QFile file;
    std::optional<TPlainSound> sound;
    std::optional<TPlugInEncoding> encoding;
    int64_t frames = 0, size = 0;
};

// ---- clips ----------------------------------------------------------------------------------------

// Sound comes some tenths of a second before its picture. It waits for it, so that both end together; but not for
// pictures that stand still.
constexpr Time longestSoundWait = 3 * second;
constexpr Time longestSoundLead = 1500 * millisecond; // further ahead of one that stands still
constexpr Time soundJitter = 60 * millisecond; // of times in a file; beyond it there is a gap, or sound comes again
constexpr Time longestSilence = 60 * second;
constexpr size_t mostKeys = 1000; // a film that goes back goes to one of the latest

class TClipWriter : public IRecordingWriter {
public:
    explicit TClipWriter(const TClipWishes& wishes)
        : wishes(wishes)
    {
    }

    void Begin() override;
    void WritePicture(TCapturedPicture picture) override;
    void WriteCoded(TCodedPicture picture) override;
    void WriteSound(TSoundBlock block, Time position) override;
    void LeaveOutBehind(Time position) override { lastShown = position; }
    void End(bool itemEnded) override;
    TRecordingProgress Progress() const override
    {
        return file ? TRecordingProgress { file->Name(), end - zero, count, leftOut, file->Size(), {} }
                    : TRecordingProgress {};
    }

private:
    struct TWaitingSound {
        TSoundBlock Block;
        Time Start, End;
    };
    void Open(const TCapturedPicture& first);
    void BeginFile();
    void WriteLead(const TCodedPicture& next);
    void WriteTimed(TCodedPicture picture);
    bool HasComeBefore(Time position, bool isKey);
    void Deliver(bool isEncoded, TPackets packets);
    void WriteWaitingSound(Time notBeyond);

    const TClipWishes wishes;
    std::optional<TContainerFile> file;

    TLibavcodecEncoder encoder;
    TOverlayBlender blender;
    AVStream* pictures = nullptr;
    std::optional<TCodedStream> coded; // instead of the encoder and its stream
    bool hasLead = false, comesAgain = false;
    std::set<Time> keys; // the latest that were written
    TShownTimes shownTimes;
    std::deque<int64_t> ticks; // of the pictures that the encoder holds, in the stream's time base
    int64_t lastTick = -1, count = 0, leftOut = 0;
    Time zero = 0, last = 0, end = 0; // positions: the first picture's, the latest one's, and where that ends
    Time frameTime = 0;
    Time lastShown = std::numeric_limits<Time>::max() / 2;

    std::optional<TEncodedSound> sound;
    std::deque<TWaitingSound> waiting;
    bool isInStep = false; // the stream's sound ends where the next block begins
};

void TClipWriter::Begin()
{
    if (wishes.Turn == Orientation())
        file.emplace(wishes.FileName, wishes.Container == AviClip ? "avi" : "matroska");
    else if (wishes.Sound.Codec == WavSound)
        file.emplace(WithExtension(wishes.FileName, u".mov"), "mov");
    else
        file.emplace(WithExtension(wishes.FileName, u".mp4"), "mp4");
}

static double ShapeOf(const TCapturedPicture& picture)
{
    return picture.Size().width() * picture.Sample.Area.VertFactor / picture.Size().height();
}

static AVFieldOrder FieldsOf(const TWatchedSample& sample)
{
    const auto* header = sample.KeepsFields && sample.type ? sample.type->As<VideoInfoHeader2>() : nullptr;
    if (!header || !(header->dwInterlaceFlags & AMINTERLACE_IsInterlaced))
        return AV_FIELD_PROGRESSIVE;
    return header->dwInterlaceFlags & AMINTERLACE_Field1First ? AV_FIELD_TT : AV_FIELD_BB;
}

void TClipWriter::Open(const TCapturedPicture& first)
{
    const Time stated = first.Sample.type ? FrameTimeOf(*first.Sample.type) : 0;
    frameTime = stated > 0 ? stated : 10 * millisecond; // unknown: fine enough for any
    zero = end = first.Sample.Position;

    const AVRational shape = av_d2q(ShapeOf(first), 100'000);
    file->Check(encoder.Open({ wishes.Encoder, wishes.Quality, first.Size(), { shape.num, shape.den }, stated,
        first.View().matrix, first.View().transfer, FieldsOf(first.Sample), file->WantsGlobalHeader() }));

    // AVI has a place for a picture at every tick, and leaves those empty for which there is none.
    AVRational tick;
    av_reduce(&tick.num, &tick.den, frameTime, second, 65'535);
    pictures = &file->AddStream(encoder.Parameters(), tick);
    if (stated > 0)
        pictures->avg_frame_rate = av_inv_q(tick);
    if (wishes.Container != AviClip)
        pictures->codecpar->codec_tag = 0;
    BeginFile();
}

void TClipWriter::BeginFile()
{
    if (wishes.Sound.Codec != NoSound)
        sound.emplace(*file, wishes.Sound, wishes.SoundFormat, true);
    file->Begin();
}

void TClipWriter::WriteCoded(TCodedPicture picture)
{
    if (!std::exchange(hasLead, true))
        WriteLead(picture);
    for (TCodedPicture& timed : shownTimes.Add(std::move(picture)))
        WriteTimed(std::move(timed));
}

// Its sound ends where that of the player begins.
void TClipWriter::WriteLead(const TCodedPicture& next)
{
    TClipLead lead = ReadClipLead(wishes.Lead, next);
    const Time soundEnd = waiting.empty() ? std::numeric_limits<Time>::max() / 2 : waiting.front().Start;
    for (auto& [block, start] : std::views::reverse(lead.Sound)) {
        const int rate = block.Format().Rate;
        if (start >= soundEnd)
            continue;
        block.Resize(std::min(block.Frames(), size_t(av_rescale(soundEnd - start, rate, second))));
        const Time blockEnd = start + Time(block.Frames()) * second / rate;
        waiting.push_front({ std::move(block), start, blockEnd });
    }
    for (TCodedPicture& picture : lead.Pictures)
        WriteCoded(std::move(picture));
}

// The first one needs no other, and is the first to be seen.
void TClipWriter::WriteTimed(TCodedPicture picture)
{
    const bool isKey = picture.Packet->flags & AV_PKT_FLAG_KEY;
    const Time position = picture.Packet->pts == AV_NOPTS_VALUE ? end : picture.Packet->pts;
    if (!coded) {
        if (!isKey || picture.Packet->pts == AV_NOPTS_VALUE)
            return;
        coded.emplace(*file, picture, wishes.Turn);
        frameTime = std::max<Time>(FrameTimeOf(*picture.Type), 0);
        zero = end = position;
        BeginFile();
    }
    if (position < zero || HasComeBefore(position, isKey))
        return;
    picture.Packet->pts = position - zero;
    end = std::max(end, position + std::max<Time>(picture.Packet->duration, frameTime));
    count++;
    coded->Write(std::move(picture.Packet));
    while (sound && !waiting.empty() && waiting.front().End <= zero + coded->Reached())
        WriteWaitingSound(end);
}

// The film goes back to a key picture, to change a track or its speed. From there its pictures come in the same order.
bool TClipWriter::HasComeBefore(Time position, bool isKey)
{
    const auto key = keys.lower_bound(position - millisecond); // at another speed times are rounded differently
    const bool isOld = isKey && key != keys.end() && *key < position + millisecond;
    comesAgain |= isOld;
    if (comesAgain && isOld == isKey) {
        comesAgain = std::abs(position - last) >= millisecond;
        return true;
    }
    comesAgain = false;
    last = position;
    if (isKey)
        keys.insert(position);
    if (keys.size() > mostKeys)
        keys.erase(keys.begin());
    return false;
}

void TClipWriter::WritePicture(TCapturedPicture picture)
{
    const Time position = picture.Sample.start || !pictures ? picture.Sample.Position : end;
    if (!pictures)
        Open(picture);
    else if (position <= last) // the graph has gone back to where the screen is, to change a track or a renderer
        return;
    last = position;
    end = position + frameTime;

    const int64_t tick = av_rescale_q(position - zero, graphTime, pictures->time_base);
    if (tick < lastTick) {
        leftOut++;
        return;
    }
    ticks.push_back(lastTick = std::max(tick, lastTick + 1));
    count++;
    if (wishes.Captions)
        picture.DrawCaptions(*wishes.Captions, blender);
    TPackets packets;
    const bool isEncoded = encoder.EncodeFrame(picture.View(), ShapeOf(picture), packets);
    Deliver(isEncoded, std::move(packets));
    while (!waiting.empty() && waiting.front().End <= end)
        WriteWaitingSound(end);
}

void TClipWriter::Deliver(bool isEncoded, TPackets packets)
{
    file->Check(isEncoded && packets.size() <= ticks.size());
    for (PacketPtr& packet : packets) {
        packet->pts = packet->dts = ticks.front();
        packet->duration = av_rescale_q(frameTime, graphTime, pictures->time_base);
        ticks.pop_front();
        file->Write(std::move(packet), *pictures);
    }
}

void TClipWriter::WriteSound(TSoundBlock block, Time position)
{
    if (!waiting.empty() && position < waiting.back().End - soundJitter) // it comes again from here
        std::erase_if(waiting, [&](const TWaitingSound& each) { return each.End > position; });
    const Time blockEnd = position + Time(block.Frames()) * second / block.Format().Rate;
    waiting.push_back({ std::move(block), position, blockEnd });
    while (waiting.front().End < blockEnd - longestSoundWait && (sound || waiting.size() > 10'000)) {
        if (sound)
            WriteWaitingSound(blockEnd);
        else
            waiting.pop_front(); // no picture has come
    }
}

// The first block that waits goes to its place in the stream: a gap before it is filled, an overlap is cut.
void TClipWriter::WriteWaitingSound(Time notBeyond)
{
    const auto framesOf = [rate = sound->Rate()](Time time) { return av_rescale(time, rate, second); };
    const int64_t channels = sound->Channels();
    const int64_t gap = framesOf(waiting.front().Start - zero) - sound->Frames();
    const std::vector<int16_t> block = sound->Convert(std::move(waiting.front().Block));
    const bool isCut = waiting.front().End > notBeyond;
    waiting.pop_front();

    std::span<const int16_t> samples = block;
    if (!isInStep || std::abs(gap) > framesOf(soundJitter)) {
        sound->Write(std::vector<int16_t>(size_t(std::clamp<int64_t>(gap, 0, framesOf(longestSilence)) * channels)));
        samples = samples.subspan(size_t(std::clamp<int64_t>(-gap * channels, 0, std::ssize(samples))));
        isInStep = !samples.empty();
    }
    if (const int64_t room = (framesOf(notBeyond - zero) - sound->Frames()) * channels; isCut)
        samples = samples.first(size_t(std::clamp<int64_t>(room, 0, std::ssize(samples))));
    sound->Write(samples);
}

void TClipWriter::End(bool itemEnded)
{
    for (TCodedPicture& timed : shownTimes.Finish())
        WriteTimed(std::move(timed));
    if (!pictures && !coded)
        return file.reset();
    if (coded) {
        end = zero + coded->Finish(frameTime, lastShown - zero);
    } else {
        TPackets packets;
        const bool isEncoded = encoder.Finish(packets);
        Deliver(isEncoded, std::move(packets));
    }
    if (sound) {
        const Time latest = waiting.empty() ? end : waiting.back().End;
        const bool standsStill = latest - end > longestSoundLead;
        const Time soundEnd = itemEnded || standsStill ? latest : end;
        while (!waiting.empty() && waiting.front().Start < soundEnd)
            WriteWaitingSound(soundEnd);
        sound->Finish();
    }
    file->Finish();
}

// ---- series ---------------------------------------------------------------------------------------

class TSeriesWriter : public IRecordingWriter {
public:
    explicit TSeriesWriter(const TSeriesWishes& wishes)
        : wishes(wishes)
    {
    }

    void Begin() override
    {
        const QString folder = FolderOfFile(wishes.Stem), stem = NameInFolder(wishes.Stem);
        if (!MakeFolders(folder))
            throw ECaptureFailure::OfFile(wishes.Stem);
        for (const FileEntry& entry : ListFolder(folder)) {
            if (const QString name = NameInFolder(entry.Name); name.startsWith(stem))
                number = std::max<qlonglong>(number, WithExtension(name, u"").mid(stem.size()).toInt());
        }
    }

    // One thread is too slow for every picture of a large film.
    void WritePicture(TCapturedPicture picture) override
    {
        if (wishes.Captions)
            picture.DrawCaptions(*wishes.Captions, blender);
        while (!saving.empty()
            && (saving.size() >= std::max(std::thread::hardware_concurrency() / 2, 1u)
                || saving.front().wait_for(std::chrono::seconds(0)) == std::future_status::ready))
            CollectOldest();
        progress.FileName = wishes.Stem + FillPlaceholders(u"%.6d.", { ++number }) + ExtensionOfFormat(wishes.Format);
        saving.push_back(std::async(
            std::launch::async, [picture = std::move(picture), size = wishes.Size, name = progress.FileName] {
                return LookAt(WriteNewPicture(picture.ToRgb(size), name)).value_or(FileEntry()).Size;
            }));
        if (progress.Pictures == 0) // a folder that takes no files is reported at once
            CollectOldest();
    }

    void End(bool) override
    {
        while (!saving.empty())
            CollectOldest();
    }

    TRecordingProgress Progress() const override { return progress; }

private:
    void CollectOldest()
    {
        std::future<int64_t> oldest = std::move(saving.front());
        saving.pop_front();
        progress.Bytes += oldest.get();
        progress.Pictures++;
    }

    const TSeriesWishes wishes;
    TOverlayBlender blender;
    qlonglong number = 0; // of the latest file
    std::deque<std::future<int64_t>> saving;
    TRecordingProgress progress;
};

} // namespace

std::unique_ptr<IRecordingWriter> MakeSoundWriter(const QString& fileName, TSoundEncoding encoding)
{
    return std::make_unique<TSoundWriter>(fileName, encoding);
}

std::unique_ptr<IRecordingWriter> MakeSoundWriter(const QString& fileName, const TEncoderData& encoder)
{
    return std::make_unique<TPlugInSoundWriter>(fileName, encoder);
}

std::unique_ptr<IRecordingWriter> MakeClipWriter(const TClipWishes& wishes)
{
    return std::make_unique<TClipWriter>(wishes);
}

std::unique_ptr<IRecordingWriter> MakeSeriesWriter(const TSeriesWishes& wishes)
{
    return std::make_unique<TSeriesWriter>(wishes);
}
