// The entries of libogg, libvorbis and libtheora that the parser uses. Making one throws EHandOver if any is missing.
#pragma once

#include "filterbase/CodecModule.h"

#if __has_include(<ogg/ogg.h>) && __has_include(<theora/theora.h>) && __has_include(<vorbis/codec.h>)
#define HAS_OGG // when the player was built
#include <ogg/ogg.h>
#include <theora/theora.h>
#include <vorbis/codec.h>

// The Vorbis module has to export libogg's entries as well, since both sets are bound from it.
class TOggLibrary {
    // Initialised before the constructor's body, which binds from it, and kept as a member because
    // the pointers are of use only while the library is loaded.
    const TCodecModule module = LoadLibraryFromAppFolder(CodecModuleName(TCodecLibrary::Vorbis));

public:
    TOggLibrary();

    // The type comes from the library's header, and decltype itself needs no linking; the pointers
    // have no value until the constructor has run.
    decltype(&ogg_sync_init) SyncInit;
    decltype(&ogg_sync_clear) SyncClear;
    decltype(&ogg_sync_reset) SyncReset;
    decltype(&ogg_sync_buffer) SyncBuffer;
    decltype(&ogg_sync_wrote) SyncWrote;
    decltype(&ogg_sync_pageseek) SyncPageSeek;

    decltype(&ogg_page_serialno) PageSerial;
    decltype(&ogg_page_granulepos) PageGranule;
    decltype(&ogg_page_continued) PageIsContinued;
    decltype(&ogg_page_bos) PageIsFirst;
    decltype(&ogg_page_eos) PageIsLast;

    decltype(&ogg_stream_init) StreamInit;
    decltype(&ogg_stream_clear) StreamClear;
    decltype(&ogg_stream_reset) StreamReset;
    decltype(&ogg_stream_pagein) StreamPageIn;
    decltype(&ogg_stream_packetout) StreamPacketOut;

    decltype(&vorbis_info_init) VorbisInfoInit;
    decltype(&vorbis_info_clear) VorbisInfoClear;
    decltype(&vorbis_comment_init) VorbisCommentInit;
    decltype(&vorbis_comment_clear) VorbisCommentClear;
    decltype(&vorbis_synthesis_headerin) VorbisHeaderIn;
    decltype(&vorbis_packet_blocksize) VorbisBlockSize;
};

// Apart from TOggLibrary, so that libtheora is asked for only where a stream holds Theora.
class TTheoraLibrary {
    const TCodecModule module = LoadLibraryFromAppFolder(CodecModuleName(TCodecLibrary::Theora));

public:
    TTheoraLibrary();

    // Enough to read the headers; no picture is decoded through these.
    decltype(&theora_info_init) InfoInit;
    decltype(&theora_info_clear) InfoClear;
    decltype(&theora_comment_init) CommentInit;
    decltype(&theora_comment_clear) CommentClear;
    decltype(&theora_decode_header) DecodeHeader;
};

#endif
