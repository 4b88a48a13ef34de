// The margins that are added to the picture or cut from it, and the shape that it is padded or cut to.
#pragma once

#include "widgets/Dialog.h"

struct TTransformOptions;

// The captions of "VideoExtendMode" 1, 2, ...: for each shape, padded to it and cut to it.
QStringList VideoExtendChoices(const TTransformOptions& options);

class TImageOffsetForm : public TDialog {
public:
    // `changesSize` is called before settings are stored that give the picture another size.
    TImageOffsetForm(QWidget* owner, TOptionGroups& groups, std::function<void()> changesSize);
};
