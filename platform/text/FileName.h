// What the name of a file is: a native absolute path in which every byte survives. A byte that isn't
// valid UTF-8 stands as U+DC80 to U+DCFF. Names from elsewhere are translated where they come in.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

QByteArray NativeName(QStringView name); // for system calls and for libavformat
QString NameFromNative(QByteArrayView native);

// A name for people to read, or a text in which names have lines of their own: a line whose bytes aren't UTF-8 is read
// in the process's code page.
QString ReadableNames(const QString& text);

// A name as another system wrote it ("C:\Films\a.avi", "..\a.avi") or as a person typed it; a relative one
// starts at `folder`, which may be an address. "file://" addresses are translated too, others stay as they are.
// A backslash may belong to a name here: where such a file exists in `folder`, it is meant.
QString NameFromElsewhere(const QString& name, const QString& folder);
bool StartsWithDrive(QStringView name); // "C:\Films\a.avi"

QString AddressOfFile(QStringView name); // "file:///home/me/a%20b.mkv", in which every byte can be said
QString WithoutCodes(QString name);      // "%20" and the like become the bytes that they mean; any other "%" is one
bool IsWebAddress(QStringView name);     // "http://" and any other scheme but "file"

QString FolderOfFile(QStringView name);    // with its "/" at the end
QString NameInFolder(QStringView name);    // "a.b.mkv"
QString ExtensionOfFile(QStringView name); // ".mkv", as written; empty without one
QString WithExtension(QStringView name, QStringView extension);

// "*" and "?" are wild, "*.*" is every name, case is ignored. A mask is a list of patterns: "*.avi;*.mkv".
bool MatchesPattern(QStringView text, QStringView pattern);
bool MatchesMask(QStringView fileName, QStringView mask);

// One text for all spellings of a name that people take for the same: other case, other composed accents.
QString FoldedName(QStringView name);

// What a search compares: FoldedName, and one letter for those that are typed for each other, as e for é, or the
// Turkish ı and i.
QString SearchKey(QStringView text);
