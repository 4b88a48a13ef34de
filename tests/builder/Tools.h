#pragma once

#include "demux/Parsers.h"
#include "engine/builder/BuildGraph.h"
#include "engine/builder/OwnFilters.h"
#include "filterbase/BuiltInFilters.h"
#include "tests/filters/Tools.h"

// Settings that hold nothing but these.
struct Choices {
    explicit Choices(const std::map<QString, int>& numbers = {})
        : registry(folder.path() + "/settings.ini")
    {
        RegisterMachineFilters();
        RegisterOwnFilters();
        for (const auto& [name, number] : numbers)
            registry.OpenArea().WriteInteger(name, number);
    }
    QTemporaryDir folder;
    TSettingsStore registry;
};

// Until the next Choices are made.
inline void LeaveFilesToTheMachine()
{
    for (const TParserKind& parser : AllParsers())
        RegisterBuiltInFilter(parser.ClassId, {});
    for (const Guid& own : { CLSID_AsyncFileReader, CLSID_ISOFileReader, CLSID_AVIMediaSource, CLSID_FLCSource,
             CLSID_AC3DTSSource, CLSID_WavAC3DTSSource, CLSID_AVI2DTSTransform, CLSID_MP3Source, CLSID_OggSource,
             CLSID_FlacSource, CLSID_MODSource, CLSID_FFVideoCodec, CLSID_FFAudioCodec })
        RegisterBuiltInFilter(own, {});
}

inline QString Film(const QString& name, const QString& codecs = {})
{
    return Media(name, "-f lavfi -i testsrc=s=160x120:r=25:d=1 -f lavfi -i sine=d=1 " + codecs);
}
inline QString Song(const QString& name, const QString& codec = {})
{
    return Media(name, "-f lavfi -i sine=d=1 " + codec);
}

inline QStringList NamesIn(const FilterGraph& graph)
{
    QStringList names;
    for (const auto& filter : graph.Filters())
        names += filter->Name();
    return names;
}
