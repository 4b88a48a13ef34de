#include "plugins/input/InputRequests.h"

#include "core/texts/CopyText.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "plugins/input/HostCallbacks.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/input/VideoOutput.h"
#include "plugins/messages/PlugInMessages.h"

#include <algorithm>

namespace {

QString TextAt(const void* text, bool isWide)
{
    if (!text)
        return {};
    return isWide ? QString::fromUtf16(static_cast<const char16_t*>(text))
                  : NameFromNative(QByteArray(static_cast<const char*>(text)));
}

void PutText(const QString& text, void* to, size_t room, bool isWide)
{
    if (!to || room == 0)
        return;
    if (isWide) {
        const auto* const from = reinterpret_cast<const char16_t*>(text.utf16());
        *std::copy_n(from, std::min(size_t(text.size()), room - 1), static_cast<char16_t*>(to)) = 0;
    } else {
        CopyText(NativeName(text), { static_cast<char*>(to), room });
    }
}

// "type" tells films from sound: a plug-in that doesn't know leaves it to the player.
template <class Request> void FillType(const Request& request, TPlayer& player)
{
    constexpr bool isWide = std::is_same_v<Request, extendedFileInfoStructW>;
    if (!request.ret || *request.ret || TextAt(request.metadata, isWide) != u"type")
        return;
    const QString extension = ExtensionOfFile(TextAt(request.filename, isWide)).mid(1);
    const auto films = SplitNames(player.Options<TFileTypeOptions>().Video.Extensions);
    if (films.contains(extension, Qt::CaseInsensitive))
        PutText("1", request.ret, request.retlen, isWide);
}

template <class Function> intptr_t AddressOf(Function* function) { return reinterpret_cast<intptr_t>(function); }

} // namespace

void AddInputRequests(TPlugInMessages& messages, TPlayer& player, TInputPlugIns& plugIns)
{
    using TMode = TInputPlugIns::TInfoMode;
    messages.AddAddress(240, [](intptr_t) { return AddressOf(WinampHttpRetrieveFile); });
    messages.Add(243, [&](intptr_t) {
        plugIns.SetTitle(plugIns.WinampGetFileInfo({}).Title);
        return 0;
    });
    messages.AddRecord<extendedFileInfoStruct>(290, [&](extendedFileInfoStruct* request) {
        plugIns.WinampExtendedFileInfo(request, TMode::GetInfo);
        FillType(*request, player);
        return 1;
    });
    messages.AddRecord<extendedFileInfoStructW>(3026, [&](extendedFileInfoStructW* request) {
        plugIns.WinampExtendedFileInfoW(request, TMode::GetInfo);
        FillType(*request, player);
        return 1;
    });
    messages.AddRecord<extendedFileInfoStruct>(
        294, [&](auto* request) { return plugIns.WinampExtendedFileInfo(request, TMode::SetInfo); });
    messages.AddRecord<extendedFileInfoStructW>(
        3028, [&](auto* request) { return plugIns.WinampExtendedFileInfoW(request, TMode::SetInfo); });
    messages.AddAddress(295, [&](intptr_t request) {
        return plugIns.WinampExtendedFileInfo(
            reinterpret_cast<const extendedFileInfoStruct*>(request), TMode::WriteInfo);
    });
    for (const int number : { 291, 1291 }) {
        messages.AddRecord<VTLFileInfo>(number, [&, isWide = number == 1291](VTLFileInfo* request) {
            const QString name = TextAt(request->filename, isWide);
            const auto info = plugIns.WinampGetFileInfo(name);
            request->length = info.LengthMs;
            PutText(info.Title.isEmpty() ? name : info.Title, request->title, VTL_TITLE_SIZE, isWide);
            return reinterpret_cast<intptr_t>(request);
        });
    }
    for (const int number : { 293, 1293 }) {
        messages.AddRecord<VTLInfoBox>(number, [&, isWide = number == 1293](VTLInfoBox* request) {
            plugIns.ShowWinampFileInfoBox(TextAt(request->filename, isWide), request->parent);
            return 0;
        });
    }
    messages.AddAddress(500, [](intptr_t) { return reinterpret_cast<intptr_t>(WinampVideoOutput()); });
    messages.AddAddress(800, [](intptr_t what) {
        return what == 0 ? AddressOf(WinampGetSAData) : what == 1 ? AddressOf(WinampSetSARequest) : 0;
    });
}
