/*
 * Holds a parser's reading of a media file against what the ffprobe program says of the same file,
 * and returns the differences as text, empty if there are none. Probe runs the program and turns
 * its output into tracks and packets; TComparison sets them beside an opened TDemuxContext and
 * compares tracks, packets, length and seeks. The first full reading and the key picture times
 * gathered from it are what the seeks are judged by, so those come last. The functions at the end
 * open, read and write test data, and a disabled test runs the comparison over a folder.
 */
#include "tests/demux/AgainstFfprobe.h"

#include "demux/Parsers.h"

#include <QCryptographicHash>
#include <QDirIterator>

#include <random>

namespace {

using TPackets = std::vector<TDemuxPacket>;

// ---- what ffprobe says ----------------------------------------------------------------------------

struct TProbedPacket {
    // Counted from the start time of the file, and empty where ffprobe gives no number.
    std::optional<Time> Start, DecodeTime;
    // 0 also means that ffprobe names none.
    Time Duration = 0;
    qsizetype Size = 0;
    bool IsKey = false;
    // MD5 in lower case hex, as HashOf writes it, without the "MD5:" in front.
    QByteArray Hash;
};

struct TProbedTrack {
    QByteArray Kind, Codec;
    int Width = 0, Height = 0, SampleRate = 0, Channels = 0;
    // Without empty packets, which our side drops too.
    std::vector<TProbedPacket> Packets;
};

using TFields = QHash<QByteArray, QByteArray>;

// Makes "packet|size=12|flags=K__" into size and flags. The leading word has no equals sign and is
// left out. Asking the result for a field that isn't there gives an empty text, which reads as the
// number 0.
TFields FieldsOf(const QByteArray& line)
{
    TFields fields;
    for (const QByteArray& field : line.split('|')) {
        const qsizetype sign = field.indexOf('=');
        if (sign > 0)
            fields[field.first(sign)] = field.sliced(sign + 1);
    }
    return fields;
}

std::optional<Time> TimeIn(const QByteArray& seconds, Time zero = 0)
{
    bool isNumber = false;
    const double number = seconds.toDouble(&isNumber);
    // Rounded, because a decimal fraction times the unit may come out a hair below the whole
    // number. The zero point is for points in time; durations are read without it.
    return isNumber ? std::optional(Time(std::llround(number * second)) - zero) : std::nullopt;
}

// Gives the tracks by ffprobe's index, and none when the program can't be run or finds nothing.
std::map<int, TProbedTrack> Probe(const QString& file)
{
    QProcess ffprobe;
    ffprobe.start("ffprobe",
        { "-v", "error", "-of", "compact", "-show_data_hash", "MD5", "-show_entries",
            "format=start_time:stream=index,codec_type,codec_name,width,height,sample_rate,channels"
            ":packet=stream_index,pts_time,dts_time,duration_time,size,flags,data_hash",
            file });
    // Large files take longer than the 30 seconds Qt would wait by itself.
    ffprobe.waitForFinished(120'000);
    // Side data break a packet's line.
    QByteArray answer = ffprobe.readAllStandardOutput();
    // The first replacement pulls the side data up into the packet's line, the second the packet's
    // remaining fields, which go on in a line that starts with a bar. Otherwise the flags or the
    // hash could be lost.
    answer.replace("\nside_data", "|").replace("\n|", "|");
    const QByteArrayList lines = answer.split('\n');

    Time zero = 0;
    std::map<int, TProbedTrack> tracks;
    // Tracks and the start time are gathered in a pass of their own, since packets need both,
    // wherever these stand in the output.
    for (const QByteArray& line : lines) {
        if (line.startsWith("format|")) {
            zero = TimeIn(FieldsOf(line)["start_time"]).value_or(0);
        } else if (line.startsWith("stream|")) {
            const TFields is = FieldsOf(line);
            tracks[is["index"].toInt()] = { is["codec_type"], is["codec_name"], is["width"].toInt(),
                is["height"].toInt(), is["sample_rate"].toInt(), is["channels"].toInt(), {} };
        }
    }
    for (const QByteArray& line : lines) {
        if (!line.startsWith("packet|"))
            continue;
        const TFields is = FieldsOf(line);
        TProbedTrack& track = tracks[is["stream_index"].toInt()];
        // A mov_text packet starts with two bytes for the length of its text, so one of two bytes
        // holds no text.
        const int emptySize = track.Codec == "mov_text" ? 2 : 0;
        if (is["size"].toInt() > emptySize) {
            track.Packets.push_back(
                { TimeIn(is["pts_time"], zero), TimeIn(is["dts_time"], zero), TimeIn(is["duration_time"]).value_or(0),
                    is["size"].toInt(), is["flags"].startsWith('K'), is["data_hash"].mid(4) });
        }
    }
    return tracks;
}

// Where a packet has no duration, the last step between two starts serves: starts at 0, 40 and 80
// give 40 + 40 = 80 and then 80 + 40 = 120. A packet without a time is taken to begin where the
// ones before it end.
Time EndOf(const TProbedTrack& track)
{
    Time end = 0, last = 0, step = 0;
    for (const TProbedPacket& packet : track.Packets) {
        const Time start = packet.Start.value_or(packet.DecodeTime.value_or(end));
        step = start > last ? start - last : step;
        last = start;
        end = std::max(end, start + (packet.Duration ? packet.Duration : step));
    }
    return end;
}

// ---- the comparison -------------------------------------------------------------------------------

std::optional<Time> TimeOf(const TDemuxPacket& packet) { return packet.Start ? packet.Start : packet.DecodeTime; }

QString Said(std::optional<Time> time) { return time ? QString::number(double(*time) / second, 'f', 4) : "none"; }

QByteArray HashOf(QByteArrayView bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex(); }

// Probe leaves out empty packets, so ours have to go as well, or the numbers and indexes wouldn't
// match.
TPackets WithoutEmpty(TPackets packets)
{
    std::erase_if(packets, [](const TDemuxPacket& packet) { return packet.Data.isEmpty(); });
    return packets;
}

// Serves for one run of Differences, which fills the members and moves the context's reading
// position. Context and leeway are kept as references and must outlive the object; ffprobe already
// runs in the constructor.
class TComparison {
public:
    TComparison(const QString& file, TDemuxContext& context, const TLeeway& leeway)
        : context(context)
        , leeway(leeway)
        , probed(Probe(file))
    {
    }

    std::string Differences();

private:
    void Differs(const QString& what, const QString& how);
    std::vector<const TProbedTrack*> Probed(const char* kind, size_t ourCount);
    TPackets PacketsOf(TPacketQueue& queue, int track);

    void ComparePictureTracks();
    void CompareSoundTracks();
    void CompareSubtitleTracks();
    void CompareLength();
    void CompareFrames(const QString& name, const TPackets& ours, const TProbedTrack& theirs, bool isReframed);
    void ComparePieces(const QString& name, const TPackets& ours, const TProbedTrack& theirs, bool isFramed);
    void CompareTime(const QString& name, const TDemuxPacket& ours, const TProbedTrack& theirs, size_t index);

    void CompareSeeks();
    void ComparePicturesAfterSeek(Time target, bool forward, std::optional<Time> reached);
    void CompareSoundAfterSeek(Time target, Time latest);

    TDemuxContext& context;
    const TLeeway& leeway;
    const std::map<int, TProbedTrack> probed;
    TAllPackets all;                                  // of the tracks that Open chose
    std::vector<Time> keys;                           // of that picture track
    std::map<QString, std::pair<QString, int>> found; // of each kind the first, and how many
};

void TComparison::Differs(const QString& what, const QString& how)
{
    // try_emplace leaves an existing entry alone, so the first description stays while the count
    // grows. A thousand wrong times in a track thus make one line.
    found.try_emplace(what, how, 0).first->second.second++;
}

std::string TComparison::Differences()
{
    if (probed.empty())
        return "ffprobe finds no track\n";
    // Has to come first, while the context still stands where Open left it: the comparisons below
    // take their packets from here.
    all = ReadAllPackets(context);
    ComparePictureTracks();
    CompareSoundTracks();
    CompareSubtitleTracks();
    CompareLength();
    // Needs the keys that ComparePictureTracks collects.
    CompareSeeks();
    QString lines;
    for (const auto& [what, first] : found)
        lines += what + ": " + first.first + (first.second > 1 ? QString(" (%1 times)\n").arg(first.second) : "\n");
    return lines.toStdString();
}

// Empty where the numbers differ.
std::vector<const TProbedTrack*> TComparison::Probed(const char* kind, size_t ourCount)
{
    std::vector<const TProbedTrack*> tracks;
    for (const auto& [index, track] : probed) {
        if (track.Kind == kind)
            tracks.push_back(&track);
    }
    // Equal numbers let the callers walk our tracks alongside without a check for the end. With an
    // empty answer their loops don't run at all.
    if (tracks.size() == ourCount)
        return tracks;
    Differs(QString("%1 tracks").arg(kind), QString("%1, not %2").arg(ourCount).arg(tracks.size()));
    return {};
}

// Gives the packets of any track of the queue's kind. The chosen one was read at the start; for
// another the queue is switched over, the file read again from its beginning, and the choice put
// back. The reading position is then at the end, not where it was.
TPackets TComparison::PacketsOf(TPacketQueue& queue, int track)
{
    // The queue's address tells pictures from sound, so it must be the context's own and not a
    // copy.
    const auto kind = &queue == &context.VideoQueue ? &TAllPackets::Pictures : &TAllPackets::Sound;
    if (track == queue.StreamId)
        return WithoutEmpty(all.*kind);
    const int chosen = std::exchange(queue.StreamId, track);
    // The reading before has used up the file.
    context.Seek(0);
    const TAllPackets read = ReadAllPackets(context);
    queue.StreamId = chosen;
    return WithoutEmpty(read.*kind);
}

void TComparison::ComparePictureTracks()
{
    auto ours = context.VideoTracks.begin();
    // Tracks are matched by their order, not by their numbers, which may be counted differently on
    // the two sides.
    for (const TProbedTrack* theirs : Probed("video", context.VideoTracks.size())) {
        const auto& [number, track] = *ours++;
        const QString name = QString("picture track %1").arg(number);
        const BitmapInfoHeader bitmap = track.Bitmap();
        // A bitmap's height is negative when its rows run from top to bottom.
        if (bitmap.biWidth != theirs->Width || std::abs(bitmap.biHeight) != theirs->Height) {
            Differs(name + ", size",
                QString("%1x%2, not %3x%4")
                    .arg(bitmap.biWidth)
                    .arg(bitmap.biHeight)
                    .arg(theirs->Width)
                    .arg(theirs->Height));
        }
        const TPackets packets = PacketsOf(context.VideoQueue, number);
        // Whole frames can be matched one to one; otherwise the packets are cut at other places,
        // and just the joined bytes are comparable.
        if (track.IsFramed)
            CompareFrames(name, packets, *theirs, leeway.PicturesAreReframed);
        else
            ComparePieces(name, packets, *theirs, false);

        // Seeks go by the chosen track, so the key times of the others would mislead.
        if (number != context.VideoQueue.StreamId)
            continue;
        // Our own times are taken where packets are whole frames, because ComparePicturesAfterSeek
        // looks them up again by exact equality. For loose pieces, ffprobe has to say where key
        // pictures start.
        for (const TDemuxPacket& packet : packets) {
            if (track.IsFramed && packet.IsKey && TimeOf(packet))
                keys.push_back(*TimeOf(packet));
        }
        for (const TProbedPacket& packet : theirs->Packets) {
            if (!track.IsFramed && packet.IsKey && packet.Start)
                keys.push_back(*packet.Start);
        }
        // Packets come in decoding order, which needn't be the order of their times, and the later
        // searches halve a sorted list.
        std::ranges::sort(keys);
    }
}

void TComparison::CompareSoundTracks()
{
    auto ours = context.AudioTracks.begin();
    for (const TProbedTrack* theirs : Probed("audio", context.AudioTracks.size())) {
        const auto& [number, track] = *ours++;
        const QString name = QString("sound track %1").arg(number);
        const int rate = int(track.Wave().nSamplesPerSec), channels = track.Wave().nChannels;
        if (rate != theirs->SampleRate || channels != theirs->Channels) {
            Differs(name + ", format",
                QString("%1 x %2 Hz, not %3 x %4 Hz")
                    .arg(channels)
                    .arg(rate)
                    .arg(theirs->Channels)
                    .arg(theirs->SampleRate));
        }
        const TPackets packets = PacketsOf(context.AudioQueue, number);
        const auto sizeOf = [](const TDemuxPacket& packet) { return packet.Data.size(); };
        // Packets of the same number and sizes can be compared one by one, even if the track isn't
        // marked as framed.
        if (leeway.SoundIsReframed || std::ranges::equal(packets, theirs->Packets, {}, sizeOf, &TProbedPacket::Size))
            CompareFrames(name, packets, *theirs, leeway.SoundIsReframed);
        else
            ComparePieces(name, packets, *theirs, track.IsFramed);
    }
}

void TComparison::CompareSubtitleTracks()
{
    auto ours = context.SubtitleTracks.begin();
    for (const TProbedTrack* theirs : Probed("subtitle", context.SubtitleTracks.size())) {
        const int number = ours++->first;
        TPackets packets = WithoutEmpty(all.Subtitles);
        // The subtitle queue carries the packets of all its tracks mixed, unlike the other two,
        // which hold one chosen track.
        std::erase_if(packets, [&](const TDemuxPacket& packet) { return packet.Track != number; });
        // The bytes are left out of the comparison; number, times and durations count.
        CompareFrames(QString("subtitle track %1").arg(number), packets, *theirs, true);
    }
}

void TComparison::CompareLength()
{
    Time end = 0;
    // Subtitles don't count towards the length, even when they run on after the rest.
    for (const auto& [index, track] : probed) {
        if (track.Kind == "video" || track.Kind == "audio")
            end = std::max(end, EndOf(track));
    }
    if (std::abs(context.Duration - end) > leeway.Length)
        Differs("length", Said(context.Duration) + ", not " + Said(end));
}

// Pairs packets by their index, so after one that is missing or extra, later differences may just
// follow from it. With isReframed the bytes are not compared.
void TComparison::CompareFrames(const QString& name, const TPackets& ours, const TProbedTrack& theirs, bool isReframed)
{
    if (ours.size() != theirs.Packets.size())
        Differs(name + ", packets", QString("%1, not %2").arg(ours.size()).arg(theirs.Packets.size()));
    // Goes as far as both sides have packets; the difference in number is already noted.
    for (size_t i = 0; i < std::min(ours.size(), theirs.Packets.size()); i++) {
        const TProbedPacket& their = theirs.Packets[i];
        if (!isReframed && HashOf(ours[i].Data) != their.Hash)
            Differs(name + ", bytes",
                QString("packet %1 has %2, theirs %3").arg(i).arg(ours[i].Data.size()).arg(their.Size));
        // The text says what ours is: "none" if ffprobe sees a key frame where we have none.
        if (theirs.Kind == "video" && ours[i].IsKey != their.IsKey)
            Differs(name + ", key frames", QString("packet %1 is %2").arg(i).arg(their.IsKey ? "none" : "one"));
        // ffprobe's 0 means an unknown duration, which can't contradict ours.
        if (theirs.Kind == "subtitle" && their.Duration && std::abs(ours[i].Duration - their.Duration) > millisecond)
            Differs(name + ", durations", Said(ours[i].Duration) + ", not " + Said(their.Duration));
        CompareTime(name, ours[i], theirs, i);
    }
}

// As one stream of bytes.
void TComparison::ComparePieces(const QString& name, const TPackets& ours, const TProbedTrack& theirs, bool isFramed)
{
    // Our packets are joined, then cut again at ffprobe's sizes to compare the hashes. Its sizes
    // 100 and 50 give the starts 0 and 100 and the total 150.
    QByteArray bytes;
    for (const TDemuxPacket& packet : ours)
        bytes += packet.Data;
    std::vector<qsizetype> starts;
    qsizetype size = 0;
    for (const TProbedPacket& packet : theirs.Packets) {
        // Beyond our last byte mid gives less or nothing, so missing bytes show up as a wrong
        // hash.
        if (HashOf(bytes.mid(size, packet.Size)) != packet.Hash)
            Differs(name + ", bytes", QString("from %1 on, in their packet %2").arg(size).arg(starts.size()));
        starts.push_back(std::exchange(size, size + packet.Size));
    }
    // With different totals the positions no longer belong together, and comparing times would add
    // nothing but noise.
    if (bytes.size() != size) {
        return Differs(name + ", packets",
            QString("%1 with %2 bytes, not %3 with %4")
                .arg(ours.size())
                .arg(bytes.size())
                .arg(starts.size())
                .arg(size));
    }
    qsizetype at = 0;
    for (const TDemuxPacket& packet : ours) {
        // Finds their first packet that starts at or behind the start of ours. A loose piece
        // carries the time of the first packet that begins inside it: with starts 0, 100 and 200,
        // a piece from 150 to 250 is measured by the packet at 200. A framed one must begin
        // exactly where theirs does, else its time isn't compared.
        const auto first = std::ranges::lower_bound(starts, at);
        if (first != starts.end() && *first < at + (isFramed ? 1 : packet.Data.size()))
            CompareTime(name, packet, theirs, size_t(first - starts.begin()));
        at += packet.Data.size();
    }
}

void TComparison::CompareTime(const QString& name, const TDemuxPacket& ours, const TProbedTrack& theirs, size_t index)
{
    const TProbedPacket& packet = theirs.Packets[index];
    const auto our = TimeOf(ours);
    // Like is compared with like: a decode time of ours is not held against a presentation time.
    auto their = ours.Start ? packet.Start : packet.DecodeTime;
    // Of a picture whose first bytes lie across the border of two packets, ffprobe says the time of the next one.
    if (theirs.Kind == "video" && their && packet.Start && index + 1 < theirs.Packets.size()
        && theirs.Packets[index + 1].Start == packet.Start)
        *their -= packet.Duration;
    const Time most = theirs.Kind == "audio" ? leeway.SoundTimes : leeway.PictureTimes;
    // A time of ours counts as wrong when it is too far from ffprobe's, and passes when ffprobe
    // has none. A missing one of ours matters just for the first packet, since later ones may go
    // without.
    if (our ? their && std::abs(*our - *their) > most : index == 0 && packet.Start)
        Differs(name + ", times", QString("packet %1 at %2, not %3").arg(index).arg(Said(our), Said(their)));
}

void TComparison::CompareSeeks()
{
    // A length of 0 would also make the remainder below a division by zero.
    if (context.Duration <= 0 || leeway.Seeks <= 0)
        return;
    // The fixed seed gives the same targets in every run, so a difference found can be found
    // again.
    std::mt19937_64 random(1);
    for (int i = 0; i < leeway.Seeks; i++) {
        const bool isFramed = context.Video() && context.Video()->IsFramed;
        const bool forward = i % 5 == 4 && context.Video();
        // The first target is the last moment of the file, the others lie anywhere from 0 to just
        // below the length.
        Time target = i == 0 ? context.Duration - 1 : Time(random() % uint64_t(context.Duration));
        // Every fourth target hits a key time exactly, where an error of one step would land on
        // the neighbouring key. Times before 0 are raised to it.
        if (i % 4 == 3 && isFramed && !keys.empty())
            target = std::max<Time>(keys[random() % keys.size()], 0);
        const auto reached = context.Seek(target, forward && target > 0);
        if (!keys.empty() && target > 0)
            ComparePicturesAfterSeek(target, forward, reached);
        // Follows the pictures on purpose: both take their packets from the same seek. After a
        // forward seek the sound may start as late as the picture reached.
        if (!all.Sound.empty())
            CompareSoundAfterSeek(target, forward ? reached.value_or(target) : target);
    }
    // After so many seeks, a reading from 0 must give the packets of the first one again, or some
    // state has been left behind.
    context.Seek(0);
    const TAllPackets again = ReadAllPackets(context);
    const auto isSame = [](const TDemuxPacket& a, const TDemuxPacket& b) {
        return a.Data == b.Data && TimeOf(a) == TimeOf(b);
    };
    if (!std::ranges::equal(again.Pictures, all.Pictures, isSame)
        || !std::ranges::equal(again.Sound, all.Sound, isSame))
        Differs("seek to 0", "other packets than at first");
}

void TComparison::ComparePicturesAfterSeek(Time target, bool forward, std::optional<Time> reached)
{
    // With keys at 0, 50 and 100, a seek to 70 belongs to 50, and forward to 100. A target of 50
    // finds 50 either way: upper_bound points behind it and the key before that is taken, while
    // lower_bound stops at it. Beyond the outer keys the last or the first one counts.
    const auto behind = forward ? std::ranges::lower_bound(keys, target) : std::ranges::upper_bound(keys, target);
    const Time key =
        forward ? (behind == keys.end() ? keys.back() : *behind) : (behind == keys.begin() ? keys.front() : behind[-1]);
    const QString seek = (forward ? "forward to " : "to ") + Said(target);
    // An answer is checked where there is one. If both times are at or before 0, they count as the
    // same beginning.
    if (reached && std::abs(*reached - key) > leeway.PictureTimes && std::max(*reached, key) > 0)
        Differs("seek, answer", seek + ": " + Said(reached) + ", not " + Said(key));

    auto packet = context.NextPacket(context.VideoQueue);
    const auto time = packet ? TimeOf(*packet) : std::nullopt;
    if (!time || std::abs(*time - key) > leeway.PictureTimes)
        return Differs("seek, first picture", seek + ": " + Said(time) + ", not " + Said(key));
    // Loose pieces may be cut elsewhere after a seek, so their bytes can't be held against the
    // first reading.
    if (!context.Video()->IsFramed)
        return;
    auto expected =
        std::ranges::find_if(all.Pictures, [&](const auto& one) { return one.IsKey && TimeOf(one) == key; });
    // Follows the first reading for up to four packets from the key on. The first one need only be
    // a key picture; those behind it must agree in bytes and time.
    for (int i = 0; i < 4 && expected != all.Pictures.end(); i++, expected++) {
        // A first picture may have been given the codec's headers.
        if (!packet
            || (i == 0 ? !packet->IsKey : packet->Data != expected->Data || TimeOf(*packet) != TimeOf(*expected)))
            return Differs("seek, pictures", seek + QString(": packet %1 is another than without a seek").arg(i));
        // Fetched at the end of the round, as the first packet was already taken above to check
        // its time.
        packet = context.NextPacket(context.VideoQueue);
    }
}

void TComparison::CompareSoundAfterSeek(Time target, Time latest)
{
    const auto packet = context.NextPacket(context.AudioQueue);
    const QString seek = "to " + Said(target);
    if (!packet) {
        // Silence is right if the first reading has no sound from there on. A packet without a
        // time doesn't count as evidence.
        if (std::ranges::any_of(all.Sound, [&](const TDemuxPacket& one) { return TimeOf(one) >= latest; }))
            Differs("seek, sound", seek + ": none comes");
        return;
    }
    const auto time = TimeOf(*packet);
    // Sound that starts too late would leave a gap. Where the track itself begins after the
    // target, its first packet sets the limit. Starting early is not reported.
    if (!time || *time > std::max(latest, TimeOf(all.Sound.front()).value_or(0)) + leeway.SoundTimes)
        return Differs("seek, start of the sound", seek + ": " + Said(time));
    const auto isSame = [&](const TDemuxPacket& one) {
        // Bytes alone could match another packet, such as one of silence, so the time has to fit
        // too, if the first reading had one.
        return one.Data == packet->Data && (!TimeOf(one) || std::abs(*TimeOf(one) - *time) <= leeway.SoundTimes);
    };
    if (context.Audio()->IsFramed && std::ranges::none_of(all.Sound, isSame))
        Differs("seek, sound", seek + ": the packet at " + Said(time) + " is another than without a seek");
}

} // namespace

// Anything but an empty answer needs a look: either the differences, or the reason why the parser
// didn't keep the file, in which case nothing is compared.
std::string DifferencesFromFfprobe(const QString& file, TParserProbe probe, const TLeeway& leeway)
{
    const QByteArray bytes = BytesOfFile(file);
    if (const std::string why = WhyNotKept(bytes, probe); !why.empty())
        return why;
    // The context is a temporary that lives until the end of this statement, long enough for the
    // reference inside TComparison.
    return TComparison(file, *Opened(bytes, probe), leeway).Differences();
}

// Empty if the parser keeps the file, "not taken" if it doesn't recognise it, else the text of the
// EHandOver it threw. The folder run below compares with "not taken" literally, so the two must
// change together.
std::string WhyNotKept(const QByteArray& bytes, TParserProbe probe)
{
    try {
        return TDemuxContext(std::make_unique<TMemorySource>(bytes)).Open(probe) ? "" : "not taken";
    } catch (const EHandOver& reason) {
        return reason.what();
    }
}

// For bytes the parser is known to keep: a refusal throws here, and an EHandOver passes through to
// the caller.
std::unique_ptr<TDemuxContext> Opened(const QByteArray& bytes, TParserProbe probe)
{
    auto context = std::make_unique<TDemuxContext>(std::make_unique<TMemorySource>(bytes));
    if (!context->Open(probe))
        throw std::runtime_error("not taken");
    return context;
}

TAllPackets ReadAllPackets(TDemuxContext& context)
{
    TAllPackets all;
    const std::pair<TPacketQueue&, TPackets&> kinds[] = { { context.VideoQueue, all.Pictures },
        { context.AudioQueue, all.Sound }, { context.SubtitleQueue, all.Subtitles } };
    // Reading for one queue may also fill the others, so all are emptied after each packet. That
    // keeps the file's order within each kind.
    const auto takeAll = [&] {
        for (const auto& [queue, packets] : kinds) {
            while (!queue.IsEmpty())
                packets.push_back(queue.Take());
        }
    };
    for (const auto& [queue, packets] : kinds) {
        // A queue without a chosen track is skipped, except that of the subtitles, which is read
        // even without one.
        while ((queue.StreamId >= 0 || &queue == &context.SubtitleQueue) && context.Parser().ReadPacket(queue))
            takeAll();
    }
    // The loop empties the queues after successful reads, so packets queued by Open or by the last
    // read, the one that failed, may still be waiting.
    takeAll();
    return all;
}

QByteArray BytesOfFile(const QString& file)
{
    QFile in(file);
    // A file that can't be opened fails the test but doesn't stop it: the caller goes on with
    // empty bytes.
    EXPECT_TRUE(in.open(QIODevice::ReadOnly)) << file.toStdString();
    return in.readAll();
}

// Writes into the test folder and returns the path. A file of the same name is replaced, and it is
// closed, with everything written out, when the function returns.
QString FileOfBytes(const QString& name, const QByteArray& bytes)
{
    QFile out(Folder() + "/" + name);
    EXPECT_TRUE(out.open(QIODevice::WriteOnly) && out.write(bytes) == bytes.size()) << name.toStdString();
    return out.fileName();
}

// A tool, and no test: see the header.
TEST(AgainstFfprobe, DISABLED_AFolder)
{
    // Names separated by commas; without them each parser that has a Probe gets its turn.
    const QStringList names = qEnvironmentVariable("DEMUX_PARSERS").split(',', Qt::SkipEmptyParts);
    QStringList files;
    for (QDirIterator all(qEnvironmentVariable("DEMUX_FOLDER"), QDir::Files, QDirIterator::Subdirectories);
         all.hasNext();)
        files += all.next();
    // A folder is listed in no fixed order, and sorted names let the output of two runs be
    // compared.
    files.sort();
    for (const TParserKind& parser : AllParsers()) {
        if (!parser.Probe || (!names.isEmpty() && !names.contains(parser.Name)))
            continue;
        int kept = 0, handedOver = 0;
        for (const QString& file : files) {
            const std::string why = WhyNotKept(BytesOfFile(file), parser.Probe);
            if (why == "not taken")
                continue;
            (why.empty() ? kept : handedOver)++;
            // Printed and flushed before the comparison, so the file is known even if that one
            // hangs or crashes.
            std::cout << parser.Name << (why.empty() ? " keeps " : " hands over ") << file.toStdString() << std::endl;
            // For a file handed over this is the reason, so it appears under the file's name just
            // as differences do.
            const auto lines = QByteArray::fromStdString(DifferencesFromFfprobe(file, parser.Probe)).trimmed();
            if (!lines.isEmpty())
                std::cout << QByteArray("\t" + lines).replace("\n", "\n\t").constData() << std::endl;
        }
        std::cout << "== " << parser.Name << ": " << kept << " kept, " << handedOver << " handed over\n\n";
    }
}
