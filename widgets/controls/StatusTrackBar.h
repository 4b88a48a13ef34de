// A plain track bar that writes its value into a label.
#pragma once

#include <QLabel>
#include <QPointer>
#include <QSlider>

class TStatusTrackBar : public QSlider {
public:
    // `format` has one placeholder for the position divided by `devider`: "%.1f s". Language files may replace it.
    TStatusTrackBar(QWidget* parent, QLabel* tntLabel, const QString& format, double devider = 1);

    void SetFormat(const QString& format) { setProperty("Format", format); }
    void SetDevider(double value);
    void SetTntLabel(QLabel* label);

protected:
    bool event(QEvent* event) override;

private:
    void Changed();

    QPointer<QLabel> tntLabel;
    double devider;
};
