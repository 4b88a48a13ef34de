// The entries of libvorbis, and of the libogg that comes with it.
#pragma once

#include "filterbase/CodecModule.h"

#include <vorbis/vorbisenc.h>

// Each member bears the name of a library function and points to it, so calls look like plain C.
// The pointers are of use only if IsComplete says so, which the codec asks before its first call
// and again before it clears anything.
struct TVorbisLibrary : TCodecEntries {
    TVorbisLibrary()
        : TCodecEntries(TCodecLibrary::Vorbis)
    {
    }
// The type is taken from the library's own header, so no signature is repeated here. The member
// hides the function of the same name, hence the "::". A function that the codec is to call needs
// its line below.
#define ENTRY(name) decltype(&::name) name = Entry(#name)
    ENTRY(vorbis_info_init);
    ENTRY(vorbis_info_clear);
    ENTRY(vorbis_comment_init);
    ENTRY(vorbis_comment_clear);
    ENTRY(vorbis_block_init);
    ENTRY(vorbis_block_clear);
    ENTRY(vorbis_dsp_clear);

    ENTRY(vorbis_synthesis_headerin);
    ENTRY(vorbis_synthesis_init);
    ENTRY(vorbis_synthesis_restart);
    ENTRY(vorbis_synthesis);
    ENTRY(vorbis_synthesis_blockin);
    ENTRY(vorbis_synthesis_pcmout);
    ENTRY(vorbis_synthesis_read);

    ENTRY(ogg_sync_init);
    ENTRY(ogg_sync_clear);
    ENTRY(ogg_sync_reset);
    ENTRY(ogg_sync_buffer);
    ENTRY(ogg_sync_wrote);
    ENTRY(ogg_sync_pageout);
    ENTRY(ogg_page_serialno);
    ENTRY(ogg_stream_init);
    ENTRY(ogg_stream_clear);
    ENTRY(ogg_stream_reset);
    ENTRY(ogg_stream_reset_serialno);
    ENTRY(ogg_stream_pagein);
    ENTRY(ogg_stream_packetout);

    ENTRY(vorbis_info_blocksize);
    ENTRY(vorbis_encode_setup_vbr);
    ENTRY(vorbis_encode_setup_managed);
    ENTRY(vorbis_encode_ctl);
    ENTRY(vorbis_encode_setup_init);
    ENTRY(vorbis_comment_add_tag);
    ENTRY(vorbis_analysis_init);
    ENTRY(vorbis_analysis_headerout);
    ENTRY(vorbis_analysis_buffer);
    ENTRY(vorbis_analysis_wrote);
    ENTRY(vorbis_analysis_blockout);
    ENTRY(vorbis_analysis);
    ENTRY(vorbis_bitrate_addblock);
    ENTRY(vorbis_bitrate_flushpacket);
#undef ENTRY
};
