/* Plays ".tone" files, a format of its own. They begin with "TONE" and six numbers of 32 bits: samples in a second,
 * channels, bits of a sample, and the width, height and number of pictures, which come twenty-five in a second. The
 * title follows, 32 characters, then all samples; the pictures are made here, each a little brighter than the one
 * before. */
#include <vantorel/plugins.h>

#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <time.h>

enum { blockBytes = 4608, picturesASecond = 25, headerBytes = 60 };

static In_Module module;

/* Written by Play, before the thread begins. */
static FILE* file;
static uint32_t rate, channels, bits, width, height, pictures;
static long long sampleBytes;
static char title[33], playing[VTL_PATH_SIZE];
static pthread_t thread;

static pthread_mutex_t lock = PTHREAD_MUTEX_INITIALIZER;
static pthread_cond_t changed = PTHREAD_COND_INITIALIZER;
/* Guarded by lock. */
static int isPlaying, isPaused, ends;
static int seekTo = -1; /* ms */

static int LengthMs(void)
{
    const long long frames = sampleBytes / (channels * bits / 8);
    return isPlaying ? (int)(frames * 1000 / rate) : 0;
}

static int OpenTone(const char* name)
{
    uint32_t header[6];
    char mark[4];
    file = fopen(name, "rb");
    if (!file)
        return 0;
    if (fread(mark, 1, 4, file) != 4 || memcmp(mark, "TONE", 4) != 0 || fread(header, 4, 6, file) != 6
        || fread(title, 1, 32, file) != 32 || header[0] == 0 || header[1] == 0 || header[1] > 8 || header[2] % 8 != 0
        || header[2] == 0 || header[2] > 32 || header[3] > 4096 || header[4] > 4096) {
        fclose(file);
        return 0;
    }
    rate = header[0], channels = header[1], bits = header[2];
    width = header[3], height = header[4], pictures = header[5];
    fseek(file, 0, SEEK_END);
    sampleBytes = ftell(file) - headerBytes;
    return 1;
}

static void DrawPicture(IVideoOutput* screen, uint8_t* planes, uint32_t number)
{
    const size_t luma = (size_t)width * height;
    VTLPlane frame[3] = { { planes, width }, { planes + luma, width / 2 }, { planes + luma * 5 / 4, width / 2 } };
    memset(planes, (int)(16 + number % 220), luma);
    memset(planes + luma, 128, luma / 2);
    screen->table->draw(screen, frame);
}

static void* Decode(void* unused)
{
    const long long second = (long long)rate * channels * bits / 8;
    const long long frame = channels * bits / 8;
    long long at = 0;
    uint32_t drawn = 0;
    char block[blockBytes];
    IVideoOutput* screen = NULL;
    uint8_t* planes = NULL;
    (void)unused;

    if (module.outMod->Open((int)rate, (int)channels, (int)bits, -1, -1) < 0)
        return NULL;
    if (pictures > 0 && width > 0 && height > 0) {
        screen = (IVideoOutput*)VTLSendMessage(VTL_USER, 0, 500);
        planes = malloc((size_t)width * height * 3 / 2 + 16);
        if (screen && screen->table->open(screen, (int)width, (int)height, 0, 0, 0x32315659 /* "YV12" */) != 0)
            screen = NULL;
    }
    fseek(file, headerBytes, SEEK_SET);
    for (;;) {
        pthread_mutex_lock(&lock);
        if (seekTo >= 0) {
            at = (long long)seekTo * (second / frame) / 1000 * frame;
            if (at > sampleBytes)
                at = sampleBytes;
            drawn = (uint32_t)((long long)seekTo * picturesASecond / 1000);
            fseek(file, (long)(headerBytes + at), SEEK_SET);
            module.outMod->Flush(seekTo);
            seekTo = -1;
            pthread_cond_broadcast(&changed);
        }
        const int isOver = ends;
        pthread_mutex_unlock(&lock);
        if (isOver)
            break;

        /* Each picture at its time, by the sound that is heard. */
        const long long due = (long long)module.outMod->GetOutputTime() * picturesASecond / 1000;
        if (screen && drawn < pictures && drawn <= due)
            DrawPicture(screen, planes, drawn++);

        if (at < sampleBytes && module.outMod->CanWrite() >= blockBytes) {
            const size_t wanted =
                (size_t)(sampleBytes - at < blockBytes ? sampleBytes - at : blockBytes / frame * frame);
            const size_t read = fread(block, 1, wanted, file);
            if (read > 0)
                module.outMod->Write(block, (int)read);
            at += (long long)read;
            if (read < wanted)
                sampleBytes = at;
        } else {
            struct timespec until;
            clock_gettime(CLOCK_REALTIME, &until);
            until.tv_nsec += 10 * 1000 * 1000;
            until.tv_sec += until.tv_nsec / 1000000000;
            until.tv_nsec %= 1000000000;
            pthread_mutex_lock(&lock);
            if (seekTo < 0 && !ends)
                pthread_cond_timedwait(&changed, &lock, &until);
            pthread_mutex_unlock(&lock);
        }
    }
    free(planes);
    return NULL;
}

static int Play(const void* name)
{
    if (!OpenTone(name))
        return 1;
    snprintf(playing, sizeof playing, "%s", (const char*)name);
    isPaused = ends = 0;
    seekTo = -1;
    isPlaying = 1;
    if (pthread_create(&thread, NULL, Decode, NULL) == 0)
        return 0;
    isPlaying = 0;
    fclose(file);
    return 1;
}

static void Stop(void)
{
    if (!isPlaying)
        return;
    pthread_mutex_lock(&lock);
    ends = 1;
    pthread_cond_broadcast(&changed);
    pthread_mutex_unlock(&lock);
    pthread_join(thread, NULL);
    fclose(file);
    isPlaying = 0;
}

static void SetPaused(int pause)
{
    pthread_mutex_lock(&lock);
    isPaused = pause;
    pthread_mutex_unlock(&lock);
    module.outMod->Pause(pause);
}
static void Pause(void) { SetPaused(1); }
static void UnPause(void) { SetPaused(0); }

static int IsPaused(void)
{
    pthread_mutex_lock(&lock);
    const int is = isPaused;
    pthread_mutex_unlock(&lock);
    return is;
}

/* Returns when nothing of the old place is written any more. */
static void SetOutputTime(int ms)
{
    pthread_mutex_lock(&lock);
    seekTo = ms;
    pthread_cond_broadcast(&changed);
    while (seekTo >= 0 && isPlaying && !ends)
        pthread_cond_wait(&changed, &lock);
    pthread_mutex_unlock(&lock);
}

static void GetFileInfo(const void* name, void* to, int* lengthMs)
{
    if (!name || strcmp(name, playing) == 0) {
        snprintf(to, VTL_TITLE_SIZE, "%s", title);
        *lengthMs = LengthMs();
    }
}

static void Say(const char* text)
{
    IVideoOutput* screen = (IVideoOutput*)VTLSendMessage(VTL_USER, 0, 500);
    if (screen)
        screen->table->showStatusMsg(screen, text);
}
static void Config(VTLWindow parent)
{
    (void)parent;
    Say("Tones have no settings");
}
static void About(VTLWindow parent)
{
    (void)parent;
    Say("Tones, an example");
}
static void InfoBox(const void* name, VTLWindow parent)
{
    (void)parent;
    Say(strcmp(name, playing) == 0 ? title : "A tone");
}
static int IsOurFile(const void* name) { return strncmp(name, "tone://", 7) == 0; }
static void Nothing(void) { }
static void SetVolume(int volume) { (void)volume; }

static In_Module module = {
    .version = 0x100,
    .description = "Tones",
    .FileExtensions = "tone;tne\0Tones\0",
    .UsesOutputPlug = 1,
    .Config = Config,
    .About = About,
    .Init = Nothing,
    .Quit = Nothing,
    .GetFileInfo = GetFileInfo,
    .InfoBox = InfoBox,
    .IsOurFile = IsOurFile,
    .Play = Play,
    .Pause = Pause,
    .UnPause = UnPause,
    .IsPaused = IsPaused,
    .Stop = Stop,
    .GetLength = LengthMs,
    .SetOutputTime = SetOutputTime,
    .SetVolume = SetVolume,
};

In_Module* winampGetInModule2(void) { return &module; }

int winampGetExtendedFileInfo(const char* filename, const char* metadata, char* ret, size_t retlen)
{
    if (strcmp(metadata, "title") != 0 || strcmp(filename, playing) != 0)
        return 0;
    snprintf(ret, retlen, "%s", title);
    return 1;
}
