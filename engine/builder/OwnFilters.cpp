#include "engine/builder/OwnFilters.h"

#include "audio/output/CrossfadingDirectSoundRenderer.h"
#include "audio/switchers/StreamSwitcherFilter.h"
#include "audio/switchers/SwitcherInPlaceFilter.h"
#include "codecs/OwnDecoders.h"
#include "demux/Parsers.h"
#include "demux/matroska/MkvParser.h"
#include "demux/mp4/MovParser.h"
#include "demux/splitter/MultiSplitter.h"
#include "engine/builder/NullTextRenderer.h"
#include "filterbase/BuiltInFilters.h"
#include "sources/NullRenderers.h"
#include "sources/OwnSources.h"
#include "sources/engines/ImageSource.h"
#include "sources/readers/AsyncFileReader.h"
#include "subtitles/streams/CaptionRenderFilter.h"

void RegisterOwnFilters()
{
    for (const TParserKind& parser : AllParsers()) {
        RegisterBuiltInFilter(parser.ClassId, [](const TBuiltInRequest& request) {
            return std::make_shared<TMultiSplitter>(request.ClassId, request.Context);
        });
    }
    ReadMatroskaNamesWith(NamesOfMkv);
    ReadSongEndsWith(EndsOfMovSong);
    RegisterBuiltInFilter(CLSID_AsyncFileReader,
        [](const TBuiltInRequest& request) { return std::make_shared<TAsyncFileReader>(request.CacheSize); });
    RegisterBuiltInFilter<TCaptionRenderFilter>(CLSID_CaptionRenderFilter);
    RegisterBuiltInFilter<TStreamSwitcherFilter>(CLSID_StreamSwitcherFilter);
    RegisterBuiltInFilter<TSwitcherInPlaceFilter>(CLSID_SwitcherInPlaceFilter);
    RegisterBuiltInFilter<TCrossfadingDirectSoundRenderer>(CLSID_CrossfadingRenderer);
    RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer);
    RegisterBuiltInFilter<TNullVideoRenderer>(CLSID_NullVideoRenderer);
    RegisterBuiltInFilter<TNullUVideoRenderer>(CLSID_NullUVideoRenderer);
    RegisterBuiltInFilter<TNullAudioRenderer>(CLSID_NullAudioRenderer);
    RegisterBuiltInFilter<TNullUAudioRenderer>(CLSID_NullUAudioRenderer);
    RegisterBuiltInFilter<TImageSource>(CLSID_ImageSource);
    RegisterVideoDecoder();
    RegisterAudioDecoder();
    RegisterCaptionRenderer();
    RegisterNetworkSources();
    RegisterEngineSources();
    RegisterAviSources();
    RegisterArchiveReaders();
    RegisterDiscReaders();
}
