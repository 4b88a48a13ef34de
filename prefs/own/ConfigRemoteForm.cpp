/*
 * Shows what the remote controls report about their connections, below the page's ordinary rows,
 * and offers to connect again when one is lost; the text is fetched anew at each Refresh.
 */
#include "prefs/own/ConfigRemoteForm.h"

#include "plugins/PlugIns.h"
#include "plugins/remote/RemoteControls.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

TConfigRemoteForm::TConfigRemoteForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , state(new QLabel(this))
{
    state->setObjectName("State");
    state->setProperty("IsData", true);
    state->setWordWrap(true);
    auto* line = new QHBoxLayout;
    line->addWidget(state, 1);
    again = &AddButton(*line, "AgainButton", "다시 연결", [&player] { player.PlugIns->Remotes->ConnectAgain(); });
    AddWide(*line);
}

void TConfigRemoteForm::Refresh()
{
    TBaseConfigForm::Refresh();
    const TRemoteControls& remotes = *player.PlugIns->Remotes;
    QStringList lines;
    for (const auto& [protocol, name] :
        { std::pair(TRemoteProtocol::WinLIRC, "LIRC"), std::pair(TRemoteProtocol::UICE, "uICE") }) {
        // A protocol with nothing to report gets no line, so the label is empty if both are
        // silent.
        if (const QString text = remotes.State(protocol); !text.isEmpty())
            lines += QString(name) + ": " + text;
    }
    state->setText(lines.join(u'\n'));
    // Asked at each Refresh, so the button goes once nothing is lost.
    again->setVisible(remotes.HasLost());
}
