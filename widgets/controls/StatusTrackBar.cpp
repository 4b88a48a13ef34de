/*
 * Rewrites the label whenever its text may differ: after a new value, divisor or label, and after
 * a change of a dynamic property, which is how the format gets here.
 */
#include "widgets/controls/StatusTrackBar.h"

#include "core/texts/Placeholders.h"

TStatusTrackBar::TStatusTrackBar(QWidget* parent, QLabel* tntLabel, const QString& format, double devider)
    : QSlider(Qt::Horizontal, parent)
    , tntLabel(tntLabel)
    , devider(devider)
{
    connect(this, &QSlider::valueChanged, this, [this] { Changed(); });
    SetFormat(format);
}

void TStatusTrackBar::SetDevider(double value)
{
    devider = value;
    Changed();
}

void TStatusTrackBar::SetTntLabel(QLabel* label)
{
    tntLabel = label;
    Changed();
}

bool TStatusTrackBar::event(QEvent* event)
{
    if (event->type() == QEvent::DynamicPropertyChange)
        Changed();
    return QSlider::event(event);
}

void TStatusTrackBar::Changed()
{
    // A position of 15 with a divisor of 10 is written as 1.5; a divisor of 0 leaves the text
    // alone.
    if (tntLabel && devider != 0)
        tntLabel->setText(FillPlaceholders(property("Format").toString(), { TPlaceholderValue(value() / devider) }));
}
