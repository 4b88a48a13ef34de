// What the about box shows for the eye, drawn from the lamp of the default skin. Both move only while they are seen.
#pragma once

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QWidget>

#include <memory>

struct TPlanarImage;

// One of seven pictures, in the dark. The mouse brings the light.
class THiddenPicture : public QWidget {
public:
    explicit THiddenPicture(QWidget* parent);
    ~THiddenPicture() override;

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override { timer.stop(); }
    void timerEvent(QTimerEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { isPressed = false; }

private:
    void ChoosePicture();

    std::unique_ptr<TPlanarImage> picture;
    std::vector<uint8_t> wholeLuma;
    bool isPressed = false;
    QBasicTimer timer;
};

// The lamp throws its beam through dust. The beam follows the mouse, and each key gives it another colour.
class TLampAnimation : public QWidget {
public:
    explicit TLampAnimation(QWidget* parent);

    void KeyProcess(QChar key);

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override { timer.stop(); }
    void timerEvent(QTimerEvent*) override;
    void paintEvent(QPaintEvent*) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent*) override { aim.reset(); }

private:
    QPointF LampPlace() const { return { width() / 2.0, height() / 8.0 }; }

    QColor light;
    double angle = 0;          // of the beam, in degrees to the right of straight down
    std::optional<double> aim; // where the mouse wants it
    QElapsedTimer clock;
    QBasicTimer timer;
};
