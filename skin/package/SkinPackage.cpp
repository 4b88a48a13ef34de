#include "skin/package/SkinPackage.h"

#include "core/Extensions.h"
#include "core/settings/IniFile.h"
#include "core/texts/SharedTexts.h"
#include "filterbase/pictures/Pixels.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "skin/package/ColorTheme.h"

#include <QBuffer>
#include <QtEndian>

namespace {

const QString skinFolder = QStringLiteral("Skins/");
const QString builtInSkin = QStringLiteral(":/skin/Default.vsf");

// In percent; 100 is built in. See data/skin/draw.py.
constexpr int defaultSizes[] = { 125, 150, 175, 200 };
QString DefaultOf(int percent) { return QStringLiteral("Default%1.vsf").arg(percent); }

// Unpacked. Layouts have some hundred lines, and the pictures of large skins take some ten megabytes.
constexpr qsizetype largestLayout = 1 << 20;
constexpr int64_t largestSkin = 256 << 20;

bool IsFolderSkin(const QString& name) { return name.startsWith('*'); }

// The name of a file inside a skin, as a layout writes it; empty when it would lead out of the skin.
QString InsideSkin(QString fileName)
{
    fileName.replace('\\', '/');
    return fileName.startsWith('/') || fileName.split('/').contains(QStringLiteral("..")) ? QString() : fileName;
}

// As a BMP or PNG file says; nothing of others, which Qt limits.
int64_t AnnouncedPixels(const QByteArray& file)
{
    constexpr uint32_t oldHeader = 12; // its numbers have 16 bits
    const char* const bytes = file.constData();
    if (file.size() < 26)
        return 0;
    if (file.startsWith("\x89PNG"))
        return int64_t(qFromBigEndian<int32_t>(bytes + 16)) * qFromBigEndian<int32_t>(bytes + 20);
    if (!file.startsWith("BM") || qFromLittleEndian<uint32_t>(bytes + 14) == oldHeader)
        return 0;
    return std::abs(int64_t(qFromLittleEndian<int32_t>(bytes + 18)) * qFromLittleEndian<int32_t>(bytes + 22));
}

} // namespace

// A few bytes may stand for any number of them.
static bool OpenSkin(TZipArchive& archive, const QString& fileName)
{
    int64_t left = archive.Open(fileName) ? largestSkin : -1;
    for (int i = 0; i < archive.Count() && left >= 0; i++) {
        const int64_t size = archive.SizeOf(i);
        left = size >= 0 && size <= left ? left - size : -1;
    }
    if (left < 0)
        archive.Close();
    return left >= 0;
}

// One that is damaged counts as missing.
static std::optional<QByteArray> Extract(const TZipArchive& archive, const QString& fileName)
{
    try {
        return archive.ExtractByName(fileName);
    } catch (const EZipError&) {
        return {};
    }
}

// A skin may bring only some of its files; the built-in one lends the rest.
static bool HoldsSkin(const QString& fileName)
{
    TZipArchive archive;
    return OpenSkin(archive, fileName) && std::ranges::any_of(archive.GetFileNames(false), [](const QString& name) {
        return MatchesMask(name, u"*.ini;*.bmp;*.png");
    });
}

static void LoadResources() { Q_INIT_RESOURCE(skin); }

TSkinPackage::TSkinPackage(const TColorTheme& theme)
    : theme(theme)
    , builtInFile(builtInSkin)
{
    LoadResources();
    builtInFile.open(QIODevice::ReadOnly);
    builtIn.OpenStream(builtInFile);
}

std::unique_ptr<TSkinPackage> TSkinPackage::Twin() const
{
    auto twin = std::make_unique<TSkinPackage>(theme);
    twin->name = name;
    if (archive.Count() > 0)
        OpenSkin(twin->archive, twin->archivePath = archivePath);
    return twin;
}

QStringList TSkinPackage::List() const
{
    QStringList names { Texts::DefaultSkin };
    for (const FileEntry& entry : ListShipped(skinFolder)) {
        const QString entryName = NameInFolder(entry.Name);
        if (entry.IsFolder && !entryName.startsWith('.'))
            names.append('*' + entryName);
        else if (!entry.IsFolder && IsSkinFile(entryName))
            names.append(entryName);
    }
    names.sort(Qt::CaseInsensitive);
    return names;
}

QString TSkinPackage::DefaultFor(double scale)
{
    const int quarter = qRound(scale * 4) * 25;
    return quarter < defaultSizes[0] ? QStringLiteral("Default.vsf")
                                     : DefaultOf(std::min(quarter, *std::rbegin(defaultSizes)));
}

QString TSkinPackage::CaptionOf(const QString& name)
{
    for (const int percent : defaultSizes) {
        if (name == DefaultOf(percent))
            return Texts::DefaultSkin.Text() + FillPlaceholders(u" %d%%", { qlonglong(percent) });
    }
    QString caption = ReadableNames(IsFolderSkin(name) ? name.sliced(1) : name);
    if (!IsFolderSkin(name) && IsSkinFile(caption))
        caption.chop(4);
    return caption;
}

QString TSkinPackage::PlaceOf(const QString& name)
{
    const QString file = InsideSkin(IsFolderSkin(name) ? name.sliced(1) : name);
    return file.isEmpty() || name == Texts::DefaultSkin.Text() ? QString() : FindShipped(skinFolder + file);
}

void TSkinPackage::Select(const QString& newName)
{
    name = newName;
    missing.clear();
    place = PlaceOf(name);
    const QString path = IsFolderSkin(name) ? QString() : place;
    if (path.isEmpty())
        archive.Close(); // what a folder lacks isn't taken from the skin that was worn before
    else if (!OpenSkin(archive, archivePath = path))
        missing.append(name);
}

std::optional<QString> TSkinPackage::Install(const QString& fileName, QString& error)
{
    const QString newName = NameInFolder(fileName), target = UserFolder() + skinFolder + newName;
    const auto bytes = ReadFile(fileName);
    if (!bytes || !HoldsSkin(fileName)) {
        error = fileName + '\n' + Texts::CannotLoadSkin.Text();
        return {};
    }
    const auto source = LookAt(fileName), old = LookAt(target);
    if (source && old && source->Device == old->Device && source->Identity == old->Identity)
        return newName; // it lies there already
    MakeFolders(UserFolder() + skinFolder);
    if (!WriteFile(target, *bytes, &error))
        return {};
    return newName;
}

std::optional<QByteArray> TSkinPackage::Find(const QString& wanted, bool isOptional) const
{
    const QString fileName = InsideSkin(wanted);
    if (fileName.isEmpty())
        return {};
    if (IsFolderSkin(name)) {
        const QString file = FindShipped(skinFolder + name.mid(1) + '/' + fileName);
        if (auto bytes = file.isEmpty() ? std::nullopt : ReadFile(file))
            return bytes;
        if (isOptional)
            return {};
    }
    if (auto bytes = Extract(archive.Count() > 0 ? archive : builtIn, fileName))
        return bytes;
    const bool isOwn =
        fileName.contains(u".ini", Qt::CaseInsensitive) || fileName.contains(u".cur", Qt::CaseInsensitive);
    return isOwn ? std::nullopt : Extract(builtIn, fileName);
}

static std::optional<TIniFile> ReadLayout(const std::optional<QByteArray>& bytes)
{
    if (!bytes)
        return {};
    TIniFile file({}, true); // a line may end with blanks, and with "\r\n"
    file.SetStrings(TextFromFile(*bytes).split('\n'));
    return file;
}

std::optional<TIniFile> TSkinPackage::LoadLayout(const QString& fileName, bool isOptional) const
{
    auto bytes = Find(fileName, isOptional);
    if (bytes && bytes->size() > largestLayout) {
        bytes.reset();
        missing.append(fileName);
    }
    return ReadLayout(bytes);
}

std::optional<TIniFile> TSkinPackage::LoadBuiltInLayout(const QString& fileName) const
{
    return ReadLayout(Extract(builtIn, fileName));
}

void TSkinPackage::LoadDIB(const QString& fileName, TPixels& picture, TPictureUse use, bool isRecoloured)
{
    picture.Clear();
    if (fileName.isEmpty())
        return;
    const auto load = [&](std::optional<QByteArray> bytes) {
        if (!bytes || AnnouncedPixels(*bytes) > MostPixels)
            return;
        QBuffer stream(&*bytes);
        stream.open(QIODevice::ReadOnly);
        try {
            picture.LoadFromStream(stream);
        } catch (const EInvalidGraphic&) {
            picture.LoadFromImage(QImage::fromData(*bytes)); // a newer kind of BMP, as today's programs write
        }
    };
    const auto own = Find(fileName);
    load(own);
    const bool isDamaged = own && picture.IsEmpty();
    if (picture.IsEmpty())
        load(Extract(builtIn, fileName));
    if ((isDamaged || (picture.IsEmpty() && use == Wanted)) && !missing.contains(fileName))
        missing.append(fileName);
    if (isRecoloured && !picture.IsEmpty())
        theme.Apply(picture);
}

void TSkinPackage::CallDamaged()
{
    if (!missing.contains(name))
        missing.append(name);
}

QStringList TSkinPackage::TakeMissing() { return std::exchange(missing, {}); }
