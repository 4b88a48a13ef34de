// What a person has chosen about sources, splitters, decoders and renderers.
//
// The numbers of a choice belong to its rows in CodecCandidates.cpp and Sources.cpp. From a certain one on they count
// the entries of the person's own list of codecs.
#pragma once

#include "core/settings/Unlisted.h"

struct TGraphOptions : TOptionGroup {
    // The builder.
    TOption<bool> UseSmartConnect { *this, "UseSmartConnect", true };
    TOption<bool> UseAdvFilterGraph { *this, "UseAdvFilterGraph", true }; // filters that connect something ask it too
    enum TDebugMode { Quiet, ShowLinked, ShowLinking, Trace };            // a window for each filter, or a log
    TOption<int> FilterDebugMode { *this, "FilterDebugMode", Quiet };
    TOption<bool> AutoExternalAudio { *this, "AutoExternalAudio", false };
    TWithoutEffect<bool> GraphUseThread2 { *this, "GraphUseThread2",
        true }; // kept for stored settings: a worker builds every graph

    // Sources.
    TOption<bool> VisOnImagePlay { *this, "VisOnImagePlay", true };
    TOption<bool> UseShoutcast { *this, "UseShoutcast", true };
    TOption<bool> UseNSVSource { *this, "UseNSVSource", true };
    TOption<bool> UseCDReader { *this, "UseCDReader", true };
    TOption<bool> UseDTSAC3Source { *this, "UseDTSAC3Source", true };
    TOption<bool> UseFLCSource { *this, "UseFLCSource", true };
    TOption<bool> UseCDXAReader { *this, "UseCDXAReader", true };
    TOption<bool> UseVTSReader { *this, "UseVTSReader", true };
    TOption<bool> UseVTLAsyncFilter { *this, "UseVTLAsyncFilter", false };
    TOption<bool> UseCDImageReader { *this, "UseCDImageReader", true };
    TOption<bool> UseMODSource { *this, "UseMODSource", true };
    TOption<bool> UseOGGSource { *this, "UseOGGSource", true };
    TOption<bool> UseMonkeySource { *this, "UseMonkeySource", true };
    TOption<bool> UseFLACSource { *this, "UseFLACSource", true };
    TOption<bool> UseMPCSource { *this, "UseMPCSource", true };
    TOption<bool> UseALACSource { *this, "UseALACSource", true };
    TOption<bool> UseTTASource { *this, "UseTTASource", true };
    TOption<bool> UseWVSource { *this, "UseWVSource", true };
    TOption<bool> UseImageSource { *this, "UseImageSource", true };
    TOption<bool> UseArchiveSource { *this, "UseArchiveSource", true };
    TOption<int> ASFFileReaderMode { *this, "ASFFileReaderMode", 0 };
    TOption<int> ASFURLReaderMode { *this, "ASFURLReaderMode", 0 };
    TWithoutEffect<bool> RegisterWMF { *this, "RegisterWMF", true };

    // Kept for stored settings. They choose modules that only another platform has. What those read FFmpeg reads here,
    // but for DSM; splitters of the common containers are chosen below, and a person's own in his list of filters.
    TWithoutEffect<bool> UseRagdtSource { *this, "UseRagdtSource", true };
    TWithoutEffect<bool> UseRoqSource { *this, "UseRoqSource", true };
    TWithoutEffect<bool> UseNutSource { *this, "UseNutSource", true };
    TWithoutEffect<bool> UseDiracSource { *this, "UseDiracSource", false };
    TWithoutEffect<bool> UseDSMSource { *this, "UseDSMSource", true };
    TWithoutEffect<bool> QuorilMKV { *this, "Quoril_MKV", false };
    TWithoutEffect<bool> QuorilAVI { *this, "Quoril_AVI", false };
    TWithoutEffect<bool> QuorilMP4 { *this, "Quoril_MP4", false };
    TWithoutEffect<bool> QuorilOGG { *this, "Quoril_OGG", false };
    TWithoutEffect<bool> QuorilTS { *this, "Quoril_TS", false };
    TWithoutEffect<bool> QuorilPS { *this, "Quoril_PS", false };

    // The read-ahead cache of the player's own reader.
    TOption<int> UseCacheSize { *this, "UseCacheSize", 10 };
    TOption<bool> UseCacheCDFile { *this, "UseCacheCDFile", false };
    TOption<bool> UseCacheNetFile { *this, "UseCacheNetFile", false };
    TOption<bool> UseCacheNorFile { *this, "UseCacheNorFile", false };

    // Splitters.
    TOption<int> AVISplitter { *this, "sAVISplitter", 0 };
    TOption<int> AVISplitterFix { *this, "sAVISplitterFix", 2 }; // for a file whose index is missing or damaged
    TOption<int> MPEG2SeekFix { *this, "MPEG2SeekFix", 0 };
    TOption<int> ExtTPSplitter { *this, "ExtTPSplitter", 0 };
    TOption<int> MPEG1SeekFix { *this, "MPEG1SeekFix", 0 };
    TOption<int> MPEG4Splitter { *this, "MPEG4Splitter", 0 };
    TOption<int> ExtRMSplitter { *this, "ExtRMSplitter", 0 };
    TOption<int> ExtMKVSplitter { *this, "ExtMKVSplitter", 0 };
    TOption<int> ExtOGGSplitter { *this, "ExtOGGSplitter", 0 };
    TOption<int> ExtMP3Splitter { *this, "ExtMP3Splitter", 0 };
    TOption<int> ExtAACSplitter { *this, "ExtAACSplitter", 0 };
    TOption<int> ExtFLVSplitter { *this, "ExtFLVSplitter", 0 };

    // Decoders.
    enum TCodecMode { OthersFirst, OwnFirst };
    TOption<int> UseCodecMode { *this, "UseCodecMode", OwnFirst };
    TOption<int> ExtCodecMPEG1Video { *this, "ExtCodecMPEG1Video", 0 };
    TOption<int> ExtCodecMPEG2Video { *this, "ExtCodecMPEG2Video", 0 };
    TOption<int> ExtXvidVideo { *this, "ExtXvidVideo", 0 };
    TOption<int> ExtDivX3Video { *this, "ExtDivX3Video", 0 };
    TOption<int> ExtDivX4Video { *this, "ExtDivX4Video", 0 };
    TOption<int> ExtDivX5Video { *this, "ExtDivX5Video", 0 };
    TOption<int> ExtH264Video { *this, "ExtH264Video", 0 };
    TOption<int> ExtAVC1Video { *this, "ExtAVC1Video", 0 };
    TOption<int> ExtWVC1Video { *this, "ExtWVC1Video", 0 };
    TOption<int> ExtCodecMP3Audio { *this, "ExtCodecMP3Audio", 0 };
    TOption<int> ExtCodecMPEG1Audio { *this, "ExtCodecMPEG1Audio", 0 };
    TOption<int> ExtCodecMPEG2Audio { *this, "ExtCodecMPEG2Audio", 0 };
    TOption<int> ExtCodecAC3 { *this, "ExtCodecAC3", 0 };
    TOption<int> ExtCodecDTS { *this, "ExtCodecDTS", 0 };
    TOption<int> ExtCodecLPCM { *this, "ExtCodecLPCM", 0 };
    TOption<int> ExtAACSound { *this, "ExtAACSound", 0 };
    TOption<int> ExtVorbisSound { *this, "ExtVorbisSound", 0 };
    TOption<bool> UseAVI2DTSAC3 { *this, "UseAVI2DTSAC3", true };
    TOption<bool> AudioAC3ReEncode { *this, "AudioAC3ReEncode", false };

    // The same of a DVD.
    TOption<bool> UseVideoCodecDVD { *this, "UseVideoCodecDVD", false };
    TOption<bool> UseAudioCodecDVD { *this, "UseAudioCodecDVD", false };
    TOption<int> DVDVideoDecoder { *this, "DVDVideoDecoder", 0 };
    TOption<int> DVDAudioMP2Decoder { *this, "DVDAudioMP2Decoder", 0 };
    TOption<int> DVDAudioAC3Decoder { *this, "DVDAudioAC3Decoder", 0 };
    TOption<int> DVDAudioDTSDecoder { *this, "DVDAudioDTSDecoder", 0 };
    TOption<int> DVDAudioLPCMDecoder { *this, "DVDAudioLPCMDecoder", 0 };

    // The player's own decoders stay away from television.
    TOption<bool> WDMNotUseIntVCodec { *this, "WDMNotUseIntVCodec", true };
    TOption<bool> WDMNotUseIntACodec { *this, "WDMNotUseIntACodec", false };

    // The ends of the graph.
    TOption<bool> AudioUseSelfRender { *this, "AudioUseSelfRender", false };
    TOption<bool> AudioUseFileExist { *this, "AudioUseFileExist", false }; // but only for files
    TOption<bool> UseWaveOutSPDIF { *this, "UseWaveOutSPDIF", true };
    TOption<int> VideoRenderDevice { *this, "VideoRenderDevice", 3 };
    TOption<int> DVDVideoDevice { *this, "DVDVideoDevice", 0 };
    TOption<bool> RemoveCaptionFilter { *this, "RemoveCaptionFilter", true };
    TOption<int> AudioStreamSelector { *this, "AudioStreamSelector", 0 };
};
