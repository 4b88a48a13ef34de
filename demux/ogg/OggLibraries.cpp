/*
 * Binds the functions of libogg, libvorbis and libtheora by name at run time, so that the parser
 * calls them through pointers. Each constructor goes through its names in turn and stops with
 * EHandOver at the first that is missing; an object that exists therefore has all its pointers
 * set. Nothing is compiled without HAS_OGG.
 */
#include "demux/ogg/OggLibraries.h"

#include "demux/DemuxContext.h"

#ifdef HAS_OGG

namespace {

template <class Function> void Need(const TCodecModule& module, Function*& entry, const char* name)
{
    if (!module.Bind(entry, name))
        throw EHandOver(QString("no library has %1").arg(name));
}

} // namespace

TOggLibrary::TOggLibrary()
{
    // The compiler can't compare the text with the pointer, so each name must be that of the
    // function whose type the member has; otherwise a call would pass wrong arguments.
    Need(module, SyncInit, "ogg_sync_init");
    Need(module, SyncClear, "ogg_sync_clear");
    Need(module, SyncReset, "ogg_sync_reset");
    Need(module, SyncBuffer, "ogg_sync_buffer");
    Need(module, SyncWrote, "ogg_sync_wrote");
    Need(module, SyncPageSeek, "ogg_sync_pageseek");
    Need(module, PageSerial, "ogg_page_serialno");
    Need(module, PageGranule, "ogg_page_granulepos");
    Need(module, PageIsContinued, "ogg_page_continued");
    Need(module, PageIsFirst, "ogg_page_bos");
    Need(module, PageIsLast, "ogg_page_eos");
    Need(module, StreamInit, "ogg_stream_init");
    Need(module, StreamClear, "ogg_stream_clear");
    Need(module, StreamReset, "ogg_stream_reset");
    Need(module, StreamPageIn, "ogg_stream_pagein");
    Need(module, StreamPacketOut, "ogg_stream_packetout");
    Need(module, VorbisInfoInit, "vorbis_info_init");
    Need(module, VorbisInfoClear, "vorbis_info_clear");
    Need(module, VorbisCommentInit, "vorbis_comment_init");
    Need(module, VorbisCommentClear, "vorbis_comment_clear");
    Need(module, VorbisHeaderIn, "vorbis_synthesis_headerin");
    Need(module, VorbisBlockSize, "vorbis_packet_blocksize");
}

TTheoraLibrary::TTheoraLibrary()
{
    Need(module, InfoInit, "theora_info_init");
    Need(module, InfoClear, "theora_info_clear");
    Need(module, CommentInit, "theora_comment_init");
    Need(module, CommentClear, "theora_comment_clear");
    Need(module, DecodeHeader, "theora_decode_header");
}

#endif
