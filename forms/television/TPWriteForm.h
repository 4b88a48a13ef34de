#pragma once

#include "forms/capture/RecordingForm.h"

// Records a digital broadcast.
class TTPWriteForm : public TRecordingForm {
public:
    explicit TTPWriteForm(TPlayer& player);

private:
    QString Extension() const override;
};
