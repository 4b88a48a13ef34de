// What menus call sound tracks to which their file gives no name.
#pragma once

#include "platform/filters/Ffmpeg.h"

#include <QStringList>

QString SoundName(const QString& codec, int sampleRate, int channels); // "Audio AAC(48,000Hz 2Ch)"

// Those of one film. Where they would be the same in one language, their bit rates or numbers tell them apart.
QStringList SoundNames(const std::vector<const AVStream*>& tracks);
