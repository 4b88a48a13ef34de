/* Lays a picture over the film: an orange disc, at its upper left. What surrounds the disc is of the colour of the
 * frame's first pixel, so the film shows there. */
#include <vantorel/plugins.h>

enum { SIDE = 64, PLACE = 16 };

static VTLPlanarImage* logo;

static int Begin(vtlDSPModule* self)
{
    static uint32_t pixels[SIDE * SIDE]; /* blue is the lowest byte */
    for (int y = 0; y < SIDE; y++) {
        for (int x = 0; x < SIDE; x++) {
            const int right = 2 * x + 1 - SIDE, down = 2 * y + 1 - SIDE;
            pixels[y * SIDE + x] = right * right + down * down < SIDE * SIDE ? 0xFF8000 : 0xFF00FF;
        }
    }
    const IVTLPluginHostTable* host = self->host->table;
    return host->CreateImage(self->host, SIDE, SIDE, &logo) || host->ImportRGB32(self->host, pixels, SIDE, SIDE, logo);
}

static void Draw(vtlDSPModule* self, VTLPlanarImage* picture, int32_t width)
{
    (void)width;
    const VTLRect all = { 0, 0, SIDE, SIDE };
    if (logo)
        self->host->table->BlendRectOwnMask(self->host, logo, picture, &all, PLACE, PLACE);
}

static void End(vtlDSPModule* self) { self->host->table->FreeImage(self->host, &logo); }

static vtlDSPModule module = { .description = "Logo", .Init = Begin, .ModifyShownPicture = Draw, .Quit = End };

static vtlDSPModule* GetModule(int32_t index) { return index == 0 ? &module : NULL; }

static vtlDSPHeader header = { .version = 1, .description = "A logo", .getModule = GetModule };

vtlDSPHeader* vtlDSPGetHeader2(void) { return &header; }
