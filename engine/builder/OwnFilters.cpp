/*
 * Fills the table of built-in filters, which ties a class id to a function that makes the filter
 * on request. Most filters need nothing but their type; parsers and the file reader take values
 * from the request. The calls at the end leave the registering to other modules.
 */
#include "engine/builder/OwnFilters.h"

#include "audio/output/FadingSoundRenderer.h"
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
#include "subtitles/streams/SubtitleStreamSink.h"

void RegisterOwnFilters()
{
    for (const TParserKind& parser : AllParsers()) {
        // The function captures nothing and serves all parsers: the class id in the request tells
        // the splitter which of them it is to be.
        RegisterBuiltInFilter(parser.ClassId, [](const TBuiltInRequest& request) {
            return std::make_shared<TMultiSplitter>(request.ClassId, request.Context);
        });
    }
    // These two register no filter. Each hands over a function of a demuxer for other code to
    // call.
    ReadMatroskaNamesWith(NamesOfMkv);
    ReadSongEndsWith(EndsOfMovSong);
    // Written out because the constructor wants the cache size, which differs from one request to
    // the next.
    RegisterBuiltInFilter(CLSID_AsyncFileReader,
        [](const TBuiltInRequest& request) { return std::make_shared<TAsyncFileReader>(request.CacheSize); });
    RegisterBuiltInFilter<TSubtitleStreamSink>(CLSID_CaptionRenderFilter);
    RegisterBuiltInFilter<TStreamSwitcherFilter>(CLSID_StreamSwitcherFilter);
    RegisterBuiltInFilter<TSwitcherInPlaceFilter>(CLSID_SwitcherInPlaceFilter);
    RegisterBuiltInFilter<TFadingSoundRenderer>(CLSID_CrossfadingRenderer);
    RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer);
    RegisterBuiltInFilter<TNullVideoRenderer>(CLSID_NullVideoRenderer);
    RegisterBuiltInFilter<TNullDecodedVideoRenderer>(CLSID_NullDecodedVideoRenderer);
    RegisterBuiltInFilter<TNullAudioRenderer>(CLSID_NullAudioRenderer);
    RegisterBuiltInFilter<TNullDecodedAudioRenderer>(CLSID_NullDecodedAudioRenderer);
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
