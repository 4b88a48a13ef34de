// A field for a place in a film. It takes "1:02:05", "62:05" and "3725" alike, each with a fraction if need be.
#pragma once

#include "platform/graph/Time.h"

#include <QLineEdit>

class TTimeEdit : public QLineEdit {
public:
    explicit TTimeEdit(QWidget* parent);

    Time Value() const;
    void SetValue(Time time);

private:
    void keyPressEvent(QKeyEvent* event) override;
};
