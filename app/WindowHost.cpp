#include "app/WindowHost.h"

#include "app/FilmView.h"
#include "app/MessageForm.h"
#include "app/Player.h"
#include "app/PowerOff.h"
#include "engine/GraphReport.h"
#include "platform/text/FileName.h"
#include "skin/SkinHost.h"
#include "skin/SkinLayout.h"

#include <QApplication>

void TWindowHost::ShowTitle(const QString& name)
{
    const QString title = ReadableNames(name);
    player.Skin->SetTitleText(title.isEmpty() ? player.Skin->Layout().Info.Title : title);
    window.setWindowTitle(title.isEmpty() ? QApplication::applicationDisplayName() : title);
    if (Titled)
        Titled(window.windowTitle());
}

void TWindowHost::ShowMessage(const QString& text) { Film->ShowMessage(ReadableNames(text)); }

void TWindowHost::ShowProblem(const QString& text) { WideMessageDlg(ReadableNames(text), WarningMessage); }

void TWindowHost::ShowReport(const TGraphReport& why) { WideMessageDlg(ReadableNames(why.Text()), WarningMessage); }

void TWindowHost::ItemCloses() { player.Skin->SaveModePosition(); }

void TWindowHost::ItemOpened()
{
    player.Skin->UpdateLayout(false);
    Film->ShowFilm(player.Now);
    if (Opened)
        Opened();
}

void TWindowHost::PictureChanged() { Film->ShowFilm(player.Now); }

void TWindowHost::BecameIdle(bool restoreWindow)
{
    Film->HideFilm();
    if (restoreWindow)
        window.setWindowState(window.windowState() & ~(Qt::WindowFullScreen | Qt::WindowMaximized));
    player.Skin->UpdateLayout(true);
    ShowTitle({}); // the layout has put its own there
}

void TWindowHost::StatesChanged()
{
    player.Skin->UpdateStates();
    if (Plays)
        Plays();
}

void TWindowHost::SettingsReplaced()
{
    if (Replaced)
        Replaced();
}

void TWindowHost::ShowOpenDialog() { Opens(); }

void TWindowHost::InstallSkinFile(const QString& fileName) { player.Skin->InstallSkinFile(fileName); }

void TWindowHost::CloseProgram(bool powerOff)
{
    if (powerOff)
        ShutdownAfterPrompt(window, [this] { window.close(); });
    else
        window.close();
}
