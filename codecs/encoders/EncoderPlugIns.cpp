/*
 * Finds the encoder plug-ins of a folder, lists the types that each can write, and runs one of
 * them over a stream of 16-bit samples. Samples pile up in `waiting` until the encoder takes them,
 * and what it gives goes through `encoded` to the caller's `write`. The order is Encode as often
 * as needed, EncodeRest once, then Finish when the file is closed. The destructor releases the
 * encoder, so Finish can still hand it over.
 */
#include "codecs/encoders/EncoderPlugIns.h"

#include "core/AppPaths.h"
#include "filterbase/PlugInModule.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

namespace {

constexpr size_t blockBytes = 4096; // encoders count on it
constexpr size_t mostEncoded = 0xA0000;
constexpr int mostTypes = 1000, mostRounds = 10'000; // of a module that never ends

uint32_t Plain(uint32_t type) { return type == FourCC("MP3z") ? FourCC("MP3l") : type; }

void AddTypes(const QString& fileName, TAudioEncoderArray& found)
{
    TEncoderData data;
    data.Library = LoadPlugIn(fileName);
    if (!data.Library)
        return;
    decltype(&GetAudioType) getType = nullptr;
    if (!data.Library.Bind(getType, "GetAudioType"))
        return NoteMissingExport(fileName, "GetAudioType");
    if (!data.Library.Bind(data.CreateAudio3, "CreateAudio3"))
        return NoteMissingExport(fileName, "CreateAudio3");
    // The results of these two are ignored: a null pointer says that the export is absent, and it
    // is tested before each use.
    data.Library.Bind(data.FinishAudio3, "FinishAudio3");
    data.Library.Bind(data.ConfigAudio3, "ConfigAudio3");

    const TPlugInTrial trial(fileName);
    const size_t before = found.size();
    for (int index = 0; index < mostTypes; index++) {
        char description[VTL_TITLE_SIZE] = {};
        // A failed call ends the search of this module, but types already found stay listed.
        if (!CallPlugIn(fileName, [&] { data.Type = getType(index, description); }))
            return;
        if (data.Type == 0)
            break;
        // The length is bounded, because a module may fill the whole array and leave no
        // terminating zero.
        data.Description = QString::fromUtf8(description, qsizetype(strnlen(description, sizeof description)));
        found.push_back(data);
    }
    if (found.size() == before)
        NoteNoModules(fileName);
}

} // namespace

TAudioEncoderArray LoadAudioEncoderPlugins(const QString& folder)
{
    TAudioEncoderArray found;
    for (const QString& fileName : FindPlugIns(folder, u"enc_"))
        AddTypes(fileName, found);
    return found;
}

const TEncoderData* FindAudioEncoder(const TAudioEncoderArray& encoders, uint32_t type)
{
    // Both sides go through Plain, so either name of the type finds an encoder listed under the
    // other.
    const auto found =
        std::ranges::find(encoders, Plain(type), [](const TEncoderData& data) { return Plain(data.Type); });
    // This points into the caller's array, and holds only until that array changes.
    return found == encoders.end() ? nullptr : &*found;
}

QString AudioEncoderFolder() { return ExpandAppRelativePath("Plugins"); }
QString AudioEncoderSettingsFile() { return UserFolder() + "winamp.ini"; }

QString TEncoderData::Extension() const
{
    if (Plain(Type) == FourCC("MP3l"))
        return ".mp3";
    // Trimming drops the padding of short codes: "AAC " becomes ".aac".
    const char letters[] = { char(Type), char(Type >> 8), char(Type >> 16), char(Type >> 24) };
    return '.' + QString::fromLatin1(letters, sizeof letters).trimmed().toLower();
}

VTLWindow TEncoderData::MakeSettings(VTLWindow parent) const
{
    if (!ConfigAudio3)
        return 0;
    KeepLoaded(Library);
    VTLWindow made = 0;
    CallPlugIn([&] {
        made = ConfigAudio3(parent, Library.Handle(), Type, NativeName(AudioEncoderSettingsFile()).constData());
    });
    return made;
}

// ---- encoding -------------------------------------------------------------------------------------

TPlugInEncoding::TPlugInEncoding(const TEncoderData& chosen, int channels, int sampleRate)
    : data(chosen)
    , encoded(mostEncoded)
{
    // A copy, since the encoder gets a pointer that it may write through, and `data` is const.
    uint32_t type = data.Type;
    CallPlugIn([&] {
        encoder = data.CreateAudio3(
            channels, sampleRate, 16, FourCC("PCM "), &type, NativeName(AudioEncoderSettingsFile()).constData());
    });
}

TPlugInEncoding::~TPlugInEncoding()
{
    if (encoder && encoder->table->Release)
        CallPlugIn([this] { encoder->table->Release(encoder); });
}

TPlugInEncoding::TStep TPlugInEncoding::EncodeBlock(std::span<const std::byte> samples, const TWrite& write)
{
    int32_t taken = 0, count = 0;
    const bool isDone = CallPlugIn([&] {
        count = encoder->table->Encode(encoder, position, samples.data(), int32_t(samples.size()), &taken,
            encoded.data(), int32_t(encoded.size()));
    });
    // These counts come from foreign code, so they are checked against both buffers before they
    // size a span or move a position.
    if (!isDone || count < 0 || size_t(count) > encoded.size() || taken < 0 || size_t(taken) > samples.size())
        return { true };
    position += count;
    const bool isWritten = count == 0 || write(std::span(encoded).first(size_t(count)));
    return { !isWritten, size_t(taken), count > 0 };
}

bool TPlugInEncoding::Encode(std::span<const std::byte> samples, const TWrite& write)
{
    waiting.insert(waiting.end(), samples.begin(), samples.end());
    size_t done = 0;
    // With 10000 bytes waiting and whole blocks taken, two steps use 8192 and 1808 stay for the
    // next call.
    while (waiting.size() - done >= blockBytes) {
        const TStep step = EncodeBlock(std::span(waiting).subspan(done, blockBytes), write);
        // A step may give bytes without taking samples, and is then repeated with the same block.
        // One that does neither would loop forever.
        if (step.HasFailed || (step.Used == 0 && !step.HasWritten))
            return false;
        done += step.Used;
    }
    waiting.erase(waiting.begin(), waiting.begin() + ptrdiff_t(done));
    return true;
}

// First what is left of the samples, then nothing, until nothing more comes. An encoder that takes only whole blocks
// gets the rest with silence behind it.
bool TPlugInEncoding::EncodeRest(const TWrite& write)
{
    size_t done = 0;
    for (int round = 0; round < mostRounds; round++) {
        const TStep step = EncodeBlock(std::span(waiting).subspan(done), write);
        if (step.HasFailed)
            return false;
        done += step.Used;
        if (step.Used > 0 || step.HasWritten)
            continue;
        if (done == waiting.size())
            return true;
        // No progress with a whole block on offer is a failure; padding has already been tried or
        // wasn't needed.
        if (waiting.size() - done >= blockBytes)
            return false;
        // The new bytes are zero, which is silence: 1808 left over grow to 4096.
        waiting.resize(done + blockBytes);
    }
    return false;
}

void TPlugInEncoding::Finish(const QString& fileName)
{
    if (data.FinishAudio3)
        CallPlugIn([&] { data.FinishAudio3(NativeName(fileName).constData(), encoder); });
}
