/* Notes what plays, in "notes.txt" in the temporary folder, and shows the last of it from a row of the menu. It also
 * reads ".masked" files: a film of which every byte was turned over. */
#include <vantorel/plugins.h>

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

static winampGeneralPurposePlugin module;
static int32_t row;
static char last[VTL_TITLE_SIZE];

static void NotesFile(char* name, size_t size)
{
    const char* folder = getenv("TMPDIR");
    snprintf(name, size, "%s/notes.txt", folder ? folder : "/tmp");
}

static int Watch(void* user, uint32_t message, uintptr_t argument, intptr_t request, intptr_t* answer)
{
    (void)user, (void)argument, (void)answer;
    if (message == VTL_SETTEXT) {
        char name[VTL_PATH_SIZE];
        snprintf(last, sizeof last, "%s", (const char*)request);
        NotesFile(name, sizeof name);
        FILE* notes = fopen(name, "a");
        if (notes) {
            fprintf(notes, "%s\n", last);
            fclose(notes);
        }
    }
    return 0; /* it is for the player too */
}

static void ShowLast(void* user)
{
    (void)user;
    IVideoOutput* screen = (IVideoOutput*)VTLSendMessage(VTL_USER, 0, 500);
    if (screen)
        screen->table->showStatusMsg(screen, last);
}

static int Begin(void)
{
    VTLWatchMessages(Watch, NULL);
    row = VTLAddMenuRow("What played last", ShowLast, NULL);
    return 0;
}

static void End(void)
{
    VTLUnwatchMessages(Watch, NULL);
    VTLRemoveMenuRow(row);
}

static winampGeneralPurposePlugin module = { .version = 1, .description = "Notes", .init = Begin, .quit = End };

winampGeneralPurposePlugin* winampGetGeneralPurposePlugin(void) { return &module; }

/* ---- masked files ---------------------------------------------------------------------------------------------- */

typedef struct Masked {
    IStream stream; /* first, so that one is the other */
    FILE* file;
    int64_t size;
} Masked;

static int64_t Read(IStream* stream, int64_t position, void* to, int64_t bytes)
{
    Masked* masked = (Masked*)stream;
    uint8_t* at = to;
    if (fseek(masked->file, (long)position, SEEK_SET) != 0)
        return -1;
    const size_t read = fread(to, 1, (size_t)bytes, masked->file);
    for (size_t i = 0; i < read; i++)
        at[i] = (uint8_t)~at[i];
    return (int64_t)read;
}

static int64_t Size(IStream* stream) { return ((Masked*)stream)->size; }

static void Release(IStream* stream)
{
    fclose(((Masked*)stream)->file);
    free(stream);
}

static const IStreamTable table = { Read, Size, Release };

int32_t GetIStream(const char16_t* file, uintptr_t extra, IStream** stream, char16_t** name)
{
    char path[VTL_PATH_SIZE];
    size_t length = 0;
    (void)extra, (void)name;
    while (file[length] && length + 1 < sizeof path) {
        if (file[length] > 127) /* this small one leaves other names to the player */
            return 1;
        path[length] = (char)file[length];
        length++;
    }
    path[length] = 0;
    if (length < 7 || strcasecmp(path + length - 7, ".masked") != 0)
        return 1;
    Masked* masked = calloc(1, sizeof *masked);
    masked->file = fopen(path, "rb");
    if (!masked->file) {
        free(masked);
        return 1;
    }
    masked->stream.table = &table;
    fseek(masked->file, 0, SEEK_END);
    masked->size = ftell(masked->file);
    *stream = &masked->stream;
    return 0;
}
