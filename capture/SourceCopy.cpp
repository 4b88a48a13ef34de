/*
 * Copies an item's bytes to a file by one of two ways: a web request for addresses on a server, or
 * the graph's reader for the rest. Both write into a TGrowingFile, count in the shared
 * TCopyProgress and ask for a stop after each transfer or read, before they judge its result. Only
 * Complete() puts the copy in the target's place; by any other way out, the destructor removes it.
 */
#include "capture/SourceCopy.h"

#include "capture/CaptureFiles.h"
#include "core/texts/MessageTable.h"
#include "engine/MediaLibraries.h"
#include "engine/Player.h"
#include "engine/UrlHistory.h"
#include "engine/UrlKind.h"
#include "engine/WebRequest.h"
#include "engine/builder/BuildGraph.h"
#include "engine/builder/Sources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/AddressReader.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <unistd.h>

#include <cstdio>

namespace {

constexpr TMessage cannotSaveAsFileMsg { "CannotSaveAsFileMsg", "이 항목은 파일로 저장할 수 없습니다." };
constexpr TMessage isItself { "SaveAsItselfMsg", "재생 중인 파일 자신에는 저장할 수 없습니다." };
constexpr TMessage cannotRead { "SaveAsReadErrorMsg", "원본을 끝까지 읽지 못했습니다." };

// The machine's reader of addresses knows streams and lists of pieces, which are no file.
IAsyncReader* BytesOf(const std::shared_ptr<Filter>& reader)
{
    if (!reader || reader->ClassId() == CLSID_URLReader)
        return nullptr;
    const std::vector<OutputPin*> outputs = OutputsOf(*reader);
    // Null as well where the first output doesn't hand out bytes.
    return outputs.empty() ? nullptr : dynamic_cast<IAsyncReader*>(outputs.front());
}

// The reader lives in the graph. Where a parser would open the file by itself, a plain reader has the same bytes.
IAsyncReader* OpenReader(FilterGraph& graph, const QString& name, const TFilterContext& context)
{
    const bool isFile = FileExists(name);
    // Only a file's container is examined; an address goes on as Unknown.
    const TGraphItem item { name, isFile ? DetectContainerOfFile(name) : TContainerCode::Unknown };
    const auto builder = MakeGraphBuilder(graph, item, context);
    IAsyncReader* bytes = BytesOf(ChooseSource(graph, *builder, item, context.Options<TGraphOptions>(), {}).Reader);
    // The second attempt is for files only. An address without bytes stays null, and CopySource
    // refuses it.
    return bytes || !isFile ? bytes : BytesOf(SystemSource(graph, *builder, name).Reader);
}

// A title set's table goes along with its films, but never over another file.
void CopyTable(const QString& source, const QString& target)
{
    const QString copy = WithExtension(target, u".ifo");
    // A table that can't be read, or a file that is already there, is passed over quietly; only a
    // failed write throws.
    if (const auto table = ReadFile(source); table && !LookAt(copy) && !WriteFile(copy, *table))
        throw ECaptureFailure::OfFile(copy);
}

// Compares device and identity instead of names, so links and other spellings of one path are
// recognized. A target that doesn't exist yet is no match.
bool AreOneFile(const QString& first, const QString& second)
{
    const auto one = LookAt(first), other = LookAt(second);
    return one && other && one->Device == other->Device && one->Identity == other->Identity;
}

// Grows beside its target, and takes its place only when it is complete.
class TGrowingFile {
public:
    explicit TGrowingFile(const QString& target)
        : target(target)
        , name(CreateNewFile(file, FolderOfFile(target) + SafeFileName(NameInFolder(target)) + ".part"))
    {
    }
    ~TGrowingFile()
    {
        if (!isComplete)
            RemoveFile(name);
    }

    bool Write(QByteArrayView bytes) { return WriteAll(file, bytes); }
    // Tells a failure of the disk from one of the source: a failed write also ends a transfer,
    // which would otherwise look like a broken connection.
    void CheckWritten() const
    {
        if (file.error() != QFile::NoError)
            throw ECaptureFailure::OfFile(target, file.errorString());
    }
    void Complete()
    {
        // The data goes to the disk before the name changes, or a power failure could leave the
        // target's name on an incomplete file.
        if (fdatasync(file.handle()) != 0
            || std::rename(NativeName(name).constData(), NativeName(target).constData()) != 0)
            throw ECaptureFailure::OfFile(target);
        isComplete = true;
    }

private:
    const QString target;
    QFile file;
    // Must stay behind `file`, which its initializer opens: members are initialized in the order
    // of their declaration.
    const QString name;
    bool isComplete = false;
};

[[noreturn]] void Refuse(const QString& source)
{
    throw ECaptureFailure(AddressWithoutPassword(source) + '\n' + cannotSaveAsFileMsg.Text());
}

bool IsOnServer(const QString& name)
{
    return name.startsWith(u"http://", Qt::CaseInsensitive) || name.startsWith(u"https://", Qt::CaseInsensitive);
}

// In one go, which every server offers. Where the connection breaks, the rest is asked for.
bool CopyFromServer(const QString& source, const QString& target, std::stop_token stop, TCopyProgress& progress)
{
    const TUrlKind kind = ExamineAddress(source, {}, stop);
    // Comes before the server's answer is used, as a stopped examination need not have one.
    if (stop.stop_requested())
        return false;
    const TServerAnswer& server = *kind.Server;
    if (server.IsText || kind.UrlIcyResponse || kind.UrlIcyBitRate) // a list of pieces, or a station
        Refuse(source);
    if (server.Length > 0)
        progress.Total = server.Length;

    TGrowingFile file(target);
    TWebRequest request(source);
    // Otherwise the page that a server sends with an error such as 404 would be written as the
    // item's bytes.
    request.Set(CURLOPT_FAILONERROR, 1L);
    request.OnBytes = [&](QByteArrayView bytes) {
        progress.Done += bytes.size();
        return file.Write(bytes);
    };
    request.OnProgress = [&](int64_t, int64_t) { return !stop.stop_requested(); };
    CURLcode code = CURLE_OK;
    // Goes on as long as an attempt brought something. If the first breaks off after 700 bytes,
    // the second asks for what follows 700; if that brings nothing, `from` equals Done and the
    // loop ends with the error.
    for (int64_t from = -1; from < progress.Done && (from < 0 || code != CURLE_OK);) {
        from = progress.Done;
        request.Set(CURLOPT_RESUME_FROM_LARGE, curl_off_t(from));
        code = request.Perform();
        // Has to come before another attempt, which can't mend a full disk.
        file.CheckWritten();
        if (stop.stop_requested())
            return false;
    }
    if (code != CURLE_OK)
        throw ECaptureFailure::OfFile(target, cannotRead);
    file.Complete();
    return true;
}

} // namespace

bool CanCopySource(const TPlayer& player)
{
    const TNowPlaying& now = player.Now;
    if (now.FileName.isEmpty() || now.IsOpening || now.IsTelevision)
        return false;
    // Without its query, "list.m3u8?id=5" matches the mask too.
    const QString place = now.FileName.section(u'?', 0, 0);
    // On a server, an item without a duration counts as a station.
    return !IsOnServer(now.FileName) || (now.Duration > 0 && !MatchesMask(place, u"*.m3u8;*.mpd"));
}

bool CopySource(const QString& source, const QString& target, const TFilterContext& context, TCopyProgress& progress)
{
    if (AreOneFile(source, target))
        throw ECaptureFailure::OfFile(target, isItself);
    if (IsOnServer(source))
        return CopyFromServer(source, target, context.Stop, progress);
    LoadMediaLibraries(); // perhaps nothing has played yet
    FilterGraph graph;
    // Declared after the graph, so it is destroyed first, and its destructor waits for a callback
    // that is still running on another thread.
    const std::stop_callback interrupt(context.Stop, [&graph] { graph.Interrupt(); });
    IAsyncReader* reader = OpenReader(graph, source, context);
    // An interrupted opening may also end without a reader, and must not be reported as an item
    // that can't be saved.
    if (context.Stop.stop_requested())
        return false;
    if (!reader)
        Refuse(source);
    if (int64_t total = -1, available = 0; Succeeded(reader->Length(total, available)))
        progress.Total = total;

    TGrowingFile file(target);
    std::vector<std::byte> piece(1 << 20);
    // S_OK stands for a full piece, other successes for the last one. A file of 2.5 MiB takes two
    // full reads and one of half a MiB that reaches Total. Ending short of Total is an error;
    // where Total is -1, any short read counts as the end.
    for (Result result = S_OK; result == S_OK;) {
        size_t count = 0;
        result = reader->SyncRead(progress.Done, piece, count);
        if (context.Stop.stop_requested())
            return false;
        if (Failed(result) || (result != S_OK && progress.Done + int64_t(count) < progress.Total))
            throw ECaptureFailure::OfFile(target, cannotRead);
        file.Write({ piece.data(), qsizetype(count) });
        file.CheckWritten();
        progress.Done += int64_t(count);
    }
    file.Complete();
    // The reader is the graph's first filter. The table follows only once the film is complete.
    if (graph.Filters().front()->ClassId() == CLSID_VTSReader)
        CopyTable(source, target);
    return true;
}
