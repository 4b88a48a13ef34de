#include "skin/window/ModePositions.h"

static QString Name(TModePositions::TKind kind, const char* value)
{
    return (kind == TModePositions::Sound ? "Audio" : "Video") + QString::fromLatin1(value);
}

std::optional<TModePosition> TModePositions::Read(TKind kind) const
{
    const auto number = [&](const char* value) { return key.ReadInteger(Name(kind, value)); };
    const auto exists = [&](const char* value) { return key.ValueExists(Name(kind, value)); };
    if (!exists("Width"))
        return {};
    TModePosition position;
    position.Place = { number("Left"), number("Top"), number("Width"), number("Height") };
    position.IsMaximised = number("ISZoom") != 0;
    position.IsFullScreen = number("ISFull") != 0;
    if (exists("PEWidth"))
        position.PlayList = { number("PELeft"), number("PETop"), number("PEWidth"), number("PEHeight") };
    if (exists("CBLeft"))
        position.ControlBox = { number("CBLeft"), number("CBTop") };
    return position;
}

void TModePositions::Write(TKind kind, const TModePosition& position) const
{
    const auto write = [&](const char* value, int number) { key.WriteInteger(Name(kind, value), number); };
    write("Left", position.Place.x());
    write("Top", position.Place.y());
    write("Width", position.Place.width());
    write("Height", position.Place.height());
    write("ISZoom", position.IsMaximised);
    write("ISFull", position.IsFullScreen);
    if (position.PlayList) {
        write("PELeft", position.PlayList->x());
        write("PETop", position.PlayList->y());
        write("PEWidth", position.PlayList->width());
        write("PEHeight", position.PlayList->height());
    }
    if (position.ControlBox) {
        write("CBLeft", position.ControlBox->x());
        write("CBTop", position.ControlBox->y());
    }
}

void TModePositions::WriteLayoutName(TKind kind, const QString& name) const
{
    key.WriteString(Name(kind, "SkinName"), name);
}

QString TModePositions::TakeLayoutName(TKind kind) const
{
    const QString name = key.ReadString(Name(kind, "SkinName"));
    if (!name.isEmpty())
        WriteLayoutName(kind, {});
    return name;
}
