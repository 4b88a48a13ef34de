// A decoder that encodes its sound for a receiver, behind which no device can change the volume any more.
#pragma once

class IEncodedVolume {
public:
    virtual ~IEncodedVolume() = default;
    // Scales the samples' height, from any thread. It only counts while sound is encoded.
    virtual void SetEncodedVolume(double share) = 0;
};
