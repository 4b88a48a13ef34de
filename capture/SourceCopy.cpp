#include "capture/SourceCopy.h"

#include "capture/CaptureFiles.h"
#include "core/texts/MessageTable.h"
#include "engine/MediaLibraries.h"
#include "engine/UrlHistory.h"
#include "engine/builder/BuildGraph.h"
#include "engine/builder/Sources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/filters/AddressReader.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QScopeGuard>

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
    return outputs.empty() ? nullptr : dynamic_cast<IAsyncReader*>(outputs.front());
}

// It lives in the graph. Where a parser would open the file by itself, the plain reader has the same bytes.
IAsyncReader* OpenReader(FilterGraph& graph, const QString& name, const TFilterContext& context)
{
    const bool isFile = FileExists(name);
    const TGraphItem item { name, isFile ? DetectContainerOfFile(name) : TContainerCode::Unknown };
    const auto builder = MakeGraphBuilder(graph, item, context);
    IAsyncReader* bytes = BytesOf(ChooseSource(graph, *builder, item, context.Options<TGraphOptions>(), {}).Reader);
    return bytes || !isFile ? bytes : BytesOf(SystemSource(graph, *builder, name).Reader);
}

// A title set's table goes along with its films, but never over another file.
void CopyTable(const QString& source, const QString& target)
{
    const QString copy = WithExtension(target, u".ifo");
    if (const auto table = ReadFile(source); table && !LookAt(copy) && !WriteFile(copy, *table))
        throw ECaptureFailure::OfFile(copy);
}

bool AreOneFile(const QString& first, const QString& second)
{
    const auto one = LookAt(first), other = LookAt(second);
    return one && other && one->Device == other->Device && one->Identity == other->Identity;
}

} // namespace

bool CopySource(const QString& source, const QString& target, const TFilterContext& context, TCopyProgress& progress)
{
    if (AreOneFile(source, target))
        throw ECaptureFailure::OfFile(target, isItself);
    LoadMediaLibraries(); // perhaps nothing has played yet
    FilterGraph graph;
    const std::stop_callback interrupt(context.Stop, [&graph] { graph.Interrupt(); });
    IAsyncReader* reader = OpenReader(graph, source, context);
    if (context.Stop.stop_requested())
        return false;
    if (!reader)
        throw ECaptureFailure(AddressWithoutPassword(source) + '\n' + cannotSaveAsFileMsg.Text());
    if (int64_t total = -1, available = 0; Succeeded(reader->Length(total, available)))
        progress.Total = total;

    QFile file;
    const QString temporary = CreateNewFile(file, FolderOfFile(target) + SafeFileName(NameInFolder(target)) + ".part");
    auto cleanUp = qScopeGuard([&] { RemoveFile(temporary); });
    std::vector<std::byte> piece(1 << 20);
    for (Result result = S_OK; result == S_OK;) {
        size_t count = 0;
        result = reader->SyncRead(progress.Done, piece, count);
        if (context.Stop.stop_requested())
            return false;
        if (Failed(result) || (result != S_OK && progress.Done + int64_t(count) < progress.Total))
            throw ECaptureFailure::OfFile(target, cannotRead);
        if (!WriteAll(file, { piece.data(), qsizetype(count) }))
            throw ECaptureFailure::OfFile(target, file.errorString());
        progress.Done += int64_t(count);
    }
    if (fdatasync(file.handle()) != 0
        || std::rename(NativeName(temporary).constData(), NativeName(target).constData()) != 0)
        throw ECaptureFailure::OfFile(target);
    cleanUp.dismiss();
    if (graph.Filters().front()->ClassId() == CLSID_VTSReader)
        CopyTable(source, target);
    return true;
}
