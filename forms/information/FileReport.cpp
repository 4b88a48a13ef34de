/*
 * Gathers report lines about a file, from MediaInfo, and about the machine, from /proc, Qt and
 * OpenGL. DescribeFile runs this same program a second time with the file as its standard input;
 * there DescribeInput takes over before main, writes the streams to standard output and exits. The
 * first process reads that answer to its end and judges it by the exit status. BuildFileInfoReport
 * then joins the file's section and the machine's. When built without MediaInfo's header,
 * DescribeFile answers NoLibrary and the report is empty.
 */
#include "forms/information/FileReport.h"

#include "audio/dsp/CpuFeatures.h"
#include "core/texts/MessageTable.h"
#include "filterbase/CodecModule.h"
#include "platform/gpu/GlContext.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QDataStream>
#include <QRegularExpression>
#include <QSysInfo>

#include <cstdio>
#include <sys/resource.h>
#include <unistd.h>

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

#if __has_include(<MediaInfoDLL/MediaInfoDLL_Static.h>)
#define UNICODE // the functions that take wide texts
#include <MediaInfoDLL/MediaInfoDLL_Static.h>
#define HAS_MEDIAINFO
#endif

namespace {

constexpr TMessage apiFileInfoStr { "APIFileInfoStr", "[File Info]" };
constexpr TMessage apiSystemInfoStr { "APISystemInfoStr", "[System Info]" };

// ---- the file ---------------------------------------------------------------------------------------

#ifdef HAS_MEDIAINFO
#define ENTRY(function)                                                                                                \
    decltype(&::MediaInfo_##function) function = nullptr;                                                              \
    bool has##function = IsThere &= Module.Bind(function, "MediaInfo_" #function)

// Members are initialised in the order they stand: the module, then IsThere, then the entries,
// each of which binds its function and clears IsThere if that fails. Below the entries, IsThere
// would be set to true again and hide a failure.
struct TMediaInfoLibrary {
    TCodecModule Module = LoadLibraryFromAppFolder("libmediainfo.so.0");
    bool IsThere = true;
    ENTRY(New);
    ENTRY(Option);
    ENTRY(Open);
    ENTRY(Count_Get);
    ENTRY(Get);
    ENTRY(GetI);
};

const TMediaInfoLibrary& Library()
{
    // Loaded on the first call, which in the second process comes before main.
    static const TMediaInfoLibrary library;
    return library;
}

// The library takes the letters of old tags for Latin-1. There an accent stands alone among plain letters, while the
// bytes of Korean come in pairs.
QString InOwnCodePage(const QString& value)
{
    // Matches a letter beyond Latin-1 or a lone high one, such as the last in "café", and such a
    // text is kept. In "°¡", the bytes B0 A1, each letter has a high neighbour, so the text goes
    // on to be decoded.
    static const QRegularExpression isRight("[^\\x00-\\xFF]|(?<![\\x80-\\xFF])[\\x80-\\xFF](?![\\x80-\\xFF])");
    if (value.contains(isRight))
        return value;
    const QString text = TextFromBytes(value.toLatin1());
    // Bytes that don't fit the code page leave replacement characters; the library's own reading
    // is better then.
    return text.contains(QChar::ReplacementCharacter) ? value : text;
}

// A heading with its parameters, as one process writes them for the other.
using TStreamLines = std::pair<QString, QStringList>;

// The handle must have a file open. A stream without an ID gets its kind alone as heading.
TStreamLines DescribeStream(void* handle, MediaInfo_stream_C kind, size_t number)
{
    const auto named = [&](const wchar_t* name) {
        return QString::fromWCharArray(
            Library().Get(handle, kind, number, name, MediaInfo_Info_Text, MediaInfo_Info_Name));
    };
    const QString id = named(L"ID");
    TStreamLines stream { named(L"StreamKind") + (id.isEmpty() ? QString() : " #" + id), {} };

    for (size_t i = 0, count = Library().Count_Get(handle, kind, number); i < count; i++) {
        const auto part = [&](MediaInfo_info_C which) {
            return QString::fromWCharArray(Library().GetI(handle, kind, number, i, which));
        };
        const QString value = part(MediaInfo_Info_Text), name = part(MediaInfo_Info_Name);
        // The options begin with Y for parameters that the library shows in its own report; the
        // others would only clutter the tree.
        if (value.isEmpty() || !part(MediaInfo_Info_Options).startsWith(u'Y')
            || name == u"FileExtension_Invalid") // later versions say it in words, too
            continue;
        const QString label = part(MediaInfo_Info_Name_Text);
        stream.second << (label.isEmpty() ? name : label) + " : " + value + part(MediaInfo_Info_Measure_Text);
    }
    return stream;
}

// Damaged files crash the library, or make it take all memory. So the program is started once more for it, with this
// word, the file's extension and the file as its input, and ends within these limits before anything of the player has
// begun.
constexpr char describeInput[] = "/describe-input";
constexpr char inputName[] = "/proc/self/fd/0"; // the library opens only names that the locale can spell
// Must differ from EXIT_SUCCESS and EXIT_FAILURE, the other two codes that DescribeInput ends
// with.
constexpr int noLibrary = 3;

void LimitThisProcess()
{
    constexpr rlim_t mostMemory = 256 << 20, mostWork = 5;
    constexpr unsigned longestWait = 60; // for a disk
    QFile sizes("/proc/self/statm");
    const bool isOpen = sizes.open(QIODevice::ReadOnly);
    // The sixth number of statm is data and stack in pages. The limit counts what the process
    // already holds, so that is added: 10000 pages of 4096 bytes give 40960000 + 268435456 =
    // 309396456 bytes. If statm can't be read, the 256 MiB have to do for everything.
    const rlim_t present = isOpen ? sizes.readAll().split(' ').value(5).toULongLong() * rlim_t(getpagesize()) : 0;
    for (const auto& [what, most] : { std::pair(RLIMIT_DATA, present + mostMemory), std::pair(RLIMIT_CPU, mostWork),
             std::pair(RLIMIT_CORE, rlim_t(1)) }) { // 1: nobody is told of a crash either
        const rlimit limit { most, most };
        setrlimit(what, &limit);
    }
    // Waiting for a disk uses no processor time, so RLIMIT_CPU wouldn't end it; the alarm counts
    // real time.
    alarm(longestWait);
}

// Runs before main at every start of the program and returns at once unless there are exactly two
// arguments, the first being the word. Otherwise it never returns: _exit ends the process without
// running destructors or exit handlers.
[[gnu::constructor]] void DescribeInput(int argc, char** argv)
{
    if (argc != 3 || argv[1] != std::string_view(describeInput))
        return;
    // The limits must stand before Library() is first called, so that they hold for loading it as
    // well.
    LimitThisProcess();
    if (!Library().IsThere)
        _exit(noLibrary);
    void* const handle = Library().New();
    // The array ends in a zero, which the - 1 leaves out; inside the wstring it would stand
    // between the name and the extension.
    const std::wstring name(std::begin(inputName), std::end(inputName) - 1);
    const std::wstring called = name + QString::fromUtf8(argv[2]).toStdWString();
    Library().Option(handle, L"File_FileName", called.c_str()); // it warns of an extension that doesn't fit
    const auto format = [&] {
        return Library().Get(handle, MediaInfo_Stream_General, 0, L"Format", MediaInfo_Info_Text, MediaInfo_Info_Name);
    };
    QList<TStreamLines> streams;
    // Without a format the list stays empty. It is still written, and DescribeFile takes an empty
    // list for NotRecognised.
    if (Library().Open(handle, name.c_str()) && *format()) { // it opens whatever can be read
        for (int number = 0; number < MediaInfo_Stream_Max; number++) {
            const auto kind = MediaInfo_stream_C(number);
            // With -1 as the stream's number, Count_Get counts the streams of this kind instead of
            // one stream's parameters.
            for (size_t i = 0, count = Library().Count_Get(handle, kind, size_t(-1)); i < count; i++)
                streams << DescribeStream(handle, kind, i);
        }
    }
    QFile output;
    const bool isOpen = output.open(STDOUT_FILENO, QIODevice::WriteOnly);
    QDataStream answer(&output);
    answer << streams;
    // _exit writes out no buffers, hence the flush. If it fails, the status makes DescribeFile
    // discard the partial answer.
    _exit(isOpen && output.flush() ? EXIT_SUCCESS : EXIT_FAILURE);
}
#endif

// Expects neither NoLibrary nor NoFile; BuildFileInfoReport sorts them out beforehand.
QStringList FileSection(const TFileDescription& file)
{
    if (file.State == TFileDescription::Unreadable)
        return { " Cannot open file..." };
    if (file.State == TFileDescription::Failed)
        return { fileInfoFailedStr };
    if (file.State == TFileDescription::NotRecognised) {
        return { "Cannot analyze it. Unsupported format or a junk file.",
            "Visit mediainfo homepage to add a bug report or feature request :", "https://mediaarea.net/MediaInfo" };
    }
    QStringList lines { file.Name };
    for (const auto& stream : file.Streams) {
        lines << "  " + stream.Heading;
        for (const QString& parameter : stream.Parameters)
            lines << "    " + parameter;
    }
    return lines;
}

// ---- the machine: https://docs.kernel.org/filesystems/proc.html -------------------------------------

QString KernelText(const QString& name)
{
    QFile file(name);
    // Files in /proc state a size of 0, but readAll reads on to their end. A failure gives an
    // empty text, in which ValueIn finds nothing.
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

// Finds the value in lines such as "model name : Some Processor".
QString ValueIn(QStringView text, QStringView key)
{
    for (const QStringView line : text.split(u'\n')) {
        // The whole key must match, so "model" doesn't find the line "model name : ...". The first
        // match counts.
        if (const qsizetype colon = line.indexOf(u':'); colon > 0 && line.first(colon).trimmed() == key)
            return line.sliced(colon + 1).trimmed().toString();
    }
    return {};
}

// Empty for a block that isn't a processor's, which ends the list in ProcessorLines.
QString GetProcessorDescription(QStringView block)
{
    if (ValueIn(block, u"processor").isEmpty())
        return {};
    const QString name = ValueIn(block, u"model name");
    if (name.isEmpty())
        return QSysInfo::currentCpuArchitecture();
    return FillPlaceholders(u"%dMHz, %s, %s Family %s Model %s Stepping %s",
        { qRound(ValueIn(block, u"cpu MHz").toDouble()), name, ValueIn(block, u"vendor_id"),
            ValueIn(block, u"cpu family"), ValueIn(block, u"model"), ValueIn(block, u"stepping") });
}

QStringList ProcessorLines()
{
    constexpr int mostListed = 11;
    QStringList lines;
    for (const QString& block : KernelText("/proc/cpuinfo").split("\n\n").mid(0, mostListed)) {
        const QString description = GetProcessorDescription(block);
        if (description.isEmpty())
            break;
        // The size is taken before the line is added, so the numbers start at 0.
        lines << FillPlaceholders(u"CPU %d: %s", { lines.size(), description });
    }
    return lines;
}

QStringList GraphicsLines()
{
    // Must live until the last question, as glGetString answers only while a context is current.
    const auto context = GlContext::ForMemory();
    const auto ask = [&](GLenum what) {
        return context ? QString::fromUtf8(reinterpret_cast<const char*>(glGetString(what))) : "Unknown";
    };
    return { "Video: " + ask(GL_RENDERER), QString(), "OpenGL: " + ask(GL_VERSION) };
}

QString MemoryLine()
{
    const QString memory = KernelText("/proc/meminfo");
    const double all = ValueIn(memory, u"MemTotal").section(u' ', 0, 0).toDouble();
    const double available = ValueIn(memory, u"MemAvailable").section(u' ', 0, 0).toDouble();
    // The values are in kB: of 16000000 with 4000000 available, 100 - 25 = 75% are used. If the
    // total is unknown, 0 avoids a division by zero.
    return FillPlaceholders(u"Memory: All: %.0n KB, Available: %.0n KB, Used: %.0n%%",
        { all, available, all > 0 ? 100 - available / all * 100 : 0 });
}

QString CodePageLine()
{
    QString page = QString::fromLatin1(ProcessCodePage());
    // Gives the number Windows uses: 65001 for UTF-8, 949 for "CP949".
    page = page == u"UTF-8" ? "65001" : page.remove("CP");
    return FillPlaceholders(u"CodePage: %s, Charset:%d", { page, LanguageFonts().DefaultCharSet });
}

QStringList SystemSection()
{
    static const QStringList graphics = GraphicsLines(); // starting OpenGL takes its time
    const QString system = FillPlaceholders(u"OS: %s(Version %s %s)",
        { QSysInfo::prettyProductName(), QSysInfo::kernelVersion(), QSysInfo::currentCpuArchitecture() });
    return ProcessorLines() << system << graphics << MemoryLine() << CodePageLine()
                            << "Instruction: " + DetectCPUFeatures().Text();
}

} // namespace

#ifndef HAS_MEDIAINFO
TFileDescription DescribeFile(const QString&) { return { TFileDescription::NoLibrary }; }
#else
TFileDescription DescribeFile(const QString& fileName)
{
    const auto entry = LookAt(fileName);
    if (!entry || entry->IsFolder)
        return { TFileDescription::NoFile };
    if (entry->Size == 0) // also a pipe, whose bytes belong to whoever plays it
        return { TFileDescription::NotRecognised };
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::ReadOnly))
        return { TFileDescription::Unreadable };

    // Spelled with the process number because "self" would mean the shell or the new process
    // there.
    const QString own = QString("/proc/%1/").arg(getpid());
    // Ends the quoted text, adds an escaped quote and opens it again: a'b arrives as 'a'\''b'.
    const QString extension = ExtensionOfFile(fileName).replace(u'\'', "'\\''");
    // For process 4321, descriptor 17 and extension mkv: exec /proc/4321/exe /describe-input 'mkv'
    // </proc/4321/fd/17 2>/dev/null. With exec the program takes the shell's place, so pclose gets
    // its status directly. The shell opens the file through our descriptor, so `file` must stay
    // open until then. All values go in with one arg call, so a "%1" in the extension isn't filled
    // in.
    const QString command = QString("exec %1exe %2 '%3' <%1fd/%4 2>/dev/null")
                                .arg(own, describeInput, extension, QString::number(file.handle()));
    std::FILE* const other = popen(NativeName(command), "re");
    if (!other)
        return { TFileDescription::Failed };
    QFile output;
    output.open(other, QIODevice::ReadOnly);
    // Read to the end before pclose: a process blocked on a full pipe would never exit.
    const QByteArray answer = output.readAll();
    const int status = pclose(other);
    if (WIFEXITED(status) && WEXITSTATUS(status) == noLibrary)
        return { TFileDescription::NoLibrary };
    // Also covers an end by signal, as after a crash or at one of the limits.
    if (status != EXIT_SUCCESS)
        return { TFileDescription::Failed };
    QList<TStreamLines> streams;
    QDataStream lines(answer);
    lines >> streams;
    if (streams.isEmpty())
        return { TFileDescription::NotRecognised };

    TFileDescription described { TFileDescription::Described, ReadableNames(fileName) };
    for (auto& [heading, parameters] : streams) {
        for (QString& parameter : parameters) {
            // The library knows the file only by the input's name. From there on the text is
            // replaced by the real name, which also drops the extension added in DescribeInput.
            const qsizetype name = parameter.indexOf(inputName);
            parameter = name < 0 ? InOwnCodePage(parameter) : parameter.first(name) + described.Name;
        }
        described.Streams.push_back({ heading, parameters });
    }
    return described;
}
#endif

QStringList ReportHeading(const QString& title)
{
    const QString rule(20, u'-');
    return { rule, title, rule };
}

QStringList BuildFileInfoReport(const QString& fileName)
{
    const TFileDescription file = DescribeFile(fileName);
    const QStringList gap(2);
    QStringList lines;
    if (file.State == TFileDescription::NoLibrary)
        return lines;
    // For something that isn't a file, such as a folder, only the machine's section is written.
    if (file.State != TFileDescription::NoFile)
        lines << gap << ReportHeading(apiFileInfoStr) << FileSection(file);
    return lines << gap << ReportHeading(apiSystemInfoStr) << SystemSection();
}
