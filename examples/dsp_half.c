/* Plays sound at half its strength. */
#include <vantorel/plugins.h>

static int32_t Halve(
    winampDSPModule* self, void* samples, int32_t frames, int32_t bitsPerSample, int32_t channels, int32_t sampleRate)
{
    (void)self, (void)sampleRate;
    if (bitsPerSample == 16) {
        int16_t* sample = samples;
        for (int32_t i = 0; i < frames * channels; i++)
            sample[i] /= 2;
    }
    return frames;
}

static winampDSPModule half = { .description = "Half", .ModifySamples = Halve };

static winampDSPModule* GetModule(int32_t index) { return index == 0 ? &half : NULL; }

static winampDSPHeader header = { .version = 1, .description = "Half the sound", .getModule = GetModule };

winampDSPHeader* winampDSPGetHeader2(void) { return &header; }
