#include "forms/tools/URLInputForm.h"

#include "core/texts/SharedTexts.h"
#include "platform/text/FileName.h"
#include "widgets/URLDragDrop.h"

#include <QComboBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

// Pages print "radio.example:8000/live"; a mere "radio.example" may as well be a file.
static QString WithScheme(const QString& typed)
{
    static const QRegularExpression host(R"(^(?:www\.\S+|(?:localhost|[\w-]+(?:\.[\w-]+)+)(?::\d+(?:/\S*)?|/\S*))$)",
        QRegularExpression::CaseInsensitiveOption);
    if (typed.startsWith(u"file:", Qt::CaseInsensitive)) // as browsers and file managers copy it
        return NameFromElsewhere(typed, "/");
    return host.match(typed).hasMatch() && !QFileInfo::exists(typed) ? "http://" + typed : typed;
}

// Where a password has what ends a server's name, no server would be found, and all of it be shown and stored.
static QString WithCodedPassword(QString typed)
{
    static const QRegularExpression password(R"(^\w+://[^/?#:@[]+:(?!\d*[/?])([^@]*)@)"); // a port is none
    const QRegularExpressionMatch found = password.match(typed);
    const QString coded = found.captured(1).replace(u'/', "%2F").replace(u'?', "%3F").replace(u'#', "%23");
    return found.hasMatch() ? typed.replace(found.capturedStart(1), found.capturedLength(1), coded) : typed;
}

TURLInputForm::TURLInputForm(const QStringList& history, QWidget* owner, bool asksForTitle)
    : TDialog("URLInputForm", "주소 열기", owner)
{
    auto* box = new QComboBox(this);
    box->setObjectName("ComboBox1");
    box->setProperty("IsData", true);
    box->setEditable(true);
    box->setCompleter(nullptr); // it would change the case of what is typed, and servers mind that
    box->setInsertPolicy(QComboBox::NoInsert);
    box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    box->setMinimumContentsLength(48);
    box->addItems(history);
    box->lineEdit()->selectAll();
    TakeDroppedFile(*box->lineEdit());
    Label("Prompt", "재생할 영상, 음악 또는 방송의 주소를 입력하세요.");
    Rows().addWidget(box);
    if (asksForTitle)
        Edit("TitleEdit", Texts::ModifyTitleName, {});
    Buttons({
        { "OkButton", "열기", Accept,
            [this, box] { OnChosen(WithCodedPassword(WithScheme(box->currentText().trimmed()))); } },
        { "BrowseButton", "파일 찾기...", Cancel, [this] { OnBrowse(); } },
        { "CancelButton", "취소", Cancel },
    });
    const auto follow = [this, box] { Button("OkButton").setEnabled(!box->currentText().trimmed().isEmpty()); };
    connect(box, &QComboBox::currentTextChanged, this, follow);
    follow();
}

QString TURLInputForm::Title() const
{
    const auto* edit = findChild<QLineEdit*>("TitleEdit");
    return edit ? edit->text().trimmed() : QString();
}
