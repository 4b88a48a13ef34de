// Encoders of sound that others have written. They take 16-bit samples, and give the bytes of a whole file.
#pragma once

#include "filterbase/CodecModule.h"

#include <vantorel/plugins.h>

#include <functional>
#include <span>
#include <vector>

// One type that a module can write. Copies share the module.
struct TEncoderData {
    TCodecModule Library;
    QString Description;
    uint32_t Type = 0; // a four-character code, the first character in the low byte
    decltype(&::CreateAudio3) CreateAudio3 = nullptr;
    decltype(&::FinishAudio3) FinishAudio3 = nullptr; // may be null, like the next
    decltype(&::ConfigAudio3) ConfigAudio3 = nullptr;

    QString Extension() const; // ".mp3" for "MP3l"
    bool HasSettings() const { return ConfigAudio3 != nullptr; }
    VTLWindow MakeSettings(VTLWindow parent) const; // inside that one, and not yet shown; 0: none
};
using TAudioEncoderArray = std::vector<TEncoderData>;

// The files "enc_*.so" of a folder. What can't be used stands in PlugInProblems().
TAudioEncoderArray LoadAudioEncoderPlugins(const QString& folder);

// Null: there is none. "MP3z" is another name for "MP3l".
const TEncoderData* FindAudioEncoder(const TAudioEncoderArray& encoders, uint32_t type);

QString AudioEncoderFolder();       // where the player looks for them
QString AudioEncoderSettingsFile(); // what they store their choices in

// One file on its way through an encoder. For one thread.
class TPlugInEncoding {
public:
    using TWrite = std::function<bool(std::span<const std::byte>)>; // false: it can't be written

    TPlugInEncoding(const TEncoderData& data, int channels, int sampleRate);
    ~TPlugInEncoding();
    TPlugInEncoding(const TPlugInEncoding&) = delete;
    TPlugInEncoding& operator=(const TPlugInEncoding&) = delete;
    explicit operator bool() const { return encoder != nullptr; } // false: it refuses such sound

    // False: the encoder has failed, or `write` has.
    bool Encode(std::span<const std::byte> samples, const TWrite& write);
    bool EncodeRest(const TWrite& write);

    // When the file is complete and closed, since an encoder may go back into it.
    void Finish(const QString& fileName);

private:
    struct TStep {
        bool HasFailed = false;
        size_t Used = 0; // bytes of the samples
        bool HasWritten = false;
    };
    TStep EncodeBlock(std::span<const std::byte> samples, const TWrite& write);

    const TEncoderData data;
    VTLEncoder* encoder = nullptr;
    std::vector<std::byte> waiting; // samples that it hasn't taken yet
    std::vector<std::byte> encoded;
    int64_t position = 0; // in the file
};
