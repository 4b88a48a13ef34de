/*
 * Answers the numbered requests by which plug-ins open windows, manage their pages of preferences
 * and ask how the skin looks. AddWindowRequests gives `messages` one handler for each number. The
 * handlers keep references to the windows, the player and the messages, so these must live as long
 * as the handlers can be called.
 */
#include "plugins/windows/WindowRequests.h"

#include "core/texts/SharedTexts.h"
#include "playlist/PlayListOptions.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/windows/EmbedWindows.h"
#include "plugins/windows/PlugInPagesForm.h"

#include <QFontMetrics>

#include <cstdlib>

namespace {

enum TRequest {
    AddPageRequest = 332,
    RemovePageRequest = 333,
    ShowPageRequest = 380,
    SkinRequest = 503,
    EmbedRequest = 505,
    WalkRequest = 532,
    IsEmbeddedRequest = 533,
};

VTLWindow WinampEmbedWindow(VTLEmbedWindow* window)
{
    const auto state = reinterpret_cast<intptr_t>(window);
    // Sends the plug-in's call on as an EmbedRequest with a state. The return address has to be
    // taken in this very function, which the plug-in calls directly; one step deeper it would lie
    // in the player's own code.
    return VTLWindow(TPlugInMessages::SendFrom(__builtin_return_address(0), VTL_USER, state, EmbedRequest));
}

intptr_t CopyOfColors(const QImage& picture)
{
    // Zeroed, so colours for which the picture has no square are 0. The array is handed to whoever
    // asked and not freed here.
    auto* colors = static_cast<uint32_t*>(std::calloc(VTL_SKIN_COLORS, sizeof(uint32_t)));
    const int square = picture.height();
    // Takes the middle of each square without its alpha: at a height of 10, colour 2 is read at
    // 25, 5, and a width of 35 gives three colours.
    for (int i = 0; colors && (i + 1) * square <= picture.width() && i < VTL_SKIN_COLORS; i++)
        colors[i] = picture.pixel(i * square + square / 2, square / 2) & 0xFFFFFF;
    return intptr_t(colors);
}

int HeightOfLetters(const TPlayer& player)
{
    const auto& options = player.Options<TPlayListOptions>();
    constexpr int free = 2; // above and below
    return QFontMetrics(QFont(options.PlayListFontName, std::max<int>(options.PlayListFontSize, 1))).height() - free;
}

} // namespace

void AddWindowRequests(TPlugInMessages& messages, TEmbedWindows& windows, const TPlayer& player)
{
    messages.AddRecord<VTLPage>(AddPageRequest, [&windows](VTLPage* page) {
        windows.Preferences().PostAddPage(page);
        return 0;
    });
    messages.AddRecord<VTLPage>(RemovePageRequest, [&windows](VTLPage* page) {
        windows.Preferences().PostRemovePage(page);
        return 0;
    });
    messages.AddRecord<VTLPage>(ShowPageRequest, [&windows](VTLPage* page) {
        windows.Preferences().PostShowPage(page);
        return 0;
    });

    // `font` lives in the handler because its bytes are handed out; they hold until the name is
    // asked for again.
    messages.AddAddress(SkinRequest, [&windows, &player, font = QByteArray()](intptr_t about) mutable -> intptr_t {
        enum { Colors, FontName, LetterHeight = 3 };
        switch (about) {
        case Colors:
            return CopyOfColors(windows.PlugInColors());
        case FontName:
            font = Texts::DefaultMessageFontName.Text().toUtf8();
            return intptr_t(font.constData());
        case LetterHeight:
            return HeightOfLetters(player);
        default:
            return 0;
        }
    });

    // One number, two answers: with a state it makes a window, with null it gives the function
    // that does so.
    messages.AddAddress(EmbedRequest, [&windows, &messages](intptr_t state) {
        return state ? intptr_t(windows.CreateEmbedWindow(*reinterpret_cast<VTLEmbedWindow*>(state), messages.Caller()))
                     : intptr_t(&WinampEmbedWindow);
    });
    messages.AddRecord<VTLEmbedWindowWalk>(WalkRequest, [&windows](VTLEmbedWindowWalk* walk) {
        // The list is made before the walk, so a window opened by `each` is not visited. An answer
        // of 1 ends the walk.
        for (VTLEmbedWindow* state : windows.States()) {
            if (walk->each && walk->each(state, walk) == 1)
                break;
        }
        return 0;
    });
    // Only addresses are compared; the record itself is not read.
    messages.AddRecord<VTLEmbedWindow>(IsEmbeddedRequest,
        [&windows](VTLEmbedWindow* state) { return std::ranges::count(windows.States(), state) > 0; });
}
