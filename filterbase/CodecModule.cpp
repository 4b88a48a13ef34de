#include "filterbase/CodecModule.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <dlfcn.h>

#if __has_include(<theora/theora.h>)
#include <theora/theora.h>
#endif

// Since libtheora 1.2, which has another file name. Its alpha version, which Debian 13 has, still has the old one.
#ifdef OGG_THEORA_HEADER
#define THEORA_FILE "libtheora.so.1"
#else
#define THEORA_FILE "libtheora.so.0"
#endif

QString CodecModuleName(TCodecLibrary library)
{
    static constexpr const char* names[codecLibraryCount] = {
        "libmpeg2.so.0",
        "libxvidcore.so.4",
        THEORA_FILE,
        "libvorbisenc.so.2", // brings the decoder and the Ogg functions along
        "libmad.so.0",
        "libfaad.so.2",
        "liba52-0.7.4.so",
        "libdca.so.0",
        "libmp3lame.so.0",
    };
    return QString::fromLatin1(names[size_t(library)]);
}

void* TCodecModule::Find(const char* name) const { return handle ? dlsym(handle.get(), name) : nullptr; }

TCodecModule LoadLibraryFromAppFolder(const QString& fileName)
{
    TCodecModule module;
    const bool isWhole = fileName.startsWith(u'/');
    const bool isBare = !fileName.isEmpty() && !fileName.contains(u'/');
    const QString own = isWhole ? fileName : FindShipped(fileName);
    void* library = own.isEmpty() ? nullptr : dlopen(NativeName(own).constData(), RTLD_NOW | RTLD_LOCAL);
    if (!library && isBare) // else the loader would look in the current folder
        library = dlopen(NativeName(fileName).constData(), RTLD_NOW | RTLD_LOCAL);
    if (library)
        module.handle = std::shared_ptr<void>(library, [](void* loaded) { dlclose(loaded); });
    return module;
}
