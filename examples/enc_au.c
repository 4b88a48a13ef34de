/* Writes sound as an AU file: a header, then the samples with their higher byte first.
 * https://pubs.opengroup.org/external/auformat.html */
#include <stdio.h>
#include <stdlib.h>
#include <vantorel/plugins.h>

enum { HEADER = 24, LINEAR_16 = 3 };

typedef struct {
    VTLEncoder face; /* the first, since the player hands back its address */
    uint32_t sampleRate, channels;
    int hasHeader;
} Encoder;

static void Put32(uint8_t* to, uint32_t value)
{
    for (int i = 0; i < 4; i++)
        to[i] = (uint8_t)(value >> (24 - 8 * i));
}

static int32_t Encode(VTLEncoder* self, int64_t position, const void* in, int32_t inBytes, int32_t* usedBytes,
    void* out, int32_t outBytes)
{
    Encoder* encoder = (Encoder*)self;
    uint8_t* to = out;
    (void)position;
    if (!encoder->hasHeader) {
        const uint32_t unknownSize = 0xFFFFFFFF;
        const uint32_t header[] = { 0x2E736E64, HEADER, unknownSize, LINEAR_16, encoder->sampleRate,
            encoder->channels };
        if (outBytes < HEADER)
            return -1;
        for (int i = 0; i < 6; i++, to += 4)
            Put32(to, header[i]);
        outBytes -= HEADER;
        encoder->hasHeader = 1;
    }
    const uint8_t* from = in;
    const int32_t taken = (inBytes < outBytes ? inBytes : outBytes) / 2 * 2;
    for (int32_t i = 0; i < taken; i += 2, to += 2) {
        to[0] = from[i + 1];
        to[1] = from[i];
    }
    *usedBytes = taken;
    return (int32_t)(to - (uint8_t*)out);
}

static void Release(VTLEncoder* self) { free(self); }

uint32_t GetAudioType(int32_t index, char description[VTL_TITLE_SIZE])
{
    if (index > 0)
        return 0;
    snprintf(description, VTL_TITLE_SIZE, "AU file");
    return 'A' | 'U' << 8 | ' ' << 16 | (uint32_t)' ' << 24;
}

VTLEncoder* CreateAudio3(int32_t channels, int32_t sampleRate, int32_t bitsPerSample, uint32_t sourceType,
    uint32_t* type, const char* settingsFile)
{
    static const VTLEncoderTable table = { Encode, Release };
    (void)sourceType, (void)type, (void)settingsFile;
    Encoder* encoder = bitsPerSample == 16 ? calloc(1, sizeof *encoder) : NULL;
    if (!encoder)
        return NULL;
    encoder->face.table = &table;
    encoder->channels = (uint32_t)channels;
    encoder->sampleRate = (uint32_t)sampleRate;
    return &encoder->face;
}

/* Now the size is known. */
void FinishAudio3(const char* file, VTLEncoder* encoder)
{
    FILE* written = fopen(file, "r+b");
    (void)encoder;
    if (!written)
        return;
    fseek(written, 0, SEEK_END);
    uint8_t size[4];
    Put32(size, (uint32_t)(ftell(written) - HEADER));
    fseek(written, 8, SEEK_SET);
    fwrite(size, 1, sizeof size, written);
    fclose(written);
}
