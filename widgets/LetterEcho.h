// A letter that an input method puts together, such as a Korean syllable, isn't text until the next one begins. When
// its field loses the keys or is clicked meanwhile, the toolkit makes it text. ibus then writes it once more, to
// whatever has the keys by now. That echo ends here.
#pragma once

#include <QDeadlineTimer>
#include <QObject>

class QInputMethodEvent;

// One of these, for as long as there are windows.
class TLetterEcho : public QObject {
public:
    TLetterEcho();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool IsEcho(const QInputMethodEvent& input);

    QString letter;           // that is being put together
    QString finished;         // as it stood, which is how the toolkit does it
    QDeadlineTimer echoComes; // at the latest, after the field was left or clicked
};
