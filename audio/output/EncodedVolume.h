// audio/output/EncodedVolume.h
// A decoder that encodes its sound for a receiver, behind which no device can change the volume any more.
#pragma once

class IEncodedVolume {
public:
    virtual ~IEncodedVolume() = default;
    virtual bool IsEncoding() const = 0;
    virtual void SetEncodedVolume(double share) = 0; // of the samples' height, from any thread
};
