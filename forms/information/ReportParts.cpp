#include "forms/information/ReportParts.h"

#include "platform/text/FileName.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QListView>
#include <QPushButton>

TReportMemo::TReportMemo(const char* name, QWidget* parent)
    : QPlainTextEdit(parent)
{
    setObjectName(name);
    setReadOnly(true);
    setUndoRedoEnabled(false);
    setLineWrapMode(NoWrap);
    setTabChangesFocus(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);

    // The text's own font, which no language file replaces: dumps need their columns.
    QTextCharFormat columns;
    columns.setFontFamilies({ "monospace" });
    columns.setFontStyleHint(QFont::Monospace);
    QTextCursor(document()).setBlockCharFormat(columns);
}

void TReportMemo::SetLines(const QStringList& lines)
{
    const QString text = ReadableNames(lines.join(u'\n')).remove(u'\r');
    if (text == shown)
        return;
    const auto head = std::ranges::mismatch(std::as_const(shown), text).in2 - text.begin();
    const auto tail =
        std::mismatch(shown.crbegin(), shown.crend() - head, text.rbegin(), text.rend() - head).second - text.rbegin();

    const bool wasEmpty = shown.isEmpty();
    QTextCursor change(document());
    change.setPosition(int(head));
    change.setPosition(int(shown.size() - tail), QTextCursor::KeepAnchor);
    change.insertText(text.sliced(head, text.size() - head - tail));
    shown = text;
    if (wasEmpty)
        moveCursor(QTextCursor::Start);
}

void TReportMemo::Clear() { SetLines({}); }

QComboBox* NameChoice(const char* name, QWidget* parent)
{
    constexpr int mostShown = 30, leastLetters = 20;
    auto* choice = Named(name, new QComboBox(parent));
    choice->setProperty("IsData", true);
    choice->setMaxVisibleItems(mostShown);
    choice->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    choice->setMinimumContentsLength(leastLetters);
    choice->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    if (auto* list = qobject_cast<QListView*>(choice->view()))
        list->setUniformItemSizes(true);
    return choice;
}

QBoxLayout& ButtonRow(TDialog& dialog)
{
    return *static_cast<QBoxLayout*>(dialog.Rows().itemAt(dialog.Rows().count() - 1)->layout());
}

void MoveButtonsLeft(TDialog& dialog, std::initializer_list<const char*> names)
{
    for (int place = 0; const char* name : names) {
        ButtonRow(dialog).removeWidget(&dialog.Button(name));
        ButtonRow(dialog).insertWidget(place++, &dialog.Button(name));
    }
}
