#include "forms/information/ModuleReport.h"

#include "core/texts/MessageTable.h"
#include "filterbase/CodecModule.h"
#include "filterbase/PostProcessor.h"
#include "filterbase/modules/FilterModule.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/SoundDecoder.h"
#include "platform/filters/Splitter.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QLocale>

extern "C" {
#include <libswscale/version.h>
}
#include <dlfcn.h>

namespace {

constexpr TMessage fileInfoFileNameStr { "FileInfoFileNameStr", " FileName: " };
constexpr TMessage buildInFilterStr { "BuildInFilterStr", "VTL Built-In Filter" };

struct TLibrary {
    QString Name;
    const char* Function; // any of its own, by whose address its file is found

    // Empty: it is missing.
    QString File() const
    {
        const TCodecModule module = LoadLibraryFromAppFolder(Name);
        void (*function)() = nullptr;
        Dl_info place;
        const bool isThere = module.Bind(function, Function) && dladdr(reinterpret_cast<void*>(function), &place);
        return isThere ? NameFromNative(place.dli_fname) : QString();
    }
};

TLibrary Codecs() { return { "libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR), "avcodec_version" }; }
TLibrary Containers() { return { "libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR), "avformat_version" }; }

QString DateText(const FileEntry& file)
{
    return QLocale::system().toString(QDateTime::fromSecsSinceEpoch(file.Modified), QLocale::ShortFormat);
}

QString SizeText(const FileEntry& file) { return FillPlaceholders(u"%.0n", { double(file.Size) }); }

QString FileSizeDateText(const QString& path)
{
    const auto file = LookAt(path);
    return file ? " (" + SizeText(*file) + ", " + DateText(*file) + ')' : QString();
}

// `libraries`: those that can do this work, the first choice first.
QString ModuleFileInfoLine(const QString& work, const std::vector<TLibrary>& libraries)
{
    QString file = QCoreApplication::applicationFilePath();
    for (const TLibrary& library : libraries) {
        if (file = library.File(); !file.isEmpty())
            break;
    }
    if (file.isEmpty())
        return '+' + work + " - " + libraries.front().Name + ": Missed";
    return '+' + work + " - " + NameInFolder(file) + ": Exist" + FileSizeDateText(file);
}

// What a library of FFmpeg says about itself.
struct TCEVersionInfo {
    TCEVersionInfo(const QString& fileName, const char* description, unsigned version, const char* licence)
        : FileDescription(description)
        , InternalName(NameInFolder(fileName).section(u'.', 0, 0))
        , LegalCopyright(licence)
        , OriginalFilename(NameInFolder(fileName))
        , MajorVersion(QString::number(AV_VERSION_MAJOR(version)))
        , MinorVersion(QString::number(AV_VERSION_MINOR(version)))
        , Release(QString::number(AV_VERSION_MICRO(version)))
    {
        FileVersion = MajorVersion + '.' + MinorVersion + '.' + Release;
    }

    QString CompanyName = "The FFmpeg developers", FileDescription, FileVersion, InternalName, LegalCopyright,
            LegalTradeMarks, OriginalFilename, ProductName = "FFmpeg", ProductVersion = av_version_info(), Comments,
            MajorVersion, MinorVersion, Release, Build;
};

QString ModuleText(const QString& fileName, const std::optional<TCEVersionInfo>& info)
{
    const auto file = LookAt(fileName);
    if (!file)
        return '\n' + fileInfoFileNameStr.Text() + fileName;
    QString text;
    const auto add = [&](const TMessage& label, const QString& value) { text += '\n' + label.Text() + value; };
    add(fileInfoFileNameStr, NameInFolder(fileName));
    add(TMessage("FileInfoPathStr", " Path: "), FolderOfFile(fileName));
    add(TMessage("FileInfoSizeStr", " Size: "), SizeText(*file));
    add(TMessage("FileInfoDateTimeStr", " Date/Time: "), DateText(*file));
    if (!info)
        return text;
    text += '\n';
    add(TMessage("FileInfoCompanyStr", " CompanyName: "), info->CompanyName);
    add(TMessage("FileInfoDescStr", " FileDescription: "), info->FileDescription);
    add(TMessage("FileInfoVersionStr", " FileVersion: "), info->FileVersion);
    add(TMessage("FileInfoInterNameStr", " Internalname: "), info->InternalName);
    add(TMessage("FileInfoLegalCopyStr", " LegalCopyright: "), info->LegalCopyright);
    add(TMessage("FileInfoLegalTradeStr", " LegalTradeMarks: "), info->LegalTradeMarks);
    add(TMessage("FileInfoOrgNameStr", " OriginalFilename: "), info->OriginalFilename);
    add(TMessage("FileInfoProNameStr", " ProductName: "), info->ProductName);
    add(TMessage("FileInfoProVerStr", " ProductVersion: "), info->ProductVersion);
    add(TMessage("FileInfoCommentStr", " Comments: "), info->Comments);
    add(TMessage("FileInfoMajorVerStr", " MajorVersion: "), info->MajorVersion);
    add(TMessage("FileInfoMinorVerStr", " MinorVersion: "), info->MinorVersion);
    add(TMessage("FileInfoReleaseStr", " Release: "), info->Release);
    add(TMessage("FileInfoBuildStr", " Build: "), info->Build);
    return text;
}

} // namespace

QString GetFileVersionText() { return PLAYER_VERSION; }

QStringList ProgramLines()
{
    // Where a codec's own library is missing, FFmpeg does its work.
    const auto codec = [](const char* work, TCodecLibrary library, const char* function) {
        return ModuleFileInfoLine(work, { { CodecModuleName(library), function }, Codecs() });
    };
    std::vector<TLibrary> postproc; // where it is missing, the player does its work
    if (TPostProcessor::IsThere())
        postproc.push_back({ TPostProcessor::LibraryName(), "postproc_version" });
    return {
        "+Version: " + GetFileVersionText() + FileSizeDateText(QCoreApplication::applicationFilePath()),
        ModuleFileInfoLine("Codecs", { Codecs() }),
        ModuleFileInfoLine(
            "Scaling", { { "libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR), "swscale_version" } }),
        ModuleFileInfoLine("Post-processing", postproc),
        codec("DTS", TCodecLibrary::Dts, "dca_init"),
        codec("AC-3", TCodecLibrary::A52, "a52_init"),
        codec("AAC", TCodecLibrary::Faad, "NeAACDecOpen"),
        codec("MPEG audio", TCodecLibrary::Mad, "mad_stream_init"),
        codec("MPEG-2", TCodecLibrary::Mpeg2, "mpeg2_init"),
        codec("Theora", TCodecLibrary::Theora, "theora_info_init"),
        codec("Vorbis", TCodecLibrary::Vorbis, "vorbis_info_init"),
        codec("MPEG-4", TCodecLibrary::Xvid, "xvid_global"),
        ModuleFileInfoLine("Filter graph", {}),
        ModuleFileInfoLine("About box", {}),
        ModuleFileInfoLine("Deinterlacing", {}),
        ModuleFileInfoLine("Containers", { Containers() }),
        ModuleFileInfoLine("Pictures", {}),
    };
}

TModuleReport BuildModuleReport(const Guid& filterClass)
{
    if (const QString file = FindFilterModulePath(filterClass); !file.isEmpty())
        return { file, ModuleText(file, {}) };
    if (filterClass == CLSID_MachineSplitter) {
        const QString file = Containers().File();
        return { file,
            ModuleText(
                file, TCEVersionInfo(file, "FFmpeg container library", avformat_version(), avformat_license())) };
    }
    if (filterClass == CLSID_MachinePictureDecoder || filterClass == CLSID_MachineSoundDecoder) {
        const QString file = Codecs().File();
        return { file,
            ModuleText(file, TCEVersionInfo(file, "FFmpeg codec library", avcodec_version(), avcodec_license())) };
    }
    return { {}, '\n' + buildInFilterStr.Text() };
}
