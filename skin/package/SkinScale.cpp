#include "skin/package/SkinScale.h"

TSkinScale::TSkinScale(QSize picture, QSize builtIn)
{
    const double nearest = qRound(picture.width() * 4.0 / builtIn.width()) / 4.0; // they are drawn in such steps
    if (nearest > 1 && builtIn * nearest == picture)
        factor = nearest;
}
