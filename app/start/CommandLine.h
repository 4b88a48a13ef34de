// What a start of the program asks for. A second start hands its own over to the first.
#pragma once

#include "platform/graph/Time.h"

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

struct TCommandLine {
    // A relative name starts at `folder`. Only the listed words are switches, in any case of letters, and none of them
    // is one where a file of that name exists. Words of the toolkit ("-style X") are passed over.
    static TCommandLine Parse(const QList<QByteArray>& arguments, const QString& folder);
    static QList<QByteArray> ForToolkit(const QList<QByteArray>& arguments); // its words that load nothing
    static QString UsageText();                                              // what the help says of it, for a terminal
    QList<QByteArray> Arguments() const;                                     // which mean the same in every folder

    bool OpensNothing() const;     // whatever else is asked for, such as full screen
    bool ReadsPipe() const;        // which only this process can read
    bool NamesOnlyMissing() const; // it looks at files
    bool operator==(const TCommandLine&) const = default;

    QStringList Names; // files, folders and addresses; "*" and "?" may be wild
    QStringList Skins; // to be installed; the last one is worn
    QString SubtitleFile;
    Time Start = 0;
    bool OnlyAdds = false; // to the playlist

    enum TSource { Files, Dvd, Disc, Device, DefaultDevice, AnalogDevice, HdtvDevice } Source = Files;
    enum TChannels { AsSet = 0, Left = 1, Right = 2, All = 4 };
    int Channels = AsSet; // several may be named
    enum TEnd { AsBefore, Exit, PowerOff } AtEnd = AsBefore;

    enum TQuestion { Nothing, Usage, Version } Asks = Nothing; // is answered on the terminal, without a window

    bool IsFullScreen = false;
    bool OnDesktop = false;
    QString SkinIni;            // the layout to start with
    bool DeletesUpdate = false; // the files of an update that is done
};

// On the terminal: the words that name no file, no switch and no value. It looks at files, so a worker calls it.
void TellIgnoredWords(const QList<QByteArray>& arguments, const QString& folder);
