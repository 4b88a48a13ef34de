#include "core/texts/CopyText.h"
#include "engine/FileTypes.h"
#include "engine/OpeningOptions.h"
#include "engine/TagTitle.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "playlist/PlayList.h"
#include "plugins/messages/PlayerRequests.h"
#include "plugins/messages/PlugInMessages.h"

#include <algorithm>
#include <cstring>
#include <future>

namespace {

// Whoever asks waits for the answer, so a file system that hangs makes one without tags.
std::optional<TMediaTags> TagsOf(const TPlayer& player, const QString& file)
{
    if (file == player.Now.FileName)
        return player.Now.Tags;
    const auto answer = std::make_shared<std::promise<std::optional<TMediaTags>>>();
    std::future<std::optional<TMediaTags>> tags = answer->get_future();
    const bool isSong = player.Options<TFileTypeOptions>().IsMusicFileName(file);
    RunInBackground([=] { answer->set_value(ReadMediaTags(file, isSong)); });
    return tags.wait_for(std::chrono::seconds(1)) == std::future_status::ready ? tags.get() : std::nullopt;
}

QString Formatted(const TPlayer& player, const QString& file, const QString& format, const TTitleFields& first = {})
{
    return FormatTagTitle(player, file, TagsOf(player, file).value_or(TMediaTags()), format, first);
}

// As the playlist has it: "Song(3:5)".
QString ListedTitle(const TPlayList& list, const QString& file)
{
    const int seconds = list.GetLengthOfFile(file) / 1000;
    const QString title = list.GetTitleOfFile(file);
    return seconds > 0 ? QStringLiteral("%1(%2:%3)").arg(title).arg(seconds / 60).arg(seconds % 60) : title;
}

int FormatOpenTitle(const TPlayer& player, VTLTitleFormat& request)
{
    QString format = request.format ? NameFromNative(request.format) : player.Options<TOpeningOptions>().AdvTitleFormat;
    if (format.isEmpty())
        format = "[%artist% - ]$if2(%title%,$filepart(%filename%))";
    TTitleFields first;
    if (request.field)
        first = [&request](const QString& name) {
            const char* const value = request.field(NativeName(name), request.user);
            return value ? NameFromNative(value) : QString();
        };
    const QString& open = player.Now.FileName;
    const QString& file = open.isEmpty() ? player.PlayList->LastPlayedFile() : open;
    CopyText(NativeName(Formatted(player, file, format, first)), { request.text, VTL_TITLE_SIZE });
    request.length = int32_t(std::strlen(request.text));
    return 0;
}

int FormatFileTitle(const TPlayer& player, VTLFileTitleFormat& request)
{
    const QString file = QString::fromUtf16(request.filename);
    const QString title = request.format ? Formatted(player, file, QString::fromUtf16(request.format))
                                         : ListedTitle(*player.PlayList, file);
    const QStringView shown = QStringView(title).left(VTL_TITLE_SIZE - 1);
    *std::ranges::copy(shown.utf16(), shown.utf16() + shown.size(), request.text).out = 0;
    request.length = int32_t(shown.size());
    return 0;
}

} // namespace

void AddTitleRequests(TPlugInMessages& messages, TPlayer& player)
{
    messages.AddRecord<VTLTitleFormat>(
        297, [&player](VTLTitleFormat* request) { return request->text ? FormatOpenTitle(player, *request) : 0; });
    messages.AddRecord<VTLFileTitleFormat>(298, [&player](VTLFileTitleFormat* request) {
        return request->text && request->filename ? FormatFileTitle(player, *request) : 0;
    });
}
