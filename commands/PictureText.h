// Messages that the video transform draws into the picture, in the look that a person has chosen for messages.
#pragma once

#include "video/transform/Overlays.h"

class IMessageWay;
struct TPlayer;

TOsdLook OsdLook(const TPlayer& player);

// The text fades in and out by itself, and takes the place of those before it. Without a transform nothing is drawn.
void DrawPictureText(const TPlayer& player, QPoint at, const QString& text, QColor color);

std::unique_ptr<IMessageWay> MakeTransformWay(const TPlayer& player); // for TScreenMessages
