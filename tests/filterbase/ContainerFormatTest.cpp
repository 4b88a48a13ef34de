/*
 * Feeds made-up file beginnings to DetectContainerFormat and checks the container code that comes
 * back, and for an AVI the codec name too.
 */
#include "filterbase/formats/ContainerFormat.h"

#include <gtest/gtest.h>

namespace {

// `piece` at each of the places, and zeros elsewhere.
QByteArray Bytes(QByteArrayView piece, std::initializer_list<qsizetype> places, qsizetype size = 2000)
{
    // Each piece overwrites zeros in place, so the size stays as asked while the pieces fit inside
    // it.
    QByteArray bytes(size, '\0');
    for (const qsizetype place : places)
        bytes.replace(place, piece.size(), piece.toByteArray());
    return bytes;
}

} // namespace

TEST(ContainerFormat, IsKnownByTheFirstBytes)
{
    using enum TContainerCode;
    // The length is given because both codes begin with zero bytes, where a plain string would
    // end.
    const QByteArray pack("\0\0\1\xBA", 4), sequence("\0\0\1\xB3", 4);
    // A transport stream takes five sync bytes in step, 188 apart, or 192 apart after four leading
    // bytes. Four are too few, and in the case of 753 bytes the fifth, at 752, is the very last
    // byte. After the pack code, 0x44 makes a program stream and 0x21 a system stream.
    const struct {
        QByteArray bytes;
        TContainerCode code;
    } cases[] = {
        { Bytes("\x30\x26\xB2\x75", { 0 }), Asf },
        { Bytes("\x1A\x45\xDF\xA3", { 0 }), Matroska },
        { Bytes("ftyp", { 4 }), Mp4 },
        { Bytes("ftyp", { 185 }), ShiftedMp4 },
        { Bytes("OggS", { 8 }), Ogg },
        { Bytes("OggS", { 6 }), Unknown },
        { Bytes("AMV LIST", { 8 }), Amv },
        { Bytes("RIFF", { 0 }).replace(8, 8, "CDXAfmt "), VideoCd },
        { Bytes("G", { 4, 196, 388, 580, 772 }), TransportStream },
        { Bytes("G", { 0, 188, 376, 564 }), Unknown },
        { Bytes("G", { 0, 188, 376, 564, 752 }, 753), TransportStream },
        { Bytes(pack + '\x44', { 0, 100, 200 }) + sequence, ProgramStream },
        { Bytes(pack + '\x21', { 0, 100, 200 }) + sequence, SystemStream },
        { Bytes(sequence, { 0, 100, 200, 300, 400 }), MpegVideo },
        { Bytes(sequence, { 0, 100 }) + pack + pack, Unknown },
        { "", Unknown },
        { "RIF", Unknown },
    };
    for (const auto& one : cases)
        EXPECT_EQ(int(DetectContainerFormat(one.bytes)), int(one.code)) << one.bytes.left(16).toHex().toStdString();
}

TEST(ContainerFormat, TellsTheCodecOfAnAvi)
{
    // Old text shows that the call replaces what was there.
    QString codec = "old";
    EXPECT_EQ(DetectContainerFormat(Bytes("AVI LIST", { 8 }).replace(112, 4, "xvid"), &codec), TContainerCode::Avi);
    EXPECT_EQ(codec, "XVID");
    EXPECT_EQ(ContainerName(KindOf(TContainerCode::TransportStream)), "MPEG");
}
