#include "sources/midi/MIDISource.h"

#include "platform/text/Files.h"
#include "sources/engines/ScoreStream.h"
#include "sources/midi/MIDIDecoder.h"

TMIDISource::TMIDISource()
    : TThreadedSource(CLSID_MIDISource)
{
}

Result TMIDISource::Load(const QString& name, const MediaType*)
{
    constexpr int64_t largest = 10 << 20;
    if (!fileName.isEmpty())
        return VFW_E_ALREADY_CONNECTED;
    auto score = ReadMIDIScore(ReadFile(name, largest).value_or(QByteArray()));
    if (!score)
        return E_FAIL;
    auto decoder = std::make_unique<TMIDIDecoder>(std::move(*score));
    if (!*decoder)
        return E_NO_INSTRUMENTS;
    AddPin(std::make_unique<TScoreStream<TMIDIDecoder>>(*this, std::move(decoder)));
    fileName = name;
    return S_OK;
}
