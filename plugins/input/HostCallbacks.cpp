#include "plugins/input/HostCallbacks.h"

#include "platform/text/FileName.h"
#include "plugins/input/UrlDownloadForm.h"

#include <zlib.h>

int WinampUncompress(void* to, uint32_t* bytes, const void* from, uint32_t fromBytes)
{
    if (!to || !bytes || !from)
        return 0;
    uLongf written = *bytes;
    if (uncompress(static_cast<Bytef*>(to), &written, static_cast<const Bytef*>(from), fromBytes) != Z_OK)
        return 0;
    *bytes = uint32_t(written);
    return 1;
}

int WinampHttpRetrieveFile(VTLWindow, const char* url, const char* file, const char* title)
{
    if (!url || !file)
        return 1;
    const bool isDone =
        TUrlDownloadForm::DownloadUrlToFile(QString::fromUtf8(url), QString::fromUtf8(title), NameFromNative(file));
    return isDone ? 0 : 1;
}

VTLSoundData& SharedSoundData()
{
    static VTLSoundData data;
    return data;
}

const VTLSoundData* WinampGetSAData() { return &SharedSoundData(); }

void WinampSetSARequest(int) { }
