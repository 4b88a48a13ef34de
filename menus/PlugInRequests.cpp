#include "menus/PlugInRequests.h"

#include "commands/Dispatcher.h"
#include "engine/Bookmarks.h"
#include "engine/Opening.h"
#include "forms/tools/FileDialog.h"
#include "forms/tools/URLInputForm.h"
#include "platform/text/FileName.h"
#include "playlist/PlayList.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlayerRequests.h"
#include "plugins/messages/PlugInMessages.h"

#include <QEventLoop>
#include <QPushButton>

namespace {

// The plug-in waits for the answer, the player meanwhile goes on.
template <class Dialog> intptr_t AnswerOf(Dialog& dialog, const std::shared_ptr<QString>& chosen)
{
    QEventLoop loop;
    QObject::connect(&dialog, &QObject::destroyed, &loop, &QEventLoop::quit);
    loop.exec();
    return BlockOf(*chosen);
}

intptr_t AskForAddress(TPlayer& player)
{
    const auto chosen = std::make_shared<QString>();
    auto* form = new TURLInputForm(player.Opening->Addresses.List(), player.Window);
    form->OnChosen = [chosen](const QString& address) { *chosen = address; };
    form->Button("BrowseButton").hide(); // an address was asked for
    form->Show();
    return AnswerOf(*form, chosen);
}

intptr_t AskForName(TPlayer& player, const TFileQuestion& question)
{
    const auto chosen = std::make_shared<QString>();
    return AnswerOf(
        AskForFiles(player.Window, question, [chosen](const QStringList& names) { *chosen = names.value(0); }), chosen);
}

// The name and the title of what it marks, each with a zero behind it.
void TellOfBookmark(TPlayer& player, const QString& file)
{
    constexpr int addBookmark = 129;
    const QByteArray text = NativeName(file) + '\0' + player.PlayList->GetTitleOfFile(file).toUtf8() + '\0';
    player.PlugIns->Messages->Send(VTL_USER, reinterpret_cast<intptr_t>(text.constData()), addBookmark);
}

} // namespace

void AddPlugInRequests(TPlayer& player)
{
    TPlugInMessages& messages = *player.PlugIns->Messages;
    messages.AddAddress(360, [&player](intptr_t) { return AskForAddress(player); });
    messages.AddAddress(362,
        [&player](intptr_t) { return AskForName(player, { .Filter = player.Opening->FileTypes.OpenDialogFilter() }); });
    messages.AddAddress(363, [&player](intptr_t) { return AskForName(player, { .Kind = TFileQuestion::Folder }); });

    player.Bookmarks->Added = [&player](const QString& file) { TellOfBookmark(player, file); };

    constexpr int mediaLibrary = 23123; // one of the plug-ins has it
    player.Commands->Add(u"WinampMediaLibCmd",
        { .Run = [&messages] { messages.Send(VTL_COMMAND, mediaLibrary, 0); },
            .IsAvailable = [&messages] { return messages.IsWatched(); } });
}
