#include "widgets/MessageForm.h"

#include "core/texts/MessageTable.h"
#include "platform/text/Log.h"
#include "widgets/FrontWindow.h"
#include "widgets/Look.h"
#include "widgets/ProgramIcon.h"

#include <QApplication>
#include <QClipboard>
#include <QDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QScreen>
#include <QStyle>
#include <QTimer>
#include <QVBoxLayout>

namespace {

struct TButtonRow {
    TMessageButton Button;
    TMessage Caption;
};
constexpr TButtonRow buttonRows[] = {
    { YesButton, TMessage("MsgDlgYesStr", "&Yes") },
    { NoButton, TMessage("MsgDlgNoStr", "&No") },
    { OkButton, TMessage("MsgDlgOKStr", "OK") },
    { CancelButton, TMessage("MsgDlgCancelStr", "Cancel") },
    { AbortButton, TMessage("MsgDlgAbortStr", "&Abort") },
    { RetryButton, TMessage("MsgDlgRetryStr", "&Retry") },
    { IgnoreButton, TMessage("MsgDlgIgnoreStr", "&Ignore") },
    { AllButton, TMessage("MsgDlgAllStr", "&All") },
    { NoToAllButton, TMessage("MsgDlgNoToAllStr", "N&o to All") },
    { YesToAllButton, TMessage("MsgDlgYesToAllStr", "Yes to &All") },
};

struct TKindRow {
    TMessage Title;
    QStyle::StandardPixmap Icon;
};
constexpr TKindRow kindRows[] = {
    { TMessage("MsgDlgWarningStr", "Warning"), QStyle::SP_MessageBoxWarning },
    { TMessage("MsgDlgErrorStr", "Error"), QStyle::SP_MessageBoxCritical },
    { TMessage("MsgDlgInformationStr", "Information"), QStyle::SP_MessageBoxInformation },
    { TMessage("MsgDlgConfirmStr", "Confirm"), QStyle::SP_MessageBoxQuestion },
};

int FirstOf(int buttons, std::initializer_list<int> order)
{
    const auto found = std::find_if(order.begin(), order.end(), [&](int each) { return (buttons & each) != 0; });
    return found == order.end() ? 0 : *found;
}

constexpr QChar mayBreak(0x200B); // a zero-width space

// A word that is wider than the box, mostly the name of a file, may go on in the next line after any letter.
QString WithBreaks(const QString& text, const QFontMetrics& letters, int widest)
{
    static const QRegularExpression word("\\S+"), letter("(\\X)");
    QString broken;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : word.globalMatch(text)) {
        QString found = match.captured();
        if (letters.horizontalAdvance(found) > widest)
            found.replace(letter, QStringLiteral("\\1") + mayBreak);
        broken += text.sliced(done, match.capturedStart() - done) + found;
        done = match.capturedEnd();
    }
    return broken + text.sliced(done);
}

class TMessageForm : public QDialog {
public:
    TMessageForm(const QString& text, TMessageKind kind, int buttons, std::function<void(TMessageButton)> then,
        int standard = 0);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void AddText(const QString& text, TMessageKind kind, QVBoxLayout& rows);
    void AddButtons(int buttons, int standard, QVBoxLayout& rows);
    QString AsText() const;

    QLabel* message = nullptr;
};

TMessageForm::TMessageForm(
    const QString& text, TMessageKind kind, int buttons, std::function<void(TMessageButton)> then, int standard)
    : QDialog(FrontWindow())
{
    Log("Says in a box: ", text);
    WearLook();
    TakeLetters(*this);
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(kind == CustomMessage ? ProgramName : kindRows[kind].Title.Text());
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(Look::Margin, Look::Margin, Look::Margin, Look::Margin);
    rows->setSpacing(Look::Margin);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    AddText(text, kind, *rows);
    AddButtons(buttons, standard ? standard : FirstOf(buttons, { OkButton, YesButton, RetryButton }), *rows);
    if (buttons == OkButton)
        LeaveKeysToOthers(*this);

    const int whenClosed = FirstOf(buttons, { CancelButton, NoButton, OkButton });
    connect(this, &QDialog::finished, this, [then = std::move(then), whenClosed](int result) {
        const int answer = result == Rejected ? whenClosed : result;
        if (then && answer != 0)
            then(TMessageButton(answer));
    });
}

void TMessageForm::AddText(const QString& text, TMessageKind kind, QVBoxLayout& rows)
{
    auto* row = new QHBoxLayout;
    if (kind != CustomMessage) {
        auto* icon = new QLabel(this);
        icon->setPixmap(style()->standardIcon(kindRows[kind].Icon).pixmap(32));
        row->addWidget(icon, 0, Qt::AlignTop);
        row->addSpacing(8);
    }
    const int widest = screen()->availableGeometry().width() / 2;
    message = new QLabel(WithBreaks(text, fontMetrics(), widest), this);
    message->setTextFormat(Qt::PlainText);
    message->setTextInteractionFlags(Qt::TextSelectableByMouse);
    message->setWordWrap(true);
    message->setFixedWidth(
        std::min(widest, fontMetrics().boundingRect(QRect(0, 0, widest, 0), Qt::TextWordWrap, text).width() + 4));
    row->addWidget(message);
    row->addStretch();
    rows.addLayout(row);
    rows.addSpacing(8);
}

void TMessageForm::AddButtons(int buttons, int standard, QVBoxLayout& rows)
{
    auto* row = new QHBoxLayout;
    row->addStretch();
    for (const TButtonRow& each : buttonRows) {
        if ((buttons & each.Button) == 0)
            continue;
        auto* button = new QPushButton(each.Caption, this);
        button->setDefault(each.Button == standard);
        connect(button, &QPushButton::clicked, this, [this, answer = each.Button] { done(answer); });
        row->addWidget(button);
        if (each.Button == standard)
            button->setFocus();
    }
    row->addStretch();
    rows.addLayout(row);
}

// To be pasted where help is asked for.
QString TMessageForm::AsText() const
{
    const QString line = QString(27, u'-') + '\n';
    QString captions;
    for (const QPushButton* button : findChildren<QPushButton*>())
        captions += button->text().remove(u'&') + "   ";
    const QString text = message->text().remove(mayBreak);
    return line + windowTitle() + '\n' + line + text + '\n' + line + captions + '\n' + line;
}

void TMessageForm::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Copy))
        QApplication::clipboard()->setText(AsText());
    else
        QDialog::keyPressEvent(event);
}

} // namespace

void WideMessageDlg(
    const QString& text, TMessageKind kind, int buttons, std::function<void(TMessageButton)> then, int standard)
{
    OpenWithKeys(*new TMessageForm(text, kind, buttons, std::move(then), standard));
}

void WideAsk(QObject* receiver, const QString& question, std::function<void()> then, TMessageButton standard,
    std::function<void()> ifNot)
{
    const auto answered = [alive = QPointer(receiver), then, ifNot](TMessageButton answer) {
        if (const auto& deed = answer == YesButton ? then : ifNot; alive && deed)
            deed();
    };
    WideMessageDlg(question, ConfirmMessage, YesButton | NoButton, answered, standard);
}

QString FirstOf(QStringList lines)
{
    constexpr int mostLines = 8;
    if (const qsizetype count = lines.size(); count > mostLines)
        lines = lines.first(mostLines - 1) << "… (" + QString::number(count) + ')';
    return lines.join('\n');
}

QDialog& WideAskBeside(QWidget* window, const QString& text, int buttons, TMessageButton standard,
    std::function<void(TMessageButton)> then)
{
    auto* box = new TMessageForm(text, ConfirmMessage, buttons, std::move(then), standard);
    box->setParent(window, box->windowFlags()); // not the tool's that may be closed before the answer
    box->setAttribute(Qt::WA_ShowWithoutActivating);
    box->show();
    // Window managers put what takes no keys beneath the active tool.
    QTimer::singleShot(200, box, &QWidget::raise);
    return *box;
}

void WideShowMessage(const QString& text) { WideMessageDlg(text, CustomMessage); }

static QPointer<QDialog> problemBox;

void ShowProblemBox(const QString& text)
{
    CloseProblemBox();
    problemBox = new TMessageForm(text, WarningMessage, OkButton, {});
    OpenWithKeys(*problemBox);
}

void CloseProblemBox()
{
    if (problemBox)
        std::exchange(problemBox, nullptr)->reject();
}
