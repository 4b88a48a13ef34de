#include "skin/window/ModePositions.h"

#include <QFile>

#include <unistd.h>

static QString Name(TModePositions::TKind kind, const char* value)
{
    return (kind == TModePositions::Sound ? "Audio" : "Video") + QString::fromLatin1(value);
}

std::optional<TModePosition> TModePositions::Read(TKind kind) const
{
    const TStoredPlace main(key, Name(kind, ""));
    if (!main.HasSize())
        return {};
    TModePosition position;
    position.Place = { main.Corner(), main.Size() };
    position.Home = TStoredPlace(key, Name(kind, "Home")).Corner(position.Place.topLeft());
    position.IsMaximised = key.ReadBool(Name(kind, "ISZoom"));
    position.IsFullScreen = key.ReadBool(Name(kind, "ISFull"));
    const auto side = [&](const char* name) {
        TChosenPlace place = TChosenPlace::Read(key, Name(kind, name), TStoredPlace::usual, { 1, 1 });
        if (!key.ValueExists(Name(kind, name) + "Corner")) // version 1.1 stored only where it was
            place.There = {};
        return place;
    };
    position.PlayList = side("PE");
    position.ControlBox = side("CB");
    return position;
}

void TModePositions::Write(TKind kind, const TModePosition& position) const
{
    const TStoredPlace main(key, Name(kind, ""));
    main.StoreCorner(position.Place.topLeft());
    main.StoreSize(position.Place.size());
    TStoredPlace(key, Name(kind, "Home")).StoreCorner(position.Home);
    key.WriteBool(Name(kind, "ISZoom"), position.IsMaximised);
    key.WriteBool(Name(kind, "ISFull"), position.IsFullScreen);
    position.PlayList.Write(key, Name(kind, "PE"), TStoredPlace::usual);
    position.ControlBox.Write(key, Name(kind, "CB"), TStoredPlace::usual);
}

static QString ProgramOf(int process) { return QFile::symLinkTarget(QString("/proc/%1/exe").arg(process)); }

void TModePositions::Take(TKind kind) const { key.WriteInteger(Name(kind, "Process"), getpid()); }

bool TModePositions::IsOurs(TKind kind) const { return key.ReadInteger(Name(kind, "Process")) == getpid(); }

bool TModePositions::IsTaken(TKind kind) const
{
    const int process = key.ReadInteger(Name(kind, "Process"));
    return process != getpid() && ProgramOf(process) == ProgramOf(getpid());
}

void TModePositions::WriteLayoutName(TKind kind, const QString& name)
{
    layoutNames[kind] = name;
    key.WriteString(Name(kind, "SkinName"), name);
}

QString TModePositions::TakeLayoutName(TKind kind)
{
    const QString name = layoutNames[kind].value_or(key.ReadString(Name(kind, "SkinName")));
    if (!name.isEmpty())
        WriteLayoutName(kind, {});
    return name;
}
