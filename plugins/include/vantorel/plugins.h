/* vantorel/plugins.h
 * What a plug-in and the player say to each other. A plug-in is a shared library, compiled with this header alone:
 *
 *     cc -shared -fPIC -fvisibility=hidden -I/usr/include -o dsp_half.so half.c
 *
 * The beginning of its file's name says of which kind it is, and an exported function hands out its records. What the
 * player is to fill in is marked "set by the player". Entries may be null unless it says otherwise.
 *
 * Unless it says otherwise, the player calls a plug-in on the interface's thread, and stands still until that returns.
 * What takes longer wants a thread of the plug-in's own, which has ended when the call to quit returns.
 *
 * Text is UTF-8 in `char`, and UTF-16 in `char16_t`. A window is an X11 window. A block that changes hands comes from
 * malloc, and who gets it frees it. Unless it says otherwise, the records and texts that a plug-in hands out stay where
 * they are while it is loaded, and what a function is called with is good until it returns. docs/plug-ins.md tells how
 * to begin. */
#ifndef VANTOREL_PLUGINS_H
#define VANTOREL_PLUGINS_H

#include <stddef.h>
#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#ifdef __cplusplus
extern "C" {
#endif

#define VTL_EXPORT __attribute__((visibility("default")))

typedef unsigned long VTLWindow; /* 0: none */

enum {
    VTL_TITLE_SIZE = 1024, /* characters in a buffer for a title, with the zero at its end */
    VTL_PATH_SIZE = 4096   /* the same for a file's name */
};

/* ---- The player ------------------------------------------------------------------------------------------------
 * The program itself exports these; a plug-in links against nothing. All may be called on any thread, also in an
 * entry that the player is calling.
 *
 * A request is message VTL_USER; `request` is its number and `argument` what it is about: a number, a text, or a
 * record of those below. docs/plug-ins.md lists the numbers. Texts that a request fills have room for VTL_TITLE_SIZE
 * characters, names of files for VTL_PATH_SIZE. A text that is an answer stays until the next request that is answered
 * by one. VTL_COMMAND presses a button: `argument` is its number. */

enum {
    VTL_SETTEXT = 12,  /* `request` is the title of an item that has opened */
    VTL_COPYDATA = 74, /* `request` is the address of a VTLCopyData */
    VTL_COMMAND = 273,
    VTL_USER = 1024,
    VTL_ENDED = VTL_USER + 2,             /* what plays is over. An input plug-in posts it after its last samples */
    VTL_PLAYER_COMMAND = VTL_USER + 1218, /* `argument` is a command or a query, `request` what it is about */
    VTL_OPEN = VTL_USER + 1300,    /* opens the file `argument`, in UTF-16; or with 0 there `request`, in UTF-8 */
    VTL_CAPTION = VTL_USER + 5200, /* `argument` is a closed caption, `request` when it begins: in ms, or VTL_NOW */
    VTL_NOW = -10000000
};

/* Code 100 adds a file to the playlist, by its name (1100: in UTF-16). 11000 has two int32_t: the argument of a request
 * and its number; 22000 those of VTL_PLAYER_COMMAND. Any other code is a request about the bytes themselves. */
typedef struct VTLCopyData {
    uintptr_t code;
    uint32_t size;
    const void* data;
} VTLCopyData;

/* Waits for the answer. On a thread of the plug-in's own it gives up after two seconds, with 0, when the player doesn't
 * come to it: it may just be waiting for that thread. */
VTL_EXPORT intptr_t VTLSendMessage(uint32_t message, uintptr_t argument, intptr_t request);
/* Doesn't wait, so what it points to has to last. */
VTL_EXPORT void VTLPostMessage(uint32_t message, uintptr_t argument, intptr_t request);

/* Sees every message before the player does. Not 0: it has taken the message, and `answer` is the answer. Called on
 * the interface's thread. Who watches, or has added a row, takes that back when it quits; for a gen_*.so the player
 * does. */
typedef int (*VTLWatcher)(void* user, uint32_t message, uintptr_t argument, intptr_t request, intptr_t* answer);
VTL_EXPORT void VTLWatchMessages(VTLWatcher watcher, void* user);
VTL_EXPORT void VTLUnwatchMessages(VTLWatcher watcher, void* user);

/* A row of the plug-ins' menu; the text "-" is a line. The answer is its number, for VTLRemoveMenuRow. */
VTL_EXPORT int32_t VTLAddMenuRow(const char* text, void (*clicked)(void* user), void* user);
VTL_EXPORT void VTLRemoveMenuRow(int32_t row);

/* Request 100 adds an entry to the playlist; 1100 with texts in UTF-16. */
typedef struct VTLPlayFile {
    const char* filename;
    const char* title; /* may be null */
} VTLPlayFile;

typedef struct VTLPlayFileW {
    const char16_t* filename;
    const char16_t* title;
} VTLPlayFileW;

/* Request 297: what the open item is called, in a format as a person writes it: "[%artist% - ]%title%". */
typedef struct VTLTitleFormat {
    const char* format; /* null: the person's own */
    void* user;
    char* text; /* filled by the player, like the next */
    int32_t length;
    const char* (*field)(const char* name, void* user); /* is asked for each field first. Null: it has none */
} VTLTitleFormat;

/* Request 298: the same for any file. Without a format it is the playlist's title. */
typedef struct VTLFileTitleFormat {
    const char16_t* filename;
    void* unused;
    const char16_t* format;
    void* unused2;
    char16_t* text; /* filled by the player, like the next */
    int32_t length;
} VTLFileTitleFormat;

struct z_stream_s;

/* Request 331 answers with these functions of zlib for VTL_INFLATE_TABLE, and else with a VTLUncompress. `stream` is a
 * z_stream. */
enum { VTL_INFLATE_TABLE = 0x10100000 };
typedef struct VTLInflate {
    int (*inflateReset)(struct z_stream_s* stream);
    int (*inflateInit_)(struct z_stream_s* stream, const char* version, int streamSize);
    int (*inflate)(struct z_stream_s* stream, int flush);
    int (*inflateEnd)(struct z_stream_s* stream);
    unsigned long (*adler32)(unsigned long adler, const unsigned char* bytes, unsigned int count);
} VTLInflate;

/* Query 0x220005 of VTL_PLAYER_COMMAND answers an object of vantorel/filters.h, which lasts as long as the item: 0 its
 * IDvdInfo, 1 IDvdControl, 2 FilterGraph, 3 the graph of music's picture, 5 IAMStreamSelect; and 4 the picture's
 * window. Query 0x220100: what these pins give out is shown. */
enum { VTL_MOST_PINS = 100 };
typedef struct VTLGraphPins {
    void* graph;               /* the address of a std::shared_ptr<FilterGraph> */
    void* pins[VTL_MOST_PINS]; /* OutputPin*; may be null */
    int32_t asTheyAre;         /* not 0: the player does nothing to the pictures */
} VTLGraphPins;

/* ---- Sound: dsp_*.so exports winampDSPGetHeader2 ----------------------------------------------------------------- */

typedef struct winampDSPModule {
    const char* description;
    VTLWindow hwndParent; /* set by the player, like the next */
    void* hDllInstance;
    void (*Config)(struct winampDSPModule* self);
    int (*Init)(struct winampDSPModule* self); /* it is switched on */
    /* Changes `frames` frames in place, at most 1024, and answers how many there are now: at most four times as many.
     * On a thread of the sound; meanwhile only Config may come. */
    int32_t (*ModifySamples)(struct winampDSPModule* self, void* samples, int32_t frames, int32_t bitsPerSample,
        int32_t channels, int32_t sampleRate);
    void (*Quit)(struct winampDSPModule* self); /* it is switched off */
    void* userData;                             /* the plug-in's own */
} winampDSPModule;

typedef struct winampDSPHeader {
    int32_t version; /* 1 */
    const char* description;
    winampDSPModule* (*getModule)(int32_t index); /* null: there are no more */
} winampDSPHeader;

VTL_EXPORT winampDSPHeader* winampDSPGetHeader2(void);

/* ---- Picture: dsp_*.so exports vtlDSPGetHeader2 ------------------------------------------------------------------ */

/* A picture of 4:2:0. A row of Y is Width bytes long, one of U and V (Width + 1) / 2. The masks are null, or say how
 * much a pixel covers, 255 all. */
typedef struct VTLPlanarImage {
    uint8_t *Y, *U, *V;
    int32_t Width, Height;
    uint8_t *LumaMask, *ChromaMask;
} VTLPlanarImage;

typedef struct VTLRect {
    int32_t left, top, right, bottom;
} VTLRect;

typedef struct VTLGuid {
    uint32_t a;
    uint16_t b, c;
    uint8_t d[8];
} VTLGuid;

/* The player's hands for pictures: host->table->CreateImage(host, 320, 240, &image). The answers are 0, or 1 when it
 * couldn't be done. A frame has no padding between its rows; with a height below 0 its last row comes first. */
typedef struct IVTLPluginHost {
    const struct IVTLPluginHostTable* table;
} IVTLPluginHost;

typedef struct IVTLPluginHostTable {
    int32_t (*QueryInterface)(IVTLPluginHost* host, const VTLGuid* id, void** found);
    int32_t (*AddRef)(IVTLPluginHost* host); /* these two do nothing: the host outlives every plug-in */
    int32_t (*Release)(IVTLPluginHost* host);

    int32_t (*CreateImage)(IVTLPluginHost* host, int32_t width, int32_t height, VTLPlanarImage** image); /* black */
    int32_t (*FreeImage)(IVTLPluginHost* host, VTLPlanarImage** image);
    int32_t (*CopyImage)(IVTLPluginHost* host, const VTLPlanarImage* from, VTLPlanarImage* to); /* of one size */

    /* A frame as a picture of the same size. All pixels of the first one's colour become transparent. */
    int32_t (*ImportRGB32)(IVTLPluginHost* host, const void* frame, int32_t width, int32_t height, VTLPlanarImage* to);
    int32_t (*ImportRGB24)(IVTLPluginHost* host, const void* frame, int32_t width, int32_t height, VTLPlanarImage* to);
    int32_t (*ImportRGB565)(IVTLPluginHost* host, const void* frame, int32_t width, int32_t height, VTLPlanarImage* to);
    int32_t (*ImportRGB555)(IVTLPluginHost* host, const void* frame, int32_t width, int32_t height, VTLPlanarImage* to);
    int32_t (*ExportRGB32)(
        IVTLPluginHost* host, const VTLPlanarImage* from, void* frame, int32_t width, int32_t height);
    int32_t (*ExportRGB24)(
        IVTLPluginHost* host, const VTLPlanarImage* from, void* frame, int32_t width, int32_t height);
    int32_t (*ExportRGB565)(
        IVTLPluginHost* host, const VTLPlanarImage* from, void* frame, int32_t width, int32_t height);
    int32_t (*ExportRGB555)(
        IVTLPluginHost* host, const VTLPlanarImage* from, void* frame, int32_t width, int32_t height);

    /* A part of a picture onto another one, cut to both. */
    int32_t (*CopyRect)(IVTLPluginHost* host, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part,
        int32_t x, int32_t y);
    int32_t (*BlendRectConst)(IVTLPluginHost* host, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part,
        int32_t x, int32_t y, uint8_t opacity);
    int32_t (*BlendRectOwnMask)(IVTLPluginHost* host, const VTLPlanarImage* from, VTLPlanarImage* to,
        const VTLRect* part, int32_t x, int32_t y);
    int32_t (*BlendRect)(IVTLPluginHost* host, const VTLPlanarImage* from, VTLPlanarImage* to, const VTLRect* part,
        int32_t x, int32_t y, uint8_t opacity);
} IVTLPluginHostTable;

typedef struct vtlDSPModule {
    const char* description;
    VTLWindow hwndParent; /* set by the player, like the next */
    void* hDllInstance;
    void (*Config)(struct vtlDSPModule* self);
    int (*Init)(struct vtlDSPModule* self);
    /* Both change the picture in place, on a thread of the picture. Of each row, the first `width` pixels are seen.
     *
     * ModifyPicture comes only while a person lets the player itself resize pictures, and before it does; at first that
     * is off ("Resizing", in the menu under "Advanced picture processing"). ModifyShownPicture comes for every picture,
     * once all else is done to it. A picture that stands still may come again, as it was before. */
    void (*ModifyPicture)(struct vtlDSPModule* self, VTLPlanarImage* picture, int32_t width);
    void (*ModifyShownPicture)(struct vtlDSPModule* self, VTLPlanarImage* picture, int32_t width);
    void (*Quit)(struct vtlDSPModule* self);
    void* userData;       /* the plug-in's own */
    IVTLPluginHost* host; /* set by the player */
} vtlDSPModule;

typedef struct vtlDSPHeader {
    int32_t version; /* 1 */
    const char* description;
    vtlDSPModule* (*getModule)(int32_t index);
} vtlDSPHeader;

VTL_EXPORT vtlDSPHeader* vtlDSPGetHeader2(void);

/* ---- Visualisations: vis_*.so exports winampVisGetHeader --------------------------------------------------------- */

typedef struct winampVisModule {
    const char* description;
    VTLWindow hwndParent; /* set by the player, like the next three */
    void* hDllInstance;
    int32_t sampleRate;
    int32_t channels;
    int32_t latency; /* not used, like the next */
    int32_t delay;
    int32_t spectrumChannels; /* 0: none is wanted. 1: of all channels together. 2: one each for left and right */
    int32_t waveformChannels;
    int8_t spectrumData[2][576]; /* set by the player before each Render; the first 512 are filled */
    int8_t waveformData[2][576];
    void (*Config)(struct winampVisModule* self);
    int (*Init)(struct winampVisModule* self); /* like the next two on a thread of the plug-in's own */
    int (*Render)(struct winampVisModule* self);
    void (*Quit)(struct winampVisModule* self);
} winampVisModule;

typedef struct winampVisHeader {
    int32_t version; /* 0x101 */
    const char* description;
    winampVisModule* (*getModule)(int32_t index);
} winampVisHeader;

VTL_EXPORT winampVisHeader* winampVisGetHeader(void);

/* ---- Formats: in_*.so exports winampGetInModule2 ----------------------------------------------------------------- */

/* An input plug-in decodes on a thread of its own. Play starts that thread and returns; the thread calls Open of the
 * output module below and then Write, until the item is over or Stop comes. Where GetLength can't say how long the item
 * is, it posts VTL_ENDED after its last samples.
 *
 * What plays an item, from Play to Stop, comes one call after another, though not always on the same thread, and for
 * one item at a time. Meanwhile another thread may call GetLength, GetFileInfo, IsOurFile and the exports for tags:
 * what they read has to be guarded by a lock, which nobody holds while he sends the player a message. Config, About and
 * InfoBox come on the interface's thread. */

/* Where the samples go: any thread may call it. */
typedef struct Out_Module {
    int32_t version; /* 0x10 */
    const char* description;
    int32_t id;
    VTLWindow hMainWindow;
    void* hDllInstance;
    void (*Config)(VTLWindow parent);
    void (*About)(VTLWindow parent);
    void (*Init)(void);
    void (*Quit)(void);
    /* Whole numbers: 8 bits without a sign, 16, 24 or 32 with one. The last two aren't used. The answer is the
     * latency in ms; below 0: there is no such sound. It may be called again for another format. */
    int (*Open)(int sampleRate, int channels, int bitsPerSample, int bufferMs, int prebufferMs);
    void (*Close)(void);
    int (*Write)(const char* samples, int bytes); /* at most 8192, and no more than CanWrite says. It may wait */
    int (*CanWrite)(void);
    int (*IsPlaying)(void);
    int (*Pause)(int pause); /* the answer is whether it was paused before */
    void (*SetVolume)(int volume);
    void (*SetPan)(int pan);
    void (*Flush)(int ms);       /* forgets what waits, before the first samples from another place */
    int (*GetOutputTime)(void);  /* ms; the place in the item that is heard */
    int (*GetWrittenTime)(void); /* the same of what is written next */
} Out_Module;

/* File names and titles are UTF-8 or, when `version` has a bit of VTL_IN_UNICODE, UTF-16. */
enum { VTL_IN_UNICODE = 0x0F000000 };

typedef struct In_Module {
    int32_t version;
    const char* description;
    VTLWindow hMainWindow; /* set by the player, like the next */
    void* hDllInstance;
    /* Pairs of texts, each with a zero behind it, and one more zero at the end: "abc;abd\0Abc sound\0". */
    const char* FileExtensions;
    int UsesOutputPlug; /* 0: it makes its sound by itself */

    void (*Config)(VTLWindow parent);
    void (*About)(VTLWindow parent);
    void (*Init)(void);
    void (*Quit)(void);
    /* A null `file` is the one that plays. `title` has room for VTL_TITLE_SIZE characters. */
    void (*GetFileInfo)(const void* file, void* title, int* lengthMs);
    void (*InfoBox)(const void* file, VTLWindow parent);
    int (*IsOurFile)(const void* file); /* by its name or address; not 0: it is */

    int (*Play)(const void* file); /* never null, like Stop. Returns at once; not 0: it can't, and no Stop follows */
    void (*Pause)(void);           /* comes only where there is an UnPause */
    void (*UnPause)(void);
    int (*IsPaused)(void);
    void (*Stop)(void);     /* returns when nothing of the item runs any more */
    int (*GetLength)(void); /* ms, where the item ends; 0: nobody knows yet */
    /* Goes there, also when all is written already. Once it returns, only samples from there are written. */
    void (*SetOutputTime)(int ms);
    void (*SetVolume)(int volume); /* to 255 */

    Out_Module* outMod; /* set by the player, like all that follows */
    /* The player watches the sound by itself, so these do nothing. */
    void (*SAVSAInit)(void);
    void (*SAVSADeInit)(void);
    void (*SAAddPCMData)(const void* samples, int bytes);
    void (*SAAdd)(const void* data, int bytes);
    void (*VSAAddPCMData)(const void* samples, int bytes);
    void (*VSAAdd)(const void* data, int bytes);
    void (*VSASetInfo)(int sampleRate, int channels);
    void (*SetInfo)(int bitRate, int sampleRate, int channels);
    int (*SAGetMode)(void);                                                                           /* 1 */
    int (*VSAGetMode)(void);                                                                          /* 0 */
    int (*dsp_isactive)(void);                                                                        /* 0 */
    int (*dsp_dosamples)(void* samples, int frames, int bitsPerSample, int channels, int sampleRate); /* `frames` */
} In_Module;

VTL_EXPORT In_Module* winampGetInModule2(void);

/* What else a format knows of a file. These exports may be missing. 1: it was answered, or done. */
typedef struct extendedFileInfoStruct {
    const char* filename;
    const char* metadata; /* the field: "artist" */
    char* ret;            /* its value */
    size_t retlen;        /* characters there is room for */
} extendedFileInfoStruct;

typedef struct extendedFileInfoStructW {
    const char16_t* filename;
    const char16_t* metadata;
    char16_t* ret;
    size_t retlen;
} extendedFileInfoStructW;

VTL_EXPORT int winampGetExtendedFileInfo(const char* filename, const char* metadata, char* ret, size_t retlen);
VTL_EXPORT int winampSetExtendedFileInfo(const char* filename, const char* metadata, char* ret, size_t retlen);
VTL_EXPORT int winampGetExtendedFileInfoW(
    const char16_t* filename, const char16_t* metadata, char16_t* ret, size_t retlen);
VTL_EXPORT int winampSetExtendedFileInfoW(
    const char16_t* filename, const char16_t* metadata, char16_t* ret, size_t retlen);
VTL_EXPORT int winampWriteExtendedFileInfo(void); /* on the disk, what was set */

/* What request 291 is about, and 1291 with its texts in UTF-16. */
typedef struct VTLFileInfo {
    const void* filename;
    int32_t unused[2];
    void* title;    /* room for VTL_TITLE_SIZE characters */
    int32_t length; /* ms; 0: nobody knows */
} VTLFileInfo;

/* What request 293 is about, and 1293 with its text in UTF-16: the window of whoever knows that file. */
typedef struct VTLInfoBox {
    VTLWindow parent;
    const void* filename;
} VTLInfoBox;

/* What requests 240, 331 and 800 (0, 1) answer with: functions, for any thread. */
typedef int (*VTLRetrieveFile)(VTLWindow parent, const char* url, const char* file, const char* title); /* 0: done */
/* Inflates a zlib stream. `bytes` is the room there is, then what was written. 0: it is none, or has no room. */
typedef int (*VTLUncompress)(void* to, uint32_t* bytes, const void* from, uint32_t fromBytes);
/* What is heard, as a visualisation gets it; silence while none runs. */
typedef struct VTLSoundData {
    int8_t spectrumData[2][576];
    int8_t waveformData[2][576];
} VTLSoundData;
typedef const VTLSoundData* (*VTLGetSoundData)(void);
typedef void (*VTLSetSoundRequest)(int want); /* does nothing */

/* The pictures of a format that has some: the answer to request 500. They are shown once `open` was called. */
typedef struct IVideoOutput {
    const struct IVideoOutputTable* table;
} IVideoOutput;

typedef struct VTLPlane {
    const uint8_t* base;
    intptr_t pitch; /* bytes from row to row */
} VTLPlane;

typedef struct IVideoOutputTable {
    void (*destroy)(IVideoOutput* output, int flags); /* does nothing */
    /* `format` is a four-character code, the first character in the low byte: "YV12", "I420", "YUY2", "UYVY"; or
     * "3BGR", "BGR ", "6BGR", "5BGR", whose last row comes first. With `vflip` the rows come in the other order. The
     * answer is 0, or 1 when such pictures can't be shown. It may be called again for others. */
    int (*open)(IVideoOutput* output, int width, int height, int vflip, double aspectratio, uint32_t format);
    void (*setcallback)(IVideoOutput* output, void* callback, void* token); /* does nothing */
    void (*close)(IVideoOutput* output);
    /* Shows it at once. The pixels, or for 4:2:0 three VTLPlanes: Y, U, V. It may wait. */
    void (*draw)(IVideoOutput* output, const void* frame);
    void (*drawSubtitle)(IVideoOutput* output, void* item);
    void (*showStatusMsg)(IVideoOutput* output, const char* text);
    int (*get_latency)(IVideoOutput* output);
    void (*notifyBufferState)(IVideoOutput* output, int state);
    /* VTL_VIDEO_INFO: `p2` is a text, the title of what plays. */
    intptr_t (*extended)(IVideoOutput* output, intptr_t p1, intptr_t p2, intptr_t p3);
} IVideoOutputTable;
enum { VTL_VIDEO_INFO = 0x1000 };

/* ---- Anything: gen_*.so exports winampGetGeneralPurposePlugin ---------------------------------------------------- */

/* From `quit` on nothing calls what it has added or watches with, and its pages and windows go. The library stays
 * loaded, and what it serves is still read. */
typedef struct winampGeneralPurposePlugin {
    int32_t version; /* 1 */
    const char* description;
    int (*init)(void);    /* the answer isn't used */
    void (*config)(void); /* opens a window of its own, and returns */
    void (*quit)(void);
    VTLWindow hwndParent; /* set by the player, like the next */
    void* hDllInstance;
} winampGeneralPurposePlugin;

VTL_EXPORT winampGeneralPurposePlugin* winampGetGeneralPurposePlugin(void);

/* Whoever watches the messages hears of each item that has opened: VTL_SETTEXT, then requests 3002 (twice), 850 with a
 * VTLItemTitle, 296 with a VTLItemField (twice), 3003 with the file's name, and others of no meaning. At last come all
 * numbers that were registered by request 65536, as messages. */
typedef struct VTLItemTitle {
    const char* filename;
    char* title;
    intptr_t unused[2];
} VTLItemTitle;

typedef struct VTLItemField {
    const char* filename;
    const char* field; /* "%title%", "%artist%" */
    char* value;       /* empty; a watcher may fill it, with up to VTL_TITLE_SIZE characters */
    intptr_t unused;
} VTLItemField;

/* Bytes that a plug-in serves. Read answers how many it gave, 0 at the end and -1 when it can't. */
typedef struct IStream {
    const struct IStreamTable* table;
} IStream;

typedef struct IStreamTable {
    int64_t (*Read)(IStream* stream, int64_t position, void* to, int64_t bytes); /* on any thread, one at a time */
    int64_t (*Size)(IStream* stream);                                            /* -1: nobody knows */
    void (*Release)(IStream* stream);
} IStreamTable;

/* These two exports may be missing. 0: the plug-in serves the file. `name` is its title, from malloc, or null. It is
 * asked about every file, on any thread, also while the plug-in quits. `extra` is for plug-ins in C++: see
 * GetIBaseFilter in vantorel/filters.h. GetMerit isn't asked yet. */
VTL_EXPORT int32_t GetIStream(const char16_t* file, uintptr_t extra, IStream** stream, char16_t** name);
VTL_EXPORT int32_t GetMerit(void);

/* ---- Windows and pages ------------------------------------------------------------------------------------------- */

/* Request 505 makes a window in the skin's frame, and answers it. It shows once the plug-in has put a window of its own
 * into it and mapped that, which then fills it, and is gone when the last one in it is. Its title is what XStoreName
 * gives to the answered window, not to the one inside. The close box sends WM_DELETE_WINDOW to what is inside. The
 * record must last as long.
 *
 * With 0 the answer is a VTLEmbedWindowFunction that does the same. */
enum { VTL_FIXED_SIZE = 1 };

typedef struct VTLEmbedWindow {
    VTLWindow window; /* set by the player */
    int32_t flags;
    VTLRect place; /* on the screen, with the frame; at least 100 x 50 */
    void* userData;
} VTLEmbedWindow;

typedef VTLWindow (*VTLEmbedWindowFunction)(VTLEmbedWindow* window);

/* Request 532 tells of each such window, until `each` answers 1. Request 533 answers 1 when a record has one. */
typedef struct VTLEmbedWindowWalk {
    int (*each)(VTLEmbedWindow* window, struct VTLEmbedWindowWalk* walk);
    void* userData;
} VTLEmbedWindowWalk;

/* Request 503 answers how the skin looks. 0: its colours, as VTL_SKIN_COLORS numbers (uint32_t) of 0xRRGGBB in a block
 * from malloc. 1: the name of its font, until the next such request. 3: how high its letters are, in pixels. */
enum VTLSkinColor {
    VTL_SKIN_GROUND,
    VTL_SKIN_TEXT,
    VTL_SKIN_FIELD,
    VTL_SKIN_FIELD_TEXT,
    VTL_SKIN_CHOSEN,
    VTL_SKIN_CHOSEN_TEXT,
    VTL_SKIN_LINE,
    VTL_SKIN_QUIET_TEXT,
    VTL_SKIN_COLORS
};

/* Requests 332, 333 and 380 add a page to the plug-ins' preferences, remove it, and show it. The record must last until
 * it is removed. `create` makes a window inside `parent`, of that size, and has the server do so before it returns. */
typedef struct VTLPage {
    void* hDllInstance;
    const char* name;
    VTLWindow (*create)(struct VTLPage* page, VTLWindow parent, int32_t width, int32_t height);
    void (*destroy)(struct VTLPage* page, VTLWindow window);
    void* userData;
} VTLPage;

/* ---- Encoders: enc_*.so ------------------------------------------------------------------------------------------ */

typedef struct VTLEncoder {
    const struct VTLEncoderTable* table;
} VTLEncoder;

typedef struct VTLEncoderTable {
    /* Takes as much of `in` as it likes and says how much that was. The answer is what it wrote; below 0: it failed.
     * At the end it is called with nothing until it writes no more. */
    int32_t (*Encode)(VTLEncoder* encoder, int64_t position, const void* in, int32_t inBytes, int32_t* usedBytes,
        void* out, int32_t outBytes);
    void (*Release)(VTLEncoder* encoder);
} VTLEncoderTable;

/* A type is a four-character code, the first character in the low byte. 0: there are no more. */
VTL_EXPORT uint32_t GetAudioType(int32_t index, char description[VTL_TITLE_SIZE]);
VTL_EXPORT VTLEncoder* CreateAudio3(int32_t channels, int32_t sampleRate, int32_t bitsPerSample, uint32_t sourceType,
    uint32_t* type, const char* settingsFile);
/* These two exports may be missing. */
VTL_EXPORT void FinishAudio3(const char* file, VTLEncoder* encoder);
VTL_EXPORT VTLWindow ConfigAudio3(VTLWindow parent, void* hDllInstance, uint32_t type, const char* settingsFile);

/* Request 506 writes a track of an audio CD into a file, and answers 1 when it has begun. 507 ends it and must follow,
 * also after the last track is done. The record belongs to the player in between. */
enum { VTL_CONVERT_PROGRESS = 604, VTL_CONVERT_DONE = 605 };

typedef struct convertFileStruct {
    const char* sourcefile; /* drive and track: "CDA://E,1" */
    const char* destfile;   /* what is there is overwritten */
    uint32_t destformat[8]; /* the first: an encoder's type. When nobody has it, the file becomes a WAVE file */
    /* Called on the interface's thread. After VTL_CONVERT_DONE, `error` says whether it went well. */
    void (*callback)(struct convertFileStruct* conversion, int32_t percent, int32_t message);
    const char* error; /* set by the player, like the next three; null: there is none */
    int64_t bytes_done;
    int64_t bytes_total;
    int64_t bytes_out;
    int32_t killswitch;   /* not 0: end before the end */
    void* extra_data[64]; /* the first is the player's own */
} convertFileStruct;

/* Requests 508 and 509 open the settings of an encoder inside a window, and close them. */
typedef struct convertConfigStruct {
    VTLWindow hwndParent;
    uint32_t format;
    VTLWindow hwndConfig; /* set by the player, like the next */
    void* extra_data;
} convertConfigStruct;

/* Request 510 tells of each type that a file can be converted to. */
typedef struct converterEnumFmtStruct {
    void (*enumProc)(intptr_t userData, const char* description, uint32_t format);
    intptr_t userData;
} converterEnumFmtStruct;

/* Request 512. */
typedef struct convertSetPriority {
    convertFileStruct* conversion;
    int32_t priority; /* 0 is usual, above it is more urgent */
} convertSetPriority;

/* ---- Picture filters: FLT_*.so and DI_*.so ----------------------------------------------------------------------- */

/* The player shows a control for each, and keeps what a person chooses. The next picture is made with it. */
typedef struct VTLFilterSetting {
    const char* displayName;
    int32_t type; /* 1 yes or no, 2 on or off, 3 item of a list, 4 slider, 5 text */
    intptr_t lastSavedValue;
    intptr_t* value; /* the plug-in's own variable. For a text it holds the address, which stays good */
    intptr_t defaultValue;
    int32_t minimum, maximum, step; /* a text has no more characters than the maximum */
    const char* const* list;        /* names, the first that of the minimum */
    const char* iniSection;         /* under which it is kept; null: it isn't */
    const char* iniEntry;
    int (*changed)(intptr_t value); /* hears of the new value first */
} VTLFilterSetting;

/* What the processor can do. */
enum { VTL_CPU_MMX = 0x20, VTL_CPU_MMXEXT = 0x200, VTL_CPU_SSE = 0x2000, VTL_CPU_SSE2 = 0x4000 };

/* Pictures of YUY2. */
typedef struct VTLFilterPicture {
    uint8_t* data;
    uint32_t flags; /* of a deinterlacer's: 2 for the very first, then 1 */
    int32_t isFirstInSeries;
} VTLFilterPicture;

typedef struct VTLFilterInfo {
    int32_t version;                /* 400, for old filters 300 */
    VTLFilterPicture* pictures[10]; /* the newest first, as many as the plug-in asks for */
    uint8_t* destination;
    VTLRect source;
    int32_t pitch;     /* bytes from row to row of the pictures */
    int32_t lineBytes; /* of a row, that hold picture */
    int32_t width;
    int32_t height;      /* of the whole picture */
    int32_t fieldHeight; /* of those in `pictures` */
    void (*copyMemory)(void* to, const void* from, size_t bytes);
    uint32_t cpuFeatures;
    VTLRect target;
    int32_t destinationPitch;
} VTLFilterInfo;

/* FLT_*.so. It changes the newest picture in place. The version says which of the two layouts it is. */
typedef struct VTLFilterMethodOld {
    int32_t size;
    int32_t version; /* below 3 */
    const char* name;
    int32_t menuId; /* set by the player: -1 */
    int (*algorithm)(VTLFilterInfo* info);
    void (*start)(void);
    void (*exit)(void);
    void* hDllInstance; /* set by the player */
    int32_t settingCount;
    VTLFilterSetting* settings;
} VTLFilterMethodOld;

typedef struct VTLFilterMethod {
    int32_t size;
    int32_t version; /* 3 or more */
    const char* shortName;
    const char* name;
    int32_t menuId; /* set by the player: -1 */
    int (*algorithm)(VTLFilterInfo* info);
    void (*start)(void);
    void (*exit)(void);
    void* hDllInstance; /* set by the player */
    int32_t settingCount;
    VTLFilterSetting* settings;
    int32_t historyCount; /* pictures that it needs */
} VTLFilterMethod;

VTL_EXPORT void* GetFilterPluginInfo(uint32_t cpuFeatures); /* one of the two above */

/* DI_*.so. It gets every second row, and writes a whole picture to the destination. */
typedef struct VTLDeinterlaceMethod {
    int32_t size;
    int32_t version;
    const char* name;
    int32_t isHalfHeight; /* it writes only as many rows as it gets, and each is shown twice */
    int (*algorithm)(VTLFilterInfo* info);
    int32_t settingCount;
    VTLFilterSetting* settings;
    void (*load)(void);
    void (*start)(int32_t a, int32_t b, int32_t c); /* with zeros */
    void (*showUI)(VTLWindow parent);
    void (*exit)(void);
    int32_t historyCount;
    void* hDllInstance; /* set by the player */
} VTLDeinterlaceMethod;

VTL_EXPORT VTLDeinterlaceMethod* GetDeinterlacePluginInfo(uint32_t cpuFeatures);

#ifdef __cplusplus
}
#endif
#endif
