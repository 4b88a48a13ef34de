/*
 * Collects media addresses from the clipboard and offers them as a list with check boxes. Plain
 * text, copied URLs and the links within copied HTML are joined into one text, which a single
 * pattern then searches. The list is filled anew whenever the clipboard changes while the form is
 * open, and the ticked rows go to OnChosen.
 */
#include "forms/tools/CopiedAddressesForm.h"

#include "widgets/DialogPlaces.h"

#include <QApplication>
#include <QClipboard>
#include <QListWidget>
#include <QMimeData>
#include <QPushButton>
#include <QRegularExpression>
#include <QUrl>
#include <QVBoxLayout>

QStringList AddressesIn(const QMimeData& copied)
{
    constexpr qsizetype mostAddresses = 1000;
    // The last character may not be punctuation, so the end of a sentence stays out: of an address
    // ending in "/a1)." the part up to "a1" is taken.
    static const QRegularExpression address(
        R"(\b(?:https?|ftp|mms[th]?|rtsp|rtmps?|icy)://[^\s"<>]*[^\s"<>'.,;:!?)\]])",
        QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression link(
        R"(\b(?:href|src)\s*=\s*["']([^"']+))", QRegularExpression::CaseInsensitiveOption);
    QString text = copied.text();
    // Each addition starts on a new line, as white space is what ends an address.
    for (const QUrl& url : copied.urls())
        text += '\n' + url.toString();
    // Attributes in HTML source write & as &amp;, which would spoil an address with several
    // parameters.
    for (const auto& match : link.globalMatch(copied.html()))
        text += '\n' + match.captured(1).replace("&amp;", "&");
    QStringList found;
    // Repeated addresses are dropped and the order of first appearance is kept. The limit counts
    // only those kept.
    for (auto matches = address.globalMatch(text); matches.hasNext() && found.size() < mostAddresses;) {
        if (const QString each = matches.next().captured(); !found.contains(each))
            found += each;
    }
    return found;
}

TCopiedAddressesForm::TCopiedAddressesForm(QWidget* owner)
    : TDialog("IEMediaForm", "복사한 주소 열기", owner)
    , list(new QListWidget(this))
{
    Label("Prompt",
        "브라우저에서 링크나 페이지의 일부를 복사하면 그 안의 주소가 여기에 나타납니다. 재생할 주소를 고르세요.");
    list->setObjectName("List");
    list->setTextElideMode(Qt::ElideMiddle);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    Rows().addWidget(list);
    Buttons({
        { "OkButton", "열기", Accept, [this] { OnChosen(Ticked()); } },
        { "CancelButton", "취소", Cancel },
    });
    connect(list, &QListWidget::itemChanged, this, [this] { Button("OkButton").setEnabled(!Ticked().isEmpty()); });
    connect(QApplication::clipboard(), &QClipboard::dataChanged, this, [this] { Fill(); });
    // The button must exist by now, since ticking a row while filling already sends itemChanged,
    // whose handler looks for it.
    Fill();
    resize(GrownWithText(*this, { 560, 320 }));
}

void TCopiedAddressesForm::Fill()
{
    const QMimeData* copied = QApplication::clipboard()->mimeData();
    const QStringList addresses = copied ? AddressesIn(*copied) : QStringList();
    list->clear();
    // A single address is ticked at once; among several the person has to choose. Earlier ticks
    // are lost with the old rows.
    for (const QString& address : addresses)
        (new QListWidgetItem(address, list))->setCheckState(addresses.size() == 1 ? Qt::Checked : Qt::Unchecked);
    list->setCurrentRow(0);
    // Clearing the list sends no itemChanged, so an empty result would otherwise leave the button
    // as it was.
    Button("OkButton").setEnabled(addresses.size() == 1);
}

QStringList TCopiedAddressesForm::Ticked() const
{
    QStringList addresses;
    for (int row = 0; row < list->count(); row++) {
        if (list->item(row)->checkState() == Qt::Checked)
            addresses += list->item(row)->text();
    }
    return addresses;
}
