/*
 * Registers the numbered requests through which plug-ins ask about and steer the player. Each
 * handler turns an integer, a text or a record into calls on playback, playlist or skin, and gives
 * back a number, a text or an address. The handlers hold references to the player, and one to the
 * table itself, so both must outlive them. Some requests have two numbers that differ by 1000,
 * which share a handler or take their text in another encoding.
 */
#include "plugins/messages/PlayerRequests.h"

#include "core/AppPaths.h"
#include "core/texts/CopyText.h"
#include "core/texts/SharedTexts.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/OpeningOptions.h"
#include "engine/Playback.h"
#include "engine/visual/Visualization.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayList.h"
#include "plugins/PlugIns.h"
#include "plugins/input/HostCallbacks.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "skin/SkinHost.h"

#include <QWidget>

#include <cstdlib>
#include <cstring>
#include <ifaddrs.h>
#include <net/if.h>
#include <zlib.h>

// Copies a text into a block of its own, which whoever receives it has to free. Zeros within the
// text are kept, and the ten behind it also end a list: "avi", a zero and "mkv" are 7 bytes in a
// block of 17. Empty text, or no memory, gives 0.
intptr_t BlockOf(const QString& text)
{
    constexpr size_t zeros = 10;
    const QByteArray bytes = NativeName(text);
    auto* const block = bytes.isEmpty() ? nullptr : static_cast<char*>(std::calloc(size_t(bytes.size()) + zeros, 1));
    if (block)
        std::memcpy(block, bytes.constData(), size_t(bytes.size()));
    return reinterpret_cast<intptr_t>(block);
}

namespace {

constexpr int levelSteps = 255; // of volume and balance, as plug-ins count

bool IsInternetOnline()
{
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0)
        return false;
    // The list has to go back through freeifaddrs on each way out of the loop.
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owner(all, freeifaddrs);
    for (const ifaddrs* each = all; each; each = each->ifa_next) {
        // An interface may have no address at all, so the pointer is tested before its family is
        // read.
        const bool isInternet =
            each->ifa_addr && (each->ifa_addr->sa_family == AF_INET || each->ifa_addr->sa_family == AF_INET6);
        // The loopback runs without any network, so it proves nothing.
        if (isInternet && (each->ifa_flags & IFF_RUNNING) && !(each->ifa_flags & IFF_LOOPBACK))
            return true;
    }
    return false;
}

// The handlers capture through local references, which lead to the player's own objects, so they
// stay valid after this function returns.
void AddPlaying(TPlugInMessages& messages, TPlayer& player)
{
    TPlayback& playback = *player.Playback;
    const TNowPlaying& now = player.Now;
    // 1 is running, 3 paused and 0 neither; running is asked first.
    const auto state = [&](intptr_t) { return now.IsRunning ? 1 : now.IsPaused ? 3 : 0; };
    const auto start = [&](intptr_t) {
        player.Opening->EnterIdleState(true); // only for a moment
        playback.ExecutePlayControl(TPlayback::PlayPauseControl);
        return 0;
    };
    constexpr int version = 0x5004;
    messages.Add(0, [](intptr_t) { return version; });
    messages.Add(102, start);
    messages.Add(1102, start);
    messages.Add(104, state);
    messages.Add(400, state);
    messages.Add(105, [&](intptr_t what) -> intptr_t {
        // The units differ: halfway through an item of 90 seconds, 0 asks for 45000 milliseconds
        // and 1 for 90 seconds.
        return what == 0 ? playback.GetMediaPosition() / millisecond
            : what == 1  ? playback.GetMediaDuration() / second
                         : 0;
    });
    messages.Add(106, [&](intptr_t ms) {
        // A negative place becomes the beginning, and the upper bound keeps the product from
        // overflowing.
        playback.SeekTo(std::clamp<intptr_t>(ms, 0, INT32_MAX) * millisecond);
        return 0;
    });
    messages.Add(122, [&](intptr_t level) {
        // 0 to 255 becomes 0 to 100, rounded down: 128 gives 12800 / 255 = 50. Other levels are
        // ignored, not clamped.
        if (level >= 0 && level <= levelSteps)
            playback.SetVolume(int(level) * 100 / levelSteps);
        return 0;
    });
    messages.Add(123, [&](intptr_t balance) {
        // The middle is 128, which gives 50, while 127 gives only 49.
        if (balance >= 0 && balance <= levelSteps)
            playback.SetAudioBalance(int(balance) * 100 / levelSteps);
        return 0;
    });
    messages.Add(126, [&](intptr_t what) {
        const bool isHeard = player.Visuals && player.Visuals->IsRunning();
        // The sound's own figures are used only while the visualization runs; otherwise fixed ones
        // are answered.
        return what == 0 ? (isHeard ? now.Sound.SampleRate : 44)
            : what == 1  ? 128
            : what == 2  ? (isHeard ? now.Sound.Channels : 2)
                         : 0;
    });

    messages.Add(250, [&](intptr_t) { return playback.GetDirPlayMode() == TPlayback::PlayRandom; });
    messages.Add(251, [&](intptr_t) { return playback.GetAlbumPlayMode() == TPlayback::RepeatAlbum; });
    messages.Add(252, [&](intptr_t on) {
        // Only 1 switches it on; every other number switches it off.
        playback.SetDirPlayMode(on == 1 ? TPlayback::PlayRandom : TPlayback::PlayDown);
        return 0;
    });
    messages.Add(253, [&](intptr_t on) {
        playback.SetAlbumPlayMode(on == 1 ? TPlayback::RepeatAlbum : TPlayback::NextAlbum);
        return 0;
    });
}

// The same file may be added twice.
intptr_t AddPlayFile(TPlayer& player, const QString& name, const QString& title)
{
    if (name.isEmpty())
        return 0;
    TOption<bool>& unique = player.Options<TOpeningOptions>().CheckPlayListDuplicate;
    // The person's own setting is kept aside, switched off for this one entry and put back right
    // after it.
    const bool before = unique;
    unique.Use(false);
    // A title that is missing, or merely repeats the path, gives way to a name made for display.
    player.PlayList->AddEntry(
        { .FileName = name, .Title = title.isEmpty() || title == name ? DisplayNameOfPath(name) : title });
    unique.Use(before);
    return 0;
}

void AddPlayList(TPlugInMessages& messages, TPlayer& player)
{
    TPlayList& list = *player.PlayList;
    // Tested at full width, before the handlers cut the index to int, so that a huge number can't
    // turn into a valid row.
    const auto isEntry = [&list](intptr_t index) { return index >= 0 && index < list.Count(); };
    const auto clear = [&](intptr_t) {
        ResetToDefaultAlbum(player);
        list.Clear();
        return 0;
    };
    // The two requests differ only in their text: native bytes here, UTF-16 in 1100.
    messages.AddRecord<VTLPlayFile>(100, [&player](VTLPlayFile* file) {
        return AddPlayFile(player, NameFromNative(file->filename), NameFromNative(file->title));
    });
    messages.AddRecord<VTLPlayFileW>(1100, [&player](VTLPlayFileW* file) {
        return AddPlayFile(player, QString::fromUtf16(file->filename), QString::fromUtf16(file->title));
    });
    messages.Add(101, clear);
    messages.Add(1101, clear);
    messages.AddText(103, 0, [&player](const QString& folder) {
        OpenFolder(player, folder, true, TFolderUse::Replace);
        return 0;
    });
    messages.Add(120, [&list](intptr_t) {
        QString name = UserFolder() + "Winamp.m3u";
        // Asking for the focused row also writes the list out anew, so the file matches the row
        // that is answered.
        list.WritePlaylist(TListFormat::M3u, name, false);
        return list.Focused();
    });
    messages.Add(121, [&list, isEntry](intptr_t index) {
        if (isEntry(index)) {
            list.SelectRow(int(index));
            list.SetPlayPosition(int(index));
        }
        return 0;
    });
    messages.Add(124, [&list](intptr_t) { return list.Count(); });
    // With no current entry the answer is 0, the same as for the first row.
    messages.Add(125, [&list](intptr_t) { return std::max(list.GetCurrentIndex(), 0); });
    // An index outside the list is answered with an empty text.
    messages.AddReply(211,
        [&list, isEntry](intptr_t index) { return isEntry(index) ? list.GetEntryFileName(int(index)) : QString(); });
    messages.AddReply(
        212, [&list, isEntry](intptr_t index) { return isEntry(index) ? list.GetEntryTitle(int(index)) : QString(); });
    messages.AddText(245, 1245, [&list](const QString& name) {
        // Without a focused row there is nothing to rename, and the request does nothing.
        if (list.Focused() >= 0)
            list.SetEntryFileName(list.Focused(), name);
        return 0;
    });
    messages.Add(260, [&player](intptr_t which) {
        // The window may not exist yet or be gone already; the pointer is null then and the answer
        // 0.
        const QPointer<QWidget>& window = player.Skin->PlayListWindow;
        return which == 1 && window ? intptr_t(window->winId()) : 0;
    });
    messages.Add(261, [&player](intptr_t which) {
        const QPointer<QWidget>& window = player.Skin->PlayListWindow;
        return which == 1 && window && window->isVisible();
    });
}

// "avi\0mkv\0", or the rows of a dialog's filter: label and mask in turn, each with a zero behind it.
intptr_t ExtensionList(const TPlayer& player, intptr_t asFilter)
{
    const QString mask = player.Opening->FileTypes.GetMediaFileMask();
    // "*.avi;*.mkv" becomes "avi;mkv", and then each semicolon becomes a zero; BlockOf adds the
    // zeros at the end.
    if (!asFilter)
        return BlockOf(QString(mask).remove("*.").replace(u';', QChar()));
    const TInputPlugIns& input = *player.PlugIns->Input;
    QStringList parts { Texts::AllOpenFile, "*.*" };
    if (const QString masks = input.WinampInputMasks(); !masks.isEmpty()) // an empty row would end the list
        parts = QStringList { Texts::AbleOpenFile, masks, input.WinampInputFilter() } + parts;
    // Bars can part the rows because they all become zeros here, as do those within the plug-ins'
    // own filter text.
    return BlockOf(parts.join('|').replace(u'|', QChar()));
}

void AddPlaces(TPlugInMessages& messages, TPlayer& player)
{
    messages.AddRecord<char>(201, [&player](char* to) {
        // A skin that was shipped is preferred; if none is found, the path in the user's folder is
        // given without a check that it exists.
        const QString name = "Skins/" + player.Skin->SkinName().remove(u'*'), found = FindShipped(name);
        // The plug-in passes no size, so its buffer must have room for VTL_PATH_SIZE.
        CopyText(NativeName(found.isEmpty() ? UserFolder() + name : found), { to, VTL_PATH_SIZE });
        return 0;
    });
    // Each call makes a new block, and numbers other than 0 and 1 get none.
    messages.AddAddress(292,
        [&player](intptr_t asFilter) { return asFilter == 0 || asFilter == 1 ? ExtensionList(player, asFilter) : 0; });
    const auto fixed = [&messages](int request, const QByteArray& text) {
        // The handler holds the text by value, so the address stays good as long as the handler is
        // registered.
        messages.AddAddress(request, [text](intptr_t) { return reinterpret_cast<intptr_t>(text.constData()); });
    };
    fixed(334, NativeName(UserFolder() + "winamp.ini"));
    // Without its last character, the separator: "/home/me/player/" is given as "/home/me/player".
    fixed(335, NativeName(UserFolder().chopped(1)));

    messages.AddAddress(331, [](intptr_t what) {
        // Static, because the plug-in keeps using the table after the call has returned.
        static const VTLInflate functions { inflateReset, inflateInit_, inflate, inflateEnd, adler32 };
        return what == VTL_INFLATE_TABLE ? reinterpret_cast<intptr_t>(&functions)
                                         : reinterpret_cast<intptr_t>(&WinampUncompress);
    });
}

} // namespace

void AddPlayerRequests(TPlugInMessages& messages, TPlayer& player)
{
    AddPlaying(messages, player);
    AddPlayList(messages, player);
    AddPlaces(messages, player);

    messages.Add(242, [](intptr_t) { return IsInternetOnline(); });
    for (const int request : { 280, 2006 })
        messages.Add(request, [](intptr_t) { return 1; });
    messages.Add(606, [](intptr_t what) { return what == 1 ? 2 : 0; });
    // Shared by the next two handlers and kept alive by them: after 611 with 7, request 612
    // answers 7, and before that 0.
    const auto kept = std::make_shared<intptr_t>(0);
    messages.Add(611, [kept](intptr_t value) {
        *kept = value;
        return 0;
    });
    messages.Add(612, [kept](intptr_t) { return *kept; });
    messages.Add(900, [&player](intptr_t) { return player.Window->isVisible(); });
    constexpr int registerName = 65536;
    // The handler refers to the very table that holds it, so the table must stay where it is in
    // memory.
    messages.AddText(registerName, 0, [&messages](const QString& name) { return messages.RegisterName(name); });
}
