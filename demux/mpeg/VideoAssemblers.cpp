// Streams of pictures are runs of units, each behind the start code 00 00 01.

#include "core/streams/BitStream.h"
#include "core/streams/ByteReader.h"
#include "demux/mpeg/FrameAssembler.h"
#include "demux/mpeg/PictureTimes.h"
#include "demux/mpeg/SequenceHeaders.h"

#include <cstring>

namespace {

// The length is given because the text begins with zeros, at which a C string would end.
constexpr QByteArrayView startCode("\0\0\1", 3);

// The bytes behind a start code: one that says what it is, and the rest.
struct TUnit {
    uint8_t Code;
    QByteArrayView Body;
    // Relies on the code lying right before Body in memory, so Body must be a view of the held
    // bytes and not of a copy.
    QByteArrayView Whole() const { return { Body.data() - 1, Body.size() + 1 }; }
};
using TUnits = std::vector<TUnit>;

// The bytes of these units and of all between them, with their start codes.
QByteArrayView Stretch(const TUnit& first, const TUnit& last)
{
    // Both units must come from the same buffer, with first not behind last.
    return { first.Whole().data() - startCode.size(), last.Body.data() + last.Body.size() };
}

// Cut looks for start codes in the held bytes, and NoteUnit asks the derived class for the role of
// each. When the next picture begins, EmitFrame hands the units of the finished one to ReadFrame,
// which fills sequence, calls Describe and passes the frame on. Then DropUpTo releases the bytes.
// All places count from the beginning of the held bytes, so they must move with each drop.
class TVideoAssembler : public TFrameAssembler {
protected:
    enum class TRole {
        Header,  // of the next picture
        Picture, // begins one
        More,    // of the same picture
        Other,   // stays where it is
        Foreign,
    };
    virtual TRole RoleOf(TUnit head) = 0; // of which only a few bytes are there yet
    virtual void ReadFrame(const TUnits& units, TDemuxPacket frame, TFrames& frames) = 0;
    virtual void Flush(TFrames& frames) { anchored.Flush(frames); }
    virtual void ForgetTimes() { anchored = {}; }

    Time FrameDuration() const;
    void Describe(uint32_t codec, uint32_t compression, QByteArrayView headers);

    TVideoSequenceInfo sequence;
    TAnchoredTimes anchored;
    bool ownsZeroBefore = false; // a start code may have three zeros

private:
    void Cut(bool isLast, TFrames& frames) final;
    void Forget() final;
    void NoteUnit(qsizetype at, TFrames& frames);
    void EmitFrame(qsizetype end, TFrames& frames);
    void DropUpTo(qsizetype end);
    void MeasureRate(std::optional<Time> decodeTime);

    // Places in Held.
    qsizetype searched = 0;
    std::vector<qsizetype> codes;
    // Where the current frame begins, where its picture's start code lies, and where the next
    // frame begins if its headers have come already.
    std::optional<qsizetype> frameStart, picture, nextStart;

    std::optional<Time> lastDecodeTime;
    int framesSince = 0;
    Time measuredDuration = 0;
    std::optional<TDemuxVideoTrack> track; // Video, until its rate is known
};

void TVideoAssembler::Cut(bool isLast, TFrames& frames)
{
    // Unless this is the end, a code must have at least five bytes behind it before RoleOf sees
    // it. The MPEG-2 picture coding extension needs 31 bits of them.
    const qsizetype lookAhead = isLast ? 1 : 6;
    for (;;) {
        const QByteArrayView held = Held();
        const qsizetype from = searched + 2, to = held.size() - lookAhead;
        if (from >= to)
            break;
        // Looking for the 1 is quicker than looking for zeros, which are frequent. The two bytes
        // before it are then checked, which is why the search starts two bytes on.
        const auto* one = static_cast<const char*>(std::memchr(held.data() + from, 1, size_t(to - from)));
        if (!one) {
            searched = to - 2;
            break;
        }
        const qsizetype at = one - held.data() - 2;
        const bool isCode = one[-1] == 0 && one[-2] == 0;
        // Must be set before NoteUnit, which may drop bytes and move this place along with the
        // others.
        searched = at + (isCode ? 4 : 1);
        if (isCode)
            NoteUnit(at, frames);
    }
    // Before the first header or picture nothing is worth keeping, except the last byte searched,
    // which may be the extra zero of the next start code.
    if (!frameStart)
        DropUpTo(std::clamp<qsizetype>(searched - 1, 0, Held().size()));
    if (!isLast)
        return;
    // Headers that have come behind the last picture belong to none and are left out.
    if (picture)
        EmitFrame(nextStart.value_or(Held().size()), frames);
    Flush(frames);
    // At the end, a track whose rate could not be found is given out without one.
    if (!Video)
        Video = track;
}

void TVideoAssembler::NoteUnit(qsizetype at, TFrames& frames)
{
    const QByteArrayView held = Held();
    const TRole role = RoleOf({ uint8_t(held[at + 3]), held.sliced(at + 4) });
    // The zero must lie in the body of the unit before, not be its code byte. Otherwise that unit
    // would end before its body begins, and its size would be negative.
    const bool hasZeroBefore =
        ownsZeroBefore && at > 0 && held[at - 1] == 0 && (codes.empty() || at > codes.back() + 4);
    const qsizetype start = at - hasZeroBefore;
    HasMetForeignData |= role == TRole::Foreign;
    // Headers seen since the picture began turn out to lie within it, so the next frame doesn't
    // begin with them.
    if (role == TRole::More)
        nextStart.reset();
    if (role == TRole::Header || role == TRole::Picture) {
        // The first header or picture counts: headers before a picture go into its frame, and
        // those behind it open the next.
        auto& begun = picture ? nextStart : frameStart;
        begun = begun.value_or(start);
    }
    // Units that come before any header or picture aren't noted, so a frame doesn't begin with the
    // rest of a lost one.
    if (frameStart)
        codes.push_back(at);
    if (role != TRole::Picture)
        return;
    if (picture) {
        EmitFrame(*nextStart, frames);
        // EmitFrame has dropped all before the new frame, so that begins at 0 now. If a header at
        // 5000 and a picture at 5040 end the old frame, their codes now lie at 0 and 40.
        frameStart = 0;
        nextStart.reset();
    }
    // Read from codes and not from at, which is out of date if bytes were dropped.
    picture = codes.back();
}

void TVideoAssembler::EmitFrame(qsizetype end, TFrames& frames)
{
    const QByteArrayView held = Held().first(end);
    TUnits units;
    // Codes from end on belong to the next frame. Its start may lie one zero before its first
    // code, so the last unit is cut at end rather than at that code.
    for (size_t i = 0; i < codes.size() && codes[i] < end; i++) {
        const qsizetype body = codes[i] + 4, next = i + 1 < codes.size() ? std::min(codes[i + 1], end) : end;
        units.push_back({ uint8_t(held[body - 1]), held.sliced(body, next - body) });
    }
    // Muxers differ in whether a frame begins with its headers or with its picture.
    const TPacketStart first = TakeStart(*frameStart);
    const TPacketStart timed = first.Start || AreInOnePacket(*picture, end) ? first : TakeStart(*picture);
    MeasureRate(timed.DecodeTime ? timed.DecodeTime : timed.Start);

    TDemuxPacket frame;
    frame.Position = first.Position;
    frame.Start = timed.Start;
    ReadFrame(units, std::move(frame), frames);
    // The track is held back until a duration is known. If the stream states no rate, that takes a
    // second time stamp.
    if (track && !Video && FrameDuration()) {
        Video = track;
        Video->FrameDuration = FrameDuration();
    }
    DropUpTo(end);
}

// Moves codes and searched along with the bytes. The three places of frames are left to the
// caller, and views of the held bytes must not be used afterwards.
void TVideoAssembler::DropUpTo(qsizetype end)
{
    std::erase_if(codes, [&](qsizetype code) { return code < end; });
    for (qsizetype& code : codes)
        code -= end;
    searched = std::max<qsizetype>(searched - end, 0);
    Drop(end);
}

// Not each frame has a time, so the distance is shared among the frames since the last one that
// had. Times 120 ms apart with two untimed frames between them give 120 / 3 = 40 ms. Times that
// stand still or go back leave the old measure, and one second is the most.
void TVideoAssembler::MeasureRate(std::optional<Time> decodeTime)
{
    framesSince++;
    if (!decodeTime)
        return;
    if (lastDecodeTime && *decodeTime > *lastDecodeTime)
        measuredDuration = std::min((*decodeTime - *lastDecodeTime) / framesSince, second);
    lastDecodeTime = decodeTime;
    framesSince = 0;
}

// A stream whose rate varies states that of its clock.
Time TVideoAssembler::FrameDuration() const
{
    // A missing or absurd rate gives way to the measured duration, which is 0 until two rising
    // times were met.
    const bool isStated = sequence.FrameRate >= 0.1 && sequence.FrameRate <= 300;
    return isStated ? std::llround(second / sequence.FrameRate) : measuredDuration;
}

void TVideoAssembler::Describe(uint32_t codec, uint32_t compression, QByteArrayView headers)
{
    // The first readable headers describe the track. Later ones change sequence, and with it the
    // durations, but not the description. The caller must have set sequence before.
    if (track)
        return;
    track.emplace();
    track->CodecId = codec;
    track->SetFormat(compression, sequence.Width, sequence.Height, headers);
    track->AspectX = sequence.AspectX;
    track->AspectY = sequence.AspectY;
    track->BitRate = uint32_t(std::min<int64_t>(sequence.BitRate, UINT32_MAX));
    track->Profile = uint32_t(sequence.Profile);
    track->Level = uint32_t(sequence.Level);
}

void TVideoAssembler::Forget()
{
    searched = 0;
    codes.clear();
    frameStart = picture = nextStart = std::nullopt;
    // The next time stamp may be far away after a jump, and the distance must not be taken for a
    // duration. What is known of the sequence and the track stays valid.
    lastDecodeTime.reset();
    ForgetTimes();
}

// ---- MPEG-1 and MPEG-2: ISO/IEC 13818-2 section 6.2 -----------------------------------------------

class TMpegVideoAssembler : public TVideoAssembler {
    static constexpr uint8_t pictureCode = 0x00, lastSlice = 0xAF, userData = 0xB2, sequenceHeader = 0xB3,
                             sequenceError = 0xB4, extension = 0xB5, sequenceEnd = 0xB7, groupHeader = 0xB8;
    static constexpr int intra = 1, bidirectional = 3;

    struct TPictureCoding {
        bool IsField, IsTopFirst, RepeatsFirstField;
    };

    static std::optional<TPictureCoding> PictureCodingOf(TUnit unit)
    {
        constexpr int pictureCodingExtension = 8, wholeFrame = 3;
        TBitStream bits(unit.Body);
        if (unit.Code != extension || bits.Number(4) != pictureCodingExtension)
            return {};
        bits.Skip(18); // ranges of motion, precision
        const bool isField = bits.Number(2) != wholeFrame;
        const bool isTopFirst = bits.Flag();
        bits.Skip(5);
        return TPictureCoding { isField, isTopFirst, bits.Flag() };
    }

    TRole RoleOf(TUnit head) override
    {
        // The flag turns with each field: the first sets it, the second clears it, and a whole
        // frame clears it as well. The extension comes behind its picture header, so the flag
        // speaks of the next picture.
        if (const auto coding = PictureCodingOf(head))
            lacksSecondField = coding->IsField && !lacksSecondField;
        switch (head.Code) {
        case pictureCode:
            // Both fields have one temporal reference. Where they haven't, reading began between two fields.
            lacksSecondField &= std::exchange(reference, PeekBE16(head.Body) >> 6) == PeekBE16(head.Body) >> 6;
            return lacksSecondField ? TRole::More : TRole::Picture;
        case sequenceHeader:
        case groupHeader:
            // A picture behind one of these headers begins a frame, even if a second field was
            // due.
            lacksSecondField = false;
            return TRole::Header;
        case userData:
        case sequenceError:
        case extension:
        case sequenceEnd:
            return TRole::Other;
        default:
            return head.Code <= lastSlice ? TRole::Other : TRole::Foreign;
        }
    }

    void ReadSequence(std::span<const TUnit> units)
    {
        TVideoSequenceInfo read;
        // A header that can't be read leaves the former sequence in force.
        if (!ReadMpegSequenceHeader(read, units[0].Body))
            return;
        size_t last = 0;
        // The extensions right behind the header complete it and belong to the description.
        // Whether this is MPEG-1 is asked after they have been read.
        while (last + 1 < units.size() && units[last + 1].Code == extension)
            ReadMpegSequenceExtension(read, units[++last].Body);
        sequence = read;
        Describe(read.IsMpeg1 ? mpeg1VideoCodec : mpeg2VideoCodec, read.IsMpeg1 ? FourCC("MPG1") : FourCC("MPG2"),
            Stretch(units[0], units[last]));
    }

    void ReadFrame(const TUnits& units, TDemuxPacket frame, TFrames& frames) override
    {
        int type = 0, fields = 2;
        for (size_t i = 0; i < units.size(); i++) {
            if (units[i].Code == sequenceHeader)
                ReadSequence(std::span(units).subspan(i));
            else if (units[i].Code == pictureCode && !type)
                type = PeekBE16(units[i].Body) >> 3 & 7;
            else if (const auto coding = PictureCodingOf(units[i]); coding && coding->RepeatsFirstField)
                fields = !sequence.IsProgressive ? 3 : coding->IsTopFirst ? 6 : 4;
        }
        // A copy is needed, as the held bytes are dropped once the frame has been read.
        frame.Data = Stretch(units.front(), units.back()).toByteArray();
        frame.IsKey = type == intra;
        frame.Duration = FrameDuration() * fields / 2;
        anchored.Add(std::move(frame), type == bidirectional, frames);
    }

    void ForgetTimes() override
    {
        TVideoAssembler::ForgetTimes();
        // After a jump, the next picture is not the second field of the last one before it.
        lacksSecondField = false;
    }

    bool lacksSecondField = false;
    int reference = 0;
};

// ---- MPEG-4: ISO/IEC 14496-2 section 6.2 ----------------------------------------------------------

class TMpeg4Assembler : public TVideoAssembler {
    static constexpr uint8_t firstLayer = 0x20, lastLayer = 0x2F, sequenceStart = 0xB0, sequenceEnd = 0xB1,
                             groupHeader = 0xB3, plane = 0xB6;
    static constexpr int intra = 0, bidirectional = 2;

    TRole RoleOf(TUnit head) override
    {
        if (head.Code == plane)
            return TRole::Picture;
        if (head.Code == sequenceEnd)
            return TRole::Other;
        return head.Code <= lastLayer || (head.Code >= sequenceStart && head.Code < plane) ? TRole::Header
                                                                                           : TRole::Foreign;
    }

    void ReadFrame(const TUnits& units, TDemuxPacket frame, TFrames& frames) override
    {
        // What comes before the first group or plane describes the stream. A frame is cut only
        // once a picture was met, so there is a plane to find here and below.
        const auto headersEnd = std::ranges::find_if(
            units, [](const TUnit& unit) { return unit.Code == groupHeader || unit.Code == plane; });
        for (const TUnit& unit : std::span(units.begin(), headersEnd)) {
            TVideoSequenceInfo read;
            if (unit.Code >= firstLayer && unit.Code <= lastLayer && ReadMpeg4VolHeader(read, unit.Body)) {
                sequence = read;
                Describe(mpeg4VideoCodec, FourCC("MP4V"), Stretch(units.front(), headersEnd[-1]));
            }
        }
        // The type is in the first two bits of the plane: 0 is intra, 1 predicted, 2
        // bidirectional.
        const int type = TBitStream(std::ranges::find(units, plane, &TUnit::Code)->Body).Number(2);
        frame.Data = Stretch(units.front(), units.back()).toByteArray();
        frame.IsKey = type == intra;
        frame.Duration = FrameDuration();
        anchored.Add(std::move(frame), type == bidirectional, frames);
    }
};

// ---- VC-1: SMPTE 421M annex E ---------------------------------------------------------------------

class TVC1Assembler : public TVideoAssembler {
    static constexpr uint8_t frameCode = 0x0D, entryPoint = 0x0E, sequenceHeader = 0x0F;

    TRole RoleOf(TUnit head) override
    {
        return head.Code == frameCode                                ? TRole::Picture
            : head.Code == entryPoint || head.Code == sequenceHeader ? TRole::Header
                                                                     : TRole::Other;
    }

    // Section 7.1.1
    bool IsBidirectional(TUnit unit) const
    {
        TBitStream bits(unit.Body);
        // The second flag is read only if the first is set: 0 is a progressive frame, 10 an
        // interlaced one, 11 a pair of fields. For a pair, the first bit of the type tells whether
        // it has bidirectional fields.
        if (sequence.MayHaveFields && bits.Flag() && bits.Flag())
            return bits.Flag(); // a pair of fields
        int ones = 0;
        while (ones < 4 && bits.Flag())
            ones++;
        // The type is a run of ones that ends with a zero or after four: 0 is predicted, 10
        // bidirectional, 110 intra, 1110 intra in the place of a bidirectional one, 1111 skipped.
        return ones == 1 || ones == 3;
    }

    void ReadFrame(const TUnits& units, TDemuxPacket frame, TFrames& frames) override
    {
        const auto header = std::ranges::find(units, sequenceHeader, &TUnit::Code);
        const auto entry = std::ranges::find(units, entryPoint, &TUnit::Code);
        // Decoding can begin at an entry point, so its presence makes the key frame, whatever the
        // type of the picture.
        frame.IsKey = entry != units.end();
        // If there is no sequence header, the search gives the end, which isn't before entry, so
        // header isn't read.
        if (TVideoSequenceInfo read; frame.IsKey && header < entry && ReadVC1SequenceHeader(read, header->Body)) {
            sequence = read;
            const QByteArrayView headers = Stretch(*header, *entry);
            Describe(vc1Codec, FourCC("WVC1"), QByteArray(1, char(headers.size())).append(headers));
        }
        frame.Data = Stretch(units.front(), units.back()).toByteArray();
        frame.Duration = FrameDuration();
        anchored.Add(std::move(frame), IsBidirectional(*std::ranges::find(units, frameCode, &TUnit::Code)), frames);
    }
};

// ---- H.264: https://www.itu.int/rec/T-REC-H.264 section 7.3 and annex B ---------------------------

// Its frames leave with a length of four bytes in place of each start code.
class TH264Assembler : public TVideoAssembler {
public:
    TH264Assembler() { ownsZeroBefore = true; }

private:
    enum TType { Slice = 1, PartitionA, IdrSlice = 5, Supplement, SequenceSet, PictureSet, Delimiter };

    struct TSliceHeader {
        bool IsIdr = false, IsIntra = false, IsField = false, IsBottom = false;
        int FrameNumber = 0;
        std::optional<int> OrderCount;
    };

    static int TypeOf(TUnit unit) { return unit.Code & 0x1F; }
    static bool IsSlice(TUnit unit)
    {
        return TypeOf(unit) == Slice || TypeOf(unit) == PartitionA || TypeOf(unit) == IdrSlice;
    }

    static void AppendWithLength(QByteArray& to, TUnit unit, int lengthSize)
    {
        QByteArrayView bytes = unit.Whole();
        // A unit's own data doesn't end with a zero byte, so nothing of it is lost.
        while (bytes.size() > 1 && bytes.back() == 0) // padding, or the next start code's
            bytes.chop(1);
        // The length goes highest byte first: 300 in two bytes is 01 2C.
        for (int shift = 8 * lengthSize - 8; shift >= 0; shift -= 8)
            to += char(bytes.size() >> shift);
        to += bytes;
    }

    // Types and sizes of the messages are sums of bytes that go on while a byte is 255, so 255,
    // 255, 10 means 520. The sizes don't count the bytes of emulation prevention, which must
    // therefore be removed first.
    static bool HasRecoveryPoint(TUnit supplement)
    {
        constexpr int recoveryPoint = 6;
        const QByteArray plain = RemoveEmulationPrevention(supplement.Body);
        TByteReader messages(plain);
        const auto number = [&] {
            int64_t sum = 0;
            for (uint8_t byte = 255; byte == 255; sum += byte)
                byte = messages.ReadByte();
            return sum;
        };
        // The last byte merely closes the unit and is no message.
        while (messages.Left() > 1) {
            if (number() == recoveryPoint)
                return true;
            messages.Skip(number());
        }
        return false;
    }

    TRole RoleOf(TUnit head) override
    {
        if (head.Code & 0x80 || TypeOf(head) == 0)
            return TRole::Foreign;
        if (IsSlice(head)) { // the first slices of a picture may have been lost
            const uint32_t start = TBitStream(head.Body).ReadExpGolomb();
            // Within a picture the first macroblocks of the slices rise. After 0, 120 and 240, a
            // slice at 0 begins the next picture, and so does one at 60 if the one at 0 was lost.
            return start <= std::exchange(lastSliceStart, start) ? TRole::Picture : TRole::More;
        }
        if (TypeOf(head) == Delimiter)
            lastSliceStart = UINT32_MAX;
        return TypeOf(head) >= Supplement && TypeOf(head) <= Delimiter ? TRole::Header : TRole::Other;
    }

    // The widths of the fields come from sequence, so the parameter sets of the same frame must
    // have been read before. The fields must be read in this order, even those whose values aren't
    // used.
    TSliceHeader ReadSliceHeader(TUnit unit) const
    {
        const QByteArray plain = RemoveEmulationPrevention(unit.Body.first(std::min<qsizetype>(unit.Body.size(), 24)));
        TBitStream bits(plain);
        TSliceHeader header;
        header.IsIdr = TypeOf(unit) == IdrSlice;
        bits.ReadExpGolomb(); // its first macroblock
        // Types 2 and 7 are both intra; the second says that all slices of the picture are.
        header.IsIntra = bits.ReadExpGolomb() % 5 == 2;
        bits.ReadExpGolomb(); // its picture set
        bits.Skip(sequence.HasSeparatePlanes ? 2 : 0);
        header.FrameNumber = bits.Number(sequence.FrameNumberBits);
        header.IsField = sequence.MayHaveFields && bits.Flag();
        header.IsBottom = header.IsField && bits.Flag();
        if (header.IsIdr)
            bits.ReadExpGolomb();
        if (sequence.OrderCountBits)
            header.OrderCount = bits.Number(sequence.OrderCountBits);
        return header;
    }

    // ISO/IEC 14496-15 section 5.3.3
    void DescribeBy(const TUnits& units)
    {
        QByteArray lists[2];
        int counts[2] = {};
        for (const TUnit& unit : units) {
            // Sequence sets give 0 and picture sets 1. Smaller types wrap round to huge numbers,
            // so one comparison excludes them and the larger ones alike.
            const unsigned list = unsigned(TypeOf(unit) - SequenceSet);
            // The count has five bits in the description and each length two bytes, hence the
            // limits.
            if (list < 2 && counts[list] < 31 && unit.Body.size() < UINT16_MAX) {
                AppendWithLength(lists[list], unit, 2);
                counts[list]++;
            }
        }
        if (!counts[0] || !counts[1])
            return;
        // The 0xFF says that lengths in the frames have four bytes, so it must agree with the 4
        // that ReadFrame passes to AppendWithLength.
        const char head[] = { 1, char(sequence.Profile), 0, char(sequence.Level), char(0xFF), char(0xE0 | counts[0]) };
        Describe(h264Codec, FourCC("AVC1"), QByteArray(head, sizeof head) + lists[0] + char(counts[1]) + lists[1]);
    }

    void ReadFrame(const TUnits& units, TDemuxPacket frame, TFrames& frames) override
    {
        bool hasSequence = false;
        // Each unit grows by one byte, as four bytes of length replace three of start code.
        frame.Data.reserve(Stretch(units.front(), units.back()).size() + qsizetype(units.size()));
        for (const TUnit& unit : units) {
            AppendWithLength(frame.Data, unit, 4);
            if (TVideoSequenceInfo read; TypeOf(unit) == SequenceSet && ReadH264SequenceParameters(read, unit.Body)) {
                sequence = read;
                hasSequence = true;
            }
            frame.IsKey |= TypeOf(unit) == Supplement && HasRecoveryPoint(unit);
        }
        if (hasSequence)
            DescribeBy(units);
        const TSliceHeader slice = ReadSliceHeader(*std::ranges::find_if(units, IsSlice));
        frame.IsKey |= slice.IsIdr || (slice.IsIntra && hasSequence); // broadcasts may have nothing better
        // Each field lasts half a frame. JoinFields adds the halves up again.
        frame.Duration = FrameDuration() / (slice.IsField ? 2 : 1);
        counted.Stamp(frame, slice.IsIdr, slice.OrderCount, 1 << sequence.OrderCountBits, FrameDuration());
        JoinFields(std::move(frame), slice, frames);
    }

    // A decoder that leaves out pictures to catch up must leave out both fields, or it pairs the following ones
    // wrongly.
    void JoinFields(TDemuxPacket picture, const TSliceHeader& slice, TFrames& frames)
    {
        // Two fields make a frame if they are of opposite parity and share a frame number. An IDR
        // field begins a new one. The joined frame keeps the time and the key mark of the first
        // field.
        const bool isSecond = held && slice.IsField && !slice.IsIdr && slice.IsBottom != heldSlice.IsBottom
            && slice.FrameNumber == heldSlice.FrameNumber;
        if (isSecond) {
            held->Data += picture.Data;
            held->Duration += picture.Duration;
            return Flush(frames);
        }
        Flush(frames);
        held = std::move(picture);
        heldSlice = slice;
        // A whole frame leaves at once, while a field waits for its partner until the next picture
        // or the end of the stream.
        if (!slice.IsField)
            Flush(frames);
    }

    void Flush(TFrames& frames) override
    {
        if (held)
            frames.push_back(*std::exchange(held, std::nullopt));
    }

    void ForgetTimes() override
    {
        counted = {};
        // The partner of a waiting field lies behind the jump's other side, so the field is
        // dropped.
        held.reset();
        // With 0, reading starts again at a slice with macroblock 0 or behind a delimiter, not in
        // the middle of a picture.
        lastSliceStart = 0;
    }

    TCountedTimes counted;
    std::optional<TDemuxPacket> held; // a first field
    TSliceHeader heldSlice;
    uint32_t lastSliceStart = 0; // a macroblock
};

} // namespace

std::unique_ptr<TFrameAssembler> MakeVideoAssembler(uint32_t codec)
{
    switch (codec) {
    // Stands for MPEG-1 as well, which the assembler tells apart by the sequence header.
    case mpeg2VideoCodec:
        return std::make_unique<TMpegVideoAssembler>();
    case mpeg4VideoCodec:
        return std::make_unique<TMpeg4Assembler>();
    case vc1Codec:
        return std::make_unique<TVC1Assembler>();
    case h264Codec:
        return std::make_unique<TH264Assembler>();
    default:
        // Callers must expect null for other codecs.
        return nullptr;
    }
}
