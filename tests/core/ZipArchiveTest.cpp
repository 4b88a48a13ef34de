/*
 * Checks that archives are listed and unpacked, also when they are cut off, preceded by other
 * bytes, encrypted or damaged. The tests read prepared archives, either straight from disk or as
 * bytes they alter first and hand over in a QBuffer. Entries are addressed by their index in the
 * list of names, and Failure turns the error of an extraction into a value that can be compared.
 */
#include "core/streams/ZipArchive.h"
#include "platform/text/Files.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

const QString archives = TEST_FILES "/archives/";
// 26 characters 40 times make 1040 bytes, well above the limit of 100 used below to provoke
// TooLarge.
const QByteArray text = QByteArray("some text that packs well\n").repeated(40);

QByteArray Archive(const char* name) { return ReadFile(archives + name).value_or(""); }

// What the entry fails with; nothing when it can be had.
std::optional<EZipError::TReason> Failure(const TZipArchive& zip, int index, int64_t atMost = 1 << 20)
{
    try {
        // Other exceptions than EZipError pass through and fail the test, as does an index out of
        // range.
        zip.Extract(index, atMost);
        return {};
    } catch (const EZipError& error) {
        return error.Reason;
    }
}

} // namespace

TEST(ZipArchive, ReadsPackedAndStoredEntries)
{
    TZipArchive zip;
    ASSERT_TRUE(zip.Open(archives + "files.zip"));
    EXPECT_EQ(zip.GetFileNames(true), QStringList({ "Sub/", "Sub/a.txt", "b.avi", QStringLiteral("가.smi") }));
    EXPECT_EQ(zip.GetFileNames(false)[1], "a.txt");
    EXPECT_EQ(zip.Extract(1), text);
    EXPECT_EQ(zip.Extract(2), "stored");
    // Names match whatever their case, and a backslash stands for a slash, but the folder is
    // needed: "a.txt" alone finds nothing below.
    EXPECT_EQ(zip.ExtractByName("sub\\A.TXT"), text);
    EXPECT_EQ(zip.ExtractFirstContaining(".AVI"), "stored");
    EXPECT_FALSE(zip.ExtractByName("a.txt").has_value());
    EXPECT_THROW(zip.Extract(4), std::out_of_range);
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    zip.ExtractTo(3, target);
    EXPECT_EQ(target.data(), text);

    // A failed Open also drops the entries of the archive opened before.
    EXPECT_FALSE(zip.Open(TEST_FILES "/ZipArchiveTest.cpp"));
    EXPECT_EQ(zip.Count(), 0);
}

TEST(ZipArchive, KeepsTheOrderOfTheData)
{
    TZipArchive zip;
    ASSERT_TRUE(zip.Open(archives + "cp949.zip")); // whose directory has another one
    EXPECT_EQ(zip.GetFileNames(false), QStringList({ QStringLiteral("가.smi"), "b.txt", "c.txt" }));
    // The index has to lead to the data of the name listed there, not to the directory's third
    // entry.
    EXPECT_EQ(zip.Extract(2), "third");
}

TEST(ZipArchive, ACutDownloadListsWhatHasArrived)
{
    for (const char* name : { "files.zip", "streamed.zip" }) {
        QByteArray bytes = Archive(name);
        // PK\x01\x02 starts a directory entry. Its four bytes and one more stay, so the entries
        // must be found by the headers in front of their data.
        bytes.truncate(bytes.indexOf("PK\x01\x02") + 5); // the directory hasn't arrived
        QBuffer stream(&bytes);
        stream.open(QIODevice::ReadOnly);
        TZipArchive zip;
        ASSERT_TRUE(zip.OpenStream(stream)) << name;
        EXPECT_EQ(zip.ExtractByName("Sub/a.txt"), text) << name;
        EXPECT_EQ(zip.ExtractByName("b.avi"), "stored") << name;
        EXPECT_EQ(zip.ExtractByName(QStringLiteral("가.smi")), text) << name;

        // The buffer reads this same array, so cutting it shortens the open stream. A local header
        // takes 30 bytes before the name, so at most 20 are left for the last entry's name and
        // data.
        bytes.truncate(bytes.lastIndexOf("PK\x03\x04") + 50);
        stream.seek(0);
        ASSERT_TRUE(zip.OpenStream(stream)) << name;
        EXPECT_EQ(zip.ExtractByName("b.avi"), "stored") << name;
        // The cut entry is still listed; it fails when its data are wanted.
        EXPECT_EQ(Failure(zip, zip.Count() - 1), EZipError::Damaged) << name;
    }
}

TEST(ZipArchive, AnArchiveMayStandBehindSomethingElse)
{
    // The 29 bytes in front shift everything, so the positions noted in the archive no longer
    // match those in the stream.
    QByteArray bytes = "a program that unpacks itself" + Archive("files.zip");
    QBuffer stream(&bytes);
    stream.open(QIODevice::ReadOnly);
    TZipArchive zip;
    ASSERT_TRUE(zip.OpenStream(stream));
    EXPECT_EQ(zip.Extract(1), text);
}

TEST(ZipArchive, SaysWhyAnEntryCannotBeHad)
{
    TZipArchive zip;
    ASSERT_TRUE(zip.Open(archives + "encrypted.zip"));
    EXPECT_EQ(Failure(zip, 0), EZipError::Encrypted);
    ASSERT_TRUE(zip.Open(archives + "files.zip"));
    EXPECT_EQ(Failure(zip, 1, 100), EZipError::TooLarge);

    const auto change = [&](const char* from, const char* to) {
        // Entry 2 isn't packed, so its content stands readable in the file. A replacement of equal
        // length moves nothing and leaves the checksum as the sign of the change.
        QByteArray bytes = Archive("files.zip").replace(from, to);
        QBuffer stream(&bytes);
        stream.open(QIODevice::ReadOnly);
        EXPECT_TRUE(zip.OpenStream(stream));
        const auto failure = Failure(zip, 2);
        // zip outlives the buffer and the bytes, which end with this call, so it has to let go of
        // them first.
        zip.Close();
        return failure;
    };
    EXPECT_EQ(change("stored", "stores"), EZipError::Damaged);
    // Replacing the word by itself shows that the error above comes from the changed letter.
    EXPECT_EQ(change("stored", "stored"), std::nullopt);
}

// Whatever stands in an archive, it ends in an error or in bytes, and never takes more memory than allowed.
TEST(ZipArchive, DamagedArchivesDoNoHarm)
{
    for (const char* name : { "files.zip", "streamed.zip" }) {
        const QByteArray whole = Archive(name);
        for (qsizetype i = 0; i < whole.size(); i++) {
            for (const char byte : { '\0', '\x7F', '\xFF' }) {
                QByteArray bytes = whole;
                bytes[i] = byte;
                QBuffer stream(&bytes);
                stream.open(QIODevice::ReadOnly);
                TZipArchive zip;
                // The answer doesn't matter: an archive may be refused or open with some entries,
                // and whatever is listed gets extracted within Failure's limit of 1 MiB.
                zip.OpenStream(stream);
                for (int entry = 0; entry < zip.Count(); entry++)
                    Failure(zip, entry);
            }
        }
    }
}
