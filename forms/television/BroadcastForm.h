#pragma once

#include "forms/capture/RecordingForm.h"

// Records a digital broadcast.
class TBroadcastForm : public TRecordingForm {
public:
    explicit TBroadcastForm(TPlayer& player);

private:
    QString Extension() const override;
};
