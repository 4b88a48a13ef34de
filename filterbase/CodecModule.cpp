#include "filterbase/CodecModule.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <dlfcn.h>

QString CodecModuleName(TCodecLibrary library)
{
    static constexpr const char* names[codecLibraryCount] = {
        "libmpeg2.so.0",
        "libxvidcore.so.4",
        "libtheora.so.0",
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
