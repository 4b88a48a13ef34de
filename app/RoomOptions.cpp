#include "app/RoomOptions.h"

void TRoomOptions::Load(TTntRegistry& settings)
{
    TOptionGroup* const groups[] = { &Audio, &Visuals, &Decoders, &Video, &Geometry, &Commands, &Messages, &PlayList };
    for (TOptionGroup* group : groups)
        group->Load(settings.OpenArea());
    if (Geometry.AutoCalPersist)
        Geometry.PersistScreen.Use(0);
    Capture.Load(settings.OpenIdentity());
}
