/*
 * Loads each listed codec library by its module name and binds functions out of it, so the
 * libraries must be installed, then checks that names leading nowhere give an empty module instead
 * of an error.
 */
#include "filterbase/CodecModule.h"

#include <gtest/gtest.h>

TEST(CodecModule, BindsEveryLibrary)
{
    const std::pair<TCodecLibrary, const char*> functions[] = {
        { TCodecLibrary::Mpeg2, "mpeg2_init" },
        { TCodecLibrary::Xvid, "xvid_decore" },
        { TCodecLibrary::Theora, "theora_decode_init" },
        { TCodecLibrary::Vorbis, "vorbis_encode_init" },
        { TCodecLibrary::Vorbis, "vorbis_synthesis_init" },
        { TCodecLibrary::Vorbis, "ogg_sync_init" },
        { TCodecLibrary::Mad, "mad_frame_decode" },
        { TCodecLibrary::Faad, "NeAACDecInit2" },
        { TCodecLibrary::A52, "a52_syncinfo" },
        { TCodecLibrary::Dts, "dca_syncinfo" },
        { TCodecLibrary::Lame, "lame_encode_buffer" },
    };
    for (const auto& [library, name] : functions) {
        // Starts at null for each entry, so no pointer is carried over from the library before.
        void (*function)() = nullptr;
        EXPECT_TRUE(LoadLibraryFromAppFolder(CodecModuleName(library)).Bind(function, name)) << name;
    }
}

TEST(CodecModule, DoesWithoutOneThatIsMissing)
{
    // Begins as a real function, so the null expected after the first Bind shows that a failed
    // Bind clears the pointer.
    void (*function)() = [] {};
    for (const char* name : { "", "libnothing.so.1", "../libmad.so.0", "/nowhere/libmad.so.0" }) {
        const TCodecModule module = LoadLibraryFromAppFolder(name);
        EXPECT_FALSE(module) << name;
        EXPECT_FALSE(module.Bind(function, "mad_frame_decode"));
        EXPECT_EQ(function, nullptr);
    }
}
