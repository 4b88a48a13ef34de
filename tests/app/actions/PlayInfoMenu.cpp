#include "tests/app/actions/Actions.h"

static const TActions actions("PlayInfoMenu", [] {
    return TActions::TTable { { "PlayInfoMenu", Film, PictureChanges() } };
});
