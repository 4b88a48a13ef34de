#include "skin/package/SkinScale.h"

static double Nearest(int length, int builtIn) { return qRound(length * 4.0 / builtIn) / 4.0; } // drawn in such steps

TSkinScale::TSkinScale(QSize picture, QSize builtIn)
{
    const double nearest = Nearest(picture.width(), builtIn.width());
    if (nearest > 1 && builtIn * nearest == picture)
        factor = nearest;
}

bool TSkinScale::IsOfAny(int length, int builtIn)
{
    const double nearest = Nearest(length, builtIn);
    return nearest >= 1 && qRound(builtIn * nearest) == length;
}
