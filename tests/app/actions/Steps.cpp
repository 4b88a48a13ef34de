#include "tests/app/actions/Steps.h"

#include "core/settings/IniFile.h"
#include "core/texts/MessageTable.h"

#include <QDialog>
#include <QLineEdit>

TPreparation ChoosesFile(std::function<QString()> name)
{
    return [name](TTrial& trial) {
        auto& edit = ControlOf<QLineEdit>(trial, "fileNameEdit");
        edit.setText(name());
        static_cast<QDialog*>(edit.window())->accept();
    };
}

TDemand Plays(const QString& ending)
{
    return Becomes([ending](TTrial& t) { return t.Player.Now.IsRunning && t.Player.Now.FileName.endsWith(ending); });
}

TDemand IsAt(double seconds)
{
    return Becomes([seconds](TTrial& t) { return std::abs(Position(t) - seconds) < 0.1; });
}

QString Beep(const QString& name) { return Media(name, "-f lavfi -i sine=r=8000:d=60"); }

QString Serve(TTrial& trial)
{
    auto* server = new QProcess(&trial.Window);
    server->start("python3", { "-u", "-m", "http.server", "0", "-b", "127.0.0.1", "-d", Folder() });
    EXPECT_TRUE(server->waitForReadyRead(30'000));
    const QString address = "http://127.0.0.1:" + QString(server->readLine()).section(' ', 5, 5) + '/';
    TIniFile file;
    for (const char* key : { "AutoUpdateHomeUrl", "VTLHelpUrl" })
        file.WriteString(u"InternalMessage", QString(key), address);
    file.WriteString(u"InternalMessage", u"AutoUpdateVerUrl2", address + "version.txt");
    LoadUrlOverrides(file);
    QObject::connect(&trial.Window, &QObject::destroyed, [server] {
        server->kill();
        server->waitForFinished();
        ForgetLanguageMessages();
    });
    return address;
}
