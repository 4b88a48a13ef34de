#include "capture/CaptureFiles.h"

#include "capture/CaptureOptions.h"
#include "capture/television/Television.h"
#include "core/AppPaths.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/MessageTable.h"
#include "engine/Player.h"
#include "engine/UrlHistory.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QRegularExpression>

#include <unistd.h>

// The file's name stands between them.
constexpr TMessage captureHeadMsg { "CaptureHeadMsg", "현재 화면을 " };
constexpr TMessage captureTailMsg { "CaptureTailMsg", "로 저장합니다." };
constexpr TMessage dontFileSaveMsg { "DontFileSaveMsg", "위 파일을 저장할 수 없습니다." };

ECaptureFailure::ECaptureFailure(const QString& text)
    : std::runtime_error(text.toStdString())
    , Text(text)
{
}

ECaptureFailure ECaptureFailure::OfFile(const QString& name, const QString& why)
{
    return ECaptureFailure(name + '\n' + dontFileSaveMsg.Text() + '\n' + why);
}

ECaptureFailure ECaptureFailure::OfRest(const QString& name, const QString& why)
{
    constexpr TMessage partIsSaved { "CapturePartSavedMsg", "여기까지만 저장했습니다." };
    return ECaptureFailure(name + '\n' + partIsSaved.Text() + '\n' + why);
}

ECaptureFailure ECaptureFailure::OfEncoder(const QString& fileName)
{
    constexpr TMessage refuses { "CaptureEncoderErrorMsg", "코덱이 없거나 이 형식을 인코딩할 수 없습니다." };
    return OfFile(fileName, refuses);
}

QString StoredFolder(const QString& stored)
{
    const QString folder = ExpandAppRelativePath(stored);
    return folder.endsWith(u'/') ? folder : folder + '/';
}

QString CaptureFolderOf(const TPlayer& player)
{
    const TOption<QString>& chosen = player.Options<TCaptureOptions>().CaptureFolder;
    const QString folder = chosen;
    return StoredFolder(folder.isEmpty() ? chosen.Standard().toString() : folder);
}

QString SafeFileName(const QString& text)
{
    constexpr qsizetype mostBytes = 200; // of the 255 that a name may have
    QString name = ReadableNames(text).left(mostBytes);
    for (QChar& letter : name) {
        if (letter == u'/' || letter < u' ')
            letter = u' ';
        else if (QStringView(u":*?\"<>|\\").contains(letter)) // the disks of other systems refuse them
            letter = u'_';
    }
    while (name.startsWith(u'.') || name.startsWith(u' ')) // nor is it hidden
        name.remove(0, 1);
    while (NativeName(name).size() > mostBytes || (!name.isEmpty() && name.back().isHighSurrogate()))
        name.chop(1);
    name = name.trimmed();
    return name.isEmpty() ? QStringLiteral("Capture") : name;
}

QString TitleOfMedia(const QString& fileName)
{
    if (const auto entry = ParseArchiveEntry(fileName))
        return TitleOfMedia(entry->Archive);
    if (const QString disc = NameOfDisc(fileName); !disc.isEmpty())
        return SafeFileName(disc);
    if (!IsWebAddress(fileName))
        return SafeFileName(WithExtension(NameInFolder(fileName), u""));
    static const QRegularExpression port("^([^/]*//[^/]*):[0-9]+(?=/|$)");
    const QString title = WithExtension(AddressWithoutPassword(fileName).replace(port, "\\1"), u"");
    return SafeFileName(WithoutCodes(title.mid(std::max(title.lastIndexOf(u':'), title.lastIndexOf(u'\\')) + 1)));
}

QString NameOfItem(const TPlayer& player)
{
    return player.Now.IsTelevision && player.Television ? SafeFileName(player.Television->ItemName())
                                                        : TitleOfMedia(player.Now.FileName);
}

QString CreateNewFile(QFile& file, const QString& wanted)
{
    if (!MakeFolders(FolderOfFile(wanted)))
        throw ECaptureFailure::OfFile(wanted);
    QString name = wanted;
    for (int number = 2; !OpenFile(file, name, QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
         number++) {
        if (errno != EEXIST)
            throw ECaptureFailure::OfFile(name);
        name = WithExtension(wanted, u"") + " (" + QString::number(number) + ')' + ExtensionOfFile(wanted);
    }
    return name;
}

bool WriteAll(QFile& file, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        const qint64 written = file.write(bytes.data(), bytes.size());
        if (written <= 0) // only the second try says why
            return false;
        bytes = bytes.sliced(written);
    }
    return true;
}

void CheckArrived(const QString& name)
{
    QFile file;
    if (!OpenFile(file, name, QIODevice::ReadOnly) || fdatasync(file.handle()) != 0)
        throw ECaptureFailure::OfFile(name);
}

QString PictureSavedText(const QString& fileName)
{
    return captureHeadMsg.Text() + ReadableNames(DisplayNameOfPath(fileName)) + captureTailMsg.Text();
}

QString FileSavedText(const QString& fileName)
{
    constexpr TMessage saved { "CaptureSavedMsg", "%s 파일로 저장했습니다." };
    return saved.With(ReadableNames(DisplayNameOfPath(fileName)));
}
