// A player that isn't there, and a skin in a folder of its own.
#pragma once

#include "core/settings/SettingsStore.h"
#include "platform/text/Files.h"
#include "skin/SkinHost.h"
#include "skin/layout/SkinLayout.h"
#include "skin/package/ColorTheme.h"

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <map>

class TMadePlayer : public ISkinPlayer {
public:
    TNowPlaying Item;
    std::map<int, TCommandState> States;
    std::map<int, int> Levels;
    std::vector<int> Commands;
    std::vector<Time> Seeks;

    void Open(const QString& fileName, bool hasPicture)
    {
        Item = {};
        Item.FileName = fileName;
        Item.Title = fileName;
        Item.IsFilm = Item.HasPicture = hasPicture;
        Item.Duration = 100 * second;
        Item.CanSeek = Item.IsRunning = true;
    }

    const TNowPlaying& Now() const override { return Item; }
    void RunCommand(int command, const TCommandSender&) override { Commands.push_back(command); }
    TCommandState QueryCommand(int command) const override
    {
        const auto found = States.find(command);
        return found == States.end() ? TCommandState() : found->second;
    }
    std::optional<int> Level(int kind) const override
    {
        const auto found = Levels.find(kind);
        return found == Levels.end() ? std::nullopt : std::optional(found->second);
    }
    void SetLevel(int kind, int value) override { Levels[kind] = value; }
    Time SeekTo(Time position, bool) override { return Seeks.emplace_back(position); }
    void ShowMessage(const QString&) override { }
    QString LabelText(int, bool) const override { return {}; }
};

// A window with a skin. Skins are looked up in `Folder`.
class SkinTest : public testing::Test {
protected:
    SkinTest()
    {
        SetFoldersForTests(Folder.path() + "/", Folder.path() + "/user/");
        MakeFolders(Folder.path() + "/user/Skins/");
        Settings.emplace(Folder.path() + "/settings.ini");
        Settings->OpenArea().WriteString("ColorThemeName", {});
        Host.emplace(Window, Player, *Settings);
        Host->Report = [this](const QString& text) { Reports.append(text); };
    }

    void WriteSkinFile(const QString& skin, const QString& name, const QByteArray& bytes)
    {
        const QString folder = Folder.path() + "/user/Skins/" + skin + "/";
        MakeFolders(folder);
        ASSERT_TRUE(WriteFile(folder + name, bytes));
    }

    template <class TControl> TControl* Find(const std::vector<TControl*>& controls, const char* name)
    {
        for (TControl* control : controls)
            if (control->objectName() == QLatin1String(name))
                return control;
        return nullptr;
    }

    static void Run(const QString& program, const QStringList& arguments, const QString& folder)
    {
        QProcess process;
        process.setWorkingDirectory(folder);
        process.start(program, arguments);
        ASSERT_TRUE(process.waitForFinished() && process.exitCode() == 0)
            << program.toStdString() << ": " << process.readAllStandardError().toStdString();
    }

    QTemporaryDir Folder;
    std::optional<TSettingsStore> Settings;
    TMadePlayer Player;
    QWidget Window;
    QStringList Reports;
    std::optional<TSkinHost> Host; // goes first
};
